#include <QCommandLineParser>
#include <QFileInfo>
#include <QGuiApplication>
#include <QRegularExpression>
#include <cstdio>

#include "config/doc_value.h"
#include "foundation/passwords.h"
#include "newdataset/data_set.h"
#include "newdataset/drawing/central_files.h"
#include "newdataset/password_prompt.h"
#include "newdataset/places.h"
#include "newdataset/sample/sample.h"
#include "newdataset/workstation.h"
#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/lock.h"
#include "platform/values/failure.h"
#include "platform/values/plain_letters.h"
#include "platform/values/values.h"
#include "startup/workstation.h"

namespace {

const QString usualFolder = QStringLiteral("C:\\Vellumark");

/// The local folder that this workstation has already; it goes on serving all its data sets. A desktop
/// program that was started too early has written the name of one without a database, which doesn't count.
QString presentLocalFolder() {
    if (!files::exists(localCfgFile())) return {};
    const QString folder = files::readLines(localCfgFile()).value(0);
    return files::exists(folder + '\\' + databaseFileName(LogicalDb::Desktop)) ? folder : QString();
}

/// Everybody's documents are entered below it just as it is written here, and compared with how others write
/// it.
void requirePlainPath(const QString& folder) {
    static const QRegularExpression plain(R"(^([A-Za-z]:|\\\\[^\\/:]+\\[^\\/:]+)(\\[^\\/:]+)*$)");
    if (!plain.match(folder).hasMatch())
        throw Failure(
            "Write the folder with its drive, in quotation marks and without a backslash at its end, "
            "as in --folder 'S:\\Office'. This one came as " +
            folder);
}

void requireDrive(const QString& folder) {
    const QString drive = folder.left(2);
    if (files::folderExists(drive + '\\')) return;
    if (files::isSilent(drive.left(1))) throw Failure("Drive " + drive.left(1) + " doesn't answer.");
    const QFileInfo link(files::driveFolder(drive[0]));
    if (link.isSymLink())
        throw Failure("Drive " + drive.left(1) + " leads to " + link.symLinkTarget() +
                      ", and there is no such folder. Make it, or connect the share that it is on.");
    throw Failure("There is no drive " + drive.left(1) + ". Make a folder or a link of that letter in " +
                  qEnvironmentVariable("VELLUMARK_DRIVES", "the folder that VELLUMARK_DRIVES names"));
}

/// Sheets are written once all tables are there. A folder that has some, but whose tables can't be found, is
/// that of an office on a server, or on another one: two registers would go on with the same files.
void requireFreeFolder(Databases& databases, const DataSet& set) {
    if (!files::list(set.centralPath + "\\BORDERS").isEmpty() &&
        !hasTable(databases, set, "CRVDB", "NEWMAIN"))
        throw Failure(
            "There is a data set already in " + set.centralPath + ", and its tables aren't in " +
            (set.onServer() ? "that server's database" : set.dataPath) +
            ". To let this workstation work with it, give the command that made it with --join. A new "
            "one needs another folder.");
}

void make(const DataSet& set, const QString& password, bool sample = false, const QString& project = {}) {
    // A name stands for one data set. Who begins anew in its place has deleted the first.
    if (const auto before = offeredBefore(set); before && !values::same(before->central, set.centralPath))
        agreeToReplace(set, *before);
    Databases databases(set);
    if (set.onServer()) (void)databases.connection("CRVDB");  // one that refuses leaves nothing behind
    requireFreeFolder(databases, set);
    createFolders(set);
    const files::Lock alone(set.dataPath);  // one that is being made looks like one that was interrupted
    databases.create();
    findApplications(databases);
    writeCentralFiles(set);
    addManager(databases, password);
    if (sample) fillSample(databases, set, project);
    markVersion(databases);
    joinDataSet(databases, set, {});
}

/// As it is shown: rows may hold breaks, and signs that a terminal takes for commands.
QString shown(const QString& folder) {
    return withoutHidden(folder).simplified();
}

/// Asks whether rows that lead to the place of the original, or to an earlier one, are to lead to this one.
void agreeToCorrect(const DataSet& set, const QStringList& former) {
    QString question = "The documents of this data set are entered in\n";
    for (const QString& place : former)
        question +=
            "  " + shown(place) + (files::folderExists(place) ? "\n" : "  (can't be reached from here)\n");
    question +=
        "and their folders are also here, in\n  " + set.centralPath +
        "\nIf this is a copy, or the office has moved here, let its documents lead here. That changes them "
        "for everybody who works with this data set.\n";
    if (set.onServer())
        question +=
            "For a copy, the database on the server has to be a copy too: the original would lose its "
            "documents.\n";
    question +=
        "If people still reach this very folder by the other name, answer no, and use that name here too.\n"
        "Let them lead here (yes or no)? ";
    if (!askYes(question)) throw Failure("Nothing was changed, and this workstation doesn't work with it.");
}

/// Completing half a copy would give it empty registers, and look like success.
void agreeToEmptyTables(Databases& databases, const DataSet& set) {
    const QStringList lost = lostTables(databases, set);
    if (lost.isEmpty()) return;
    if (!askYes("This data set has lost\n  " + lost.join("\n  ") +
                "\nIf it was copied or restored, answer no, and bring the rest of it first.\n"
                "Go on with these empty (yes or no)? "))
        throw Failure("Nothing was changed, and this workstation doesn't work with it.");
}

/// What an earlier version made gets what this one has more.
void join(const DataSet& set) {
    Databases databases(set);
    requireDataSet(databases, set);
    const auto before = offeredBefore(set);
    if (before && isAnother(databases, set)) agreeToReplace(set, *before);
    const Places places = placesOf(databases, set);
    // Early versions took any path, and an office that has begun with one goes on with it.
    if (!places.hasOwn && !(before && before->central == set.centralPath))
        requirePlainPath(set.centralPath.section('\\', 0, -2));
    agreeToEmptyTables(databases, set);
    if (!places.former.isEmpty()) agreeToCorrect(set, places.former);

    createFolders(set);
    const files::Lock alone(set.dataPath);  // after an update many join at the same time
    databases.complete();
    correctPlaces(databases, set, places.former);
    addMissingTypes(databases);
    if (!offersAny(databases)) findApplications(databases);
    writeCentralFiles(set);
    markVersion(databases);
    joinDataSet(databases, set, before);
    if (places.elsewhere.isEmpty()) return;
    std::printf("Some documents lie outside %s. Who changes them here changes these very files:\n",
                qUtf8Printable(set.centralPath));
    for (const QString& folder : places.elsewhere) std::printf("  %s\n", qUtf8Printable(shown(folder)));
}

/// Remote working goes by the files' times, so what both data sets have must be the very same file.
void takeOverFiles(const QString& from, const QString& to) {
    for (const QString& name : files::list(to))
        if (files::exists(from + '\\' + name)) files::copy(from + '\\' + name, to + '\\' + name);
    for (const QString& name : files::folders(to)) takeOverFiles(from + '\\' + name, to + '\\' + name);
}

void run(const QCommandLineParser& options) {
    const QString folder = options.value("folder"), server = options.value("server"),
                  present = presentLocalFolder();
    const bool sample = options.isSet("sample");
    if (!options.isSet("join")) requirePlainPath(folder);
    if (folder.mid(1, 1) == u":") requireDrive(folder);
    const QString name =
        options.isSet("name") || !sample ? options.value("name") : QStringLiteral("Hollin & Marsh");

    DataSet set = DataSet::in(folder, server.isEmpty() ? name : name + ", server");
    set.server = server;
    if (!folder.startsWith("C:", Qt::CaseInsensitive)) {
        // Others work with it too, and working copies and temporary files are each workstation's own.
        const DataSet own = DataSet::in(usualFolder, {});
        set.localPath = own.localPath;
        set.temp = own.temp;
    }
    if (!present.isEmpty()) set.localPath = present;
    const bool joins = options.isSet("join");
    if (joins)
        join(set);
    else
        make(set, sample ? QStringLiteral("sample") : askPassword("Password for the user MANAGER: "), sample);
    if (sample && !joins && server.isEmpty()) {
        // Where the office can't be reached, the workstation falls back to a small data set of its own.
        // It is also the portable one for remote working.
        DataSet own = DataSet::in(set.localPath + "\\Own", name + ", local");
        own.localPath = set.localPath;
        make(own, "sample", true, "Ferry Bridge");
        for (const char* below : {"\\Projects", "\\OLDIDG", "\\Scans"})
            takeOverFiles(set.centralPath + below, own.centralPath + below);
    }
    if (present.isEmpty()) chooseDataSet(set);
    const QString done = !joins ? "Made the data set"
                         : isChosen(set, {set.centralPath, set.dataPath, set.server})
                             ? "This workstation works with the data set"
                             : "This workstation goes on with the one that it had. Its log-on also offers";
    std::printf("%s \"%s\" in %s\n", qUtf8Printable(done), qUtf8Printable(set.name),
                qUtf8Printable(set.centralPath));
}

void setPassword(Databases& databases, const QString& user) {
    const QString stored = fnScramblePassword(askPassword("Password for the user " + user + ": "));
    if (databases.connection("CRVDB").execute("UPDATE [NAMESTBL] SET [Password] = ? WHERE [Name] = ?",
                                              {stored, user}) == 0)
        throw Failure("There is no user named " + user);
    std::printf("The password of %s has been set.\n", qUtf8Printable(user));
}

}  // namespace

