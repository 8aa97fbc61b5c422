#include <QRegularExpression>
#include <QXmlStreamReader>

#include "platform/values/failure.h"
#include "platform/word/variables.h"
#include "platform/xml/xml.h"
#include "platform/zip/entries.h"

namespace {

/// Characters of a part's XML.
struct Span {
    qsizetype from = 0, to = 0;
};

/// A field is one fldSimple element, or the runs between a "begin" and an "end" mark; its code may be spread
/// over several runs.
struct Field {
    QString code;
    bool inResult = false;
    QList<Span> marks;   ///< everything that makes it a field
    QList<Span> result;  ///< the text that it shows now
};

/// Changes the XML as text, so that everything but the fields stays exactly as it was.
class PartFiller {
public:
    PartFiller(const QString& xml, const word::Values& valueOf)
        : m_xml(xml), m_reader(xml), m_valueOf(valueOf) {}

    QString filled() {
        while (!m_reader.atEnd()) {
            m_reader.readNext();
            if (m_reader.isStartElement())
                start();
            else if (m_reader.isEndElement() && m_reader.name() == u"fldSimple")
                endSimple();
        }
        if (m_reader.hasError()) throw Failure("The template is damaged: " + m_reader.errorString());
        QString result;
        qsizetype at = 0;
        for (const auto& [from, change] : m_changes) {
            if (from < at) continue;
            result += m_xml.mid(at, from - at) + change.second;
            at = change.first;
        }
        return result + m_xml.mid(at);
    }

private:
    /// The tag that has just been read.
    [[nodiscard]] Span tag() const {
        const qsizetype end = m_reader.characterOffset();
        return {m_xml.lastIndexOf('<', end - 1), end};
    }

    [[nodiscard]] QString attribute(QStringView name) const {
        for (const QXmlStreamAttribute& one : m_reader.attributes())
            if (one.name() == name) return one.value().toString();
        return {};
    }

    void start() {
        const QString name = m_reader.name().toString();
        const Span opening = tag();
        const auto whole = [&] { return Span{opening.from, tag().to}; };
        if (name == u"fldSimple") {
            m_prefix = m_reader.prefix().toString();
            m_open += Field{attribute(u"instr"), true, {opening}, {}};
        } else if (name == u"fldChar") {
            m_prefix = m_reader.prefix().toString();
            const QString type = attribute(u"fldCharType");
            m_reader.skipCurrentElement();
            mark(type, whole());
        } else if (m_open.isEmpty()) {
            return;
        } else if (name == u"instrText") {
            m_open.last().code += m_reader.readElementText();
            m_open.last().marks += whole();
        } else if ((name == u"t" || name == u"br") && m_open.last().inResult) {
            m_reader.skipCurrentElement();
            m_open.last().result += whole();
        }
    }

    void mark(const QString& type, Span span) {
        if (type == u"begin") m_open += Field{};
        if (m_open.isEmpty()) return;
        m_open.last().marks += span;
        if (type == u"separate") m_open.last().inResult = true;
        if (type == u"end") replace(m_open.takeLast(), false);
    }

    void endSimple() {
        if (m_open.isEmpty()) return;
        m_open.last().marks += tag();
        replace(m_open.takeLast(), true);
    }

    void replace(const Field& field, bool simple) {
        const auto name = word::fnDocVariableName(field.code);
        if (!name) return;
        for (const Span& span : field.marks + field.result) m_changes[span.from] = {span.to, {}};
        const QString text = runContent(m_valueOf(*name));
        if (!field.result.isEmpty())
            m_changes[field.result.first().from].second = text;
        else
            m_changes[field.marks.last().from].second =
                simple ? QString("<%1:r>%2</%1:r>").arg(m_prefix, text) : text;
    }

    [[nodiscard]] QString runContent(const QString& value) const {
        // Inside another field's code, such as a condition, the value is part of that code.
        const QString element =
            m_prefix + (!m_open.isEmpty() && !m_open.last().inResult ? ":instrText" : ":t");
        const QString open = '<' + element + " xml:space=\"preserve\">", close = "</" + element + '>';
        QString text = xml::fit(value).toHtmlEscaped();
        text.replace('\n', close + '<' + m_prefix + ":br/>" + open);
        text.replace('\t', close + '<' + m_prefix + ":tab/>" + open);
        return open + text + close;
    }

    const QString m_xml;
    QXmlStreamReader m_reader;
    const word::Values& m_valueOf;
    QString m_prefix;
    QList<Field> m_open;
    std::map<qsizetype, std::pair<qsizetype, QString>> m_changes;  ///< from, to and the new text
};

}  // namespace

QByteArray word::fillDocx(const QByteArray& document, const Values& valueOf) {
    static const QRegularExpression withText("^word/(document|header|footer|footnotes|endnotes)\\d*\\.xml$");
    QList<zips::Member> members = zips::membersOf(document);
    bool found = false;
    for (zips::Member& member : members) {
        if (!member.name.contains(withText)) continue;
        found = true;
        member.content = PartFiller(QString::fromUtf8(member.content), valueOf).filled().toUtf8();
    }
    if (!found) throw Failure("The template is a ZIP archive, but no Word document.");
    return zips::archiveOf(members);
}
