#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Works on a document: checks it out, runs its application on the working copy, waits for that and leads to
/// the check-in. When another program started this one, it only hands the document over (its working set, its
/// title file or its path on the clipboard, as the start switch says) and closes the windows. False when that
/// was refused, cancelled or failed. Reports its own failures.
bool OpenDocNow(DocRecord& document);

/// Prepares the working set for a program that follows a link.
enum class LinkOpened { Done, Cancelled, Failed };
[[nodiscard]] LinkOpened OpenDocByKey(const DocKey& key);

/// Opens the document that the file VMLINK.REQ asks for; the person chooses when several sheets match.
void ResolveLinkRequest();
