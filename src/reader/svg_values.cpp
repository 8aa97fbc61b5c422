#include "reader/svg_values.h"

#include <QHash>
#include <QRegularExpression>
#include <cmath>

#include "reader/svg_colours.h"

namespace {

/// What stands in "calc()": sums and products of lengths.
class Calculation {
public:
    Calculation(const QString& text, double whole, double fontSize)
        : m_text(text), m_whole(whole), m_fontSize(fontSize) {}

    /// In pixels; no number if it can't be worked out.
    double result() {
        const double found = value();
        return skip() == QChar() ? found : NAN;
    }

private:
    QChar skip() {
        while (m_at < m_text.size() && m_text[m_at].isSpace()) ++m_at;
        return m_at < m_text.size() ? m_text[m_at] : QChar();
    }

    double value() {
        static const QRegularExpression open(QStringLiteral("\\G(calc)?\\("),
                                             QRegularExpression::CaseInsensitiveOption),
            number(QStringLiteral("\\G[-+]?[0-9.]+(e[-+]?[0-9]+)?[a-z%]*"),
                   QRegularExpression::CaseInsensitiveOption);
        (void)skip();
        if (const auto match = number.match(m_text, m_at); match.hasMatch()) {
            m_at = match.capturedEnd();
            return svg::length(match.captured(), m_whole, m_fontSize, NAN);
        }
        const auto match = open.match(m_text, m_at);
        constexpr int deepest = 20;
        if (!match.hasMatch() || m_depth >= deepest) return NAN;
        m_at = match.capturedEnd();
        ++m_depth;
        const double found = sum();
        --m_depth;
        if (skip() != ')') return NAN;
        ++m_at;
        return found;
    }

    double product() {
        double all = value();
        for (QChar sign = skip(); sign == '*' || sign == '/'; sign = skip()) {
            ++m_at;
            const double next = value();
            all = sign == '*' ? all * next : all / next;
        }
        return all;
    }

    double sum() {
        double all = product();
        for (QChar sign = skip(); sign == '+' || sign == '-'; sign = skip()) {
            ++m_at;
            const double next = product();
            all += sign == '+' ? next : -next;
        }
        return all;
    }

    const QString& m_text;
    const double m_whole, m_fontSize;
    qsizetype m_at = 0;
    int m_depth = 0;
};

/// In degrees.
double angle(const QString& text) {
    static const QRegularExpression form(QStringLiteral("^([-+0-9.e]+?)(deg|grad|rad|turn|)$"),
                                         QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = form.match(text);
    bool sound = false;
    const double number = match.captured(1).toDouble(&sound);
    const QString unit = match.captured(2).toLower();
    if (!sound) return NAN;
    return number * (unit == "grad" ? 0.9 : unit == "rad" ? 180 / M_PI : unit == "turn" ? 360 : 1);
}

}  // namespace

QString svg::linkOf(const QXmlStreamAttributes& attributes) {
    QString link;  // where it is written in the old way, too, the new one counts
    for (const QXmlStreamAttribute& one : attributes)
        if (one.name() == QLatin1String("href") && (link.isNull() || one.prefix().isEmpty()))
            link = one.value().trimmed().toString();
    return link;
}

QString svg::valueOf(const QXmlStreamAttributes& attributes, const char* name) {
    return attributes.value(QLatin1String(name)).toString();
}

double svg::length(const QString& text, double whole, double fontSize, double otherwise) {
    static const QRegularExpression form(
        QStringLiteral("^\\s*([-+]?[0-9.]+(?:e[-+]?[0-9]+)?)\\s*(px|pt|pc|mm|cm|in|q|em|rem|ex|ch|%|)\\s*$"),
        QRegularExpression::CaseInsensitiveOption);
    static const QHash<QString, double> units = {{"pt", 96 / 72.0},  {"pc", 16}, {"mm", 96 / 25.4},
                                                 {"cm", 960 / 25.4}, {"in", 96}, {"q", 96 / 101.6},
                                                 {"rem", 16}};
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch()) {
        const QString sum = text.trimmed();
        if (!sum.startsWith(QLatin1String("calc("), Qt::CaseInsensitive)) return otherwise;
        const double found = Calculation(sum, whole, fontSize).result();
        return std::isfinite(found) ? found : otherwise;
    }
    const double number = match.captured(1).toDouble();
    const QString unit = match.captured(2).toLower();
    if (unit == "%") return number / 100 * whole;
    if (unit == "em") return number * fontSize;
    if (unit == "ex" || unit == "ch") return number * fontSize / 2;
    return number * units.value(unit, 1);
}

