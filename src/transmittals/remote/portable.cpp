#include "transmittals/remote/portable.h"

#include <QRegularExpression>

#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "parts/catalogue.h"
#include "platform/ask/ask.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "register/read.h"
#include "register/receipts.h"
#include "register/remote.h"

namespace {

constexpr const char* registers[] = {"MAIN", "SCAN", "ARCH"};

bool liesIn(const QString& path, const QString& folder) {
    return !folder.isEmpty() && path.startsWith(fnAddBackslash(folder), Qt::CaseInsensitive);
}

}  // namespace

Portable::Portable(DataSetRecord dataSet, StatusLine& status)
    : m_dataSet(std::move(dataSet)), m_status(status) {}

bool Portable::isHost() const {
    if (singleDatabase()) return values::same(m_dataSet.PROVIDER, glb_strProvider.trimmed());
    return m_dataSet.DATABASE.contains("ACCESS", Qt::CaseInsensitive) &&
           values::same(fnAddBackslash(m_dataSet.DATAPATH), fnAddBackslash(glb_strDataPath.trimmed()));
}

bool Portable::fnRW_ConnectPortable(const QString& source) {
    const QString key = registerKey(source);
    if (m_open.contains(key)) return true;
    m_status.show("Connecting to External Data Set");
    std::unique_ptr<database::Connection> connection;
    if (!m_dataSet.DATABASE.isEmpty() && !isHost()) {
        const waits::Busy busy;
        connection = OpenConnection(m_dataSet, *databaseOfAlias(key));
    }
    m_status.show(connection ? QString() : "Failed to Connect");
    if (!connection) return false;
    m_open[key] = std::move(connection);
    return true;
}

database::Connection& Portable::operator[](const QString& source) {
    if (!fnRW_ConnectPortable(source))
        throw Failure("The " + registerKey(source) + " register of the portable data set can't be opened");
    requireReachable();
    return *m_open.at(registerKey(source));
}

void Portable::requireReachable() const {
    // A file that is open can still be read from memory when its drive has gone.
    for (const auto& [key, connection] : m_open)
        if (!connection->isOpen() ||
            (connection->kind() == database::Kind::File && !files::exists(connection->source())))
            throw Failure("The portable data set can no longer be reached");
}

std::optional<DocRecord> Portable::read(const DocKey& document) {
    return fnRW_ReadRdb(document.DWGNO, document.SHEETNO, document.DBSOURCE, (*this)[document.DBSOURCE]);
}

QStringList Portable::sessions() {
    QStringList names;
    for (const char* source : registers) {
        if (!fnRW_ConnectPortable(source)) continue;
        m_status.show("Loading Remote Sessions");
        names += fnRW_LoadRemoteSessions((*this)[source], source);
        m_status.show({});
    }
    return names;
}

QList<DocRecord> Portable::documentsOf(const QString& session) {
    QList<DocRecord> documents;
    for (const char* source : registers) {
        if (!fnRW_ConnectPortable(source)) continue;
        for (const DocKey& key : fnRW_LoadRemoteSessionDocs(session, (*this)[source], source))
            if (const auto document = read(key)) documents.append(*document);
    }
    return documents;
}

QList<DocKey> Portable::usedSince(const QDateTime& begun) const {
    QList<DocKey> keys;
    const auto add = [&](const QString& alias, const QString& table, const Condition& wanted) {
        quietly([&] {
            const auto there = OpenConnection(m_dataSet, *databaseOfAlias(alias));
            if (!there) return;
            auto row = there->read("SELECT DISTINCT [DWGNO],[SHEETNO] FROM [" +
                                       OpenRWDBTable(table, alias, *there) + "] WHERE " + wanted.text,
                                   wanted.values);
            while (row.next()) keys.append({row.text(0).trimmed(), row.text(1).trimmed(), {}});
        });
    };
    // Not his diary that he has only opened or printed there.
    add("LOGDB", "LOGTBL",
        {"[ETIME] >= ? AND [REASON] NOT LIKE 'PRINT' AND [OPERATION] NOT LIKE 'VIEW%'", {begun}});
    const TableQuestion received = receiptsOfDocuments();
    add(received.alias, received.table,
        Condition{"[received] >= ?", {begun}} && Condition{received.condition, received.values});
    return keys;
}

