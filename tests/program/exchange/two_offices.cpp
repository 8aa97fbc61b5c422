#include "program/exchange/two_offices.h"

#include <QRegularExpression>

#include "config/settings.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/user.h"
#include "lifecycle/import/check.h"
#include "platform/clock/clock.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "register/doc_key_list.h"
#include "register/read.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/send/attachments.h"

namespace exchange {

namespace {

const char* const registersOfAnOffice = R"(
REGISTERS
Register  | ON
??LETTERS | Enabled
??NUMBERS | Enabled
??STAGES  | Enabled

REGISTERENTRIES
NAME      | FieldNo | Value   | Length
??LETTERS | 99      | Alpha   | 1
??NUMBERS | 99      | Numeric | 1
??STAGES  | 99      | List    | 1
)";

}  // namespace

ask::Answer Agreeable::message(const ask::Message& message) {
    told += message.text;
    if (message.text.endsWith("Open folder in explorer ?") || message.text == "Connect to Parley Online ?" ||
        message.text.contains("may hold remarks"))
        return ask::Answer::No;
    const bool asksYes =
        message.buttons == ask::Buttons::YesNo || message.buttons == ask::Buttons::YesNoCancel;
    return asksYes ? ask::Answer::Yes : ask::Answer::Ok;
}

std::optional<QString> Agreeable::input(const ask::Input& input) {
    return input.value.isEmpty() ? "As agreed" : input.value;
}

TwoOffices::TwoOffices(quint64 seed) : chance(seed) {
    clocks::hold(m_now);
    LoadDataFields();
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
    for (const char* database : {"\\ZIZIDIZ.MDB", "\\CRVLOG.MDB", "\\BACKDRAW.MDB", "\\PLINTH.MDB"})
        QFile::copy(files::native(m_ours.set.dataPath + database),
                    files::native(m_theirs.set.dataPath + database));
    setUp(m_ours.set, codes[0]);
    setUp(m_theirs.set, codes[1]);
    glb_ServerSettings.RealNames = chance.oneIn(2);
    post.setUpWorkstation();
    for (const int office : {1, 0}) {
        goTo(office);
        Post::setUpOffice();
    }
    goTo(0);
}

TwoOffices::~TwoOffices() {
    goTo(0);
    clocks::hold({});
}

void TwoOffices::setUp(const DataSet& set, const QString& code) {
    for (const char* folder : {"REGS", "OLDIDG", "Recycle", "Projects\\Bridge"})
        files::createFolder(set.centralPath + '\\' + folder);
    files::writeLines(set.centralPath + "\\SEPARATOR.TXT", {"-"});
    files::writeLines(set.centralPath + "\\REGS\\" + code + "STAGES.RSF",
                      {"P01", "P02", "P03", "C01", "C02"});
    Databases there(set);
    for (const rows::Table& table : rows::parse(QString(registersOfAnOffice).replace("??", code)))
        there.insert(table.database, table);
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        there.connection(source).execute("DELETE FROM [NEWMAIN]");
}

void TwoOffices::goTo(int office) {
    const DataSet& set = office == 0 ? m_ours.set : m_theirs.set;
    m_here = office;
    CloseAllConnections();
    glb_strCentralPath = set.centralPath;
    glb_strDataPath = set.dataPath;
    glb_strDataSetName = set.name;
    OpenDatabases();
    LoadUserProfile("MANAGER");
}

void TwoOffices::letTimePass() {
    constexpr int hour = 3600;
    m_now = m_now.addSecs(hour * (1 + chance.below(60)));
    clocks::hold(m_now);
    m_person.told.clear();
}

void TwoOffices::say(const QString& sentence) {
    story += (m_here == 0 ? "Ours: " : "Theirs: ") + sentence + '\n';
}

QByteArray TwoOffices::newLine() {
    return "Line " + QByteArray::number(++m_lines);
}

QString drawingOf(const DocRecord& one) {
    static const QRegularExpression signs("[^\\p{L}\\d]+");
    return withoutLegend(one.DWGNO, one.REVDESCRIPTION).replace(signs, "-").toUpper() + ' ' +
           one.SHEETNO.rightJustified(2, '0');
}

void TwoOffices::drawRemark(const QString& file) {
    QList<drawing::Markup> remarks;
    if (files::exists(file)) remarks = drawing::readMarkups(files::read(file));
    remarks += {.id = QString(newLine())};
    files::write(file, drawing::written(remarks));
}

QSet<QString> remarksIn(const QByteArray& markups) {
    QSet<QString> lines;
    if (!markups.isEmpty())
        for (const drawing::Markup& one : drawing::readMarkups(markups)) lines += one.id;
    return lines;
}

QSet<QString> remarksIn(const QString& file) {
    return files::exists(file) ? remarksIn(files::read(file)) : QSet<QString>();
}

QList<DocRecord> TwoOffices::drawingsOf(int office) {
    const BorrowedTable documents("NEWMAIN");
    auto row = documents->read("SELECT * FROM " + documents.quoted() + " ORDER BY [DWGNO],[SHEETNO]");
    QList<DocRecord> found;
    while (row.next())
        if (const DocRecord one = documentOf(row, "MAIN"); one.DWGNO.contains(codes[office])) found += one;
    return found;
}

QString TwoOffices::solutionFor(const QString& number, const QString& conflict,
                                const QStringList& offered) const {
    using namespace solutions;
    const bool isOwn = number.contains(codes[m_here]);
    if (conflict.startsWith("Has come already")) return cancel;
    const bool isNextSeries = conflict.startsWith("May be older");  // they know that C1 follows P2
    if (isOwn || (conflict.contains("Take care") && !isNextSeries) ||
        conflict.startsWith("Comes with markups"))
        return offered.contains(markUps) ? markUps : cancel;
    if (offered.contains(latestAtStated)) return latestAtStated;
    return conflict.contains("leaves it revision") ? nextRevision : offered.first();
}

bool TwoOffices::isLeftOut(const QString& file) const {
    const QRegularExpression why(QRegularExpression::escape(GetFileNameOfPath(file)) +
                                 " (may hold remarks|came back|isn't the file)");
    return !m_person.told.filter(why).isEmpty();
}

void TwoOffices::receive(const Parcel& parcel) {
    Delivery delivery;
    if (!delivery.fnCreateInboundTransmittal("The other office")) return;
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    if (parcel.tellsFields())
        for (const QString& package : parcel.paths) delivery.receivePackage(package);
    else
        delivery.receive(parcel.paths);
    for (int row = 0; row < delivery.rows().size(); ++row) {
        const ImportFileRecord entry = delivery.rows()[row];
        say("gets " + entry.SHORTFILE + " as " + entry.DWGNO + " Sht. " + entry.SHEETNO + ": " +
            QString(entry.COMMENTS).replace("\r\n", " / "));
        if (!delivery.SelectInXmitDocRow(row) || delivery.selected()->solutions.isEmpty()) continue;
        const QString solution = solutionFor(entry.DWGNO, entry.COMMENTS, delivery.selected()->solutions);
        say("chooses \"" + solution + '"');
        delivery.chooseSolution(solution);
    }
    const auto [imported, failed] = delivery.RunImport();
    say(QString("%1 imported, %2 failed").arg(imported).arg(failed));
}

}  // namespace exchange
