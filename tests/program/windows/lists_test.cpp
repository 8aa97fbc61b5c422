// Somebody who works in the lists of the real windows: he types into any row, turns to something else in the
// midst of it, ticks documents in all ways, and moves or sends them, while colleagues change the same lists.
// What he types must stand in that field of that row and nowhere else, and a command do just what its list
// says. CLERK="" tells each step as it is done.

#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "newdataset/documents.h"
#include "platform/zip/entries.h"
#include "program/life/chance.h"
#include "program/windows/office_site.h"
#include "program/windows/typist.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/trays.h"
#include "support/new_seeds.h"
#include "support/scripted_person.h"
#include "support/shared_state.h"

namespace {

const QString partsList = "Parts List / B.O.M / Schedule";

class Clerk {
public:
    explicit Clerk(quint64 seed);
    /// Empty as long as all is as it should be.
    QString play();

private:
    using Row = Typist::Row;

    [[nodiscard]] QList<Row> rows(const QString& list) { return person->rows(window, list); }
    [[nodiscard]] int rowOf(const QString& list) { return chance.below(int(rows(list).size())); }
    void press(const QString& button) { person->click(person->lookAt(window), button); }
    void tell(const QString& what);
    void listen();

    [[nodiscard]] Row selectDocument();
    void arrangeColumns();
    void chooseSheet();
    void makeDocument(int number, const QString& source);
    void letColleagueRevise();
    void letColleagueList();
    void turnToSomethingElse();
    [[nodiscard]] bool typeInto(const QString& list, int row, const QString& heading, const QString& text);
    void tickSome();
    [[nodiscard]] QStringList ticked(const QString& list, const QString& heading);
    [[nodiscard]] QStringList arrived();
    void expectStored(const QString& field, const QStringList& meant, const QString& value);
    void expectSame(const QString& what, const QStringList& wanted, const QStringList& found);

    void changeQuantity();
    void moveTicked();
    void sendTicked();
    void sendAsListed();

