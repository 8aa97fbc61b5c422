#include "program/life/office.h"

#include "config/settings.h"
#include "desktop/kept_trays.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "maintenance/equipment.h"
#include "parts/catalogue.h"
#include "platform/clock/clock.h"
#include "platform/files/lines.h"
#include "program/life/plots.h"
#include "program/life/plotter.h"
#include "program/life/trouble.h"
#include "startup/state.h"
#include "startup/user_groups.h"
#include "workflow/office.h"

namespace life {

namespace {

const char* const rowsOfTheOffice = R"(
NAMESTBL
Name     | Full Name       | UserType | Password | EmailAddress | MailType | RedlineExt | ON
LEADER   | Lea Leader      | VMUSER   | leader   | leader@site  | EMAIL    | LEA        | SecViewDoc SecEditDoc SecCreateDoc SecRelease SecDel SecApprove SecEditPartL SecEditPart SecCreatePart SecUser3 SecUser5 SecUser6
CHECKER  | Chris Checker   | VMUSER   | checker  | checker@site | EMAIL    | CHR        | SecViewDoc SecEditDoc SecIssue SecCheck SecDel SecUser3 SecUser5 SecUser6
CLERK    | Clara Clerk     | VMUSER   | clerk    | clerk@site   | EMAIL    | CLA        | SecViewDoc SecCreateDoc

REGISTERS
Register | ON
LETTERS  | Enabled
NUMBERS  | Enabled
PADDED   | Enabled
LISTED   | Enabled

REGISTERENTRIES
NAME    | FieldNo | Value   | Length
LETTERS | 99      | Alpha   | 1
NUMBERS | 99      | Numeric | 1
PADDED  | 99      | Numeric | 2
LISTED  | 99      | List    | 1
)";

void setUpRegisters() {
    files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
    files::writeLines(glb_strCentralPath + "\\REGS\\LISTED.RSF",
                      {"P1", "P2", "P3", "P4", "C1", "C2", "C3", "..Approved Section..", "C1"});
    // Approved drawings of this one go on with numbers; in the other two nothing is approved.
    files::writeLines(glb_strCentralPath + "\\REGS\\LETTERS.RSF", {"..Approved Section..", "1"});
}

}  // namespace

Office::Office(quint64 seed, const QDateTime& begins, std::optional<bool> onServer, bool onShare)
    : m_now(begins) {
    if (onShare) moveToShare();
    Chance chance(seed);
    for (const rows::Table& table : rows::parse(rowsOfTheOffice))
        m_data.databases.insert(table.database, table);
    m_data.databases.connection("MAIN").execute(
        "UPDATE [NAMESTBL] SET [SecCreatePart] = -1, [SecEditPart] = -1, [SecEditPartL] = -1 WHERE [NAME] = "
        "'MANAGER'");
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        m_data.databases.connection(source).execute("DELETE FROM [NEWMAIN]");
    for (const char* folder : {"Projects\\Bridge", "Projects\\School", "OLDIDG", "Scans"})
        for (const QString& name : files::list(glb_strCentralPath + '\\' + folder))
            files::remove(glb_strCentralPath + '\\' + folder + '\\' + name);
    files::createFolder(medium);
    putPrivateFiles();

    setUpRegisters();
    const int taken = chance.below(4);
    const bool alike = taken > 1 && Chance(seed + 2).oneIn(3);
    if (alike) m_described += "the data sets of all laptops have one name";
    for (int number = 0; number < taken; ++number) {
        const int hours = chance.oneIn(2) ? 0 : chance.below(9) - 4;
        addLaptop(number, alike ? QString("Laptop") : QString("Laptop%1").arg(number + 1), hours * 3600);
        if (hours)
            m_described += QString("the clock of laptop %1 is off by %2 hours").arg(number + 1).arg(hours);
    }
    const bool drawsServer = chance.oneIn(12);
    if (onServer.value_or(drawsServer)) {
        DataSet moved = m_data.set;
        moved.server = m_server.emplace(m_data).source();
        offerDataSet(m_data.databases, moved);
        if (!onServer) m_described += "the data set is on a server";
    }
    setUp(chance, seed);
    if ((m_hasBadLuck = chance.oneIn(4) && !onServer)) {
        m_described += "a third of the steps meets something that can't be written";
        trouble::reachDatabases();
    }
    bringTraysOf(m_data.set.dataPath);
    letTimePass(0);
}

/// Where it lay before, a link leads there.
void Office::moveToShare() {
    CloseAllConnections();
    const QString before = files::native(glb_strCentralPath), share = files::driveFolder('S');
    QDir().mkpath(share);
    QDir().rename(before, share + "/Office");
    QFile::link(share + "/Office", before);
    OpenDatabases();
    files::createFolder("C:\\Private");
    QDir::setCurrent(files::native("C:\\Private"));  // as at a person's home
    m_isOnShare = true;
}

