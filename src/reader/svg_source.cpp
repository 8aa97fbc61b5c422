#include "reader/svg_source.h"

#include <QHash>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <QXmlStreamWriter>

#include "platform/values/failure.h"

namespace {

constexpr int deepest = 200;
constexpr qint64 mostElements = 2'000'000;

/// Counts what "use" elements would draw: each shows another part of the file, which may hold such elements
/// again.
class Uses {
public:
    void open(const QXmlStreamAttributes& attributes, QStringView name) {
        const QString id = attributes.value(QLatin1String("id")).toString();
        if (!id.isEmpty()) m_parts[id] = {};
        m_open.append(id);
        if (m_open.size() > deepest) throw Failure("The SVG drawing is nested too deeply.");
        const QString used = name == QLatin1String("use") ? link(attributes).mid(1).toString() : QString();
        count(m_whole, used);
        for (const QString& part : std::as_const(m_open))
            if (!part.isEmpty()) count(m_parts[part], used);
    }
    void close() { m_open.removeLast(); }
    void check() {
        if (total(m_whole) > mostElements) throw Failure("The SVG drawing repeats itself too often.");
    }

    static QStringView link(const QXmlStreamAttributes& attributes) {
        for (const QXmlStreamAttribute& one : attributes)
            if (one.name() == QLatin1String("href")) return one.value();
        return {};
    }

private:
    struct Part {
        qint64 elements = 0;
        QHash<QString, qint64> uses;
        enum { New, Counting, Counted } state = New;
    };

    static void count(Part& part, const QString& used) {
        ++part.elements;
        if (!used.isEmpty()) ++part.uses[used];
    }
    qint64 total(Part& part) {
        if (part.state == Part::Counting) throw Failure("The SVG drawing contains itself.");
        if (part.state == Part::Counted) return part.elements;
        part.state = Part::Counting;
        if (++m_depth > deepest) throw Failure("The SVG drawing is nested too deeply.");
        for (auto use = part.uses.cbegin(); use != part.uses.cend(); ++use)
            if (const auto found = m_parts.find(use.key()); found != m_parts.end())
                part.elements = qMin(mostElements + 1, part.elements + total(*found) * use.value());
        --m_depth;
        part.state = Part::Counted;
        return part.elements;
    }

    Part m_whole;
    QHash<QString, Part> m_parts;
    QStringList m_open;  ///< the names of the elements that aren't closed yet
    int m_depth = 0;
};

/// A length in pixels of 1/96 inch; 0 for what is none, such as a share of the window.
double pixels(QStringView length) {
    static const QRegularExpression form(
        QStringLiteral("^\\s*([0-9.]+(?:[eE][-+]?[0-9]+)?)\\s*(px|pt|pc|mm|cm|in|)\\s*$"));
    static const QHash<QString, double> units = {
        {"", 1}, {"px", 1}, {"pt", 96 / 72.0}, {"pc", 16}, {"mm", 96 / 25.4}, {"cm", 960 / 25.4}, {"in", 96}};
    const QRegularExpressionMatch match = form.match(length);
    return match.hasMatch() ? match.captured(1).toDouble() * units.value(match.captured(2)) : 0;
}

QSizeF viewBox(const QXmlStreamAttributes& attributes) {
    static const QRegularExpression between(QStringLiteral("[\\s,]+"));
    const QStringList numbers =
        attributes.value(QLatin1String("viewBox")).toString().split(between, Qt::SkipEmptyParts);
    return {numbers.value(2).toDouble(), numbers.value(3).toDouble()};
}

bool leadsOutside(QStringView link) {
    link = link.trimmed();
    return !link.isEmpty() && !link.startsWith('#') &&
           !link.startsWith(QLatin1String("data:"), Qt::CaseInsensitive);
}

/// Copies an element without what would load something from outside the file.
void copyElement(const QXmlStreamReader& from, QXmlStreamWriter& to) {
    to.writeStartElement(from.qualifiedName().toString());
    for (const QXmlStreamNamespaceDeclaration& one : from.namespaceDeclarations()) {
        const QString prefix = one.prefix().toString();
        to.writeAttribute(prefix.isEmpty() ? QStringLiteral("xmlns") : "xmlns:" + prefix,
                          one.namespaceUri().toString());
    }
    for (const QXmlStreamAttribute& one : from.attributes()) {
        if (one.name() == QLatin1String("href") && leadsOutside(one.value())) continue;
        to.writeAttribute(one.qualifiedName().toString(), one.value().toString());
    }
}

}  // namespace

SvgSource::SvgSource(QIODevice& file) {
    QXmlStreamReader from(&file);
    from.setNamespaceProcessing(true);
    QXmlStreamWriter to(&content);
    Uses uses;
    bool root = true;
    while (!from.atEnd()) {
        switch (from.readNext()) {
            case QXmlStreamReader::StartElement:
                if (root) {
                    if (from.name() != QLatin1String("svg")) throw Failure("The file is no SVG drawing.");
                    const QXmlStreamAttributes attributes = from.attributes();
                    const QSizeF box = viewBox(attributes);
                    size = {pixels(attributes.value(QLatin1String("width"))),
                            pixels(attributes.value(QLatin1String("height")))};
                    paper = !size.isEmpty();
                    if (!paper) size = box;
                    root = false;
                }
                uses.open(from.attributes(), from.name());
                linksPictures |=
                    from.name() == QLatin1String("image") && leadsOutside(Uses::link(from.attributes()));
                copyElement(from, to);
                break;
            case QXmlStreamReader::EndElement:
                uses.close();
                to.writeEndElement();
                break;
            case QXmlStreamReader::Characters:
                to.writeCharacters(from.text().toString());
                break;
            default:
                break;  // neither the document's type nor its instructions to other programs
        }
    }
    if (from.hasError())
        throw Failure(QString("The SVG drawing is damaged in line %1.").arg(from.lineNumber()));
    uses.check();
}
