// Every command that touches a document's files, with single calls of the operating system that fail, with
// answers of a server that get lost, with a colleague who draws remarks while files are copied, and with one
// who lets rows and links lead elsewhere meanwhile, or stores in rows what nobody thought of. Whatever
// happens, a few simple rules hold for all of them: see Sweep.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDirIterator>

#include "docfiles/backups.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/kept_reports.h"
#include "docfiles/local_files.h"
#include "docfiles/office_places.h"
#include "foundation/connections.h"
#include "foundation/paths.h"
#include "foundation/status_line.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/batch/plot.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "lifecycle/import/solution.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "lifecycle/revising.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/view_in_place.h"
#include "platform/drawing/formats.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "program/life/chance.h"
#include "program/life/snapshot.h"
#include "program/life/state.h"
#include "register/folders.h"
#include "support/both_kinds.h"
#include "support/changing_rows.h"
#include "support/failing_calls.h"
#include "support/new_seeds.h"
#include "support/portable_data_set.h"
#include "support/scripted_person.h"
#include "support/sending_page.h"
#include "support/strange_rows.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/outbound/copy_out.h"
#include "transmittals/remote/run.h"
#include "transmittals/send/attachments.h"
#include "transmittals/send/run.h"
#include "transmittals/send/sheets.h"

namespace {

using namespace revising;
using failing::Calls, failing::Trouble;

constexpr int oneIn = 17;

/// Documents of the test data set, where files come from, and where they go.
const QString notes = "BR-300-A", issued = "BR-100-B", draft = "BR-200-B", superseded = "BR-200-A",
              scan = "OLD-1", arriving = "C:\\In\\BR-300_01_A", medium = "C:\\Disc", sent = "C:\\Sent\\one";

/// Rows name places in the office's folder. Beside it, the person has files of his own by the same names.
const QString office = "\\Central\\", own = "\\Private\\";
struct Place {
    const char *table, *column;
};
const QList<Place> places = {{"NEWMAIN", "FILEDESC"}, {"PROJECTBL", "PATH"}};

/// Where a colleague's links lead.
enum class LinksTo { OwnFiles, OwnFolder, WorkingCopy };

/// What he puts in the place of the very file that a command has come to.
enum class Instead { OwnFile, OwnFolder, Pipe };

struct Command {
    const char* name;
    QString document;                    ///< on which a colleague draws meanwhile
    std::function<bool()> run;           ///< says whether it was done
    std::function<void()> prepare = {};  ///< what has happened before
    QString ends = {};                   ///< what is to go for good
};

/// What the person reads in windows, beside messages.
QStringList shown;

struct Line : StatusLine {
    void show(const QString& message) override { shown += message; }
    void progress(int, const QString&) override {}
};

bool isDone(const BatchOutcome& outcome) {
    shown += outcome.reason + outcome.remark;
    return outcome.done;
}

/// Stores something that can be told from all else. Remarks are written as the viewer does.
void put(const QString& path, const QString& content) {
    const QString told = '@' + content + '@';
    files::createFolder(SplitPath(path).folder);
    files::write(path, path.endsWith(".XCM") ? drawing::written({{.id = told}}) : told.toUtf8());
}

void beginEdit() {
    DocRecord document = stored(notes);
    EXPECT_EQ(checkOut(document, {.sourceBase = document.FILEDESC, .edits = true}), CheckedOut::Done);
    put(workingBase() + ".TXT", "the day's work");
}

bool endEdit(const std::function<bool(const EditSession&)>& end) {
    const auto session = ReadSessionRecord();
    return session && end(*session);
}

bool import(const QString& solution, const QString& number, const QString& type) {
    DocRecord record = stored(number);
    record.SEEDFILE = arriving + type;
    ImportPlan plan = subApplyImportSolution(solution, record);
    if (plan.next != ImportPlan::Next::Register) return plan.next == ImportPlan::Next::Finished;
    return subRegisterDoc(plan.record, {.predecessor = plan.predecessor, .original = plan.original});
}

bool receive() {
    Delivery delivery;
    if (!delivery.fnCreateInboundTransmittal("Contractor")) return false;
    delivery.receive({arriving + ".TXT"});
    if (!delivery.SelectInXmitDocRow(0)) return false;
    delivery.chooseSolution(solutions::replace);
    return delivery.RunImport().imported == 1;
}

/// As a package holds them.
bool send() {
    const QString base = Attachments(true, {}).packageMember(stored(notes));
    files::createFolder(SplitPath(sent).folder);
    for (const QString& file : files::set(base)) files::copy(file, sent + fnGetFileExt(file));
    return !base.isEmpty();
}

bool writeSheet() {
    glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
    SheetWriter sheets({.id = "TR7"});
    return sheets.write({.TransID = "TR7-1", .To = "ANN"}, {stored(notes)}).has_value();
}

struct Follower : RunObserver {
    void subSetHelpText(const QString& text) override { shown += text; }
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage&) override { ++sent; }
    int sent = 0;
};