std::optional<QString> svg::transform(const QString& style, const QSizeF& viewport, double fontSize) {
    static const QRegularExpression step(QStringLiteral("\\G\\s*([a-z]+)([XY]?)\\(([^()]*)\\)\\s*"));
    QString all;
    qsizetype at = 0;
    while (at < style.size()) {
        const QRegularExpressionMatch match = step.match(style, at);
        if (!match.hasMatch()) return {};
        at = match.capturedEnd();
        const QString name = match.captured(1), axis = match.captured(2);
        const bool moves = name == QLatin1String("translate"), scales = name == QLatin1String("scale"),
                   turns = name == QLatin1String("rotate") || name == QLatin1String("skew");
        if (!moves && !scales && !turns && name != QLatin1String("matrix")) return {};
        QStringList numbers;
        for (const QString& one : listed(match.captured(3))) {
            const bool down = axis == QLatin1String("Y") || !numbers.isEmpty();
            const double number =
                turns   ? angle(one)
                : moves ? length(one, down ? viewport.height() : viewport.width(), fontSize, NAN)
                        : length(one, 1, 1, NAN);
            if (!std::isfinite(number)) return {};
            numbers.append(QString::number(number, 'g', 12));
        }
        if (numbers.isEmpty()) return {};
        const QString same = scales ? QStringLiteral("1") : QStringLiteral("0");
        if (axis == QLatin1String("Y") && !turns) numbers.prepend(same);
        if (axis == QLatin1String("X") && !turns) numbers.append(same);
        all += name + (turns ? axis : QString()) + '(' + numbers.join(' ') + ") ";
    }
    return all.trimmed();
}

QStringList svg::listed(const QString& text) {
    QStringList all = partsOf(QString(text).replace(',', ' '), ' ');
    all.removeAll(QString());
    return all;
}

QString svg::withDots(QString path) {
    static const QRegularExpression dots = [] {
        const QString number = R"((?>[-+]?(?:\d+\.?\d*|\.\d+)(?:[eE][-+]?\d+)?))", end = R"((?![\d.eE]))",
                      zero = R"([-+]?(?:0+\.?0*|\.0+))" + end, x = R"(\2)" + end, y = R"(\3)" + end,
                      s = R"([\s,]*+)";
        const QString stays = "l" + s + zero + s + zero + "|[hv]" + s + zero + "|[Zz]";
        const QString there = "L?" + s + x + s + y + "|H" + s + x + "|V" + s + y;
        return QRegularExpression("(M" + s + '(' + number + ')' + s + '(' + number + "))(?:" + s +
                                  "(?:" + there + '|' + stays + "))++(?=\\s*(?:[Mm]|$))|(m" + s + number + s +
                                  number + ")(?:" + s + "(?:" + zero + s + zero + '|' + stays +
                                  "))++(?=\\s*(?:[Mm]|$))");
    }();
    return path.replace(dots, "\\1\\4h1e-5");
}

QRectF svg::viewBox(const QXmlStreamAttributes& attributes) {
    static const QRegularExpression between(QStringLiteral("[\\s,]+"));
    const QStringList n = valueOf(attributes, "viewBox").split(between, Qt::SkipEmptyParts);
    return {n.value(0).toDouble(), n.value(1).toDouble(), n.value(2).toDouble(), n.value(3).toDouble()};
}

QString svg::fitting(const QXmlStreamAttributes& attributes, const QSizeF& room) {
    const QRectF box = viewBox(attributes);
    if (box.isEmpty() || room.isEmpty()) return {};
    double across = room.width() / box.width(), down = room.height() / box.height();
    const QString kept = valueOf(attributes, "preserveAspectRatio");
    if (!kept.startsWith(QLatin1String("none")))
        across = down = kept.contains(QLatin1String("slice")) ? qMax(across, down) : qMin(across, down);
    const auto free = [&](double left, const char* least, const char* most) {
        return kept.contains(QLatin1String(least)) ? 0 : kept.contains(QLatin1String(most)) ? left : left / 2;
    };
    return QStringLiteral("translate(%1 %2) scale(%3 %4) translate(%5 %6)")
        .arg(free(room.width() - box.width() * across, "xMin", "xMax"))
        .arg(free(room.height() - box.height() * down, "YMin", "YMax"))
        .arg(across)
        .arg(down)
        .arg(-box.x())
        .arg(-box.y());
}