void Office::addLaptop(int number, const QString& dataSet, int clockIsOffBy) {
    laptops.push_back(std::make_unique<Laptop>(Laptop{QString("Laptop%1").arg(number + 1),
                                                      PortableDataSet(m_data, dataSet, QChar('P' + number)),
                                                      clockIsOffBy}));
    const DataSet &there = laptops.back()->data.set, &here = m_data.set;
    for (const char* database : {"\\ZIZIDIZ.MDB", "\\CRVLOG.MDB", "\\BACKDRAW.MDB", "\\PLINTH.MDB"})
        QFile::copy(files::native(here.dataPath + database), files::native(there.dataPath + database));
    for (const char* folder : {"REGS", "OLDIDG", "Recycle"})
        files::createFolder(there.centralPath + '\\' + folder);
    for (const QString& name : files::list(here.centralPath + "\\REGS"))
        files::copy(here.centralPath + "\\REGS\\" + name, there.centralPath + "\\REGS\\" + name);
}

Office::~Office() {
    QDir::setCurrent(m_startedIn);
    glb_blnPlinth = false;
    glb_strSubIDField = glb_strBcIDField = {};
    if (m_hasBadLuck) trouble::leaveDatabases();
    clocks::hold({});
}

void Office::setUp(Chance& chance, quint64 seed) {
    LoadDataFields();
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired &= field.FieldName == u"SHEETNO";
    ServerSettingsRecord& site = glb_ServerSettings;
    site.PartsEnabled = site.Owners = true;
    site.InternalDocFormat = "HTML";
    if (chance.oneIn(2)) site.TransMittalDoc = "TRANSMITTAL.HTML";
    files::write(glb_strCentralPath + "\\BORDERS\\TRANSMITTAL.HTML", "For [D^:MAINFAO]<TR>[D^:DWGNO]</TR>");
    files::write(glb_strCentralPath + "\\BORDERS\\BLANK.DWG", "Title block\n");
    files::write(glb_strCentralPath + "\\BORDERS\\BLANK.DFT", "Draft\n");
    for (const auto& [size, file] :
         {std::pair(blankSheet, "BLANK.DWG"), std::pair(QString("Draft"), "BLANK.DFT")})
        office::execute("INSERT INTO [DSIZETBL] ([Dsize],[Filename]) VALUES (?,?)", {size, file});
    glb_blnPlinth = true;
    for (const char* item : {"Pump", "Fan", "Tank"}) addMaintItem({.ITEM = item});
    for (const char* part : {"P-0", "P-1", "P-2", "P-3"}) WritePartRec({.PartNo = part, .DESC = "Bolt"});
    site.IssuePrefix = "IN";
    site.ChangeReqPrefix = "CR";
    site.ChangeNotePrefix = "CN";
    const struct {
        bool ServerSettingsRecord::*setting;
        int oneIn;
        const char* text;
    } choices[] = {
        {&ServerSettingsRecord::RealNames, 2, "files are named after their documents"},
        {&ServerSettingsRecord::DocumentSecurity, 2, "documents have trustees"},
        {&ServerSettingsRecord::ApprovalRequiresChange, 2, "an approval is given with the next issue"},
        {&ServerSettingsRecord::WORKFLOW, 2, "issue notes are signed"}};
    for (const auto& [setting, oneIn, text] : choices)
        if ((site.*setting = chance.oneIn(oneIn))) m_described += text;
    site.Developmentrevisions = true;
    if ((site.MapDwgToPartno = Chance(seed + 3).oneIn(4)))
        m_described += "parts are numbered like their drawings";
    if ((m_sharesComputer = Chance(seed + 5).oneIn(4))) m_described += "LEADER and ENGINEER share a computer";
    if (Chance(seed + 4).oneIn(6)) {
        desktopDb().execute("INSERT INTO [UTILITY] ([NAME],[RUNLINE]) VALUES ('Seal','touch <INFILE>')");
        desktopDb().execute("UPDATE [AppsTable] SET [IssueCommand] = 'Seal'");
        m_described += "a program seals what is issued";
    }
    if (seed % 4 == 1) {
        glb_strSubIDField = "VMUSER4";
        glb_strBcIDField = "VMUSER10";
        m_described += "applications come in";
    }
    plotter::setUp();
    if (Chance(seed + 7).oneIn(4)) {
        office::execute("UPDATE [PROJECTBL] SET [CODE] = 'BR01-ABC-XX-LVL-01X' WHERE [PROJECT] = 'BRIDGE'");
        m_described += "numbers are long";
    } else if (Chance(seed + 8).oneIn(4)) {
        office::execute("UPDATE [PROJECTBL] SET [CODE] = 'Hôtel Süd' WHERE [PROJECT] = 'BRIDGE'");
        m_described += "numbers have small letters, and not of A to Z alone";
    }
    if (site.WORKFLOW && chance.oneIn(3)) {
        office::setUpWorkflow();
        m_described += "changes are asked for";
    } else if (site.WORKFLOW) {
        office::setUpIssueNotes();
    }
}