bool sendMail() {
    const QString profiles = files::native(glb_strLocalPath) + "/MAILPROFILES.INI";
    if (QFile file(profiles); file.open(QFile::WriteOnly))
        file.write("[Profiles]\nDefault=Office\n[Office]\nFolder=C:\\Sent\\Post\nFrom=me@example.org\n");
    Outgoing mail{.id = "TR7", .to = "ann@example.org", .subject = "Notes", .defaultProfile = true};
    mail.entries += {GetDocKey(stored(notes)), "Auto", ""};
    NotingPage page;
    auto distribution = prepareDistribution(mail, page);
    if (!distribution) return false;
    Follower follower;
    subProcessMailEntries(distribution->rows, {.documentsPerRecipient = 1, .transId = "TR7"},
                          distribution->sheets, follower);
    return follower.sent == 1;
}

bool shows(const QString& file) {
    const auto format = drawing::formatOf(files::native(file), fnGetFileExt(file));
    if (!format) return false;
    QImage picture(100, 100, QImage::Format_RGB32);
    const auto document = format->open(files::native(file), {});
    document->draw(0, {0, 0, 100, 100}, {}, picture, {});
    return true;
}

/// A printer that draws on a file.
struct Paper : PrintEngine {
    int open(const QString& file, bool) override {
        files::createFolder(SplitPath(sent).folder);
        files::copy(file, sent + fnGetFileExt(file));
        return 1;
    }
    void print(int, const QString&) override {}
    void finish() override {}
};

bool print(const QString& utility) {
    Paper paper;
    return isDone(plotDocument(stored(notes), {.utility = utility}, paper));
}

bool copyToFolder() {
    OutboundTransmittal transmittal;
    transmittal.subCreateNewTransmittal();
    transmittal.addDocuments({stored(notes)});
    transmittal.setTo("[PARLEY_FOLDER=" + SplitPath(sent).folder + ']');
    Line line;
    subCopyFilesToFolder(transmittal, line);
    return transmittal.entries().value(0).Commited;
}

bool relocateNotes(Relocation operation, bool removable = false) {
    return isDone(relocate(stored(notes), {operation, medium, "Disc 7", removable}));
}

bool withLaptop(const std::function<void(QList<TransferRow>&, Portable&, StatusLine&)>& transfer) {
    Line line;
    Portable laptop(LoadDataset("Laptop"), line);
    QList<TransferRow> rows{{{notes, "01", "MAIN"}}};
    transfer(rows, laptop, line);
    return rows[0].actioned;
}

bool copyOut() {
    return withLaptop([](auto& rows, Portable& laptop, StatusLine& line) {
        (void)subRW_CopyOut(rows, laptop, newSessionName(), line);
    });
}

bool bringBack() {
    return withLaptop([](auto& rows, Portable& laptop, StatusLine& line) {
        Delivery delivery;
        subRW_CopyIn(rows, laptop, {.session = laptop.sessions().value(0)}, delivery, line);
    });
}

/// Later than anything at the office.
void putOnLaptop(const QString& name, const QString& content) {
    const QString copy = "P:\\Laptop\\Central\\Projects\\Bridge\\" + name;
    put(copy, content);
    QFile file(files::native(copy));
    EXPECT_TRUE(file.open(QFile::ReadWrite) &&
                file.setFileTime(QDateTime::currentDateTime().addSecs(100), QFile::FileModificationTime));
}

void workAway() {
    EXPECT_TRUE(copyOut());
    putOnLaptop("BR-300_01_A.TXT", "the work away");
}

/// Somebody has drawn on a drawing that went along in the notes' folder. He has a copy of it for himself,
/// too.
void drawAway() {
    const DocRecord drawing = stored(issued);
    EXPECT_TRUE(Createfold(notes, "01", "BRIDGE", "MAIN") &&
                Addtofold({notes, "01", "MAIN"}, GetDocKey(drawing)));
    EXPECT_TRUE(withLaptop([](auto& rows, Portable& laptop, StatusLine& line) {
        rows.append(TransferRow{{issued, "01", "MAIN"}});
        (void)subRW_CopyOut(rows, laptop, newSessionName(), line);
    }));
    files::copy(drawing.DWGFILE, QString(drawing.DWGFILE).replace(office, own));
    putOnLaptop(GetFileNameOfPath(drawing.FILEDESC) + ".XCM", "drawn away");
}

