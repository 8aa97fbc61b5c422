#pragma once

#include <QString>
#include <QStringList>

/// Line files: one or more values a line, CR LF at the end, Windows-1252 as other programs read them. What
/// people and newer programs write may be UTF-8.
namespace files {

enum class Letters {
    Western,   ///< Windows-1252
    OfCountry  ///< those of the person's country, in which other programs here write
};
[[nodiscard]] QStringList readLines(const QString& path, Letters letters = Letters::Western);
void writeLines(const QString& path, const QStringList& lines);
void appendLine(const QString& path, const QString& line);

/// Reads values one after the other as other programs write them: blanks in front are passed over, a value
/// ends at a comma or at the end of the line, and one in double quotes may hold commas.
class ValueReader {
public:
    explicit ValueReader(const QString& path);
    [[nodiscard]] static ValueReader ofText(const QString& text);
    [[nodiscard]] bool atEnd() const { return m_at >= m_text.size(); }
    /// The next value; a Failure at the end of the file.
    [[nodiscard]] QString next();

private:
    ValueReader() = default;
    QString m_text;
    qsizetype m_at = 0;
};

/// Text of which nobody knows how it was written: UTF-8 where it can be that, else these letters.
[[nodiscard]] QString fromUnknown(const QByteArray& bytes, Letters letters = Letters::Western);
[[nodiscard]] QString fromWindows1252(const QByteArray& bytes);
[[nodiscard]] QByteArray toWindows1252(const QString& text);

}  // namespace files
