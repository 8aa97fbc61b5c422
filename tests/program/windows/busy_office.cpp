#include "program/windows/busy_office.h"

#include "foundation/connections.h"
#include "foundation/state.h"
#include "maintenance/item_desk.h"
#include "parts/side_files.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "program/life/deeds.h"
#include "program/windows/deeds.h"
#include "program/windows/secret_document.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/trays.h"
#include "startup/data_sets.h"
#include "startup/databases.h"
#include "support/edit_sessions.h"

namespace {

using namespace life;

void execute(const QString& statement, const database::Values& values = {}) {
    BorrowedTable("SERVERSETTINGS", "CRVDB")->execute(statement, values);
}

/// The office has set itself up for the rules alone; the program reads that when it starts.
void storeSettings() {
    const ServerSettingsRecord& site = glb_ServerSettings;
    const std::pair<const char*, QVariant> settings[] = {
        {"WORKFLOW", site.WORKFLOW},
        {"PartsEnabled", site.PartsEnabled},
        {"Owners", site.Owners},
        {"RealNames", site.RealNames},
        {"DocumentSecurity", site.DocumentSecurity},
        {"MultiEdit", site.MultiEdit},
        {"ViewWhileEdit", site.ViewWhileEdit},
        {"Developmentrevisions", site.Developmentrevisions},
        {"MapDwgToPartno", site.MapDwgToPartno},
        {"ApprovalRequiresChange", site.ApprovalRequiresChange},
        {"InternalDocFormat", site.InternalDocFormat},
        {"ChangeRequestWorkPath", site.ChangeRequestWorkPath},
        {"TransMittalDoc", site.TransMittalDoc},
        {"ChangeReqPrefix", site.ChangeReqPrefix},
        {"ChangeNotePrefix", site.ChangeNotePrefix},
        {"IssuePrefix", site.IssuePrefix}};
    for (const auto& [column, value] : settings)
        execute("UPDATE [SERVERSETTINGS] SET [" + QString(column) + "] = ?", {value});
    execute("UPDATE [NAMESTBL] SET [Interface] = 'DRAW', [InterfaceStyle] = 'DRAWING'");
    files::write(glb_strCentralPath + "\\PLINTH.DAT", {});
    files::write(glb_strCentralPath + "\\BORDERS\\FRAME.DWG", "A frame\n");
    execute("UPDATE [DSIZETBL] SET [Filename] = 'FRAME.DWG'");
}

/// Each line that is saved is a new one, and must stay. People go on with something else meanwhile.
void setUpEditor() {
    editTextsWith(R"(sleep 0.$(date +%N | cut -c 3); echo "#$(date +%s%N) by EDITOR" >> "$1")");
    desktopDb().execute(
        "INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT],[AppViewer],[EditInPlace],[AppPath],[AppRunfile]) "
        "VALUES ('CAD','EDIT','.DWG','INTERNAL','No','C:\\My Programs','editor')");
}

/// What is dragged or copied out of other programs. %1 stands for a word, %2 and %3 for the addresses of
/// files.
struct Given {
    const char *uris, *text, *html;
};
const Given givenByPrograms[] = {
    {"%2\r\n", "%2", ""},            // a file manager
    {"%2\r\n%3\r\n", "%2\n%3", ""},  // several attachments of a mail
    {"https://example.org/%1.pdf\r\n", "https://example.org/%1.pdf",
     "<a href=\"https://example.org/%1.pdf\">The plan</a>"},  // a browser
    {"", "%1\t12,5\t=A1\r\nsecond\t\t3\r\n", "<table><tr><td>%1<td>12,5<tr><td>second<td></table>"},
    {"", "\u201c%1\u201d \u2013 5\u00a0m\u00b2\u2028and more\n", "<p>&ldquo;<b>%1</b>&rdquo;</p>"},
    {"", "\"Lee, Ann\" <ann@example.org>; client@elsewhere", ""}};

Among othersOf(quint64 seed) {
    static const QMap<quint64, Among> some = {
        {2, Among::Careless}, {4, Among::Spies}, {6, Among::Careless}, {7, Among::Strangers}};
    return some.value(seed % 8, Among::Ourselves);
}

QList<life::Deed> deedsOf(Among others) {
    return others == Among::Careless ? deedsOfCareless()
           : others == Among::Spies  ? deedsOfSpies() + deedsOfStrangers()
                                     : deedsOfStrangers();
}

}  // namespace

BusyOffice::BusyOffice(quint64 seed)
    : person(seed % 2 ? "MANAGER" : Chance(seed).among(Office::people())),
      keepsItems(seed % 5 == 1),
      others(othersOf(seed)),
      m_office(seed, QDateTime::currentDateTime().addDays(-30), seed % 5 == 3, others == Among::Spies) {
    Chance chance(seed + 1);
    letPeopleBegin(chance);
    clocks::hold({});
    m_office.logOn(person);
    m_outside = files::native(m_office.fileFromOutside("Letter.TXT"));
    glb_ServerSettings.MultiEdit = chance.oneIn(2);
    glb_ServerSettings.ViewWhileEdit = chance.oneIn(2);
    storeSettings();
    arrangeColumns(chance);
    if (keepsItems)
        execute(
            "UPDATE [NAMESTBL] SET [InterfaceStyle] = 'MAINT', [SecUser3] = -1, [SecUser4] = -1, "
            "[SecUser5] = -1, [SecUser6] = -1, [SecUser7] = -1 WHERE [Name] = ?",
            {person});
    setUpEditor();
    m_smtp.useAsDefault();
    hideDocument();
    fillTrays();
    DataSet shared = m_office.data().set;
    if (singleDatabase()) {
        glb_strLocalPath = shared.localPath;
        const DataSetRecord offered = LoadDataset(shared.name);
        shared.server = offered.PROVIDER;
        UseDataSet(offered);
    }
    m_shared.emplace(shared);

    // The colleagues have a computer of their own.
    const QString here = files::native("C:\\Vellumark\\Local"), there = "C:\\Vellumark\\Colleague";
    files::createFolder(there);
    CloseAllConnections();
    for (const QFileInfo& file : QDir(here).entryInfoList(QDir::Files))
        QFile::copy(file.filePath(), files::native(there) + '/' + file.fileName());
    glb_strLocalPath = there;
    OpenDatabases();
    read();
    m_before = m_now;
    noteInForce(m_everInForce, m_now);
}

void BusyOffice::read() {
    QStringList folders{"C:\\Vellumark\\Central",   "C:\\Vellumark\\Local", "C:\\Vellumark\\Temp",
                        "C:\\Vellumark\\Colleague", "S:\\Office",           medium};
    for (const auto& laptop : m_office.laptops) folders += laptop->data.set.centralPath;
    m_now = State::of(folders);
    // A whole folder can be deleted or renamed.
    m_now.tables.removeIf([](const auto& table) { return table.key().startsWith("FOLDERTBL"); });
}

void BusyOffice::letPeopleBegin(Chance& chance) {
    for (int drawing = 0; drawing < 6; ++drawing) {
        m_office.logOn(drawing % 2 ? "LEADER" : "MANAGER");
        (void)play(*deedNamed("create"), chance.next());
    }
    for (int step = 0; step < 25; ++step) {
        m_office.logOn(chance.among(Office::people()));
        (void)play(drawDeed(chance, deedsAtADesk()), chance.next());
        m_office.letTimePass(3700);
    }
}

void BusyOffice::fillTrays() {
    read();
    AddToDeskMaint(itemNumbers());
    for (int tray = 0; tray < recentTray; ++tray) {
        const QString table = '[' + deskTable(tray) + ']';
        desktopDb().execute("DELETE FROM " + table);
        for (const DocRecord& document : m_now.documents)
            if (document.DBSOURCE == (tray == 2 ? "ARCH" : "MAIN"))
                desktopDb().execute("INSERT INTO " + table +
                                        " ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],"
                                        "[ACCESS]) VALUES (?,?,?,?,0,-1,-1)",
                                    {document.DWGNO, document.SHEETNO, document.DBSOURCE, document.PROJECT});
    }
}

/// Each office has its own.
void BusyOffice::arrangeColumns(Chance& chance) {
    columns = QStringList{"DWGNO", "SHEETNO", "TITLE", "REVD", "ISSUE"};
    if (keepsItems) return;
    QStringList more{"PROJECT", "DRGTYPE", "DATE", "NOTES", "CUSTOMER", "SCALE"};
    while (columns.size() < 8 && !chance.oneIn(6))
        columns.insert(chance.below(int(columns.size())), more.takeAt(chance.below(int(more.size()))));
    for (int column = 0; column < 9; ++column) {
        const QString field = columns.value(column, "NONE");
        execute(QString("UPDATE [INTERFACE] SET [Col%1] = ?, [Collabel%1] = ? WHERE [Name] = 'DRAW'")
                    .arg(column + 1),
                {field, field});
    }
}

/// From everybody but MANAGER.
void BusyOffice::hideDocument() {
    if (!glb_ServerSettings.DocumentSecurity || singleDatabase()) return;
    read();
    const auto beside = std::ranges::find_if(m_now.documents, [](const DocRecord& one) {
        return one.DBSOURCE == u"MAIN" && one.SHEETNO == u"01" && one.ISSUE == u"REGISTERED" && !isInUse(one);
    });
    if (beside != m_now.documents.end()) hideBeside(GetDocKey(*beside), m_office.data());
}

QString BusyOffice::forbidden(const SharedState::Change& change) {
    const auto field = [&](const QString& name) {
        return change.isNew() ? change.field(name) : change.was(name);
    };
    const auto document = std::ranges::find_if(m_now.documents, [&](const DocRecord& one) {
        return one.DWGNO == field("DWGNO") && one.SHEETNO == field("SHEETNO");
    });
    if (document == m_now.documents.end()) return {};
    // Whoever may archive or recycle a document takes along what hangs off it.
    if (!change.where.endsWith(".NEWMAIN") &&
        !findDocument(document->DWGNO, document->SHEETNO, document->DBSOURCE))
        return {};
    if (change.where.endsWith(".PARTSLISTBL") && hasPloFile(*document)) return {};  // checked in with it
    m_office.logOn(person);
    for (int operation = 0; operation <= int(Operation::AskToPublish); ++operation)
        if (shows(Operation(operation), {{}, change}))
            for (const Objection& objection : objectionsTo(Operation(operation), *document))
                if (objection.kind == Objection::Person) return objection.text;
    return {};
}

QJsonObject BusyOffice::fromOtherProgram(quint64 seed, const QString& word) {
    Chance chance(seed);
    QStringList names{"Letter.TXT", "Plan 1:50 %20 é.DWG", "photo.jpeg"};
    for (const DocRecord& document : m_now.documents)
        if (!document.DWGNO.startsWith(secretWord))
            names += QFileInfo(files::native(document.FILEDESC)).fileName() + document.EXT;
    const auto address = [&] {
        const QString file = m_office.fileFromOutside(chance.among(names));
        return QString::fromUtf8(QUrl::fromLocalFile(files::native(file)).toEncoded());
    };
    const Given& given = givenByPrograms[chance.below(std::size(givenByPrograms))];
    const QString first = address(), second = address();
    QJsonObject byTypes;
    for (const auto& [type, text] :
         {std::pair("text/uri-list", given.uris), {"text/plain", given.text}, {"text/html", given.html}})
        if (*text)
            byTypes[type] = QString(text).replace("%1", word).replace("%2", first).replace("%3", second);
    return byTypes;
}

QStringList BusyOffice::ticked() {
    QStringList numbers;
    for (int tray = 0; tray <= recentTray; ++tray)
        for (auto row = data().databases.connection("DESKTOP").read(
                 "SELECT [DWGNO] FROM [" + deskTable(tray) + "] WHERE [SELECTED] <> 0");
             row.next();)
            numbers += row.text(0).trimmed();
    return numbers;
}

QString BusyOffice::play(const life::Deed& deed, quint64 seed, const QString& number) {
    read();
    Step step(m_office, m_now, seed);
    for (const DocRecord& document : m_now.documents)
        if (document.DWGNO == number) step.preferred += sheetOf(document);
    Outcome outcome = Outcome::Refused;
    try {
        outcome = deed.play(step);
    } catch (const Failure& failure) {
        step.answers.told += failure.description();
    }
    if (outcome == Outcome::NotOffered) return {};
    m_colleagues += step.sheets;
    m_givenUp += step.givenUp;
    m_hasMeddled |= step.isCareless;
    return glb_strUserName + ' ' + step.sentences.join(", ") +
           (outcome == Outcome::Refused ? " (not done)" : "");
}

QString BusyOffice::letColleagueWork(const QString& number, quint64 seed) {
    Chance chance(seed);
    QStringList colleagues{"LEADER", "LEADER", "CHECKER", "ENGINEER", "CLERK"};
    colleagues.removeAll(person);
    m_office.logOn(chance.among(colleagues));
    glb_strTempPath = glb_strLocalPath;
    for (int tries = 0; tries < 8; ++tries) {
        const bool isAsUsual = others == Among::Ourselves || chance.oneIn(3);
        const life::Deed deed = drawDeed(chance, isAsUsual ? deedsAtADesk() : deedsOf(others));
        if (const QString story = play(deed, chance.next(), number); !story.isEmpty()) return story;
    }
    return {};
}

QString BusyOffice::fault(const QStringList& numbers, bool drops) {
    read();
    Step all(m_office, m_before, 0);
    all.isOfSeveral = all.makesSheets = all.endsForce = all.changesLinks = all.marksAsSent = all.showsOthers =
        true;
    all.sheets = m_colleagues;
    all.isCareless = m_hasMeddled;
    for (const DocRecord& document : m_now.documents)
        if (!m_before.find(GetDocKey(document))) m_made += document.DWGNO;
    for (const State* state : {&m_before, &m_now})
        for (const DocRecord& document : state->documents)
            if ((numbers + m_made).contains(document.DWGNO, Qt::CaseInsensitive)) all.isAbout(document);
    all.retyped = all.stored = all.sheets;
    for (const DocRecord& document : m_before.documents) {
        // With a draft that comes in force its markups go.
        const DocRecord* now = m_now.find(GetDocKey(document));
        const bool isIssuedNow = now && isIssued(*now) && !isIssued(document);
        const bool isDropped = drops && all.sheets.contains(sheetOf(document));
        const QString base = files::native(document.FILEDESC), own = files::native(document.DWGFILE);
        for (const auto& [path, content] : m_before.files.asKeyValueRange())
            if ((isIssuedNow && path.startsWith(base + '.') && path != own) ||
                (isDropped && (path.startsWith(base) || path.contains("FOLIANT"))))
                for (const QByteArray& line : content.split('\n')) m_givenUp += line;
    }
    noteInForce(m_everInForce, m_now);
    const auto found = faultOf({m_before, m_now, all, Outcome::Done, m_everInForce, m_givenUp},
                               "the real windows", checksAmong(others, true));
    if (found) return found->check + ":\n" + found->text;
    m_before = m_now;
    m_hasMeddled = false;
    m_colleagues.clear();
    return {};
}