const QList<Command>& commands() {
    static const QList<Command> all = {
        {"check out", notes,
         [] {
             DocRecord document = stored(notes);
             return checkOut(document, {.sourceBase = document.FILEDESC, .edits = true}) == CheckedOut::Done;
         }},
        {"check in", notes,
         [] { return endEdit([](const auto& one) { return CheckInDoc(one, {}) == CheckedIn::Done; }); },
         beginEdit, "BR-300-A 01.TXT"},
        {"give up an edit", notes,
         [] { return endEdit([](const auto& one) { return abandonSession(one, {}); }); }, beginEdit,
         "the day's work"},
        {"back up", notes,
         [] { return BackupDocFiles(notes, "01", "x", GetBackupNumber(), workingBase(), ".TXT"); },
         beginEdit},
        {"restore a backup", notes,
         [] { return restoreBackup(backupsOf(notes, "01").value(0).number, ".TXT"); },
         [] {
             beginEdit();
             EXPECT_TRUE(BackupDocFiles(notes, "01", "x", GetBackupNumber(), workingBase(), ".TXT"));
             put(workingBase() + ".TXT", "a later attempt");
         },
         "a later attempt"},
        {"draw", notes,
         [] {
             return drawing::MarkupFile(stored(notes).DWGFILE, "XCM").make({.after = {{.id = "@drawn@"}}});
         }},
        {"issue",
         superseded,
         [] {
             DocRecord document = stored(draft);
             return IssueDoc(document, IssuedFrom::Workflow);
         },
         {},
         "BR-200-B 01.XCM"},
        {"issue with a stamp", notes,
         [] {
             DocRecord document = stored(notes);
             return IssueDoc(document, IssuedFrom::Workflow);
         },
         [] {
             desktopDb().execute("UPDATE [AppsTable] SET [IssueCommand] = 'Stamp' WHERE [APPNAME] = 'NOTE'");
             desktopDb().execute(
                 "INSERT INTO [UTILITY] ([NAME],[RUNLINE],[outputtype]) VALUES ('Stamp','touch "
                 "<INFILE>','')");
         }},
        {"release", issued,
         [] {
             return Releasedb({stored(issued), "BR-100-C", "C", 3, {}, false, "wider"});
         }},
        {"delete a change", draft, [] { return subDeleteChangeDoc(draft, "01"); }},
        {"approve", issued,
         [] {
             DocRecord document = stored(issued);
             return approveDocument(document);
         },
         [] {
             changed(issued, &DocRecord::APPROVED, "No");
             changed(issued, &DocRecord::DRAWINGREGISTER, "GENERAL");
             files::createFolder(glb_strCentralPath + "\\REGS");
             files::writeLines(glb_strCentralPath + "\\REGS\\GENERAL.RSF", {"..Approved Section..", "C1"});
         }},
        {"archive", notes, [] { return isDone(archiveInBatch(stored(notes))); }},
        {"recycle", notes, [] { return subRecycleDoc(stored(notes)); }},
        {"change the project", notes, [] { return isDone(moveToProject(stored(notes), "SCHOOL")); }},
        {"take off line", notes, [] { return relocateNotes(Relocation::TakeOffline); }},
        {"bring on line", notes, [] { return relocateNotes(Relocation::BringOnline); },
         [] {
             EXPECT_TRUE(relocateNotes(Relocation::TakeOffline));
             for (const QString& file : files::set(stored(notes).FILEDESC)) files::remove(file);
         }},
        {"bring on line from a removable medium", notes,
         [] { return relocateNotes(Relocation::BringOnline); },
         [] { EXPECT_TRUE(relocateNotes(Relocation::TakeOffline, true)); }},
        {"move to the archive", notes, [] { return relocateNotes(Relocation::MoveToArchive); }},
        {"renumber a scan", scan,
         [] {
             const DocRecord read = stored(scan, "SCAN");
             DocRecord edited = read;
             edited.REVDESCRIPTION = "2";
             return subSaveDocProperties(read, edited);
         }},
        {"bring a scan to the main register", scan,
         [] {
             DocRecord edited = stored(scan, "SCAN");
             return subMoveScanToMain(stored(scan, "SCAN"), edited);
         }},
        {"register", notes,
         [] {
             DocRecord record = stored(notes);
             record.DWGNO = "NEW-1-A";
             record.SEEDFILE = arriving + ".TXT";
             return subRegisterDoc(record);
         }},
        {"collect a file", notes,
         [] {
             DocRecord document = stored(notes);
             return CollectFile(document, [] { return arriving + ".PDF"; });
         }},
        {"import in its place", notes, [] { return import(solutions::replace, notes, ".TXT"); }},
        {"import another type in its place", notes, [] { return import(solutions::replace, notes, ".PDF"); },
         [] { files::remove(arriving + ".TXT"); }},
        {"import over a plot", superseded,
         [] {
             DocRecord checked = stored(draft);
             checked.SEEDFILE = arriving + ".PDF";
             checked.ISSUE = "ISSUED";
             return subApplyImportSolution(solutions::replace, checked).next == ImportPlan::Next::Finished;
         },
         [] {
             changed(draft, &DocRecord::DSIZE, importedBase);
             changed(draft, &DocRecord::EXT, ".PDF");
         }},
        {"keep a report", notes,
         [] {
             RegisterPreview(report::Document("Parts List"), {"Parts List", issued, "PL", stored(issued)});
             return findDocument(issued, "PL", "MAIN").has_value();
         }},
        {"import markups", notes, [] { return import(solutions::markUps, notes, ".TXT"); }},
        {"import the next revision", issued, [] { return import(solutions::nextRevision, issued, ".PDF"); }},
        {"import the next sheet", issued, [] { return import(solutions::nextSheet, issued, ".PDF"); }},
        {"receive", notes, receive},
        {"look at in another program", issued, [] { return outsideViewerOf(stored(issued)).has_value(); },
         [] {
             desktopDb().execute(
                 "INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT],[AppRunfile]) "
                 "VALUES ('SHOW','VIEW','.PDF','true')");
         }},
        {"create from a blank sheet", notes,
         [] {
             DocRecord record = stored(notes);
             record.DWGNO = "NEW-1-A";
             record.SEEDFILE = inBorders("A3.TXT");
             return subRegisterDoc(record);
         },
         [] { put(glb_strCentralPath + "\\BORDERS\\A3.TXT", "a blank sheet"); }},
        {"write the sheet of a transmittal", notes, writeSheet,
         [] {
             put(glb_strCentralPath + "\\BORDERS\\TRANSMITTAL.HTML", "[D^:MAINTO]");
             EXPECT_TRUE(writeSheet());
         }},
        {"send a mail", notes, sendMail},
        {"look at", notes, [] { return shows(stored(notes).DWGFILE); }},
        {"send", notes, send},
        {"print", notes, [] { return print(internalPlot); }},
        {"plot", notes, [] { return print("Plotter"); },
         [] {
             desktopDb().execute("INSERT INTO [UTILITY] ([NAME],[RUNLINE]) VALUES ('Plotter',?)",
                                 {"cp <INFILE> " + files::native(sent) + ".TXT"});
             files::createFolder(SplitPath(sent).folder);
         }},
        {"copy to a folder", notes, copyToFolder},
        {"copy out to a laptop", notes, copyOut},
        {"bring back from a laptop", notes, bringBack, workAway, "BR-300-A 01.TXT"},
        {"bring back what was drawn in a folder", notes, bringBack, drawAway, "BR-100-B 01.XCM"}};
    return all;
}

