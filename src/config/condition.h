#pragma once

#include <QDate>
#include <QStringList>

#include "platform/database/driver.h"

/// What a search asks of the documents in a register. It names columns and carries its values beside the
/// text: whatever people type stays a value. An empty condition takes every document.
///     columnIs("PROJECT", "Harbour Quay") && columnIsOneOf("ISSUE", {"ISSUED", "ISSUED_"})
struct Condition {
    QString text{};
    database::Values values{};
    QStringList columns{};  ///< those that the text names: a search refuses what its register doesn't have

    [[nodiscard]] bool isEmpty() const { return text.isEmpty(); }
};

/// Both must hold.
[[nodiscard]] Condition operator&&(const Condition& one, const Condition& other);
/// One of them is enough.
[[nodiscard]] Condition operator||(const Condition& one, const Condition& other);
/// The same for any number of them.
[[nodiscard]] Condition anyOf(const QList<Condition>& conditions);
[[nodiscard]] Condition allOf(const QList<Condition>& conditions);

/// A value read from the column finds it again, whatever its type.
[[nodiscard]] Condition columnIs(const QString& column, const QVariant& value);
/// Of a text column whose values may have blanks at their end.
[[nodiscard]] Condition columnIsPadded(const QString& column, const QString& text);
/// Of a column that holds Yes or No.
[[nodiscard]] Condition columnHolds(const QString& column, bool yes);
[[nodiscard]] Condition columnIsOneOf(const QString& column, const QStringList& values);
/// Holds also where the column was never filled.
[[nodiscard]] Condition columnIsNoneOf(const QString& column, const QStringList& values);
/// The text as it was typed, at the beginning of the column or anywhere in it.
[[nodiscard]] Condition columnBeginsWith(const QString& column, const QString& text);
[[nodiscard]] Condition columnContains(const QString& column, const QString& text);
/// A pattern in which "*" and "%" stand for any number of characters, and all else for itself.
[[nodiscard]] Condition columnFits(const QString& column, const QString& pattern);
/// From the first day to the end of the last one.
[[nodiscard]] Condition columnWithin(const QString& column, const QDate& first, const QDate& last);
