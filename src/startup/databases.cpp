#include "startup/databases.h"

#include <QRegularExpression>

#include "foundation/connections.h"
#include "foundation/file_helpers.h"
#include "foundation/logs.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "platform/database/reach.h"
#include "platform/files/away.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/files/private.h"
#include "platform/settings/installation.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "startup/data_sets.h"
#include "startup/programs_in_use.h"
#include "startup/state.h"
#include "startup/workstation.h"

namespace {

/// Why the program can't go on. It is told once the pointer no longer shows that the program is busy.
struct Stop {
    std::function<void()> tell;
};

[[noreturn]] void missing(const QString& text, const QString& title = ask::productName) {
    throw Stop{[=] {
        ask::message(text, ask::Icon::Critical, title);
        if (!glb_strUserName.isEmpty()) WriteLastUserFile();
    }};
}

bool holdsPassword(const QString& provider) {
    static const QRegularExpression keyword(QStringLiteral(R"((^|;)\s*(PWD|PASSWORD)\s*=)"),
                                            QRegularExpression::CaseInsensitiveOption);
    return provider.contains(keyword);
}

void logReadable(const QString& file) {
    WriteErrorLog("OpenDatabases", Failure(file + " holds a password, and other accounts can read it"));
}

void readProviderFile() {
    const QStringList lines = fnFileExists(providerFile()) ? files::readLines(providerFile()) : QStringList();
    const QString provider = lines.value(0);
    if (holdsPassword(provider) && !files::makePrivate(providerFile())) logReadable(providerFile());
    if (!provider.isEmpty()) glb_strProvider = provider;
    // A line that is not there leaves what an earlier reading gave.
    if (lines.size() > 1) glb_strWildcard = lines[1];
    if (lines.size() > 2) glb_strWildChar = lines[2];
    if (lines.size() > 3) glb_strDateFormat = lines[3];

    if (glb_strProvider.isEmpty()) glb_strProvider = "Microsoft.Jet.OLEDB.4.0";
    if (glb_strWildcard.isEmpty()) glb_strWildcard = "%";
    if (glb_strWildChar.isEmpty()) glb_strWildChar = "_";
    if (glb_strDateFormat.isEmpty())
        glb_strDateFormat = provider.contains("SQL", Qt::CaseInsensitive) ? "MM/DD/YYYY" : "DD/MM/YYYY";
    if (values::same(glb_strDateFormat, u"AUTO"))
        glb_strDateFormat = singleDatabase() ? "MM/DD/YYYY" : "DD/MM/YYYY";
    glb_strDateDelim = singleDatabase() ? "'" : "#";
}

/// Where a workstation whose desktop database nobody may write to keeps its own.
const QString ownCopy = QStringLiteral("C:\\VmTemp\\Desk2000.mdb");

void protectSettings(const QStringList& programs) {
    const QString local = glb_strLocalPath.trimmed() + '\\';
    own_settings::lieAt({localCfgFile(), providerFile(), databaseFile(LogicalDb::Desktop), ownCopy,
                         local + "MAILPROFILES.INI", local + "MAILCLIENT.INI", local + "VMREPORT.EXE"},
                        glb_strCentralPath.trimmed(), programs);
}

void placeDatabases() {
    for (const LogicalDb which : {LogicalDb::Main, LogicalDb::Archive, LogicalDb::Scan, LogicalDb::Parts,
                                  LogicalDb::Log, LogicalDb::Equipment, LogicalDb::Submissions})
        setDatabaseFile(which, glb_strDataPath.trimmed() + "\\" + databaseFileName(which));
    const QString local = glb_strLocalPath.trimmed() + '\\';
    setDatabaseFile(LogicalDb::Desktop, local + databaseFileName(LogicalDb::Desktop));
    protectSettings({});
}

/// Opens a connection; what the database says when it refuses is for the person to pass on.
void connect(const QString& name, const std::function<void()>& open) {
    try {
        open();
    } catch (const Failure& failure) {
        QStringList lines = {"An error occurred connecting to the " + name + " Database",
                             "Vellumark Reported " + QString::number(failure.number()),
                             database::reasonOf(failure)};
        if (failure.number() == database::errors::providerNotFound)
            lines += "This error normally means MDAC is not installed correctly";
        lines += "If the Data Provider reported errors then they are listed below";
        if (const auto* const error = dynamic_cast<const database::Error*>(&failure))
            for (const auto& report : error->reports())
                lines += QString::number(report.number) + "-" + report.description;
        throw Stop{[text = lines.join("\r\n")] { ask::message(text, ask::Icon::Critical); }};
    }
}

void openDesktopDatabase() {
    const QString file = databaseFile(LogicalDb::Desktop);
    if (!fnFileExists(file))
        missing(
            "Main DESKTOP2000 Desktop Database Missing\r\nCheck your Local Configuration\r\n\r\n"
            "There is no " +
            files::native(file));
    connect("Desktop DESKTOP2000", [&file] {
        if (files::readOnly(file)) {
            const own_settings::Writing own;
            if (!fnFileExists(ownCopy)) subFileCopy(file, ownCopy, true, false);
            setDatabaseFile(LogicalDb::Desktop, ownCopy);
        }
        if (!protectStoredPasswords(openedConnectionTo(LogicalDb::Desktop))) logReadable(file);
        protectSettings(programsInUse());
    });
}

/// Whoever travels chooses his laptop's data set in the log-on window, which doesn't come up without the one
/// that he used last.
bool turnsToAnother() {
    if (!DoesTableExist("DESKTOP", "DATASET2K")) return false;
    const QString missing = FindDataSet(glb_strCentralPath, glb_strDataPath, glb_strDbKind);
    for (const QString& name : LoadDataSetList(missing)) {
        const DataSetRecord other = LoadDataset(name);
        if (other.DATAPATH.isEmpty() || values::same(other.DATAPATH.trimmed(), glb_strDataPath.trimmed()) ||
            !fnFileExists(other.DATAPATH.trimmed() + '\\' + databaseFileName(LogicalDb::Main)))
            continue;
        if (!ask::confirmed("The data set " + (missing.isEmpty() ? glb_strCentralPath.trimmed() : missing) +
                                " can't be reached\r\nWork with " + name + " from the next start on ?",
                            ask::Icon::Exclamation, ask::productName, 2))
            continue;
        UseDataSet(other);
        return true;
    }
    return false;
}

/// Without its main database a workstation falls back to the data set of its own, when it has one.
void mainDatabaseMissing(const QString& reason) {
    const DataSetRecord local = LoadLocalDataset();
    if (!local.DATAPATH.isEmpty()) {
        ask::message(
            "The DataSet you were logged into is no longer accessible\r\n"
            "so a local data set has been located\r\n"
            "Vellumark has now reconfigured to a local Data Set\r\n"
            "You will now need to restart Vellumark !",
            ask::Icon::Exclamation);
        UseDataSet(local);
        return;
    }
    if (turnsToAnother()) return;
    const QString text =
        "Main CRVDB Database Missing or unable to connect to\r\n"
        "This usually means your local settings are set incorrectly\r\n" +
        (reason.isEmpty() ? "or the office's share is not connected. Nothing was found at\r\n" +
                                databaseFile(LogicalDb::Main)
                          : reason);
    const QString configuration = glb_strProgPath + "\\Oxbend.Exe";
    if (!fnFileExists(configuration))
        ask::message(text, ask::Icon::Critical, "Unable to Continue");
    else if (ask::confirmed(text + "\r\nCheck your Local Configuration (Y/N) ?", ask::Icon::Critical,
                            "Unable to Continue"))
        RunProgramAndWait({configuration, {}});
}

void openMainDatabase() {
    QString reason;
    if (!fnFileExists(databaseFile(LogicalDb::Main), &reason))
        throw Stop{[reason] { mainDatabaseMissing(reason); }};
    if (!singleDatabase()) return connect("main CRVDB", [] { openedConnectionTo(LogicalDb::Main); });
    try {
        connect("Main SQL Server", [] {
            auto& server = connectionTo(LogicalDb::Main);
            server.setDialect({glb_strWildcard, glb_strDateFormat, glb_strDateDelim});
            server.open(glb_strProvider, settings::serverLogin(), settings::databasePassword());
        });
    } catch (const Stop& stop) {
        throw Stop{[stop] {
            if (!turnsToAnother()) stop.tell();
        }};
    }
}

void requireOtherDatabases() {
    const auto there = [](LogicalDb which) { return fnFileExists(databaseFile(which)); };
    if (!there(LogicalDb::Archive)) missing("Main ARCHDB Database Missing\r\nCheck your Local Configuration");
    if (!there(LogicalDb::Parts)) missing("Main ZIZIDIZ Database Missing", "Unable to Continue");
    if (!there(LogicalDb::Log)) missing("Main CRVLOG Database Missing", "Unable to Continue");
    if (fnFileExists(glb_strCentralPath.trimmed() + "\\PLINTH.DAT")) {
        if (!there(LogicalDb::Equipment)) missing("Main PLINTH Database Missing", "Unable to Continue");
        glb_blnPlinthDbFound = true;
    }
    if (!there(LogicalDb::Scan)) missing("Main SCAN Database Missing\r\nCheck your Local Configuration");
}

}  // namespace