int main(int argc, char** argv) {
    // It draws, but shows nothing.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication program(argc, argv);
    usePlainLetters();
    QCoreApplication::setApplicationVersion(VELLUMARK_VERSION);
    QCommandLineParser options;
    options.setApplicationDescription("Makes a data set and lets this workstation work with it.");
    options.addHelpOption();
    options.addVersionOption();
    options.addOptions(
        {{"folder", "Where it goes.", "folder", usualFolder},
         {"name", "What the log-on window calls it.", "name", "Documents"},
         {"server", "Keeps its databases on a server.", "connection string"},
         {"password", "Makes nothing; asks for a user's new password in the data set there.", "user"},
         {"join", "Lets a further workstation work with the data set that is there."},
         {"check", "Makes nothing; ends with 0 if the data set there has the present schema."},
         {"sample", "Fills it with an office's documents, for people to try."}});
    options.process(program);
    files::leaveOutSilentDrives();  // a laptop gets its data set also where the office is out of reach
    try {
        DataSet present = DataSet::in(options.value("folder"), {});
        present.server = options.value("server");
        Databases databases(present);
        if (options.isSet("check")) return isCurrent(databases) ? 0 : 1;
        if (!options.isSet("password")) {
            run(options);
            return 0;
        }
        requireDataSet(databases, present);
        setPassword(databases, options.value("password"));
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(withoutHidden(failure.description())));
        return 1;
    }
    return 0;
}