void Office::Items::move(const DocKey& from, const DocKey& to) {
    if (glb_blnPlinth) moveItemsOfDrawing(from, to);
}

QStringList Office::people() {
    return {"MANAGER", "LEADER", "CHECKER", "ENGINEER", "CLERK", "READER"};
}

void Office::logOn(const QString& person) {
    glb_strUserName = person;
    LoadCacheGroupMember(person);
    LoadUserProfile(person);
    glb_strLocalPath = m_data.set.localPath + '\\' + computerOf(person) + " at " + glb_strDataSetName;
    if (atSecondComputer) glb_strLocalPath += " too";
    files::createFolder(glb_strLocalPath);
}

void Office::letTimePass(int seconds) {
    m_now = m_now.addSecs(seconds);
    clocks::hold(m_now.addSecs(m_clockIsOffBy));
}

void Office::write(const QString& path) {
    const trouble::Calm calm;
    const QByteArray before = files::exists(path) ? files::read(path) : QByteArray();
    save(path, before + QString("#%1 by %2\n").arg(++m_lines).arg(glb_strUserName).toUtf8());
}

void Office::plot(const QString& drawing, const QString& layout) {
    const trouble::Calm calm;
    static const QStringList drawings = {".TXT", ".DWG"};
    if (!drawings.contains(GetExtension(drawing), Qt::CaseInsensitive)) return;  // perhaps registered markups
    const QString plot =
        RemoveExtension(drawing) + layout + (drawing.startsWith(outside()) ? ".pdf" : ".PDF");
    const QByteArray shown = files::read(drawing);
    save(plot, asPlotted(shown));
    // A colleague may have put another file in the drawing's place meanwhile.
    if (!files::exists(drawing) || files::read(drawing) != shown) files::remove(plot);
}

void Office::save(const QString& path, const QByteArray& content) {
    if (isPrivate(path)) return;
    files::write(path, content);
    if (QFile file(files::native(path)); file.open(QIODevice::ReadWrite))
        file.setFileTime(clocks::now(), QFile::FileModificationTime);
}

QString Office::outside() {
    return "C:\\Outside\\" + glb_strUserName;
}

QString Office::fileFromOutside(const QString& name) {
    const trouble::Calm calm;
    files::createFolder(outside());
    const QString path = outside() + '\\' + name;
    for (const QString& earlier : {path, RemoveExtension(path) + ".PDF"})
        if (files::exists(earlier)) files::remove(earlier);
    write(path);
    return path;
}

DataSetRecord Office::dataSetOf(const Laptop& laptop) const {
    const trouble::Calm calm;
    offerDataSet(m_data.databases, laptop.data.set);
    return LoadDataset(laptop.data.set.name);
}

AtLaptop::AtLaptop(Office& office, const Laptop& laptop)
    : m_office(office), m_provider(glb_strProvider), m_kind(glb_strDbKind) {
    const trouble::Calm calm;
    m_before = presentChoice();
    glb_blnPlinth = false;  // the equipment register stays at the office
    UseDataSet(office.dataSetOf(laptop));
    use(laptop.data.set, "ADOACCESS");
    office.m_clockIsOffBy = laptop.clockIsOffBy;
    office.letTimePass(0);
    office.logOn(glb_strUserName);
}

AtLaptop::~AtLaptop() {
    const trouble::Calm calm;
    goBackTo(m_before);
    glb_strProvider = m_provider;
    glb_blnPlinth = true;
    use(m_office.m_data.set, m_kind);
    m_office.m_clockIsOffBy = 0;
    m_office.letTimePass(0);
    m_office.logOn(glb_strUserName);
}

void AtLaptop::use(const DataSet& set, const QString& kind) {
    CloseAllConnections();
    glb_strCentralPath = set.centralPath;
    glb_strDataPath = set.dataPath;
    glb_strDataSetName = set.name;
    glb_strLocalPath = "C:\\Vellumark\\Local";
    glb_strDbKind = kind;
    OpenDatabases();
    bringTraysOf(set.dataPath);
}

State Office::state() const {
    QStringList folders = {m_isOnShare ? QString("S:\\Office") : m_data.set.centralPath, m_data.set.localPath,
                           medium};
    for (const auto& laptop : laptops) folders += laptop->data.set.centralPath;
    return State::of(folders);
}

QString Office::described() const {
    return m_described.isEmpty() ? "in an ordinary office" : "in an office where " + m_described.join(", ");
}

}  // namespace life