    life::Chance chance;
    OfficeSite site{false};
    std::optional<Typist> person;
    std::optional<SharedState> before;
    QStringList numbers;  ///< of the drawings; their latest revisions
    QStringList listed;   ///< by the sheets that have arrived, for whom
    QString window = Typist::deskTitle, story, fault;
    bool wasTold = false;  ///< something by the program, in the present deed
    bool hasHiddenTicks = false;
    int count = 0;
    qsizetype mails = 0;
};

/// Each office shows other fields, in another order. Many leave out the sheet, or the letter of the revision.
void Clerk::arrangeColumns() {
    QStringList columns{"TITLE Title", chance.oneIn(3) ? "SHORTDWGNO Number" : "DWGNO Number"},
        others{"SHEETNO Sht", "REVD Rev",   "ISSUE Status",    "PROJECT Project", "DRGTYPE Type",
               "DATE Date",   "NOTES Note", "CUSTOMER Client", "PUBLISHABLE Web", "NONSENSE Other"};
    while (columns.size() < 9 && !chance.oneIn(6)) columns += others.takeAt(chance.below(int(others.size())));
    for (int column = 9; column > 0; --column) {
        const QString shown =
            columns.isEmpty() || column > columns.size() ? "NONE NONE" : columns.takeAt(chance.below(column));
        site.data.databases.connection("CRVDB").execute(
            QString("UPDATE [INTERFACE] SET [Col%1] = ?, [Collabel%1] = ? WHERE [Name] = 'DRAW'").arg(column),
            {shown.section(' ', 0, 0), shown.section(' ', 1)});
        tell(QString("column %1 is %2").arg(column).arg(shown));
    }
    site.data.databases.connection("PARTSDB").execute("UPDATE [PLDEF] SET [COL] = ([COL] + ?) % 10 + 1",
                                                      {chance.below(10)});
}

/// What goes out with the drawings, and lists them.
void Clerk::chooseSheet() {
    const QByteArray field = "DOCVARIABLE  VMTABLE-DWGNO  ";
    const QPair<QString, QByteArray> templates[] = {
        {"SHEET.HTML", "<TR>[D^:DWGNO]</TR>"},
        {"SHEET.RTF", "{\\rtf1 {\\field{\\*\\fldinst " + field + "}{\\fldrslt x}}}"},
        {"SHEET.DOCX",
         zips::archiveOf({{"word/document.xml", "<w:document xmlns:w=\"w\"><w:fldSimple w:instr=\"" + field +
                                                    "\"/></w:document>"}})}};
    const auto& [name, content] = templates[chance.below(int(std::size(templates)))];
    files::write(site.data.set.centralPath + "\\BORDERS\\" + name, content);
    site.data.databases.connection("CRVDB").execute("UPDATE [SERVERSETTINGS] SET [TransMittalDoc] = ?",
                                                    {name});
    tell("sends " + name);
}

/// Some drawings and their scans lie in one folder.
Clerk::Clerk(quint64 seed) : chance(seed) {
    site.allowEverything();
    const QString pier = site.data.set.centralPath + "\\Projects\\Pier";
    files::createFolder(pier);
    site.data.databases.connection("CRVDB").execute(
        "INSERT INTO [PROJECTBL] ([PROJECT],[PATH],[ENABLED]) VALUES ('PIER',?,-1)", {pier});
    for (int number = 400; number <= 900; number += 100) makeDocument(number, "MAIN");
    const DocKey folder{numbers[0], "01", "MAIN"};
    EXPECT_TRUE(Createfold(folder.DWGNO, "01", "BRIDGE", "MAIN"));
    for (const int number : {500, 700}) {
        makeDocument(number, "SCAN");
        for (const char* source : {"MAIN", "SCAN"})
            EXPECT_TRUE(Addtofold(folder, {QString("BR-%1-A").arg(number), "01", source}));
    }
    arrangeColumns();
    chooseSheet();
    person.emplace();
    person->logOn("MANAGER");
    person->backToDesk();
    person->go({"Desktop", "Subitems", "Folder"});  // what they hold is listed below them
}

void Clerk::makeDocument(int number, const QString& source) {
    DocRecord made;
    made.DBSOURCE = source;
    made.DWGNO = QString("BR-%1-A").arg(number);
    made.SHEETNO = "01";
    made.REVDESCRIPTION = "A";
    made.TITLE = (source == u"SCAN" ? "Scan " : "Plan ") + QString::number(number);
    made.ISSUE = "REGISTERED";
    made.PROJECT = "BRIDGE";
    made.EXT = ".TXT";
    documents::complete(
        made, site.data.set,
        site.data.set.centralPath + (source == u"SCAN" ? "\\Projects\\Pier" : "\\Projects\\Bridge"));
    documents::insert(site.data.databases, made);
    files::write(made.DWGFILE, made.TITLE.toUtf8());
    if (source == u"SCAN") return;
    numbers += made.DWGNO;
    for (int part = 1; part < 6; ++part)
        addRows(GetDocKey(made), {{part % 2 ? "BOLT" : "RAIL", QString::number(part), part}});
}

void Clerk::tell(const QString& what) {
    story += what + '\n';
    if (qEnvironmentVariableIsSet("CLERK")) std::cerr << qPrintable(what) << '\n';
}

/// To what the program says, and answers it.
void Clerk::listen() {
    for (const QString& text : person->told()) {
        tell("    \"" + text.simplified().left(200) + '"');
        wasTold = true;
        hasHiddenTicks |= text.contains("that are not shown");
    }
}

Clerk::Row Clerk::selectDocument() {
    if (rows("Documents").isEmpty()) {
        for (const QString& number : std::as_const(numbers))
            for (int tray = 0; tray < 2; ++tray)
                EXPECT_TRUE(AddToDeskTable({number, "01", {}, "MAIN"}, deskTable(tray)));
        press("Reload Desktop");
        listen();
    }
    const int row = rowOf("Documents");
    const Row selected = rows("Documents")[row];
    person->click(window, "Documents", row, "Number");
    listen();
    return selected;
}

// --- colleagues

void Clerk::letColleagueRevise() {
    ScriptedPerson colleague;
    colleague.answers = QList<ask::Answer>(9, ask::Answer::Yes);
    LoadUserProfile("MANAGER");
    QString& number = numbers[chance.below(int(numbers.size()))];
    DocRecord document = findDocument(number, "01", "MAIN").value();
    if (!isIssued(document))
        return tell(IssueDoc(document, IssuedFrom::Desktop) ? number + " is issued" : "");
    auto release = PrepareRevision(document);
    if (release) release->reason = "Corrected";
    if (!release || !Releasedb(*release)) return;
    tell(number + " is released");
    number = number.chopped(1) + QChar(number.back().unicode() + 1);
}

/// Other parts, or other quantities of them.
void Clerk::letColleagueList() {
    const ScriptedPerson colleague;
    for (const QString& number : std::as_const(numbers)) {
        const DocKey document{number, "01", "MAIN"};
        const QList<PartsListRow> parts = GetPartsListRows(document);
        const QString label = QString("%1.%2").arg(chance.below(9)).arg(++count);
        if (parts.size() < 3 || chance.oneIn(3))
            addRows(document, {{"BOLT", label, 1}});
        else if (const PartsListRow& one = parts[chance.below(int(parts.size()))]; chance.oneIn(2))
            EXPECT_TRUE(setPartsListQuantity(document, one, ++count));
        else
            EXPECT_TRUE(UpdatePartsListRow(document, one, ListAction::Del));
    }
    tell("    (a colleague changes all parts lists)");
}

// --- typing

void Clerk::turnToSomethingElse() {
    const QString thing = chance.among(QStringList{"Documents", "Dist.", "Tray 1", "Tray 2", "Reload Desktop",
                                                   "Select All", "F5", "Ctrl+E"});
    tell("    and turns to " + thing);
    if (thing == u"Documents")
        (void)selectDocument();
    else if (thing == u"Select All")
        person->desk.choose("Desktop", thing);
    else if (thing == u"F5" || thing == u"Ctrl+E")
        person->press(thing);
    else
        press(thing);
}

/// False when he has taken it back.
bool Clerk::typeInto(const QString& list, int row, const QString& heading, const QString& text) {
    const QString begin = chance.among(QStringList{"twice", "Return", ""}),
                  end = chance.among(QStringList{"Return", "Tab", "Shift+Tab", "Down", "Up", "Escape", ""});
    tell(QString("types %1 into %2 of row %3 (%4, %5)").arg(text, heading).arg(row + 1).arg(begin, end));
    const int all = int(rows(list).size());
    person->click(window, list, row, heading, begin);
    if (begin == u"Return") person->press(begin);
    person->type(text);
    const bool onDesk = window == Typist::deskTitle;
    if (onDesk && chance.oneIn(3)) {
        (void)person->look();  // all of it has been typed
        letColleagueList();
        before.emplace(site.data);
    }
    if (onDesk && chance.oneIn(3)) return turnToSomethingElse(), true;
    if (end.isEmpty())
        person->click(window, list, (row + 1) % all, heading);
    else
        person->press(end);
    return end != u"Escape";
}

/// The field of these rows, and of no other, is as it was meant, unless the program has said why not.
void Clerk::expectStored(const QString& field, const QStringList& meant, const QString& value) {
    QStringList stored;
    for (const SharedState::Change& change : SharedState(site.data).since(*before))
        if (change.changed().contains(field))
            stored += change.field("TITLE") + change.field("DWLABEL") + ' ' + change.field(field);
    for (const QString& one : std::as_const(stored))
        if (!meant.contains(one.section(' ', 0, -2)) || !one.endsWith(' ' + value))
            fault = field + " of " + one + " is stored, and was meant for " + meant.join(", ");
    if (field == u"QUANTITY" && stored.isEmpty() && !meant.isEmpty() && !wasTold)
        fault = field + " of " + meant.join(", ") + " isn't stored";
}

void Clerk::expectSame(const QString& what, const QStringList& wanted, const QStringList& found) {
    if (found != wanted && fault.isEmpty())
        fault = what + ": wanted are\n    " + wanted.join("\n    ") + "\nand there are\n    " +
                found.join("\n    ");
}

void Clerk::changeQuantity() {
    (void)selectDocument();
    person->desk.tab("B.O.M");
    if (rows(partsList).isEmpty()) return;
    const int row = rowOf(partsList);
    const QString label = rows(partsList)[row]["Item"], number = QString::number(++count + 10'000);
    before.emplace(site.data);
    const bool isMeant = typeInto(partsList, row, "Qty", number);
    listen();
    person->backToDesk();
    (void)selectDocument();  // ends what is still being typed
    expectStored("QUANTITY", isMeant ? QStringList(label) : QStringList(), number);
}

// --- ticking

QStringList Clerk::ticked(const QString& list, const QString& heading) {
    QStringList texts;
    for (const Row& row : rows(list))
        if (row["[x]"].startsWith('x')) texts += row[heading];
    texts.removeDuplicates();  // a document may stand below others, too
    texts.sort();
    return texts;
}

/// In any way that the desktop offers.
void Clerk::tickSome() {
    static const QStringList inMenu{"Select All", "Select None", "Leave only selections",
                                    "Remove Selected Items"},
        onDesk{"Reload Desktop", "Tray 1", "Tray 2"}, keys{"Space", "F5"}, ofRow{"f", "+", "-"};
    for (int step = 2 + chance.below(6); step > 0; --step) {
        const QString how = chance.among(inMenu + onDesk + keys + ofRow + QStringList{"Revise"});
        const Row selected = selectDocument();
        tell(how + " at " + selected["Title"]);
        if (how == u"Revise")
            letColleagueRevise();
        else if (inMenu.contains(how))
            person->desk.choose("Desktop", how);
        else if (onDesk.contains(how))
            press(how);
        else
            keys.contains(how) ? person->press(how) : person->type(how);
        listen();
        if (std::exchange(hasHiddenTicks, false)) person->desk.choose("Desktop", "Select None");
        for (int tick = chance.below(3); tick > 0 && !rows("Documents").isEmpty(); --tick)
            person->click(window, "Documents", rowOf("Documents"), "[x]");
        listen();
    }
}

void Clerk::moveTicked() {
    tickSome();
    const QStringList chosen = ticked("Documents", "Title");
    wasTold = false;
    person->desk.choose("Desktop", "Batch Operations");
    listen();
    window = "Vellumark - Batch Processes";
    const Typist::Window batch = person->window(window);
    batch.tab("Project Move");
    if (!wasTold) expectSame("The batch", chosen, ticked("Documents", "Description"));
    if (rows("Documents").isEmpty()) return;
    for (int step = chance.below(3); step > 0; --step)
        person->click(window, "Documents", rowOf("Documents"), "[x]");
    const QStringList moved = ticked("Documents", "Description");
    const QString project = chance.among(QStringList{"BRIDGE", "PIER"});
    tell("moves " + moved.join(", ") + " to " + project);
    before.emplace(site.data);
    batch.pick("Project to Move To", project);
    batch.click("Move");
    listen();
    expectStored("PROJECT", moved, project);
}

// --- sending

QStringList Clerk::arrived() {
    QStringList all;
    listed.clear();
    for (const QList<MailServer::Received> received = site.smtp.received(); mails < received.size(); ++mails)
        for (QByteArray file : received[mails].files) {
            const QString& to = received[mails].to;
            if (file.startsWith("Plan ") || file.startsWith("Scan ")) {
                all += to + ' ' + file;
                continue;
            }
            if (file.startsWith("PK")) file = zips::membersOf(file).value(0).content;
            static const QRegularExpression number("BR-(\\d+)-");
            for (const QRegularExpressionMatch& found : number.globalMatch(file))
                listed += to + ' ' + found.captured(1);
        }
    listed.removeDuplicates();
    listed.sort();
    all.sort();
    return all;
}

void Clerk::sendTicked() {
    tickSome();
    (void)selectDocument();
    const QStringList chosen = ticked("Documents", "Title");
    person->press("F9");
    listen();
    window = "Vellumark Communications Center";
    wasTold = false;
    const QString to = chance.among(QStringList{"CLIENT;MANAGER", "READER;CLIENT;x@y.org"});
    person->go({"New", "Add all documents selected on the desktop", "To = " + to, "Subject/Title = Plans"});
    if (!person->wasAsked)
        expectSame("The transmittal", chosen, [&] {
            QStringList titles;
            for (const Row& row : rows("Attachments")) titles += row["Title"];
            titles.removeDuplicates();  // revisions have one title
            titles.sort();
            return titles;
        }());
    if (rows("Attachments").isEmpty()) return;
    const int row = rowOf("Attachments");
    const QString comment = "C" + QString::number(++count);
    before.emplace(site.data);
    const bool isMeant = typeInto("Attachments", row, "Comment", comment);
    person->click(window, "Attachments", row, "Title");  // ends what is still being typed
    listen();
    const QString title = rows("Attachments")[row]["Title"];
    expectStored("COMMENT", isMeant ? QStringList(title) : QStringList(), comment);
    press("Send Mail/Transmittal");
    listen();
    window = "Vellumark - Auto Distribution";
    if (person->look().window == window) sendAsListed();
}

/// Each waiting row says what goes where.
void Clerk::sendAsListed() {
    for (int run = 0; run < 2; ++run) {
        for (int step = chance.below(3); step > 0; --step) {
            const QString heading = chance.among(QStringList{"To", "Message", "Title"}),
                          text = heading == u"To" ? chance.among(QStringList{"CLIENT", "READER", "p@q.org"})
                                                  : "M" + QString::number(++count);
            (void)typeInto("Distribution", rowOf("Distribution"), heading, text);
            listen();
        }
        person->click(window, "Distribution", 0, "Action");  // ends what is still being typed
        listen();
        QStringList announced;
        for (const Row& row : rows("Distribution"))
            if (row["[x]"].startsWith('x')) {
                const QString document = row["Attachments"];  // BR-500-A,01,SCAN
                announced += row["Email Address"] + (document.endsWith("SCAN") ? " Scan " : " Plan ") +
                             document.section('-', 1, 1);
            }
        announced.sort();
        tell("sends " + announced.join(", "));
        press("Send Messages");
        listen();
        const QStringList came = arrived();
        QStringList sheets = came;
        sheets.replaceInStrings(QRegularExpression(" (Plan|Scan)"), "").removeDuplicates();
        expectSame("What the sheets list", sheets, listed);
        if (!announced.isEmpty()) expectSame("The mails", announced, came);  // else all goes once more
    }
}

QString Clerk::play() {
    static constexpr void (Clerk::*deeds[])() = {&Clerk::changeQuantity, &Clerk::changeQuantity,
                                                 &Clerk::moveTicked, &Clerk::sendTicked};
    constexpr int most = 15;
    try {
        for (int step = 0; step < most && fault.isEmpty(); ++step) {
            wasTold = false;
            (this->*deeds[chance.below(int(std::size(deeds)))])();
            person->backToDesk();
            window = Typist::deskTitle;
        }
    } catch (const std::exception& failure) {
        fault = failure.what();
    }
    return fault.isEmpty() ? QString() : story + fault;
}

}  // namespace

TEST(Lists, HoldWhatIsTypedAndTicked) {
    const FilesInMemory files;
    for (const quint64 seed : {1, 2}) playWith<Clerk>(seed);
}

TEST(NewLife, GoesOnInLists) {
    playNewSeeds(playWith<Clerk>);
}
