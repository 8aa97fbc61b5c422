#include "reader/svg_definitions.h"

#include <QRegularExpression>

SvgDefinitions::SvgDefinitions(const QByteArray& file) {
    QXmlStreamReader from(file);
    QString mask;
    while (!from.atEnd()) {
        from.readNext();
        if (from.isEndElement() && from.name() == QLatin1String("mask")) mask.clear();
        if (from.processingInstructionTarget() == QLatin1String("xml-stylesheet"))
            m_styles.read("@import;");  // it is another way to write that
        if (!from.isStartElement()) continue;
        const QString id = from.attributes().value(QLatin1String("id")).toString();
        if (from.name() == QLatin1String("symbol")) m_symbols[id] = from.attributes();
        static const QSet<QString> used{"clipPath", "mask",           "marker",
                                        "pattern",  "linearGradient", "radialGradient"};
        if (const QString kind = from.name().toString(); used.contains(kind)) m_kinds[id] = kind;
        if (from.name() == QLatin1String("mask")) mask = id;
        // Programs that write such masks say so, or make them white with a filter.
        const auto isAlpha = [&] {
            return from.attributes().hasAttribute(QLatin1String("filter")) ||
                   from.attributes().value(QLatin1String("mask-type")) == QLatin1String("alpha") ||
                   property(from.attributes(), "mask-type") == QLatin1String("alpha");
        };
        if (!mask.isEmpty() && isAlpha()) m_alphaMasks.insert(mask);
        for (const char* units : {"clipPathUnits", "maskContentUnits"})
            if (from.attributes().value(QLatin1String(units)) == QLatin1String("objectBoundingBox"))
                m_shares.insert(id);
        if (from.name() == QLatin1String("style"))
            m_styles.read(from.readElementText(QXmlStreamReader::SkipChildElements));
    }
}

bool SvgDefinitions::isFilling(const QString& name) const {
    const QString kind = m_kinds.value(name);
    return kind == QLatin1String("pattern") || kind.endsWith(QLatin1String("Gradient"));
}

QString SvgDefinitions::changed(const QString& style, const QString& others) {
    const auto changes = SvgStyles::declared(others);
    QString all;
    const auto add = [&](const auto& one) { all += one.property + ':' + one.value + ';'; };
    for (const auto& one : SvgStyles::declared(style))
        if (std::none_of(changes.begin(), changes.end(),
                         [&](const auto& other) { return other.property == one.property; }))
            add(one);
    for (const auto& one : changes) add(one);
    return all;
}

QString SvgDefinitions::property(const QXmlStreamAttributes& element, const QString& name) {
    for (const auto& one : SvgStyles::declared(element.value(QLatin1String("style")).toString()))
        if (one.property == name) return one.value;
    return {};
}

QString SvgDefinitions::reference(const QXmlStreamAttributes& element, const QString& name,
                                  const char* kind) const {
    static const QRegularExpression form(QStringLiteral("^url\\(\\s*['\"]?#([^'\")]+)['\"]?\\s*\\)"));
    const QString found = form.match(property(element, name)).captured(1);
    return m_kinds.value(found) == QLatin1String(kind) ? found : QString();
}
