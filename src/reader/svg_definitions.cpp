#include "reader/svg_definitions.h"

#include <QRegularExpression>

namespace {

/// The properties that a style sets, and to what.
QList<QPair<QString, QString>> declared(const QString& style) {
    QList<QPair<QString, QString>> all;
    for (const QString& one : style.split(';'))
        if (const qsizetype colon = one.indexOf(':'); colon > 0)
            all.append({one.left(colon).trimmed(), one.mid(colon + 1).trimmed()});
    return all;
}

}  // namespace

SvgDefinitions::SvgDefinitions(const QByteArray& file) {
    for (const char* word : {"symbol", "marker", "pattern", "clip", "mask", "tspan", "textPath", "flowRoot",
                             "foreignObject", "<style", "<svg"})
        m_plain = m_plain && file.indexOf(word, file.indexOf("<svg") + 1) < 0;
    if (m_plain) return;
    QXmlStreamReader from(file);
    QString mask;
    while (!from.atEnd()) {
        from.readNext();
        if (from.isEndElement() && from.name() == QLatin1String("mask")) mask.clear();
        if (!from.isStartElement()) continue;
        const QString id = from.attributes().value(QLatin1String("id")).toString();
        if (from.name() == QLatin1String("symbol")) m_symbols[id] = from.attributes();
        static const QSet<QString> used{"clipPath", "mask", "marker", "pattern"};
        if (const QString kind = from.name().toString(); used.contains(kind)) m_kinds[id] = kind;
        if (from.name() == QLatin1String("mask")) mask = id;
        // Programs that write such masks make them white with a filter.
        if (!mask.isEmpty() && from.attributes().hasAttribute(QLatin1String("filter")))
            m_alphaMasks.insert(mask);
        if (from.attributes().value(QLatin1String("clipPathUnits")) == QLatin1String("objectBoundingBox"))
            m_shares.insert(id);
        if (from.name() == QLatin1String("style"))
            readStyles(from.readElementText(QXmlStreamReader::SkipChildElements));
    }
}

void SvgDefinitions::readStyles(const QString& text) {
    static const QRegularExpression rule(QStringLiteral("([^{}]+)\\{([^}]*)\\}")),
        name(QStringLiteral("\\.([\\w-]+)\\s*(?:,|$)"));
    for (auto rules = rule.globalMatch(text); rules.hasNext();) {
        const QRegularExpressionMatch found = rules.next();
        for (auto names = name.globalMatch(found.captured(1).trimmed()); names.hasNext();)
            m_classes[names.next().captured(1)].append(found.captured(2) + ';');
    }
}

QXmlStreamAttributes SvgDefinitions::resolved(const QXmlStreamAttributes& element) const {
    const QString classes = element.value(QLatin1String("class")).toString();
    QString style;
    if (!m_classes.isEmpty())
        for (const QString& one : classes.split(' ', Qt::SkipEmptyParts))
            style = changed(style, m_classes.value(one));
    if (style.isEmpty()) return element;
    QXmlStreamAttributes all;
    for (const QXmlStreamAttribute& one : element)
        if (one.name() == QLatin1String("style"))
            style = changed(style, one.value().toString());
        else if (one.name() != QLatin1String("class"))
            all.append(one);
    all.append(QStringLiteral("style"), style);
    return all;
}

QString SvgDefinitions::changed(const QString& style, const QString& others) {
    const auto changes = declared(others);
    QString all;
    const auto add = [&](const auto& one) { all += one.first + ':' + one.second + ';'; };
    for (const auto& one : declared(style))
        if (std::none_of(changes.begin(), changes.end(),
                         [&](const auto& other) { return other.first == one.first; }))
            add(one);
    for (const auto& one : changes) add(one);
    return all;
}

QString SvgDefinitions::property(const QXmlStreamAttributes& element, const QString& name) const {
    for (const auto& [property, value] : declared(element.value(QLatin1String("style")).toString()))
        if (property == name && !value.isEmpty()) return value;
    return element.value(name).toString();
}

QString SvgDefinitions::reference(const QXmlStreamAttributes& element, const QString& name,
                                  const char* kind) const {
    static const QRegularExpression form(QStringLiteral("^url\\(\\s*['\"]?#([^'\")]+)['\"]?\\s*\\)"));
    const QString found = form.match(property(element, name)).captured(1);
    return m_kinds.value(found) == QLatin1String(kind) ? found : QString();
}