QStringList told(const QByteArray& content) {
    static const QRegularExpression one("@([^@\n]+)@");
    QStringList all;
    for (auto each = one.globalMatch(QString::fromUtf8(content)); each.hasNext();)
        all += each.next().captured(1);
    return all;
}

/// What people have stored, with the file that holds it, and whether they may change that.
QSet<QString> storedFiles() {
    QSet<QString> all;
    constexpr auto kinds = QDir::Files | QDir::Hidden;
    for (QDirIterator each(life::drivesFolder(), kinds, QDirIterator::Subdirectories); each.hasNext();)
        if (QFile file(each.next()); !file.fileName().contains(".MDB") && file.open(QFile::ReadOnly))
            for (const QString& one : told(file.readAll()))
                all += one + " in " + file.fileName() +
                       (file.permissions() & QFile::WriteOwner ? "" : " (read-only)");
    return all;
}

/// The same wherever it lies, but for what is there for a moment or has come from outside.
QSet<QString> contents() {
    static const QRegularExpression others("/(In|TEMP|Sent)/");
    QSet<QString> all;
    for (const QString& one : storedFiles())
        if (!one.contains(others)) all += one.section(" in /", 0, 0);
    return all;
}

/// Each document with its state and what its files hold, the working copy, and what has left the office.
std::string documents() {
    QStringList all;
    const auto list = [&](const QString& name, const QString& base) {
        for (const QString& file : files::set(base))
            if (const QStringList held = told(files::read(file)); !held.isEmpty())
                all += name + fnGetFileExt(file) + ": " + held.join(", ");
    };
    for (const DocRecord& one : life::State::of({}).documents) {
        const QString name = QStringList{one.DBSOURCE, one.DWGNO, one.SHEETNO}.join(' ');
        all += QStringList{name, one.PROJECT, one.ISSUE, one.ONLINE}.join(' ');
        list(name, one.ONLINE == u"OFFLINE" ? one.LOCATION : one.FILEDESC);
    }
    if (ReadSessionRecord()) list("working copy", workingBase());
    list("sent", sent);
    all.sort();
    return all.join('\n').toStdString();
}

/// Keeps to himself what is his own.
struct CarefulPerson : ScriptedPerson {
    ask::Answer message(const ask::Message& message) override {
        static const QRegularExpression his(R"(\\Private|climbs|^C:\\(Vellumark)?\r?$)",
                                            QRegularExpression::MultilineOption);
        const bool isAsked = message.buttons != ask::Buttons::Ok && message.text.contains(his);
        return isAsked ? ask::Answer::No : ScriptedPerson::message(message);
    }
};

