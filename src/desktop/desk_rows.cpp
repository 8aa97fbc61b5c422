#include "desktop/desk_rows.h"

#include <QMultiHash>

#include "desktop/selection.h"
#include "foundation/provided.h"
#include "foundation/rows_of.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "startup/result_security.h"
#include "startup/state.h"

namespace {

/// The documents of a list by number and sheet. One may stand there several times.
class Wanted {
public:
    void add(ListedDocument& document) {
        m_numbers.append(document.document.DWGNO);
        m_byKey.insert(matchKey(document.document.DWGNO, document.document.SHEETNO), &document);
    }
    [[nodiscard]] const QStringList& numbers() const { return m_numbers; }
    void markUnread() const {
        for (ListedDocument* document : m_byKey)
            if (document->state != ListedDocument::Found) document->state = ListedDocument::Unread;
    }
    template <typename Visit>
    void each(const QString& number, const QString& sheet, Visit visit) const {
        const auto [begin, end] = m_byKey.equal_range(matchKey(number, sheet));
        for (auto found = begin; found != end; ++found) visit(**found);
    }

private:
    QStringList m_numbers;
    QMultiHash<QString, ListedDocument*> m_byKey;
};

bool liesIn(const QString& source, const DocKey& document) {
    return document.DBSOURCE == source || document.DBSOURCE.isEmpty() ||
           registerKey(document.DBSOURCE) == source;
}

/// What a register doesn't have is left out: one layout serves registers of several ages.
QStringList fieldsIn(const BorrowedTable& documents, const QStringList& fields) {
    const database::Catalogue catalogue = documents->catalogue();
    const auto has = [&](const QString& field) {
        return catalogue.column(documents.name(), field).has_value();
    };
    // What a server was found to have isn't asked for again.
    if (documents->kind() == database::Kind::Server && std::ranges::all_of(fields, has)) return fields;
    QStringList there;
    for (const database::Column& column : catalogue.columns(documents.name())) there.append(column.name);
    QStringList found;
    for (const QString& field : fields)
        if (there.contains(field, Qt::CaseInsensitive)) found.append(field);
    return found.isEmpty() ? fields : found;  // without a table, reading says what is wrong
}

void readDocuments(const BorrowedTable& documents, const QString& source, const QStringList& fields,
                   const Wanted& wanted) {
    QList<const DocField*> members;
    rowsOf(documents, '[' + fields.join("],[") + ']', "DWGNO", wanted.numbers(),
           [&](const database::Reader& row) {
               if (members.isEmpty()) members = membersOf(row);
               wanted.each(row.text(0), row.text(1), [&](ListedDocument& document) {
                   if (++document.matches > 1) return;
                   document.state = ListedDocument::Found;
                   document.record = documentOf(row, source, members);
               });
           });
}

/// A folder has a row for itself, which doesn't count.
void markFolders(const QString& source, const Wanted& wanted) {
    rowsOf(BorrowedTable("FOLDERTBL", source), "[FDWGNO],[FSHEETNO],[CDWGNO],[CSHEETNO]", "FDWGNO",
           wanted.numbers(), [&](const database::Reader& row) {
               if (matchKey(row.text(0), row.text(1)) == matchKey(row.text(2), row.text(3))) return;
               wanted.each(row.text(0), row.text(1),
                           [](ListedDocument& document) { document.folder = true; });
           });
}

bool showsPublishable(const DeskColumns::Column& column) {
    return column.key == u"PUBLISHABLE";
}

QString textOf(const OnWebSite& site) {
    return !site.failure.isEmpty() ? "Failed" : site.publishable ? "Yes" : "No";
}

void append(QString& texts, const QString& text) {
    texts += '\t';
    texts += text;
}

}  // namespace

bool DeskRows::attemptOnce(const QString& name, const std::function<void()>& step) {
    if (m_failed.contains(name)) return false;
    try {
        step();
        return true;
    } catch (const Failure& failure) {
        m_failed.insert(name);
        const bool away = failure.number() == database::errors::pathNotValid;
        ask::message((away ? "Unable to locate Main Database\r\n" : "") + failure.description(),
                     ask::Icon::Exclamation, "Database Read Error");
    }
    return false;
}

