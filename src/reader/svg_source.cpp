#include "reader/svg_source.h"

#include <QHash>
#include <QXmlStreamReader>

#include "platform/values/failure.h"
#include "reader/svg_values.h"
#include "reader/svg_writer.h"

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
        const QString used = name == QLatin1String("use") ? svg::linkOf(attributes).mid(1) : QString();
        count(m_whole, used);
        for (const QString& part : std::as_const(m_open))
            if (!part.isEmpty()) count(m_parts[part], used);
    }
    void close() { m_open.removeLast(); }
    void check() {
        if (total(m_whole) > mostElements) throw Failure("The SVG drawing repeats itself too often.");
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

}  // namespace

SvgSource::SvgSource(QIODevice& file, int depth) {
    const QByteArray all = file.readAll();
    const SvgDefinitions definitions(all);
    QXmlStreamReader from(all);
    SvgWriter to(definitions, content, depth);
    Uses uses;
    bool root = true;
    while (!from.atEnd()) {
        switch (from.readNext()) {
            case QXmlStreamReader::StartElement:
                if (root) {
                    if (from.name() != QLatin1String("svg")) throw Failure("The file is no SVG drawing.");
                    const QXmlStreamAttributes attributes = from.attributes();
                    const QSizeF box = svg::viewBox(attributes).size();
                    size = {svg::length(svg::valueOf(attributes, "width"), 0),
                            svg::length(svg::valueOf(attributes, "height"), 0)};
                    paper = !size.isEmpty();
                    if (!paper) size = box;
                    root = false;
                }
                uses.open(from.attributes(), from.name());
                to.open(from);
                break;
            case QXmlStreamReader::EndElement:
                uses.close();
                to.close();
                break;
            case QXmlStreamReader::Characters:
                to.write(from.text().toString());
                break;
            default:
                break;  // neither the document's type nor its instructions to other programs
        }
    }
    if (from.hasError())
        throw Failure(QString("The SVG drawing is damaged in line %1.").arg(from.lineNumber()));
    uses.check();
    leftOut = to.leftOut();
    composed = to.composed();
}
