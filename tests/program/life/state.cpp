#include "program/life/state.h"

#include <QDirIterator>

#include "docfiles/outdated_files.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "register/doc_key_list.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"

namespace life {

namespace {

struct Table {
    const char *name, *number, *sheet;
    QStringList registers;
};

const QList<Table>& tablesOfDocuments() {
    static const QStringList all = {"MAIN", "ARCH", "SCAN"};
    static const QList<Table> tables = {{"HISTORY", "DWGNO", "SHEETNO", all},
                                        {"DEVHISTORY", "DWGNO", "SHEETNO", all},
                                        {"DISTRIBUTION", "DWGNO", "SHEETNO", all},
                                        {"FOLDERTBL", "FDWGNO", "FSHEETNO", all},
                                        {"REFERENCE", "DWGNO", "SHEETNO", all},
                                        {"TREEGROUP", "DWGNO", "SHEETNO", all},
                                        {"SECURITYTBL", "DWGNO", "SHEETNO", {"MAIN"}},
                                        {"PARTSLISTBL", "DWGNO", "SHEETNO", {"PARTSDB", "ARCHDB"}},
                                        {"PUBLISHTAG", "DWGNO", "SHEETNO", {"MAIN"}},
                                        {"PUBLISHREQUEST", "DWGNO", "SHEETNO", {"MAIN"}},
                                        {"EQUIPMENT", "DWGNO", "SHEETNO", {"PLINTHDB"}}};
    return tables;
}

QList<State::Row> read(const Table& table, const QString& source) {
    QList<State::Row> rows;
    const BorrowedTable borrowed(table.name, source);
    auto row = borrowed->read("SELECT * FROM " + borrowed.quoted());
    while (row.next()) {
        State::Row one;
        for (int column = 0; column < row.columns(); ++column) {
            const QString name = row.name(column).toUpper(), value = fnSafeTrim(row.text(column));
            if (name == QLatin1String(table.number))
                one.number = value;
            else if (name == QLatin1String(table.sheet))
                one.sheet = value;
            else if (name != u"ID")
                one.fields[name] = value;
        }
        if (!one.number.isEmpty()) rows.append(one);  // equipment may stand on no drawing
    }
    std::sort(rows.begin(), rows.end());
    return rows;
}

void readRecords(State& state, const QString& kind, const char* table, const QString& key) {
    const BorrowedTable borrowed(table, kind == u"part " ? "PARTSDB" : "PLINTHDB");
    auto row = borrowed->read("SELECT * FROM " + borrowed.quoted());
    while (row.next()) {
        auto& fields = state.records[kind + fnSafeTrim(row.text(key)).toUpper()];
        for (int column = 0; column < row.columns(); ++column)
            fields[row.name(column).toUpper()] = fnSafeTrim(row.text(column));
    }
}

QString allOf(const database::Reader& row) {
    QStringList texts;
    for (int column = 0; column < row.columns(); ++column) texts += row.text(column);
    return texts.join(", ");
}

}  // namespace

State State::of(const QStringList& folders) {
    State state;
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        const BorrowedTable documents("NEWMAIN", source);
        auto row = documents->read("SELECT * FROM " + documents.quoted());
        const DocMembers members = membersOf(row);
        while (row.next()) state.documents.append(documentOf(row, source, members));
    }
    for (const Table& table : tablesOfDocuments())
        for (const QString& source : table.registers)
            state.tables[QString(table.name) + ' ' + source] = read(table, source);
    readRecords(state, "part ", "PARTS", "PARTNO");
    readRecords(state, "item ", "EQUIPMENT", "ITEM");
    const BorrowedTable inspections("HISTORY", "PLINTHDB");
    auto inspection = inspections->read("SELECT * FROM " + inspections.quoted());
    while (inspection.next()) state.inspections += allOf(inspection);
    // Somebody may choose another format for what he sends again with the rest.
    for (const auto& [table, columns] :
         {std::pair("TRANSTBL", "*"), {"TRANSENTRIES", "[Transid],[Dwgno],[Sheetno]"}}) {
        const BorrowedTable transmittals(table, "CRVDB");
        auto sent = transmittals->read(QString("SELECT %1 FROM ").arg(columns) + transmittals.quoted() +
                                       " WHERE [Commited] <> 0");
        while (sent.next()) state.sent += allOf(sent);
    }
    auto row = desktopDb().read("SELECT [DWGNO],[SHEETNO],[DBSOURCE],[SELECTED] FROM [DESKTABLE0]");
    while (row.next())
        state.tray.append(
            {{fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), fnSafeTrim(row.text(2))}, row.boolean(3)});
    const BorrowedTable mail("MAILTBL", "CRVDB");
    auto message = mail->read("SELECT [ID],[Attachment] FROM " + mail.quoted());
    while (message.next()) state.messages[message.text(0)] = ParseDocList(message.text(1)).keys();
    for (const QString& folder : folders) {
        QDirIterator found(files::native(folder), QDir::Files, QDirIterator::Subdirectories);
        while (found.hasNext()) {
            const QString path = found.next();
            const bool isDatabase = path.contains(".MDB", Qt::CaseInsensitive);
            // A spy may have put a link to an endless device there.
            if (QFile file(path);
                !isDatabase && found.fileInfo().isFile() && file.open(QIODevice::ReadOnly)) {
                state.files[path] = file.readAll();
                state.lastWrite[path] = found.fileInfo().lastModified();
            }
        }
    }
    state.readPlots();
    if (!folders.isEmpty()) state.surroundings = surroundingsOf(folders);
    return state;
}

