#include "platform/files/lines.h"

#include <QStringDecoder>
#include <array>

#include "platform/files/country_letters.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

/// Where Windows-1252 differs from Latin-1: 0x80 to 0x9F.
constexpr std::array<char16_t, 32> special = {0x20AC, 0x0081, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                              0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x008D, 0x017D, 0x008F,
                                              0x0090, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                              0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x009D, 0x017E, 0x0178};

const QByteArray utf8Mark("\xEF\xBB\xBF");

/// The byte of a character, 0 when Windows-1252 has none.
char byteOf(QChar c) {
    const auto* const found = std::find(special.begin(), special.end(), c.unicode());
    if (found != special.end()) return char(0x80 + (found - special.begin()));
    return c.unicode() < 0x80 || (c.unicode() >= 0xA0 && c.unicode() < 0x100) ? char(c.unicode()) : char(0);
}

QString readText(const QString& path, files::Letters letters = files::Letters::Western) {
    const QByteArray content = files::read(path, files::longestText);
    // Some programs write two bytes for each letter ("Unicode text"), and say so at the start.
    const auto marked = QStringConverter::encodingForData(content);
    QString text = marked ? QStringDecoder(*marked).decode(content) : files::fromUnknown(content, letters);
    text.replace(QLatin1String("\r\n"), QLatin1String("\n")).replace('\r', '\n');
    // Old programs end a text with this character.
    if (text.endsWith(QChar(0x1A))) text.chop(1);
    return text;
}

/// Texts may hold inch marks, as 'ELBOW 2"' does, which some programs double.
qsizetype closingQuote(const QString& text, qsizetype start) {
    constexpr qsizetype longest = 255;  // of a text with such marks
    const qsizetype first = text.indexOf('"', start);
    for (qsizetype at = first; at >= 0 && at - first < longest; at = text.indexOf('"', at + 1)) {
        qsizetype next = at + 1;
        while (next < text.size() && (text[next] == ' ' || text[next] == '\t')) ++next;
        if (next == text.size() || text[next] == ',' || text[next] == '\n') return at;
    }
    return first;
}

}  // namespace

QString files::fromUnknown(const QByteArray& bytes, Letters letters) {
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(bytes);
    if (!utf8.hasError()) return text;
    if (letters == Letters::OfCountry)
        if (QStringDecoder usual(countryLetters().texts); usual.isValid()) return usual(bytes);
    return fromWindows1252(bytes);
}

QString files::fromWindows1252(const QByteArray& bytes) {
    QString text = QString::fromLatin1(bytes);
    for (QChar& c : text)
        if (c.unicode() >= 0x80 && c.unicode() < 0xA0) c = special[c.unicode() - 0x80];
    return text;
}

QByteArray files::toWindows1252(const QString& text) {
    QByteArray bytes;
    bytes.reserve(text.size());
    for (const QChar c : text) {
        const char byte = byteOf(c);
        if (!c.isLowSurrogate()) bytes += byte != 0 || c.isNull() ? byte : '?';
    }
    return bytes;
}

QStringList files::readLines(const QString& path, Letters letters) {
    QStringList lines = readText(path, letters).split('\n');
    if (lines.last().isEmpty()) lines.removeLast();
    return lines;
}

void files::writeLines(const QString& path, const QStringList& lines) {
    QString text;
    for (const QString& line : lines) text += line + "\r\n";
    // A name that Windows-1252 can't hold must not come back as question marks, nor "Ã¼" as "ü".
    const QByteArray plain = toWindows1252(text);
    write(path, fromUnknown(plain) == text ? plain : utf8Mark + text.toUtf8());
}

void files::appendLine(const QString& path, const QString& line) {
    append(path, toWindows1252(line + "\r\n"));
}

files::ValueReader::ValueReader(const QString& path) : m_text(readText(path)) {}

files::ValueReader files::ValueReader::ofText(const QString& text) {
    ValueReader reader;
    reader.m_text = text;
    return reader;
}

QString files::ValueReader::next() {
    if (atEnd()) throw Failure("Input past end of file", failures::pastEnd);
    const auto skipBlanks = [&] {
        while (!atEnd() && (m_text[m_at] == ' ' || m_text[m_at] == '\t')) ++m_at;
    };
    skipBlanks();
    QString value;
    if (!atEnd() && m_text[m_at] == '"') {
        const qsizetype end = closingQuote(m_text, m_at + 1);
        value = m_text.mid(m_at + 1, end < 0 ? -1 : end - m_at - 1).replace("\"\"", "\"");
        m_at = end < 0 ? m_text.size() : end + 1;
        skipBlanks();
    } else {
        const qsizetype start = m_at;
        while (!atEnd() && m_text[m_at] != ',' && m_text[m_at] != '\n') ++m_at;
        value = m_text.mid(start, m_at - start);
    }
    if (!atEnd() && (m_text[m_at] == ',' || m_text[m_at] == '\n')) ++m_at;
    return value;
}
