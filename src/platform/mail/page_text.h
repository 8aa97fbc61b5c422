#pragma once

#include <QString>

/// The pages of e-mails as plain text.
namespace mail {

/// The width that somebody has crossed out must not stand beside the new one as if both counted.
constexpr QLatin1StringView struckOut("[struck out: ");
constexpr QLatin1StringView tooLong("\n[the rest is too long to be shown]\n");

/// Nobody reads more, whatever a mail holds.
[[nodiscard]] QString shortened(const QString& text);
/// What is written on a page, without its layout.
[[nodiscard]] QString writtenOn(const QString& page);
/// Whether a page has the words of a plain text. That may also say where links lead, and what pictures are
/// called, and has the numbers of lists.
[[nodiscard]] bool isSameText(const QString& plain, const QString& page);

}  // namespace mail