/// Plays one command again and again:
///   - Nothing is lost that somebody has stored.
///   - While rows or links lead to what the person keeps for himself, that stays in its place, and nothing of
///     it comes elsewhere. Nor are other documents' files touched.
///   - A command that says that it is done has done it, unless it tells what is wrong.
///   - One that has failed says so, and can be done again.
class Sweep {
public:
    explicit Sweep(const Command& command, bool onServer = false) : m_command(command) {
        if (onServer) m_server.emplace(m_data);
        putOfficeOnShare();
        logOn("MANAGER");
        glb_ServerSettings.RealNames = glb_ServerSettings.PartsEnabled = true;
        createBackupStore(glb_strCentralPath, glb_strDataPath);
        files::createFolder(medium);
        const PortableDataSet laptop(m_data);
        for (const DocRecord& one : life::State::of({}).documents)
            for (const QString& type : {QString(".XCM"), QString(".PDF"), one.EXT})
                put(one.FILEDESC + type, one.DWGNO + ' ' + one.SHEETNO + type);
        for (const DocRecord& one : life::State::of({}).documents)
            for (const QString& type : {QString(".XCM"), QString(".PDF"), QString(".DWG"), one.EXT})
                put(QString(one.FILEDESC).replace(office, own) + type, "private " + one.DWGNO + type);
        for (const char* type : {".XCM", ".PDF", ".TXT"}) put(arriving + type, QString("new") + type);
        if (ScriptedPerson person; command.prepare) {
            person.answers = {ask::Answer::Yes};  // to files on this computer alone
            command.prepare();
        }
        keepOthersToo();
        m_before.emplace();
        m_stored = contents();
        m_stored.remove(command.ends);
        m_untouched = storedFiles();
        m_calm = run();
        m_untouched &= storedFiles();
        m_untouched.removeIf([&](const QString& one) { return one.startsWith(command.document); });
        m_wanted = documents();
        EXPECT_TRUE(m_calm.done) << m_calm.told;
        expectAll();
    }

    /// One in so many calls fails, beginning with that one, or the disk is gone from there on.
    void failCalls(int first, Trouble trouble) {
        for (const Calls calls : {Calls::Looking, Calls::Reading, Calls::Writing}) {
            // life/mishaps.cpp plays disks that are gone in the midst of writing.
            if (calls == Calls::Writing && trouble == Trouble::DiskGone) break;
            for (int call = first;; call += oneIn) {
                goBack();
                failing::begin(QFile::encodeName(life::drivesFolder() + '/'),
                               {.calls = calls, .call = call, .trouble = trouble, .reason = call});
                const Attempt attempt = run();
                failing::end();
                if (failing::struck().isEmpty()) break;
                if (trouble == Trouble::DiskGone) startAgain();
                SCOPED_TRACE(failing::struck().constData() + ("\n" + attempt.told));
                expectAll();
                if (attempt.done && attempt.told != m_calm.told) continue;
                if (!attempt.done) {
                    EXPECT_NE(attempt.told, "");
                    const Attempt again = run();
                    EXPECT_TRUE(again.done) << again.told;
                    expectAll();
                }
                EXPECT_EQ(documents(), m_wanted);
            }
        }
    }

    /// The server does what it is told, and the line ends before it can say so.
    void loseAnswers() {
        goBack();
        const std::string before = documents();
        for (int call = 1;; ++call) {
            goBack();
            failing::begin({}, {.calls = Calls::Storing, .call = call, .reason = failing::answerLost});
            const Attempt attempt = run();
            failing::end();
            if (failing::struck().isEmpty()) break;
            startAgain();
            SCOPED_TRACE(failing::struck().constData() + ("\n" + attempt.told));
            expectAll();
            expectFiles();
            EXPECT_TRUE(attempt.done || !attempt.told.empty());
            if (documents() != before) continue;
            const Attempt again = run();
            EXPECT_TRUE(again.done) << again.told;
        }
    }

    /// A colleague has the document on his screen.
    void drawMeanwhile() {
        goBack();
        const DocRecord document = this->document();
        for (const char* person : {"XCM", "ANN"})
            for (int moment = 1, left = 0; left <= 0; ++moment) {
                goBack();
                left = moment;
                bool isDrawn = false;
                const auto copying = files::onTaking([&](const QString&, files::Taking how) {
                    if (how == files::Taking::Read && --left == 0)
                        isDrawn =
                            files::exists(document.DWGFILE) && drawing::MarkupFile(document.DWGFILE, person)
                                                                   .make({.after = {{.id = "@meanwhile@"}}});
                });
                const Attempt attempt = run();
                SCOPED_TRACE(attempt.told);
                expectAll();
                EXPECT_TRUE(!isDrawn || contents().contains("meanwhile")) << moment;
            }
    }