void State::readPlots() {
    // What else has a document's name, here or on a laptop, is no drawing of ours. A .PDF may be the
    // document.
    QSet<QString> own, names;
    for (const DocRecord& document : documents) {
        own += GetFileNameOfPath(document.DWGFILE).toLower();
        names += GetFileNameOfPath(document.FILEDESC).toLower();
    }
    for (const QString& path : files.keys())
        for (const char* type : {"TXT", "DWG"}) {
            const QString drawing = path.chopped(3) + type, name = QFileInfo(drawing).fileName().toLower();
            if (!path.endsWith(".PDF", Qt::CaseInsensitive) || !files.contains(drawing) ||
                (names.contains(name.chopped(4)) && !own.contains(name)))
                continue;
            quietly([&] {  // a spy may have put links there
                if (const Plot plot = plotOf(drawing); !plot.path.isEmpty() && !plot.isEarlier)
                    plots[drawing] = ::files::read(plot.path);
            });
        }
}

const DocRecord* State::find(const DocKey& key) const {
    const auto found =
        std::ranges::find_if(documents, [&](const DocRecord& one) { return GetDocKey(one) == key; });
    return found == documents.end() ? nullptr : &*found;
}

bool State::sharesFile(const DocRecord& document) const {
    return std::ranges::any_of(documents, [&](const DocRecord& one) {
        return one != document && values::same(one.FILEDESC, document.FILEDESC);
    });
}

QList<State::Row> State::rowsOf(const QString& table, const DocKey& document) const {
    QList<Row> rows;
    for (const Row& row : tables[table + ' ' + document.DBSOURCE])
        if (values::same(row.number, document.DWGNO) && row.sheet == document.SHEETNO) rows.append(row);
    return rows;
}

QSet<QByteArray> State::lines() const {
    static const QRegularExpression written("^#\\d+ by ");
    QSet<QByteArray> lines;
    for (const QByteArray& content : files)
        for (const QByteArray& line : content.split('\n'))
            if (line.startsWith('#') && QString::fromUtf8(line).contains(written)) lines.insert(line);
    return lines;
}

QString signOf(const QByteArray& content) {
    return QString::number(qHash(content, 0), 16).left(8);
}

QString sheetOf(const DocRecord& document) {
    QString number = numberAt(fnSafeTrim(document.DWGNO), document.REVDESCRIPTION, {})
                         .toLower();  // in capitals, a sharp s would be two letters
    // A file whose name tells no revision becomes "X/1", and its next one may come as "X-2".
    if (number.endsWith('/')) number.back() = '-';
    return number + " Sht. " + fnSafeTrim(document.SHEETNO);
}

bool isAway(const DocRecord& document) {
    return isOffline(document) || isOnRemovableMedium(document);
}

bool isInForce(const DocRecord& document) {
    return isInRegister(document, u"MAIN") && isIssued(document);
}

}  // namespace life
