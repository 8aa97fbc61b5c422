#include "docfiles/backups.h"

#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/clock/clock.h"
#include "platform/database/catalogue.h"
#include "platform/database/connection.h"
#include "platform/database/data_file.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "platform/files/lock.h"
#include "platform/values/values.h"
#include "register/document_marks.h"

namespace {

QString databasePath(const QString& dataPath = glb_strDataPath) {
    return dataPath.trimmed() + "\\BACKDRAW.MDB";
}

QString backupFolder(const QString& centralPath = glb_strCentralPath) {
    return centralPath.trimmed() + "\\BACKDRAW";
}

QString backupBase(const QString& backupNumber) {
    return files::inside(backupFolder(), "B" + backupNumber.trimmed());
}

struct BackupList : database::Connection {
    explicit BackupList(const QString& path = databasePath()) : Connection(database::Kind::File) {
        open(path);
    }
};

bool store(const QString& number, const QString& sheet, const QString& description,
           const QString& backupNumber, const QString& sourceBase, const QString& extension) {
    if (!values::same(sourceBase, workingBase())) requireOfficePlace(sourceBase);
    if (backupNumber.isEmpty() || !fnFileExists(databasePath()) || !fnFileExists(sourceBase + extension) ||
        !MoveFile(sourceBase, backupBase(backupNumber), MoveMode::Copy))
        return false;
    BackupList().execute(
        "INSERT INTO [Backdraw] ([Dwgno],[SHT],[Note],[backdate],[Fdrgno]) VALUES (?,?,?,?,?)",
        {number.trimmed(), sheet.trimmed(), description.trimmed().left(255),
         values::format(clocks::now(), u"dd-mm-yyyy"), backupNumber});
    return true;
}

/// Whoever empties the folder to gain room takes the counter along. The list still has the numbers, and would
/// bring back other drawings by them.
qint64 lastListed() {
    qint64 last = 0;
    if (!fnFileExists(databasePath())) return last;
    BackupList list;
    auto row = list.read("SELECT [Fdrgno] FROM [Backdraw]");
    while (row.next()) last = std::max(last, qint64(values::number(row.text(0))));
    return last;
}

void takeOffList(const QString& number, const QString& sheet, const Backup& backup) {
    BackupList().execute("DELETE FROM [Backdraw] WHERE [DWGNO] = ? AND [SHT] = ? AND [Fdrgno] = ?",
                         {number.trimmed(), sheet.trimmed(), backup.number});
}

}  // namespace

void createBackupStore(const QString& centralPath, const QString& dataPath) {
    files::createFolder(backupFolder(centralPath));
    const QString path = databasePath(dataPath);
    if (!files::exists(path)) database::createFile(path);
    constexpr auto text = database::Type::Text;
    BackupList list(path);
    if (!list.catalogue().table("Backdraw"))
        list.catalogue().createTable("Backdraw", {{"Dwgno", text, 30},
                                                  {"SHT", text, 10},
                                                  {"Note", text, 255},
                                                  {"backdate", text, 10},
                                                  {"Fdrgno", text, 10}});
}

QString GetBackupNumber() {
    QString number;
    const auto draw = [&] {
        const QString counter = backupFolder() + "\\BACKDRAW.DAT";
        files::createFolder(backupFolder());
        const files::Lock lock(counter);
        qint64 next = 1 + (files::exists(counter) ? qint64(values::number(files::readLines(counter).value(0)))
                                                  : lastListed());
        // Nor must a counter that was put back lead onto other backups.
        while (!files::set(backupBase(QString::number(next))).isEmpty()) ++next;
        files::writeLines(counter, {' ' + QString::number(next)});
        number = QString::number(next);
    };
    attempt({}, draw, ask::Icon::Exclamation, "Backup Number failed");
    return number;
}

bool BackupDocFiles(const QString& number, const QString& sheet, const QString& description,
                    const QString& backupNumber, const QString& sourceBase, const QString& extension) {
    bool made = false;
    const auto backUp = [&] {
        made = store(number, sheet, description, backupNumber, sourceBase, extension);
    };
    if (!attempt({}, backUp, ask::Icon::Exclamation, "Backup Not Done")) return false;
    if (made)
        ask::message("Backup Created", ask::Icon::Information, "Vellumark Backup");
    else
        ask::message("Backup file was not created", ask::Icon::Information);
    return made;
}

bool backUpUnasked(const QString& number, const QString& sheet, const QString& description,
                   const QString& sourceBase, const QString& extension) {
    bool made = false;
    const auto backUp = [&] {
        made = store(number, sheet, description, GetBackupNumber(), sourceBase, extension);
    };
    if (fnFileExists(databasePath())) attempt({}, backUp, ask::Icon::Exclamation, "Backup Not Done");
    return made;
}

QList<Backup> backupsOf(const QString& number, const QString& sheet) {
    QList<Backup> backups;
    if (!fnFileExists(databasePath())) return backups;
    BackupList list;
    auto row = list.read("SELECT [Fdrgno],[Note] FROM [Backdraw] WHERE [DWGNO] = ? AND [SHT] = ?",
                         {number.trimmed(), sheet.trimmed()});
    while (row.next()) backups.append({row.text(0).trimmed(), row.text(1).trimmed()});
    std::ranges::sort(backups, {}, [](const Backup& one) { return values::number(one.number); });
    return backups;
}

bool restoreBackup(const QString& backupNumber, const QString& extension) {
    const QString base = backupBase(backupNumber);
    Transfer transfer;
    QStringList restored;
    const auto look = [&] {
        const QStringList markups = markupExtsBeside(base, extension);
        // A plot that is older than its drawing would pass for one that was made for it.
        const auto isOutdated = [&](const QString& file) {
            return values::same(fnGetFileExt(file), u".PDF") &&
                   files::modified(file) < files::modified(base + extension);
        };
        for (const QString& file : files::set(base))
            if (const QString type = fnGetFileExt(file);
                !markups.contains(type.mid(1), Qt::CaseInsensitive) && !isOutdated(file)) {
                transfer.steps.append({file, workingBase() + type});
                restored += type;
            }
    };
    if (!attempt("Restore:", look, ask::Icon::Exclamation)) return false;
    if (restored.isEmpty()) {
        ask::message("The files of this backup could not be found", ask::Icon::Exclamation);
        return false;
    }
    outdatePlot(workingBase() + extension, restored);
    return transferFiles(transfer);
}

void recycleDocBackups(const QString& number, const QString& sheet, const QString& recycled) {
    for (const Backup& backup : backupsOf(number, sheet)) {
        const QString base = backupBase(backup.number);
        if (files::set(base).isEmpty() || MoveFile(base, freeBase(recycled + " BACKUP"), MoveMode::Clear))
            takeOffList(number, sheet, backup);
    }
}

void renumberDocBackups(const QString& number, const QString& sheet, const QString& newNumber) {
    if (fnFileExists(databasePath()))
        BackupList().execute("UPDATE [Backdraw] SET [DWGNO] = ? WHERE [DWGNO] = ? AND [SHT] = ?",
                             {newNumber.trimmed(), number.trimmed(), sheet.trimmed()});
}

void DeleteDocBackups(const QString& number, const QString& sheet) {
    quietly([&] {
        for (const Backup& backup : backupsOf(number, sheet)) {
            takeOffList(number, sheet, backup);
            (void)DeleteFileSet(backupBase(backup.number));
        }
    });
}
