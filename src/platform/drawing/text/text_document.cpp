#include "platform/drawing/text/text_document.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QStringDecoder>

#include "platform/drawing/shared_file.h"
#include "platform/drawing/text/wrapped.h"
#include "platform/files/lines.h"
#include "platform/mail/kept_mail.h"
#include "platform/values/failure.h"

namespace {

using namespace drawing;

// A sheet of A4 in points.
constexpr QSizeF paper{595, 842};
constexpr double margin = 42, lineHeight = 11;
constexpr int columns = 100;
constexpr int linesPerSheet = int((paper.height() - 2 * margin) / lineHeight);

constexpr qint64 wholeText = 2 << 20;  // bytes that are read and divided at once
constexpr qint64 sheetBytes = 6 << 10;

constexpr std::string_view utf8Mark = "\xEF\xBB\xBF", utf16Mark = "\xFF\xFE", utf16ReversedMark = "\xFE\xFF";

bool isText(QByteArrayView start) {
    if (start.startsWith(QByteArrayView(utf16Mark)) || start.startsWith(QByteArrayView(utf16ReversedMark)))
        return true;
    // What old programs put into texts: bell, backspace, tab, line and page ends, the end mark, and escape.
    constexpr std::string_view usual = "\a\b\t\n\v\f\r\x1A\x1B";
    return std::all_of(start.begin(), start.end(), [&](char byte) {
        return uchar(byte) >= ' ' || usual.find(byte) != std::string_view::npos;
    });
}

QByteArray read(QFile& file, qint64 from, qint64 to) {
    return file.seek(from) ? file.read(to - from) : QByteArray();
}

}  // namespace

TextDocument::TextDocument(const QString& name) : m_name(name) {
    QFile file(m_name);
    openShared(file);
    m_size = file.size();
    const QByteArray start = read(file, 0, 1024);
    if (!isText(start)) throw Failure("The file is no text.");
    const auto marked = [&](std::string_view mark) {
        if (!start.startsWith(QByteArrayView(mark))) return false;
        m_start = qint64(mark.size());
        return true;
    };
    if (marked(utf16Mark))
        m_letters = Letters::Utf16;
    else if (marked(utf16ReversedMark))
        m_letters = Letters::Utf16Reversed;
    else
        (void)marked(utf8Mark);
    if (!large()) m_lines = wrapped(decoded(read(file, m_start, m_size)), columns);
}

TextDocument::TextDocument(const QStringList& paragraphs)
    : m_lines(wrapped(paragraphs.join('\n'), columns)) {}

bool TextDocument::large() const {
    return m_size > wholeText;
}

int TextDocument::pages() const {
    const qint64 all = large() ? m_size - m_start : m_lines.size();
    const qint64 each = large() ? sheetBytes : linesPerSheet;
    return int(qBound(qint64(1), (all + each - 1) / each, qint64(INT_MAX)));
}

Page TextDocument::page(int number) {
    const double needed = double(lines(number).size()) * lineHeight + 2 * margin;
    return {{paper.width(), qMax(paper.height(), needed)}, 72};
}

void TextDocument::draw(int page, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) {
    QFont font(QStringList{"Consolas", "Liberation Mono", "DejaVu Sans Mono", "monospace"});
    font.setStyleHint(QFont::Monospace);
    font.setHintingPreference(QFont::PreferNoHinting);
    font.setPixelSize(20);
    // Every line is as wide as its columns, whatever the letters of this machine measure.
    const double smaller =
        (paper.width() - 2 * margin) / columns / QFontMetricsF(font).horizontalAdvance('0');
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::TextAntialiasing);
    painter.setFont(font);
    painter.setPen(qGray(look.background.rgb()) < 128 ? Qt::white : Qt::black);
    painter.scale(picture.width() / part.width(), picture.height() / part.height());
    painter.translate(-part.topLeft());
    painter.scale(smaller, smaller);

    const QStringList all = lines(page);
    const auto lineAt = [&](double y) { return qBound(0, int((y - margin) / lineHeight), int(all.size())); };
    for (int line = lineAt(part.top() - lineHeight); line < lineAt(part.bottom() + 2 * lineHeight); ++line) {
        if (stop.asked()) return;
        const double base = margin + (line + 0.8) * lineHeight;
        painter.drawText(QPointF(margin, base) / smaller, all[line]);
    }
}

QStringList TextDocument::lines(int page) {
    if (!large()) return m_lines.mid(qsizetype(page) * linesPerSheet, linesPerSheet);
    if (page != m_page) {
        QFile file(m_name);
        openShared(file);
        const qint64 at = m_start + page * sheetBytes;
        const qint64 from = sheetStart(file, at), to = sheetStart(file, at + sheetBytes);
        m_lines = wrapped(decoded(read(file, from, to)), columns);
        m_page = page;
    }
    return m_lines;
}

qint64 TextDocument::sheetStart(QFile& file, qint64 at) const {
    if (at <= m_start) return m_start;
    if (at >= m_size) return m_size;
    const int unit = m_letters == Letters::Bytes ? 1 : 2;
    const QByteArray near = read(file, at - unit, at + sheetBytes - unit);
    const char* const ends[] = {"\n", "\n\0", "\0\n"};
    const QByteArray end(ends[int(m_letters)], unit);
    for (qsizetype found = near.indexOf(end); found >= 0; found = near.indexOf(end, found + 1))
        if (found % unit == 0) return at + found;
    // A line without end: only a letter must stay whole.
    qsizetype letter = unit;
    while (unit == 1 && letter < qMin<qsizetype>(near.size(), 4) && (uchar(near[letter]) & 0xC0) == 0x80)
        ++letter;
    return at + letter - unit;
}

QString TextDocument::decoded(const QByteArray& bytes) const {
    if (m_letters != Letters::Bytes) {
        QStringDecoder utf16(m_letters == Letters::Utf16 ? QStringDecoder::Utf16LE : QStringDecoder::Utf16BE);
        return utf16(bytes);
    }
    return files::fromUnknown(bytes, files::Letters::OfCountry);
}

Format drawing::textFormat() {
    return {"Text",
            {".TXT", ".LOG", ".CSV"},
            // Of a text with layout people would see commands.
            [](QByteArrayView start) {
                return !start.isEmpty() && isText(start) && !start.startsWith(QByteArrayView("{\\rtf"));
            },
            [](const QString& file, const Stop&) -> std::unique_ptr<Document> {
                return std::make_unique<TextDocument>(file);
            },
            true};
}

Format drawing::mailFormat() {
    return {"E-mail",
            {".EML"},
            [](QByteArrayView) { return false; },  // any text may begin like one
            [](const QString& name, const Stop&) -> std::unique_ptr<Document> {
                QFile file(name);
                openShared(file);
                const QString message = mail::readable(file);
                if (message.isEmpty()) return std::make_unique<TextDocument>(name);
                return std::make_unique<TextDocument>(QStringList(message));
            }};
}