void OpenDatabases() {
    try {
        const waits::Busy busy;
        readProviderFile();
        placeDatabases();
        openDesktopDatabase();
        waits::paint();
        openMainDatabase();
        if (!singleDatabase()) requireOtherDatabases();
        files::expectFolder(glb_strCentralPath.trimmed());
    } catch (const Stop& stop) {
        stop.tell();
        throw EndProgram();
    }
}

bool protectStoredPasswords(database::Connection& desktop) {
    bool any = false;
    quietly([&] {  // an older workstation has no such table
        auto row = desktop.read("SELECT [PROVIDER] FROM [DATASET2K]");
        while (row.next()) any |= holdsPassword(row.text(0));
    });
    if (!any) return true;
    // The journal's files get the rights of the database when they are made.
    bool done = true;
    for (const char* end : {"", "-wal", "-shm"}) done &= files::makePrivate(desktop.source() + end);
    return done;
}

QString providerFile() {
    return glb_strLocalPath.trimmed() + "\\Provider.Cfg";
}

bool fnSaveProvider(const QString& provider, const QString& wildcard, const QString& wildChar,
                    const QString& dateFormat) {
    try {
        // A file that is replaced keeps its rights, so the password is never readable, not for a moment.
        if (holdsPassword(provider))
            files::writePrivate(providerFile(),
                                fnFileExists(providerFile()) ? files::read(providerFile()) : QByteArray());
        const own_settings::Writing own;
        files::writeLines(providerFile(), {provider, wildcard, wildChar, dateFormat});
        return true;
    } catch (const Failure& failure) {
        WriteErrorLog("fnSaveProvider", failure, "Couldn't save provider file");
        return false;
    }
}
