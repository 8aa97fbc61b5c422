// Somebody who drags files out of a file manager onto the list of documents, whatever they are called, and
// says in the real windows what they are, while colleagues work and the files change. Each must become the
// document that he was shown, with its part, and nothing else change or get lost. DROPS="" tells each step as
// it is done.

#include <sys/stat.h>
#include "lifecycle/archive/archive.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "platform/zip/zip.h"
#include "program/life/chance.h"
#include "program/windows/office_site.h"
#include "program/windows/typist.h"
#include "register/document_state.h"
#include "register/trays.h"
#include "support/new_seeds.h"
#include "support/scripted_person.h"

namespace {

/// {n} is a drawing's number, {r} its revision.
const QStringList usualNames{"{n}-{r}", "{n}_01_{r}", "{n} Rev {r}", "{n}_02_{r}"},
    otherNames{"{n} Bob's plan Rev {r}",
               "{n} 100% fertig, 1;2 Rev {r}",
               "{n} \"Ost\" Rev {r}",
               "{n} Gr\u00f6\u00dfe \u0141\u00f3d\u017a Rev {r}",
               "{n} Gro\u0308\u00dfe Rev {r}",
               "{n} line\nbreak Rev {r}",
               "{n} #12 & co? Rev {r}",
               " {n} Rev {r} ",
               "{n}\\plan Rev {r}",
               "..\\In\\{n}-{r}",
               "{n} %20 %1 Rev {r}",
               "{n} Rev {r} (1)",
               "{n} Rev {r} - Copy",
               ".{n}-{r}",
               "{n}.{r}.x",
               "'; DROP TABLE [NEWMAIN]; -- {n}-{r}",
               "{n}*",
               "plan",
               "\u0427\u0435\u0440\u0442\u0451\u0436 {n}-{r}",
               "$(touch {n}) `{n}` -{r}",
               "{n} plan of the ground floor with the garden, the wall, the gate and the road in front of "
               "it, and of all that is below them, as it was built in the year before last Rev {r}"};

class Dropper {
public:
    explicit Dropper(quint64 seed);
    /// Empty as long as all is as it should be.
    QString play();

private:
    using Sight = Typist::Sight;
    struct Document {
        QString number, sheet, title, part;
        bool isInForce = false;
        QByteArray content{};
    };
    using Documents = QMap<QString, Document>;

    void tell(const QString& what);
    void expect(bool isSo, const QString& otherwise) {
        if (!isSo && fault.isEmpty()) fault = otherwise;
    }
    [[nodiscard]] QString oneOfTheOffices();
    void write(const QString& folder);
    [[nodiscard]] Documents documents();
    [[nodiscard]] QSet<QByteArray> contents() const;
    void fill(const QString& field, const QString& text);

    void drop();
    void give(const QStringList& paths);
    void collect(const QString& path);
    void answer(const Sight& now);
    void describe(const Sight& now);
    void resolve(const Sight& now);
    void registerIt(const Sight& now);
    void makePart();
    void letFileChange();
    void letColleagueWork();
    [[nodiscard]] bool isConcerned(const Document& document) const;
    void check(const Documents& before, const QSet<QByteArray>& were);

    life::Chance chance;
    OfficeSite site{false};
    std::optional<Typist> person;
    QString story, fault;
    int count = 0;

    // Of the present drop.
    QMap<QString, QByteArray> given;  ///< what he drops, by the paths
    QStringList changed;              ///< numbers that colleagues have worked on
    bool haveFilesChanged = false, hasResolved = false, replaces = false;
    QList<Document> registered, replacing;

