#include "platform/drawing/dxf/lettering.h"

#include <QFontMetricsF>
#include <QtMath>

#include "platform/drawing/dxf/text_columns.h"
#include "platform/values/accents.h"
#include "platform/values/greek.h"

namespace drawing::dxf {

namespace {

// Where letters with tails end, in heights of a capital.
constexpr double tail = 0.3;

/// A sign by its number, written in so many digits.
bool sign(const QString& raw, qsizetype at, int digits, int base, QString& text) {
    bool good = false;
    uint code = QStringView(raw).mid(at, digits).toUInt(&good, base);
    // Faces of plain strokes have three signs where others have none.
    constexpr uint first = 127, signs[] = {0x00B0, 0x00B1, 0x00D8};
    if (base == 10 && code >= first && code < first + std::size(signs)) code = signs[code - first];
    if (good && raw.size() >= at + digits) text += QChar(char16_t(code));
    return good && raw.size() >= at + digits;
}

/// A letter of an Eastern script by its code page, which has a number of its own here, and its two bytes.
bool easternLetter(const QString& raw, qsizetype at, QString& text) {
    constexpr qsizetype size = 5;
    static constexpr const char* pages[] = {"Shift_JIS", "Big5", "EUC-KR", nullptr, "GBK"};
    const int page = at < raw.size() ? raw[at].unicode() - '1' : -1;
    bool good = false;
    const uint code = QStringView(raw).mid(at + 1, size - 1).toUInt(&good, 16);
    if (!good || raw.size() < at + size || page < 0 || page >= int(std::size(pages))) return false;
    QStringDecoder decoder(pages[page] ? pages[page] : "");
    const char bytes[] = {char(code >> 8), char(code)};
    const qsizetype first = code < 256 ? 1 : 0;
    text += decoder.isValid() ? QString(decoder(QByteArrayView(bytes + first, 2 - first)))
                              : QString(QChar::ReplacementCharacter);
    return true;
}

/// What lies behind the lines of a text, and around them.
void readGround(const Records& record, Paragraphs& text) {
    enum { Coloured = 1, Paper = 2, Framed = 16 };
    const int kind = record.whole(90);
    text.hidesGround = kind & (Coloured | Paper);
    if (kind && record.real(45) >= 1) text.edge = record.real(45) - 1;
    // Colours that depend on something else are left to the paper: words must stay readable.
    const quint32 colour =
        record.has(421) ? Tables::trueColour(record.whole(421)) : Tables::colour(record.whole(63));
    if (!(kind & Paper) && colour > Style::ink) text.ground = colour;
    // In older files the frame is a line of its own.
    const auto tellsOfFrame = [&](const Records::Value& value) {
        return value.code == 1000 && record.text(value).starts_with("ACAD_MTEXT_TEXT_BORDERS");
    };
    if (kind & Framed && std::ranges::none_of(record.values(), tellsOfFrame))
        text.frame = text.edge * text.height;
}

}  // namespace

double leaning(double degrees) {
    // To the left, that is -30, 330 or 150.
    return std::tan(qDegreesToRadians(qBound(-80.0, std::remainder(degrees, 180), 80.0)));
}

std::vector<Lettering> plainTexts(const QString& raw) {
    std::vector<Lettering> all(1);
    if (!raw.contains(QLatin1String("%%")) && !raw.contains(QLatin1String("\\U+")) &&
        !raw.contains(QLatin1String("\\M+"))) {
        all.back().text = raw;
        return all;
    }
    const auto turn = [&all](bool Lettering::*line) {
        if (!all.back().text.isEmpty()) {
            all.push_back(all.back());
            all.back().text.clear();
        }
        all.back().*line = !(all.back().*line);
    };
    for (qsizetype at = 0; at < raw.size(); ++at) {
        const QStringView rest = QStringView(raw).mid(at);
        QString& text = all.back().text;
        if (rest.startsWith(QLatin1String("\\U+")) && sign(raw, at + 3, 4, 16, text)) {
            at += 6;
        } else if (rest.startsWith(QLatin1String("\\M+")) && easternLetter(raw, at + 3, text)) {
            at += 7;
        } else if (rest.startsWith(QLatin1String("%%")) && rest.size() > 2) {
            at += 2;
            switch (rest[2].toLower().unicode()) {
                case 'c':
                    text += QChar(0x00D8);
                    break;
                case 'd':
                    text += QChar(0x00B0);
                    break;
                case 'p':
                    text += QChar(0x00B1);
                    break;
                case 'u':
                    turn(&Lettering::underlined);
                    break;
                case 'o':
                    turn(&Lettering::overlined);
                    break;
                case 'k':
                    turn(&Lettering::struck);
                    break;
                case '%':
                    text += '%';
                    break;
                default:
                    if (sign(raw, at, 3, 10, text)) at += 2;
            }
        } else {
            text += raw[at];
        }
    }
    return all;
}

QString plainText(const QString& raw) {
    QString text;
    for (const Lettering& part : plainTexts(raw)) text += part.text;
    return text;
}

void measure(Lettering& lettering, const Face& face) {
    // A text's outlines are made all at once, and take thousands of times its room in memory.
    constexpr qsizetype longest = 3000;
    lettering.text.truncate(longest);
    leaveOutPiledAccents(lettering.text);
    if (face.greek)
        for (QChar& letter : lettering.text) letter = greek(letter);
    if (face.plain >= 0) {
        lettering.width = 0;
        const QFontMetricsF metrics(face.font);
        for (const QChar c : lettering.text)
            lettering.width += c.unicode() < Face::measured
                                   ? face.widths[c.unicode()]
                                   : float(metrics.horizontalAdvance(c) / face.capital * face.wide);
        return;
    }
    const auto plain = [](QChar c) { return c.unicode() < Face::measured; };
    if (!std::all_of(lettering.text.cbegin(), lettering.text.cend(), plain)) {
        lettering.width =
            float(QFontMetricsF(face.font).horizontalAdvance(lettering.text) / face.capital * face.wide);
        return;
    }
    lettering.width = 0;
    for (const QChar c : lettering.text) lettering.width += face.widths[c.unicode()];
}

void drawText(const Records& record, Pen& pen, int code) {
    const bool attribute = record.name() != "TEXT";
    if (attribute && !pen.tables().showsAttribute(record.whole(70) & 1)) return;
    if (attribute && code == 1 && record.has(101)) return drawParagraphs(record, pen);
    Tables& tables = pen.tables();
    const Tables::TextStyle style = tables.textStyle(record.text(7));
    std::vector<Lettering> parts = plainTexts(tables.decoded(record.text(code)));
    double width = 0;
    for (Lettering& part : parts) {
        part.face = style.face;
        measure(part, tables.shared().faces[std::size_t(style.face)]);
        width += double(part.width);
    }

    const int across = record.whole(72), upwards = record.whole(attribute ? 74 : 73),
              mirrored = record.whole(71);
    enum { Aligned = 3, Middle = 4, Fit = 5 };
    QPointF at = record.point(10);
    double height = record.real(40, 1), wide = record.real(41, style.width);
    double turn = qDegreesToRadians(record.real(50));
    const double slant = leaning(record.real(51, style.slant));
    const QPointF other = record.point(11);
    const bool between = (across == Aligned || across == Fit) && width > 0;
    if (between) {
        const double room = length(other - at);
        turn = std::atan2(other.y() - at.y(), other.x() - at.x());
        if (across == Aligned) height = room / (width * wide);
        if (across == Fit && height > 0) wide = room / (width * height);
    } else if ((across || upwards) && record.has(11)) {
        at = other;
    }
    const QPointF unit(std::cos(turn), std::sin(turn));
    QPointF along = unit * height * wide, up = (left(unit) + unit * slant) * height;
    if (mirrored & 2) {
        along = -along;
        if (between) at = other;  // it begins at the other end
    }
    if (mirrored & 4) up = -up;
    const double before = across == 1 || across == Middle ? 0.5 : across == 2 ? 1 : 0;
    const double below = upwards == 3 ? 1 : upwards == 2 || across == Middle ? 0.5 : upwards == 1 ? -tail : 0;
    at -= along * (before * width) + up * below;
    for (const Lettering& part : parts) {
        pen.text(part, at, along, up);
        at += along * double(part.width);
    }
}

void drawParagraphs(const Records& record, Pen& pen) {
    Tables& tables = pen.tables();
    Paragraphs text;
    text.style = tables.textStyle(record.text(7));
    std::string bytes;
    double turn = 0;
    bool turned = false;
    bool inside = record.name() == "MTEXT";
    for (const Records::Value& value : record.values()) {
        if (value.code == 101 && std::exchange(inside, true)) break;
        if (!inside) continue;
        if (value.code == 1 || value.code == 3) bytes += record.text(value);
        if (value.code == 10) text.at.setX(record.real(value));
        if (value.code == 20) text.at.setY(record.real(value));
        if (value.code == 40) text.height = record.real(value);
        if (value.code == 41) text.width = record.real(value);
        if (value.code == 44) text.spacing = record.real(value);
        if (value.code == 71) text.corner = record.whole(value);
        if (value.code == 75) break;  // columns follow, whose codes are the same
        if (value.code == 230) text.mirrored = record.real(value) < 0;
        // Whichever is told last holds: an angle in the text's plane, or a direction in the drawing.
        if (value.code == 50) turn = qDegreesToRadians(record.real(value));
        if (value.code == 50 || value.code == 11) turned = value.code == 50;
        if (value.code == 11) text.along = {record.real(value), 0};
        if (value.code == 21) text.along.setY(record.real(value));
    }
    readGround(record, text);
    if (record.name() == "MTEXT") readColumns(record, tables, text);
    const double unit = length(text.along);
    text.along = unit > 0 ? text.along / unit : QPointF(1, 0);
    if (turned) text.along = {std::cos(turn) * (text.mirrored ? -1 : 1), std::sin(turn)};
    text.raw = tables.decoded(bytes);
    Pen flat(tables, pen.content(), pen.style(), {});  // its point is one of the drawing
    drawParagraphs(text, flat);
}

}  // namespace drawing::dxf