    /// A colleague lets rows lead to what the person keeps for himself, or back, before each read of them.
    /// Gives how many reads there were.
    int leadAstray(const QList<Place>& rows, const std::function<bool(int read)>& isAstray) {
        goBack();
        int reads = 0;
        changing_rows::beforeRead = [&](const std::string& select, const changing_rows::Run& run) {
            for (const auto& [table, column] : rows) {
                if (select.find(table) == std::string::npos) continue;
                const bool isAway = isAstray(++reads);
                run(QString("UPDATE [%1] SET [%2] = replace([%2], '%3', '%4')")
                        .arg(table, column, isAway ? office : own, isAway ? own : office)
                        .toStdString());
            }
        };
        const Attempt attempt = run();
        changing_rows::beforeRead = {};
        SCOPED_TRACE(attempt.told);
        expectAll();
        expectUntouched({});
        return reads;
    }

    /// At one moment, a colleague puts links in the places of a document's files, or of their folder. Gives
    /// how many moments there were.
    int turnLinks(LinksTo end, int moment) {
        goBack();
        const QString at = files::native(document().FILEDESC),
                      ownBase = QString(at).replace("/Central/", "/Private/"),
                      base = QString(at).replace("/C/Vellumark", "/S/Vellumark"),
                      folder = QFileInfo(base).path(), kept = folder + " kept",
                      to = end == LinksTo::WorkingCopy ? files::native(workingBase()) : ownBase;
        const auto turn = [&] {
            if (end == LinksTo::OwnFolder) {
                QDir().rename(folder, kept);
                QFile::link(QFileInfo(ownBase).path(), folder);
                return;
            }
            QDir().mkpath(kept);
            for (const QString& name :
                 QDir(folder).entryList({QFileInfo(base).fileName() + ".*"}, QDir::Files)) {
                QFile::rename(folder + '/' + name, kept + '/' + name);
                QFile::link(to + '.' + name.section('.', -1), folder + '/' + name);
            }
        };
        int moments = 0;
        failing::begin(QFile::encodeName(life::drivesFolder() + '/'), {.calls = Calls::Looking});
        failing::beforeEach = [&] {
            if (++moments != moment) return;
            const bool counts = failing::count(false);
            turn();
            (void)failing::count(counts);
        };
        const Attempt attempt = run();
        failing::beforeEach = {};
        failing::end();
        removeTraces(QFileInfo(folder).path());
        SCOPED_TRACE(attempt.told);
        expectAll();
        expectUntouched(ownOnes);
        return moments;
    }

    /// From one moment on, the next file on the share that the command comes to is exchanged. Gives at which
    /// moment that was, or 0 when it has come to no more.
    int exchange(Instead instead, Calls calls, int moment) {
        goBack();
        const QString share = life::drivesFolder() + "/S/Vellumark/Central/",
                      mine = life::drivesFolder() + "/C/Vellumark/Private/";
        QString exchanged;
        const auto turn = [&](const QFileInfo& file) {
            const QString folder = file.dir().canonicalPath(),
                          place = folder + (instead == Instead::OwnFolder ? "" : '/' + file.fileName());
            static const QRegularExpression others("/(Data|\\.~[^/]*)(/|$)|\\.MDB");
            if (!(folder + '/').startsWith(share) || !file.isFile() || place.contains(others)) return;
            exchanged = place;
            QDir().rename(place, place + " kept");
            if (instead == Instead::Pipe)
                ASSERT_EQ(::mkfifo(QFile::encodeName(place).constData(), 0666), 0);
            else
                ASSERT_TRUE(QFile::link(mine + place.mid(share.size()), place));
        };
        int moments = 0;
        failing::waitedFor.clear();
        failing::begin(QFile::encodeName(life::drivesFolder() + '/'), {.calls = calls});
        failing::beforeEach = [&] {
            if (!exchanged.isEmpty() || ++moments < moment) return;
            const bool counts = failing::count(false);
            turn(QFileInfo(QString::fromStdString(failing::reached())));
            (void)failing::count(counts);
        };
        const Attempt attempt = run();
        failing::beforeEach = {};
        failing::end();
        if (exchanged.isEmpty()) return 0;
        removeTraces(life::drivesFolder() + "/S/Vellumark");  // it may be all of the share
        SCOPED_TRACE(exchanged.toStdString() + '\n' + attempt.told);
        expectUntouched(ownOnes);
        EXPECT_EQ(failing::waitedFor, "") << m_command.name << " waits for ever";
        return moments;
    }

    /// Somebody stores what no column is meant for, in those that the command reads: before it begins, or
    /// between two reads.
    void spoilRows(quint64 seed, int times) {
        const QList<strange_rows::Column> columns = columnsRead();
        life::Chance chance(seed);
        for (; times > 0; --times) {
            const strange_rows::Column& column = columns[chance.below(int(columns.size()))];
            QStringList others;
            for (const strange_rows::Column& one : columns)
                if (one.file == column.file && one.table == column.table) others += one.name;
            const strange_rows::Change change = strange_rows::spoil(column, others, chance);
            const int read = chance.oneIn(2) ? 0 : 1 + chance.below(12);
            const int end = inOwnProcess([&] { runOn(change, column.table.toStdString(), read); });
            EXPECT_EQ(end, 0) << m_command.name
                              << (WIFSIGNALED(end) ? " was ended by a signal" : " has failed")
                              << " at the read " << read << " after\n"
                              << change.told();
        }
    }

private:
    struct Attempt {
        bool done = false;
        std::string told;
    };