    // Of the file that is described.
    QString toCollect, selected;  ///< a file, and the document of which it is the next revision
    QByteArray current;
    QString title, part, lastSeen;
    int tries = 0;
};

Dropper::Dropper(quint64 seed) : chance(seed) {
    site.allowEverything();
    site.data.databases.connection("CRVDB").execute("UPDATE [PROJECTBL] SET [WORKFLOW] = ''");
    editTextsWith("sleep 0.1");
    EXPECT_TRUE(AddToDeskTable({"BR-300-A", "01", {}, "MAIN"}, deskTable(0)));
    person.emplace();
    person->logOn("MANAGER");
    person->backToDesk();
}

void Dropper::tell(const QString& what) {
    story += what + '\n';
    if (qEnvironmentVariableIsSet("DROPS")) std::cerr << qPrintable(what) << '\n';
}

// --- what there is

/// A file that lies in the folder of a project.
QString Dropper::oneOfTheOffices() {
    QStringList own;
    QDirIterator found(files::native(site.data.set.centralPath + "\\Projects"), QDir::Files,
                       QDirIterator::Subdirectories);
    while (found.hasNext()) own += found.next();
    return chance.among(own);
}

/// Perhaps with its data sheet, remarks or a plot beside it.
void Dropper::write(const QString& folder) {
    QString name = chance.among(chance.oneIn(2) ? usualNames : otherNames);
    name.replace("{n}", "A-10" + QString::number(chance.below(4)))
        .replace("{r}", QString("ABCD")[chance.below(4)]);
    const QString path = folder + '/' + name;
    const auto put = [](const QString& to, const QByteArray& content) {
        QFile file(to);
        return file.open(QIODevice::WriteOnly) && file.write(content) > 0;
    };
    const QByteArray content = "file " + QByteArray::number(++count) + ' ' + name.toUtf8();
    const QString whole = path + chance.among(QStringList{".pdf", ".dwg", ".txt", ".PDF", "", ".dxf"}),
                  beside = path + chance.among(QStringList{".V_I", ".pdf", ".dwg", ".rml", ".txt", ".bak"});
    if (put(whole, content)) given[whole] = content;
    const bool isAlone = !chance.oneIn(6) || QFile::exists(beside);
    EXPECT_TRUE(isAlone ||
                put(beside, beside.endsWith("V_I") ? "Data\r\nSCALE\r\n1:50\r\n" : "beside " + content));
}

Dropper::Documents Dropper::documents() {
    Documents all;
    for (const char* alias : {"CRVDB", "ARCHDB"})
        for (auto row = site.data.databases.connection(alias).read("SELECT * FROM [NEWMAIN]"); row.next();) {
            const auto text = [&](QStringView column) { return row.text(column).trimmed(); };
            QFile file(files::native(text(u"FILEDESC") + text(u"EXT")));
            const bool isThere = file.open(QIODevice::ReadOnly);
            all[text(u"DWGNO") + " sht. " + text(u"SHEETNO")] = {text(u"DWGNO"),
                                                                 text(u"SHEETNO"),
                                                                 text(u"TITLE"),
                                                                 text(u"PARTNO"),
                                                                 *alias == 'C' && text(u"ISSUE") == u"ISSUED",
                                                                 isThere ? file.readAll() : "(no file)"};
        }
    return all;
}

/// All that lies on the share.
QSet<QByteArray> Dropper::contents() const {
    QSet<QByteArray> all;
    QDirIterator found(files::native(site.data.set.centralPath), QDir::Files | QDir::Hidden,
                       QDirIterator::Subdirectories);
    while (found.hasNext()) {
        if (QFile file(found.next()); file.size() < 10'000 && file.open(QIODevice::ReadOnly))
            all += file.readAll();
    }
    return all;
}

// --- what he does

void Dropper::fill(const QString& field, const QString& text) {
    if (!person->click(person->look(), field)) return;
    person->press("Ctrl+A");
    person->type(text);
}

void Dropper::drop() {
    given.clear(), changed.clear(), registered.clear(), replacing.clear(), selected.clear();
    haveFilesChanged = hasResolved = false;
    tries = 0;
    const Documents before = documents();
    const QSet<QByteArray> were = contents();

    const QString folder = files::native("C:\\In") + (chance.oneIn(3) ? "" : "/" + QString::number(count));
    QDir().mkpath(folder);
    // An archive may have brought pipes, which nobody ever writes to.
    const QString pipe =
        folder + chance.among(QStringList{"/VM-DEFAULT.DAT", "/A-100-A.V_I", "/A-105-A.pdf"});
    const bool isPiped = chance.oneIn(8) && !QFile::exists(pipe) && ::mkfifo(qPrintable(pipe), 0600) == 0;
    if (const QString defaults = folder + "/VM-DEFAULT.DAT"; !isPiped && !QFile::exists(defaults))
        files::writeLines(files::system(defaults), {"Defaults", "PROJECT", "BRIDGE", "DRGTYPE", "Plan"});
    for (int file = 1 + chance.below(3); file > 0; --file) write(folder);
    QStringList dropped = given.keys();
    if (chance.oneIn(10) && !dropped.join("").contains('\\')) {
        const QString archive = "C:\\In\\A-104 Rev A.zip";
        for (QString& path : dropped) path = files::system(path);
        zips::pack(dropped, archive, {});
        dropped = QStringList(files::native(archive));
        given[dropped[0]] = files::read(archive);
    }
    if (chance.oneIn(6)) dropped += oneOfTheOffices();
    if (chance.oneIn(15)) dropped += folder;
    if (isPiped) dropped += pipe;
    static const QRegularExpression hardToType("[\"\n]");
    const bool collects = chance.oneIn(4) && !dropped.value(0).contains(hardToType);
    collects ? collect(dropped.value(0)) : give(dropped);
    for (int step = 0;; ++step) {
        const Sight now = person->look();
        if (now.isDesk() && now.others.isEmpty()) break;
        if (step > 100) return expect(false, "It doesn't end: " + now.window + ' ' + now.text + now.status);
        letFileChange();
        letColleagueWork();
        if (now.kind == u"box")
            answer(now);
        else if (now.kind == u"files")
            describe(now);
        else if (now.window.endsWith("Import Conflict"))
            resolve(now);
        else if (now.window.endsWith("Create New Document"))
            registerIt(now);
        else if (now.isDesk())
            person->click(person->lookAt(now.others[0]), "Check In");
        else if (!person->click(now, "OK") && !person->click(now, "Check In"))
            person->press("Escape");
    }
    check(before, were);
}

void Dropper::give(const QStringList& paths) {
    QString addresses;
    for (const QString& path : paths)
        addresses += QString::fromUtf8(QUrl::fromLocalFile(path).toEncoded()) + "\r\n";
    tell("drops " + paths.join(" | "));
    const QString tray = chance.among(QStringList{"Tray 1", "Tray 2", "Recent", "Parts", "Tray 3"});
    tell("  on " + tray);
    person->click(person->look(), tray);
    (void)person->told();
    EXPECT_TRUE(person->drop(person->look(), "Documents", {{"text/uri-list", addresses}}));
}

/// As the next revision of a document that he selects.
void Dropper::collect(const QString& path) {
    person->click(person->look(), "Tray 1");
    (void)person->told();
    const QList<Typist::Row> rows = person->rows(Typist::deskTitle, "Documents");
    if (rows.isEmpty()) return give({path});  // colleagues have archived them all
    const int row = chance.below(int(rows.size()));
    person->click(Typist::deskTitle, "Documents", row, "Number");
    (void)person->told();
    tell("collects " + path + " for " + rows[row]["Number"]);
    person->desk.choose("Document", "Collect New Revision");
    toCollect = path;
    selected = rows[row]["Number"];
}

void Dropper::answer(const Sight& now) {
    const QString button =
        chance.oneIn(12) ? chance.among(now.names("button")) : now.names("button").value(0);
    tell("    \"" + now.text.simplified().left(400) + "\" - " + button);
    person->click(now, button);
    if (now.text.startsWith("Operation Complete") && replaces && !current.isEmpty())
        replacing += Document{.title = title, .content = current};
    static const QRegularExpression refusal("^(Couldn't register|Unable to register|Sorry)");
    if (now.text.contains(refusal) && !registered.isEmpty()) registered.removeLast();
}

void Dropper::describe(const Sight& now) {
    if (!now.find("Document No.")) {  // it may be gone by now
        if (++tries > 3) return person->press("Escape");
        current = toCollect.endsWith(".zip") ? QByteArray() : given.value(toCollect);
        title.clear(), part.clear();
        person->type(toCollect);
        return person->press("Return");
    }
    const QString name = now.find("File name:")->value,
                  shown = name + '|' + now.find("Document No.")->value + '|' + now.find("Title")->value;
    tell("  describes " + shown);
    tries = shown == std::exchange(lastSeen, shown) ? tries + 1 : 0;
    title.clear(), part.clear();
    if (tries > 3 || chance.oneIn(12)) return person->press("Escape");
    current.clear();
    for (const auto& [path, content] : given.asKeyValueRange())
        if (path.section('/', -1) == name) current = content;
    if (chance.oneIn(4)) fill("Title", title = QString("T%1 50% \"a\" 'b' \u00e9").arg(++count));
    person->click(person->look(), "Open");
}

void Dropper::resolve(const Sight& now) {
    person->click(now, "Resolve the Problem by");
    const Sight list = person->look();
    const QString solution = chance.among(list.names("cell"));
    tell("    resolves by " + solution);
    person->click(list, solution);
    person->click(person->look(), "Apply");
    hasResolved = true;
    replaces = solution.contains("Replace");
}

void Dropper::registerIt(const Sight& now) {
    const auto shown = [&](const QString& field) {
        const auto* cell = now.find("New Document Details: " + field);
        return cell ? cell->value : QString();
    };
    const Document document{shown("Document No."), shown("Sheet"), shown("Title"), part, false, current};
    tell("  registers " + document.number + '|' + document.sheet + '|' + document.title + " (" + now.status +
         ')');
    expect(title.isEmpty() || document.title == title, title + " was typed");
    if (part.isEmpty() && chance.oneIn(3)) return makePart();
    if (!now.find("Register Document") || ++tries > 6 || chance.oneIn(15))
        return void(person->click(now, "Abort"));
    registered += document;
    const bool opens = chance.oneIn(3);
    if (opens) tell("    and opens it");
    person->click(now, opens ? "Register and Open" : "Register Document");
}

void Dropper::makePart() {
    part = chance.among(QStringList{"P%1", "P'%1", "P 50% %1", "P%1 \u00e9"}).arg(++count);
    tell("    makes the part " + part);
    person->click(person->look(), "Create Part");
    person->click(person->look(), "Part");
    for (const auto& [field, value] : {std::pair<QString, QString>("Part No.", part),
                                       {"Group", "General"},
                                       {"Material", "N/S"},
                                       {"Colour", "N/S"},
                                       {"Supplier", "N/S"},
                                       {"Unit Code", "EACH"}}) {
        fill("New Document Details: " + field, value);
        person->press("Return");
    }
    person->click(person->look(), "Document");
}

// --- meanwhile

void Dropper::letFileChange() {
    if (given.isEmpty() || !chance.oneIn(25)) return;
    QFile file(chance.among(given.keys()));
    tell("    (" + file.fileName() + " changes)");
    haveFilesChanged = true;
    if (chance.oneIn(2))
        file.remove();
    else if (file.open(QIODevice::Append))
        file.write(" and more");
}

void Dropper::letColleagueWork() {
    if (!chance.oneIn(12)) return;
    ScriptedPerson colleague;
    colleague.answers = QList<ask::Answer>(9, ask::Answer::Yes);
    LoadUserProfile("MANAGER");
    const QString key = chance.among(documents().keys());
    DocRecord document =
        findDocument(key.section(" sht. ", 0, 0), key.section(" sht. ", 1), "MAIN").value_or(DocRecord());
    if (document.DWGNO.isEmpty() || chance.oneIn(3)) {
        document = DocRecord();
        document.DWGNO = QString("A-10%1-A").arg(chance.below(4));
        document.SHEETNO = "01";
        document.REVDESCRIPTION = "A";
        document.TITLE = "By a colleague";
        document.PROJECT = "BRIDGE";
        document.DSIZE = "[IMPORT]";
        document.SEEDFILE = "C:\\colleague.txt";
        files::write(document.SEEDFILE, "file " + QByteArray::number(++count) + " by a colleague");
        (void)subRegisterDoc(document);
    } else if (chance.oneIn(4)) {
        (void)ArchiveDocumentFull(document);
    } else if (!isIssued(document)) {
        (void)IssueDoc(document, IssuedFrom::Desktop);
    } else if (auto release = PrepareRevision(document)) {
        release->reason = "Corrected";
        (void)Releasedb(*release);
    }
    changed += document.DWGNO.chopped(1);
    tell("    (a colleague works on " + document.DWGNO + ')');
}

// --- what must hold

/// By a colleague, or by how he has resolved a conflict.
bool Dropper::isConcerned(const Document& document) const {
    static const QRegularExpression number("[A-Z]+-\\d+");
    const QString drawing = number.match(document.number).captured();
    return changed.contains(document.number.chopped(1)) ||
           (hasResolved && (document.number == selected || given.keys().join('|').contains(drawing)));
}

void Dropper::check(const Documents& before, const QSet<QByteArray>& were) {
    const Documents after = documents();
    const QSet<QByteArray> now = contents();
    for (const QByteArray& content : were)
        expect(now.contains(content) || !content.startsWith("file "), "Lost is " + content);
    for (const auto& [path, content] : given.asKeyValueRange()) {
        QFile file(path);
        expect(haveFilesChanged || (file.open(QIODevice::ReadOnly) && file.readAll() == content),
               path + " isn't there any more as it was");
    }
    QStringList inForce;
    for (const auto& [key, document] : after.asKeyValueRange()) {
        expect(document.content != "(no file)" || before[key].content == document.content,
               key + " has no file");
        if (document.isInForce && changed.isEmpty())
            inForce += key.section(" sht. ", 0, 0).chopped(1) + document.sheet;
    }
    expect(inForce.removeDuplicates() == 0, "Two revisions of one drawing are in force");
    for (const auto& [key, document] : before.asKeyValueRange())
        expect(isConcerned(document) || after.value(key).content == document.content,
               key + " held " + document.content + ", and now " + after.value(key).content);
    for (const Document& meant : std::as_const(replacing))
        expect(haveFilesChanged || !changed.isEmpty() ||
                   std::ranges::any_of(after,
                                       [&](const Document& one) {
                                           return one.content == meant.content &&
                                                  (meant.title.isEmpty() || one.title == meant.title);
                                       }),
               "No document has the file " + meant.content + " and the title " + meant.title);
    for (const Document& meant : std::as_const(registered)) {
        const auto found = after.constFind(meant.number + " sht. " + meant.sheet);
        if (found == after.cend() || changed.contains(meant.number.chopped(1))) continue;  // he was told why
        expect(found->title == meant.title.simplified(), found.key() + " is called " + found->title);
        expect(haveFilesChanged || meant.content.isEmpty() || found->content == meant.content,
               found.key() + " was to hold " + meant.content + ", and holds " + found->content);
        if (meant.part.isEmpty()) continue;
        expect(found->part == meant.part && fnDoesPartExist(meant.part),
               found.key() + " has the part " + found->part + ", and was to have " + meant.part);
    }
}

QString Dropper::play() {
    constexpr int most = 12;
    try {
        for (int step = 0; step < most && fault.isEmpty(); ++step) drop();
    } catch (const std::exception& failure) {
        fault = failure.what();
    }
    return fault.isEmpty() ? QString() : story + fault;
}

}  // namespace

TEST(Drops, BecomeWhatTheyAreSaidToBe) {
    const FilesInMemory files;
    playWith<Dropper>(1);
}

TEST(NewLife, GoesOnWithDroppedFiles) {
    playNewSeeds(playWith<Dropper>);
}