QList<PartsListRow> Portable::partsListOf(const DocKey& sheet) const {
    const QString alias = partsAlias(sheet.DBSOURCE);
    const auto parts = OpenConnection(m_dataSet, *databaseOfAlias(alias));
    if (!parts) return {};
    const BorrowedTable lists(OpenRWDBTable("PARTSLISTBL", alias, *parts), *parts);
    return parts->catalogue().table(lists.name()) ? GetPartsListRows(lists, sheet) : QList<PartsListRow>();
}

void Portable::deletePartsList(const DocKey& sheet) {
    // A drawing may have the number of its scan, and with it one list.
    if (registerKey(sheet.DBSOURCE) == u"SCAN" && read({sheet.DWGNO, sheet.SHEETNO, "MAIN"})) return;
    const QString alias = partsAlias(sheet.DBSOURCE);
    const auto parts = OpenConnection(m_dataSet, *databaseOfAlias(alias));
    if (!parts) return;
    const BorrowedTable lists(OpenRWDBTable("PARTSLISTBL", alias, *parts), *parts);
    if (parts->catalogue().table(lists.name()))
        parts->execute("DELETE FROM " + lists.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                       {sheet.DWGNO, sheet.SHEETNO});
}

QList<PartRec> Portable::partsNamed(const QStringList& partNos) const {
    QList<PartRec> found;
    const QString alias = partsAlias("MAIN");
    const auto parts = partNos.isEmpty() ? nullptr : OpenConnection(m_dataSet, *databaseOfAlias(alias));
    if (!parts) return found;
    const BorrowedTable catalogue(OpenRWDBTable("PARTS", alias, *parts), *parts);
    if (!parts->catalogue().table(catalogue.name())) return found;
    for (const QString& partNo : partNos) found += findParts(catalogue, columnIs("PARTNO", partNo));
    return found;
}

/// Whoever made the data set may have had other files of this computer in mind than its documents.
bool Portable::mayLieAt(const QString& path) {
    const QString folder = files::folderExists(path) ? path : SplitPath(path).folder;
    for (const QString& file : files::set(path))
        if (!files::leadsInto(folder, file)) return false;
    if (files::leadsInto(centralFolder(), folder)) return true;
    const QString real = QFileInfo(files::native(folder)).canonicalFilePath();
    const QString place = real.isEmpty() ? folder : files::system(real);
    if (!m_otherPlaces.contains(place))
        m_otherPlaces[place] =
            ask::confirmed("The portable data set names files outside its own folder, in\r\n" + place +
                               "\r\n\r\nDoes it keep its documents there ?",
                           ask::Icon::Exclamation, ask::productName, 2);
    return m_otherPlaces[place];
}

QString Portable::checkedPath(const QString& path) {
    const QString checked = fnSafeTrim(path);
    if (checked.isEmpty()) return checked;
    const QString plain = files::system(files::native(checked));
    const auto within = [&](const QString& folder) {
        return !folder.isEmpty() && liesIn(plain + '\\', files::system(files::native(folder)));
    };
    const bool climbs = QString(checked).replace('/', '\\').split('\\').contains("..");
    if (climbs || (within(glb_strCentralPath.trimmed()) && !within(centralFolder())) || !mayLieAt(checked))
        throw Failure("The portable data set names a place that isn't its own: " + checked);
    return checked;
}

QString withoutPassword(QString provider) {
    static const QRegularExpression password(
        QStringLiteral(
            R"(((?:PWD|PASSWORD)\s*=\s*)(?:\{(?:[^}]|\}\})*+\}|"(?:[^"]|"")*+"|'(?:[^']|'')*+'|[^;]*))"),
        QRegularExpression::CaseInsensitiveOption);
    return provider.replace(password, QStringLiteral("\\1********"));
}
