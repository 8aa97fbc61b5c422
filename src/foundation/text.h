#pragma once

#include <QString>
#include <QStringList>

#include "platform/values/values.h"

/// Texts as people type them and as lists, titles and files hold them.

/// The text without blanks at both ends; empty when it was never filled.
[[nodiscard]] inline QString fnSafeTrim(QStringView text) {
    return values::trimmed(text);
}

/// The text with Latin letters in place of Cyrillic, Greek and wide ones that look the same, as where
/// somebody has typed a number on the other keyboard.
[[nodiscard]] QString withLatinTwins(const QString& text);

[[nodiscard]] QString ReplaceNoCase(QString text, const QString& find, const QString& replacement);

/// Cleans a value for a file of lines and commas: runs of blanks shrink; comma, colon, apostrophe and
/// carriage return become a dash or a blank, slashes a dash or themselves, a line feed a blank or itself.
[[nodiscard]] QString fnSanitiseText(const QString& text, bool dashes, bool noLineBreaks);

/// The cleaned text in lines of at most the width, broken at blanks where there are any.
[[nodiscard]] QString WrapText(const QString& text, int width);

/// A document's title in the three lines of at most 40 characters that a title block has. One line stands in
/// the middle.
struct TitleLines {
    QString line1, line2, line3;
};
[[nodiscard]] TitleLines SplitTitleLines(const QString& title);

/// The text less as many characters as the suffix has, and less one separator that then ends it.
[[nodiscard]] QString fnStripSuffix(const QString& text, const QString& suffix, bool keepSeparator = false);

// Lists in one text, as settings, cells and mail fields hold them.

/// The pieces between delimiters; one at the very end adds none. An empty text is one empty piece.
[[nodiscard]] QStringList SplitDelimited(const QString& text, QChar delimiter);
/// The same, but an empty text has no pieces.
[[nodiscard]] QStringList SplitByChar(const QString& text, QChar delimiter);
/// The first lines of a list, and how many more there are: nobody reads a box of hundreds.
[[nodiscard]] QStringList firstOf(QStringList lines, qsizetype most = 10);
/// Adds a value that the list doesn't have yet. Would the list grow beyond the maximum (0: none), the person
/// is told and it stays as it was.
void AddToDelimitedList(QString& list, const QString& value, QChar delimiter, int maximum = 0);

// What a text box refuses: True when the character may not be typed.

/// Values that go into files of lines and commas.
[[nodiscard]] bool KeyFilterDelimiters(QChar key);
[[nodiscard]] bool KeyFilterDelimitersQuotes(QChar key);
[[nodiscard]] bool LimitKeyLength(QChar key, const QString& text, int maximum);
