#pragma once

#include <functional>

#include "platform/ask/ask.h"

/// Runs a step whose failure must not stop what comes after it. The person reads the heading and what went
/// wrong; the answer is False. What he has entered wrongly himself he reads without the heading
/// (wrong_entry.h).
///     attempt("DisplayFolfound:", [&] { desktop.show(); });
/// A step that later ones rely on is not wrapped: its failure goes on to the caller. So does every failure
/// inside a transaction, which is then rolled back: put the attempt around the transaction.
bool attempt(const QString& heading, const std::function<void()>& step, ask::Icon icon = ask::Icon::None,
             const QString& title = ask::productName);

/// Runs a step whose failure nobody would miss: a small file, a convenience. False when it failed.
bool quietly(const std::function<void()>& step);

/// Thrown by a rule after it has told the person why the program can't go on. main() alone catches it
/// and ends the program in order; no handler of failures does.
struct EndProgram {};
