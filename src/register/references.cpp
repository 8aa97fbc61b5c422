#include "register/references.h"

#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "platform/database/record_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/ordinary.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/links.h"
#include "register/read.h"

namespace {

const QString external = QStringLiteral("EXTERNAL");

/// Finds what the lines of a list name. A drawing goes on naming a document as it was when it was drawn: what
/// has been archived or moved since is known from the references that it had before.
class ListedDocuments {
public:
    ListedDocuments(const DocKey& drawing, const QStringList& lines) {
        readBefore(drawing);
        readPlaces(lines);
    }

    /// Without a number when the line names nothing.
    [[nodiscard]] DocKey named(const QString& line) const {
        auto values = files::ValueReader::ofText(line);
        const QString first = nextOf(values);
        if (first.contains('\\')) return ownerOf(RemoveExtension(first));
        const QString sheet = nextOf(values), source = nextOf(values);
        return m_byNumber.value(matchKey(first, sheet), {first, sheet, source});
    }

private:
    void readBefore(const DocKey& drawing) {
        QList<DocKey> before = ReturnRefs(drawing);
        before.removeIf(isExternal);
        for (const auto& document : findDocuments(before)) {
            if (!document) continue;
            const DocKey key = GetDocKey(*document);
            m_byNumber.insert(matchKey(key.DWGNO, key.SHEETNO), key);
            m_byFile.insert(fileName(document->FILEDESC), key);
        }
    }
    /// All at once: a list may have thousands of lines, and the server be far away.
    void readPlaces(const QStringList& lines) {
        QStringList places;
        for (const QString& line : lines)
            if (line.contains('\\')) places.append(RemoveExtension(firstOf(line)));
        if (places.isEmpty()) return;
        for (const QString source : {"MAIN", "ARCH"})
            rowsOf(BorrowedTable("NEWMAIN", source), "[FILEDESC],[DWGNO],[SHEETNO]", "FILEDESC", places,
                   [&](const database::Reader& row) {
                       DocKey& there = m_byPlace[matchKey(row.text(0))];
                       if (there.DWGNO.isEmpty())
                           there = {row.text(1).trimmed(), row.text(2).trimmed(), source};
                   });
    }
    static QString nextOf(files::ValueReader& values) {
        return values.atEnd() ? QString() : values.next().trimmed();
    }
    static QString firstOf(const QString& line) {
        auto values = files::ValueReader::ofText(line);
        return nextOf(values);
    }
    static QString fileName(const QString& base) { return GetFileNameOfPath(base).trimmed().toCaseFolded(); }

    /// The document whose file this is; one outside the registers when there is none.
    [[nodiscard]] DocKey ownerOf(const QString& base) const {
        if (const DocKey there = m_byPlace.value(matchKey(base)); !there.DWGNO.isEmpty()) return there;
        return m_byFile.value(fileName(base), {external, "", external});
    }

    QHash<QString, DocKey> m_byNumber, m_byFile;  ///< what the drawing referred to before
    QHash<QString, DocKey> m_byPlace;             ///< whose files lie where the lines say
};

QString sourceOf(const DocKey& referenced) {
    return isExternal(referenced) ? external : registerKey(referenced.DBSOURCE);
}

}  // namespace

bool isReferenceList(const QString& path) {
    return values::same(GetExtension(path).trimmed(), u".RFA") &&
           !ordinary::beginning(files::native(path), 1 << 10).contains('\0');
}

bool isExternal(const DocKey& reference) {
    return values::same(reference.DWGNO, external) || values::same(reference.DBSOURCE, external);
}

QList<DocKey> ReturnRefs(const DocKey& document) {
    QList<DocKey> references;
    attempt("ReturnRefs:", [&] {
        references = links::documents(BorrowedTable("REFERENCE", registerKey(document.DBSOURCE)),
                                      "[REFDWGNO],[REFSHEETNO],[REFDBSOURCE]",
                                      "[DWGNO] = ? AND [SHEETNO] = ? ORDER BY [REFDWGNO] DESC",
                                      {document.DWGNO, document.SHEETNO});
        // Old rows don't say where the document lies: it is where it can be found.
        for (DocKey& one : references)
            if (one.DBSOURCE.isEmpty() && !isExternal(one))
                one.DBSOURCE = FindDocRegister(one.DWGNO, one.SHEETNO);
    });
    return references;
}

void AddReference(const DocKey& document, const DocKey& referenced) {
    if (document.DWGNO.isEmpty() || referenced.DWGNO.isEmpty()) return;
    const QString source = registerKey(document.DBSOURCE);
    const BorrowedTable references("REFERENCE", source);
    database::RecordSet rows(*references, references.name(),
                             "[DWGNO] = ? AND [SHEETNO] = ? AND [REFDWGNO] = ? AND [REFSHEETNO] = ?",
                             {document.DWGNO, document.SHEETNO, referenced.DWGNO, referenced.SHEETNO});
    if (rows.count() == 0) {
        rows.add();
        rows.set({{u"DWGNO", document.DWGNO},
                  {u"SHEETNO", document.SHEETNO},
                  {u"REFDWGNO", referenced.DWGNO},
                  {u"REFSHEETNO", referenced.SHEETNO}});
    }
    rows.set(u"REFDBSOURCE", sourceOf(referenced));
    // Where a document is referred to is looked up by this; older tables lack it.
    if (rows.has(u"DBSOURCE")) rows.set(u"DBSOURCE", source);
    rows.update();
}

bool ImportRfaReferences(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    const QString list = fnSafeTrim(document.FILEDESC) + ".RFA";
    if (key.DWGNO.isEmpty() || !fnFileExists(list) || !isReferenceList(list)) return true;
    return attempt("ImportRfaReferences:", [&] {
        // The list may have come with the drawing, from outside. A long one would hold up everybody.
        constexpr qsizetype most = 5000;
        const bool isRead = files::size(list) <= 4 << 20;
        QStringList lines = isRead ? files::readLines(list, files::Letters::OfCountry) : QStringList();
        lines.removeDuplicates();
        if (!isRead || lines.size() > most) throw Failure("No drawing refers to so many documents: " + list);
        const QString source = registerKey(key.DBSOURCE);
        const BorrowedTable table("REFERENCE", source);
        const bool tellsSource = table->catalogue().column(table.name(), "DBSOURCE").has_value();
        const ListedDocuments listed(key, lines);
        QMap<QString, database::Values> rows;  // each document once
        for (const QString& line : std::as_const(lines)) {
            const DocKey one = listed.named(line);
            if (one.DWGNO.isEmpty()) continue;
            database::Values& row = rows[matchKey(one.DWGNO, one.SHEETNO)];
            row = {key.DWGNO, key.SHEETNO, one.DWGNO, one.SHEETNO, sourceOf(one)};
            if (tellsSource) row.append(source);
        }
        database::Transaction whole(*table);
        table->execute("DELETE FROM " + table.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                       {key.DWGNO, key.SHEETNO});
        addRows(table,
                "[DWGNO],[SHEETNO],[REFDWGNO],[REFSHEETNO],[REFDBSOURCE]" +
                    QString(tellsSource ? ",[DBSOURCE]" : ""),
                rows.values());
        whole.commit();
    });
}