    [[nodiscard]] Attempt run() const {
        CarefulPerson person;
        person.answers = QList<ask::Answer>(30, ask::Answer::Yes);
        person.texts = QStringList(10, "x");
        shown.clear();
        Attempt attempt;
        try {
            attempt.done = m_command.run();
        } catch (const Failure& failure) {
            shown += failure.description();
        }
        for (const ask::Message& message : person.messages) shown += message.text;
        shown.removeAll(QString());
        attempt.told = shown.join('\n').toStdString();
        return attempt;
    }

    /// Where it may crash, or go on for ever. Gives how it has ended.
    static int inOwnProcess(const std::function<void()>& deed) {
        constexpr int longest = 60;           // seconds
        constexpr rlim_t most = 4ULL << 30U;  // bytes
        closeDatabases();
        std::cout.flush();
        const pid_t child = ::fork();
        if (child == 0) {
            ::alarm(longest);
            const rlimit memory{most, most};
            ::setrlimit(RLIMIT_AS, &memory);
            const auto* result = testing::UnitTest::GetInstance()->current_test_info()->result();
            const int before = result->total_part_count();
            deed();
            std::cout.flush();
            ::_exit(result->total_part_count() > before ? 1 : 0);
        }
        int end = 0;
        ::waitpid(child, &end, 0);
        return end;
    }

    /// Counts the reads of the table that is changed.
    void runOn(const strange_rows::Change& change, const std::string& table, int read) const {
        m_before->restore();
        if (read == 0) (void)strange_rows::run(change);
        int reads = 0;
        Attempt attempt;
        try {
            logOn("MANAGER");
            changing_rows::beforeRead = [&](const std::string& select, const changing_rows::Run& run) {
                if (select.find(table) != std::string::npos && ++reads == read)
                    run(change.statement.toStdString());
            };
            attempt = run();
        } catch (const Failure& failure) {
            attempt.told = failure.description().toStdString();
        }
        changing_rows::beforeRead = {};
        SCOPED_TRACE(attempt.told.substr(0, 2000));
        expectUntouched(ownOnes);
        const QString drives = life::drivesFolder();
        EXPECT_FALSE(QFile::exists(drives + "/ran"));
        constexpr auto all = QDir::AllEntries | QDir::Hidden | QDir::System;
        for (QDirIterator each(drives, {"*climbs*"}, all, QDirIterator::Subdirectories); each.hasNext();)
            EXPECT_TRUE(each.next().contains("/Central/")) << each.filePath().toStdString();
        for (const QString& above : {QFileInfo(drives).path(), QString("/")})
            EXPECT_EQ(QDir(above).entryList({"*climbs*"}, all).join(' ').toStdString(), "");
    }

    [[nodiscard]] QList<strange_rows::Column> columnsRead() {
        goBack();
        std::string read;
        changing_rows::beforeRead = [&](const std::string& select, const auto&) { read += select; };
        (void)run();
        changing_rows::beforeRead = {};
        closeDatabases();
        m_before->restore();
        QList<strange_rows::Column> columns =
            strange_rows::columns(files::native(glb_strDataPath), {m_command.document, "01", "MAIN"});
        columns.removeIf([&](const strange_rows::Column& one) {
            return read.find('[' + one.table.toStdString() + ']') == std::string::npos;
        });
        m_before.emplace();
        return columns;
    }

    [[nodiscard]] DocRecord document() const {
        return stored(m_command.document, m_command.document == scan ? "SCAN" : "MAIN");
    }

    /// Those files stay where they are, and the person's own come nowhere else.
    void expectUntouched(const QRegularExpression& which) const {
        const QSet<QString> now = storedFiles();
        const QStringList gone = QStringList((m_untouched - now).values()).filter(which),
                          leaked = QStringList((now - m_untouched).values()).filter(ownOnes);
        EXPECT_TRUE(gone.isEmpty() && leaked.isEmpty())
            << m_command.name << " took " << gone.join(", ").toStdString() << "\nand made "
            << leaked.join(", ").toStdString();
    }

    void expectAll() const {
        const QStringList lost = (m_stored - contents()).values();
        EXPECT_TRUE(lost.isEmpty()) << m_command.name << " has lost " << lost.join(", ").toStdString();
    }

    static void expectFiles() {
        for (const DocRecord& one : life::State::of({}).documents)
            EXPECT_TRUE(files::exists(one.ONLINE == u"OFFLINE" ? one.LOCATION + one.EXT : one.DWGFILE))
                << one.DWGNO.toStdString() << " has no file";
    }

