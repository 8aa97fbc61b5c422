#include "reader/svg_values.h"

#include <QHash>
#include <QRegularExpression>

QString svg::linkOf(const QXmlStreamAttributes& attributes) {
    for (const QXmlStreamAttribute& one : attributes)
        if (one.name() == QLatin1String("href")) return one.value().trimmed().toString();
    return {};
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
    if (!match.hasMatch()) return otherwise;
    const double number = match.captured(1).toDouble();
    const QString unit = match.captured(2).toLower();
    if (unit == "%") return number / 100 * whole;
    if (unit == "em") return number * fontSize;
    if (unit == "ex" || unit == "ch") return number * fontSize / 2;
    return number * units.value(unit, 1);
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
