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
            else if (m_reader.isEndElement() && m_reader.name() == u"tr")
                endRow();
        }
        if (m_reader.hasError()) throw Failure("The template is damaged: " + m_reader.errorString());
        return changed({0, m_xml.size()});
    }

private:
    /// A row of a table.
    struct Row {
        qsizetype from = 0;
        bool hasText = false;  ///< beside its fields, or a table of its own
        Span height{};         ///< that the template gives it, if any
    };

    [[nodiscard]] QString changed(Span part) const {
        QString result;
        qsizetype at = part.from;
        for (auto one = m_changes.lower_bound(part.from); one != m_changes.end(); ++one) {
            if (one->first < at) continue;
            result += m_xml.mid(at, one->first - at) + one->second.second;
            at = one->second.first;
        }
        return result + m_xml.mid(at, part.to - at);
    }

    /// Lists beside each other, such as numbers and titles, get a row for each of their lines: one that takes
    /// more room than the others would move what is below it beside something else.
    void endRow() {
        if (m_rows.isEmpty()) return;
        const Row row = m_rows.takeLast();
        if (!m_rows.isEmpty()) m_rows.last().hasText = true;
        const Span whole{row.from, tag().to};
        const auto first = m_lists.lower_bound(row.from);
        if (row.hasText || std::distance(first, m_lists.end()) < 2) return;
        const qsizetype count = first->second.size(), room = count * (whole.to - whole.from);
        const auto isAsLong = [&](const auto& list) { return list.second.size() == count; };
        if (!std::all_of(first, m_lists.end(), isAsLong) || room > m_room) return;
        m_room -= room;
        // It is meant for the whole list.
        if (row.height.to > 0) m_changes[row.height.from] = {row.height.to, {}};

        QString rows;
        for (qsizetype line = 0; line < count; ++line) {
            for (auto list = first; list != m_lists.end(); ++list)
                m_changes[list->first].second = list->second[line];
            rows += changed(whole);
        }
        m_lists.erase(first, m_lists.end());
        m_changes.erase(m_changes.lower_bound(row.from), m_changes.end());
        m_changes[row.from] = {whole.to, rows};
    }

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
        } else if (name == u"tr") {
            m_rows += Row{opening.from};
        } else if (name == u"trHeight" && !m_rows.isEmpty()) {
            m_reader.skipCurrentElement();
            m_rows.last().height = whole();
        } else if (m_open.isEmpty()) {
            if (name == u"t" && !m_rows.isEmpty() &&
                !m_reader.readElementText(QXmlStreamReader::IncludeChildElements).trimmed().isEmpty())
                m_rows.last().hasText = true;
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
        const auto content = [&, isRun = simple && field.result.isEmpty()](const QString& value) {
            const QString text = runContent(value);
            return isRun ? '<' + m_prefix + ":r>" + text + "</" + m_prefix + ":r>" : text;
        };
        const qsizetype place = (field.result.isEmpty() ? field.marks.last() : field.result.first()).from;
        const QString value = m_valueOf(*name);
        m_changes[place].second = content(value);
        if (!value.contains('\n')) return;
        for (const QString& line : value.split('\n')) m_lists[place] += content(line);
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
    QList<Row> m_rows;                                             ///< that are open
    std::map<qsizetype, std::pair<qsizetype, QString>> m_changes;  ///< from, to and the new text
    std::map<qsizetype, QStringList> m_lists;  ///< changes of several lines: the text for each of them
    qsizetype m_room = 10'000'000;             ///< how much the rows may grow by
};

}  // namespace

QByteArray word::fillDocx(const QByteArray& document, const Values& valueOf) {
    static const QRegularExpression withText("^word/(document|header|footer|footnotes|endnotes)\\d*\\.xml$");
    QList<zips::Member> members = zips::membersOf(document);
    bool found = false;
    // A small archive can hold texts that take minutes and gigabytes, for each recipient of a transmittal.
    qsizetype room = 10'000'000;
    for (zips::Member& member : members) {
        if (!member.name.contains(withText)) continue;
        found = true;
        if ((room -= member.content.size()) < 0) throw Failure("The template is too long.");
        member.content = PartFiller(QString::fromUtf8(member.content), valueOf).filled().toUtf8();
    }
    if (!found) throw Failure("The template is a ZIP archive, but no Word document.");
    return zips::archiveOf(members);
}
