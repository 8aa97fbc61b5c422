#include "lifecycle/away/went_out.h"

#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "foundation/paths.h"
#include "foundation/rows_of.h"
#include "foundation/state.h"
#include "platform/files/content.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "register/document_files.h"
#include "register/read.h"
#include "register/remote.h"

namespace {

const QString ofSession = QStringLiteral(" WHERE [SESSION] = ?"),
              ofDocument = ofSession + " AND [DBSOURCE] = ? AND [DWGNO] = ? AND [SHEETNO] = ?";

/// Data sets from before this was kept get the table when they need it.
void ensureTable(const BorrowedTable& table) {
    using database::Type;
    if (table->catalogue().table(table.name())) return;
    table->catalogue().createTable(table.name(), {{"SESSION", Type::Text, 100},
                                                  {"DBSOURCE", Type::Text, 10},
                                                  {"DWGNO", Type::Text, 30},
                                                  {"SHEETNO", Type::Text, 4},
                                                  {"EXT", Type::Text, 255},
                                                  {"CONTENT", Type::Text, 100}});
}

QString sizeOf(const QString& file) {
    return QString::number(files::size(file)) + ' ';
}

QString keyOf(const DocKey& document) {
    return registerKey(document.DBSOURCE) + '\n' + matchKey(document.DWGNO, document.SHEETNO);
}

QString keyOf(const DocKey& document, const QString& extension) {
    return keyOf(document) + '\n' + matchKey(extension);
}

database::Values valuesOf(const QString& session, const DocKey& document) {
    return {session, registerKey(document.DBSOURCE), document.DWGNO, document.SHEETNO};
}

}  // namespace

QStringList filesOf(const DocRecord& document, files::Look look) {
    QStringList found = files::set(fnSafeTrim(document.FILEDESC), look);
    found.removeIf([](const QString& file) { return values::same(fnGetFileExt(file), u".V_I"); });
    return found;
}

bool beginSession(const QString& name) {
    const files::Lock only(glb_strCentralPath.trimmed() + "\\REMOTE SESSIONS");
    const BorrowedTable table("REMOTEFILES");
    ensureTable(table);
    if (beganThere(name, table)) return false;
    table->execute("INSERT INTO " + table.quoted() + " ([SESSION]) VALUES (?)", {name});
    return true;
}

WentOut::WentOut(QString session) : m_session(std::move(session)) {
    read(ofSession, {m_session});
}

WentOut::WentOut(QString session, const DocKey& document) : m_session(std::move(session)) {
    read(ofDocument, valuesOf(m_session, document));
}

void WentOut::read(const QString& where, const database::Values& values) {
    const BorrowedTable table("REMOTEFILES");
    ensureTable(table);
    auto row = table->read(
        "SELECT [DBSOURCE],[DWGNO],[SHEETNO],[EXT],[CONTENT] FROM " + table.quoted() + where, values);
    while (row.next())
        // Contents have a size and a hash; a time stands alone.
        if (const QString content = row.text(4); !content.isEmpty() && !content.contains(' '))
            m_writtenAt = QDateTime::fromSecsSinceEpoch(content.toLongLong());
        else
            remember({row.text(1), row.text(2), row.text(0)}, row.text(3), content);
}

void WentOut::remember(const DocKey& document, const QString& extension, const QString& content) {
    m_contents.insert(keyOf(document), {});
    if (!content.isEmpty()) m_contents.insert(keyOf(document, extension), content);
}

QDateTime WentOut::begun() const {
    return QDateTime::fromString(m_session.right(11).insert(4, "20"), "ddMMyyyy-HHmm");
}

bool WentOut::has(const DocKey& document) const {
    return m_contents.contains(keyOf(document));
}

bool WentOut::isAsSent(const DocKey& document, const QString& file) const {
    return !hasChanged(document, file);
}

bool WentOut::hasHad(const DocKey& document, const QString& file) const {
    const QString key = keyOf(document, fnGetFileExt(file));
    return m_contents.contains(key) && m_contents.contains(key, files::contentOf(file));
}

bool WentOut::hasOtherSize(const DocKey& document, const QString& file) const {
    const QStringList sent = m_contents.values(keyOf(document, fnGetFileExt(file)));
    const QString size = sizeOf(file);
    return sent.isEmpty() ||
           std::ranges::any_of(sent, [&](const QString& one) { return !one.startsWith(size); });
}

bool WentOut::hasChanged(const DocKey& document, const QString& file) const {
    const QStringList sent = m_contents.values(keyOf(document, fnGetFileExt(file)));
    return hasOtherSize(document, file) || sent != QStringList(sent.size(), files::contentOf(file));
}

WentOut::Changes WentOut::changes(const DocKey& document, const QString& away, const QString& here) const {
    if (has(document)) return {hasChanged(document, away), hasChanged(document, here)};
    const QDateTime sentOut = begun().addSecs(60);
    if (!sentOut.isValid()) return {true, true};  // for all that anybody knows
    const auto since = [&](const QString& file) { return files::modified(file) > sentOut; };
    return {isNewerCopy(away, here) || since(away), isNewerCopy(here, away) || since(here)};
}

WentOut::Contents WentOut::contentsOf(const QStringList& files) {
    Contents contents;
    for (const QString& file : files) contents.append({fnGetFileExt(file), files::contentOf(file)});
    return contents;
}

void WentOut::add(const DocKey& document, const Contents& contents) {
    Contents rows = contents;
    rows.removeIf(
        [&](const auto& one) { return m_contents.contains(keyOf(document, one.first), one.second); });
    if (contents.isEmpty()) rows.emplaceBack();  // it went out all the same

    const BorrowedTable table("REMOTEFILES");
    database::Transaction whole(*table);
    for (const auto& [extension, content] : std::as_const(rows))
        table->execute("INSERT INTO " + table.quoted() +
                           " ([SESSION],[DBSOURCE],[DWGNO],[SHEETNO],[EXT],[CONTENT]) VALUES (?,?,?,?,?,?)",
                       {m_session, registerKey(document.DBSOURCE), document.DWGNO, document.SHEETNO,
                        extension, content});
    whole.commit();
    for (const auto& [extension, content] : std::as_const(rows)) remember(document, extension, content);
}

void WentOut::addWritten(const DocKey& document, const QDateTime& when) {
    const BorrowedTable table("REMOTEFILES");
    table->execute(
        "INSERT INTO " + table.quoted() +
            " ([SESSION],[DBSOURCE],[DWGNO],[SHEETNO],[CONTENT]) VALUES (?,?,?,?,?)",
        valuesOf(m_session, document) + database::Values{QString::number(when.toSecsSinceEpoch())});
    m_writtenAt = when;
}

void WentOut::forget(const DocKey& document) {
    const BorrowedTable table("REMOTEFILES");
    table->execute("DELETE FROM " + table.quoted() + ofDocument, valuesOf(m_session, document));
    const QString key = keyOf(document);
    m_contents.removeIf([&](const std::pair<const QString&, QString&>& one) {
        return one.first == key || one.first.startsWith(key + '\n');
    });
}

void WentOut::forget() {
    const BorrowedTable table("REMOTEFILES");
    table->execute("DELETE FROM " + table.quoted() + ofSession, {m_session});
}