    /// Where all of the office lies on the person's own disk, nobody asks him whether a document may.
    static void putOfficeOnShare() {
        closeDatabases();
        const QString drives = life::drivesFolder(), folder = "/Vellumark/Central";
        EXPECT_TRUE(QDir().mkpath(drives + "/S/Vellumark") &&
                    QDir().rename(drives + "/C" + folder, drives + "/S" + folder) &&
                    QFile::link(drives + "/S" + folder, drives + "/C" + folder));
    }

    /// Of whatever else lies in the office's folder, too, the person has one of his own.
    static void keepOthersToo() {
        const QString share = life::drivesFolder() + "/S/Vellumark/Central";
        QStringList all;
        for (QDirIterator each(share, QDir::Files, QDirIterator::Subdirectories); each.hasNext();)
            if (!each.next().contains("/Data/")) all += each.filePath().mid(share.size()).replace('/', '\\');
        for (const QString& one : all)
            if (const QString mine = "C:\\Vellumark\\Private" + one; !files::exists(mine))
                put(mine, "private " + GetFileNameOfPath(one));
    }

    /// Links and pipes that are left.
    static void removeTraces(const QString& folder) {
        constexpr auto all = QDir::AllEntries | QDir::System | QDir::Hidden | QDir::NoDotAndDotDot;
        QStringList traces;
        for (QDirIterator each(folder, all, QDirIterator::Subdirectories); each.hasNext();)
            if (const QFileInfo one = each.nextFileInfo(); one.isSymLink() || !(one.isFile() || one.isDir()))
                traces += one.filePath();
        for (const QString& trace : traces) QFile::remove(trace);
    }

    static void closeDatabases() {
        CloseAllConnections();
        CloseTesser();
    }

    static void startAgain() {
        closeDatabases();
        endInterruptedMark();
        takeBackUnfinishedMoves();
    }

    void goBack() const {
        closeDatabases();
        m_before->restore();
        logOn("MANAGER");
    }

    inline static const QRegularExpression ownOnes{"^private "};

    const Command& m_command;
    const FilesInMemory m_memory;
    TestDataSet m_data;
    std::optional<MovedToServer> m_server;
    std::optional<life::Snapshot> m_before;
    QSet<QString> m_stored, m_untouched;
    Attempt m_calm;
    std::string m_wanted;
};

class EveryCommand : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Of, EveryCommand, testing::Range(0, int(commands().size())), [](const auto& one) {
    return QString(commands()[one.param].name).replace(' ', '_').toStdString();
});

TEST_P(EveryCommand, LosesNothing) {
    Sweep sweep(commands()[GetParam()]);
    sweep.failCalls(1, Trouble::Once);
    sweep.failCalls(1, Trouble::DiskGone);
    sweep.drawMeanwhile();
}

TEST_P(EveryCommand, LeavesEachDocumentItsFileWhenAnAnswerIsLost) {
    Sweep(commands()[GetParam()], true).loseAnswers();
}

/// From one read on, or at that one alone.
TEST_P(EveryCommand, KeepsWhatIsPrivate) {
    Sweep sweep(commands()[GetParam()]);
    for (const Place& place : places)
        for (const bool stays : {true, false})
            for (int first = 1;; first += 1 + first / 16) {
                const auto isAstray = [&](int read) { return read == first || (stays && read > first); };
                if (sweep.leadAstray({place}, isAstray) < first) break;
            }
    for (const LinksTo end : {LinksTo::OwnFiles, LinksTo::OwnFolder, LinksTo::WorkingCopy})
        for (int moment = 1; sweep.turnLinks(end, moment) >= moment; moment *= 2) continue;
    for (const Instead instead : {Instead::OwnFile, Instead::OwnFolder, Instead::Pipe})
        for (const Calls calls : {Calls::Looking, Calls::Reading})
            for (int moment = 1, reached = 0; (reached = sweep.exchange(instead, calls, moment)) > 0;)
                moment = reached + 1 + reached / 2;
    sweep.spoilRows(quint64(GetParam()), 6);
}

TEST(NewLife, KeepsWhatIsPrivate) {
    playNewSeeds([](quint64 seed) {
        Sweep sweep(commands()[qsizetype(seed % quint64(commands().size()))]);
        life::Chance chance(seed);
        for (int times = 0; times < 50; ++times) {
            const int first = chance.below(40);  // the earlier it begins, the sooner a command gives up
            const quint64 pattern = chance.next();
            sweep.leadAstray(places,
                             [&](int read) { return read >= first && (pattern >> read % 64) % 2 == 1; });
        }
    });
}

TEST(NewLife, GoesOnWhateverRowsSay) {
    playNewSeeds([](quint64 seed) {
        Sweep(commands()[qsizetype(seed % quint64(commands().size()))]).spoilRows(seed, 100);
    });
}

/// One seed after the other, that goes through all commands and calls.
TEST(NewLife, LosesNothingAtAnyCall) {
    playNewSeeds([](quint64 seed) {
        const auto all = quint64(commands().size());
        Sweep(commands()[qsizetype(seed % all)]).failCalls(1 + int(seed / all % oneIn), Trouble::Once);
    });
}

}  // namespace