void DeskRows::ReadRdbForGrid(QList<ListedDocument>& documents) {
    QList<ListedDocument*> sought;
    for (ListedDocument& document : documents) {
        if (document.state == ListedDocument::Found) continue;
        document.state = ListedDocument::Missing;
        sought.append(&document);
    }
    for (const QString source : {"MAIN", "ARCH", "SCAN"}) {
        Wanted wanted;
        for (ListedDocument* one : std::as_const(sought))
            if (one->state != ListedDocument::Found && liesIn(source, one->document)) wanted.add(*one);
        if (wanted.numbers().isEmpty()) continue;
        const bool read = attemptOnce(source, [&] {
            const BorrowedTable table("NEWMAIN", source);
            QStringList& fields = m_fields[source];
            if (fields.isEmpty()) fields = fieldsIn(table, m_columns.fields());
            readDocuments(table, source, fields, wanted);
        });
        if (read)
            attemptOnce(source + " folders", [&] { markFolders(source, wanted); });
        else
            wanted.markUnread();
    }
    judge(sought);
}

/// What the person may know of, and may do with it. Without an answer nothing is shown.
void DeskRows::judge(const QList<ListedDocument*>& documents) {
    QList<ListedDocument*> found;
    QList<const DocRecord*> records;
    for (ListedDocument* document : documents) {
        if (document->state != ListedDocument::Found) continue;
        document->state = ListedDocument::Hidden;
        if (!maySeeStatus(document->record.ISSUE)) continue;
        found.append(document);
        records.append(&document->record);
    }
    QList<std::optional<int>> codes(found.size());
    attemptOnce("rights", [&] { codes = accessCodes(records); });
    for (qsizetype i = 0; i < found.size(); ++i) {
        if (!codes[i]) continue;
        found[i]->access = *codes[i];
        found[i]->state = ListedDocument::Found;
    }
    markPublishable(found);
}

void DeskRows::markPublishable(const QList<ListedDocument*>& documents) {
    auto* submissions = provided<DeskSubmissions>();
    if (!submissions || std::ranges::none_of(m_columns.all(), showsPublishable)) return;
    QList<DocKey> keys;
    for (const ListedDocument* document : documents) keys.append(GetDocKey(document->record));
    attemptOnce("publish tags", [&] {
        const QList<OnWebSite> site = submissions->onWebSite(keys);
        for (qsizetype i = 0; i < documents.size(); ++i) documents[i]->site = site[i];
    });
}

QList<TrayRow> DeskRows::BuildDeskRowText(const QList<ListedDocument>& documents) const {
    QList<TrayRow> rows;
    rows.reserve(documents.size());
    for (const ListedDocument& document : documents)
        if (document.state == ListedDocument::Found) rows.append(row(document));
    return rows;
}

TrayRow DeskRows::row(const ListedDocument& document) const {
    const DocRecord& record = document.record;
    QString texts;
    texts.reserve(160);
    append(texts, values::text(document.ticked));
    append(texts, QString::number(m_columns.fnAppIconIndex(record.APP, record.EXT)));
    append(texts, QString::number(document.access));
    append(texts, record.DBSOURCE);
    for (int column = DeskColumns::Configured; column < m_columns.all().size(); ++column) {
        const DeskColumns::Column& shown = m_columns.all()[column];
        if (shown.text)
            append(texts, shown.cell(record));
        else
            append(texts, showsPublishable(shown) ? textOf(document.site) : QString());
    }
    return {{record.DWGNO.trimmed(), record.SHEETNO.trimmed(), record.DBSOURCE},
            texts,
            document.level,
            document.back,
            document.folder,
            document.matches > 1,
            isForeign(record)};
}

std::optional<TrayRow> DeskRows::BuildDeskRowText(const DocRecord& document, bool ticked) {
    ListedDocument one = {.document = {document.DWGNO, document.SHEETNO, document.DBSOURCE},
                          .ticked = ticked,
                          .state = ListedDocument::Found,
                          .matches = 1,
                          .record = document};
    judge({&one});
    if (one.state != ListedDocument::Found) return {};
    const QString source = registerKey(document.DBSOURCE);
    attemptOnce(source + " folders", [&] {
        Wanted wanted;
        wanted.add(one);
        markFolders(source, wanted);
    });
    return row(one);
}
