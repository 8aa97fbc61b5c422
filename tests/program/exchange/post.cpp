#include "program/exchange/post.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

#include "config/state.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/file_set.h"
#include "platform/values/values.h"
#include "platform/zip/entries.h"
#include "register/doc_key_list.h"
#include "register/read.h"

namespace exchange {

namespace {

/// Who they are, and how they want the drawings.
const struct {
    QString name, address, preferences;
} people[] = {{"PARTNER", "partner@there", ""},
              {"COUNCIL", "council@town", ""},
              {"BUILDER", "builder@site", "(COMPRESSION=VMPACKAGE)"},
              {"SURVEYOR", "surveyor@land", "(DWG=ASPNG)"}};

bool isMarkup(const QString& extension) {
    return QStringList{".XCM", ".001"}.contains(extension, Qt::CaseInsensitive);
}

/// Of a side file, only which document it describes.
QString described(const QString& name, const QByteArray& content) {
    if (!name.endsWith(".V_I")) return name + ": " + content;
    const bool isUnicode = content.startsWith("\xEF\xBB\xBF");
    const QStringList lines =
        (isUnicode ? QString::fromUtf8(content) : QString::fromLatin1(content)).split("\r\n");
    const auto value = [&](const char* key) { return lines.value(lines.indexOf(key, 1) + 1); };
    return name + ": " + value("DWGNO") + '|' + value("SHEETNO") + '|' + value("REVD");
}

/// A transmittal document as plain text, with the sheets in its table's rows.
QString withoutHeadings(QString html) {
    static const QRegularExpression sign("&#(\\d+);"), headings("\\{<B>[^}]*\\}"),
        betweenRows("\\s*</TR>\\s*(<TR>\\s*)?");
    html.remove(headings).remove(betweenRows);
    for (auto found = sign.match(html); found.hasMatch(); found = sign.match(html))
        html.replace(found.captured(), QChar(found.captured(1).toInt()));
    return html;
}

/// What a recipient should find in the attachment that holds this document.
QStringList contentsOf(const DocRecord& document, const DistributionRow& row, const RunOptions& options) {
    const QString name = nameOfNewFile({}, document.DWGNO, document.SHEETNO, document.REVDESCRIPTION);
    const bool isConverted = !values::same(row.sendFormat, u"ORIGINAL") && !options.onePackage;
    const bool isPackage = options.onePackage || row.compression == "VMPACKAGE";
    const bool isZip = row.compression == "INTERNAL" && !isPackage;
    if (!isPackage && !isZip)
        return {described((name + (isConverted ? ".PNG" : document.EXT)).toUpper(),
                          files::read(document.DWGFILE))};
    if (isZip && isConverted) return {described(name + ".PNG", files::read(document.DWGFILE))};
    QStringList contents;
    for (const QString& file : files::set(document.FILEDESC)) {
        const QString extension = GetExtension(file);
        const bool isOwn = values::same(extension, document.EXT);
        const bool goes = isOwn || (extension != ".BAK" && !extension.endsWith('~') &&
                                    (options.wholeSet || (isPackage && !isMarkup(extension))));
        if (goes && extension != ".V_I") contents += described(name + extension, files::read(file));
    }
    if (isPackage)
        contents += name + ".V_I: " + document.DWGNO + '|' + document.SHEETNO + '|' + document.REVDESCRIPTION;
    return contents;
}

/// What he has found there.
QStringList contentsOf(const MailServer::Received& mail) {
    QStringList contents;
    for (qsizetype at = 1; at < mail.files.size(); ++at) {
        const bool isPacked = mail.names[at].endsWith(".ZIP") || mail.names[at].endsWith(".VZP");
        const auto members = isPacked ? zips::membersOf(mail.files[at])
                                      : QList<zips::Member>{{mail.names[at], mail.files[at]}};
        for (const zips::Member& member : members) contents += described(member.name, member.content);
    }
    return contents;
}

}  // namespace

void Parcel::add(const DocRecord& document) {
    documents += document;
    QMap<QString, QByteArray> sent{{document.EXT, files::read(document.DWGFILE)}};
    for (const QString& beside : withMarkups ? files::set(document.FILEDESC) : QStringList())
        if (!isEditorsBackup(beside)) sent[GetExtension(beside)] = files::read(beside);
    contents += sent;
}

void Post::setUpOffice() {
    const BorrowedTable names("NAMESTBL");
    for (const auto& [name, address, preferences] : people)
        names->execute(
            "INSERT INTO [NAMESTBL] ([Name],[UserType],[MailType],[EmailAddress],[Preferences]) VALUES "
            "(?,'USER','EMAIL',?,?)",
            {name, address, preferences});
    names->execute("UPDATE [NAMESTBL] SET [SecViewMarkup] = -1 WHERE [Name] = 'MANAGER'");
    files::createFolder(glb_strCentralPath + "\\BORDERS");
    files::write(glb_strCentralPath + "\\BORDERS\\TRANSMITTAL.HTML",
                 "[D^:MAINFAO]|[D^:MAINTITLE]|<TR>{[D^:DWGNO] [D^:SHEETNO]}</TR>");
}

void Post::setUpWorkstation() const {
    glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
    desktopDb().execute(
        "INSERT INTO [UTILITY] ([NAME], [RUNLINE], [outputtype]) VALUES ('ASPNG', 'cp <INFILE> <OUTFILE>', "
        "'.PNG')");
    m_server.useAsDefault();
}

void Post::write(const QList<DocRecord>& documents, const Parcel& parcel) {
    m_transmittal = {};
    m_transmittal.subCreateNewTransmittal();
    m_transmittal.addDocuments(documents);
    QStringList to{"PARTNER"};
    for (const auto& person : people)
        if (m_chance.oneIn(2)) to.insert(m_chance.below(int(to.size()) + 1), person.name);
    to.removeDuplicates();
    m_transmittal.setTo(to.join(';'));
    m_transmittal.setSubject("No. " + m_transmittal.id());
    m_transmittal.setMessage("For your comments");
    if (parcel.form == Parcel::Package) m_transmittal.setVzp2(true);
    if (parcel.form == Parcel::Zips) m_transmittal.setZip(true);
    if (m_transmittal.options().redlines != parcel.withMarkups) m_transmittal.setRedlines(parcel.withMarkups);
}

Parcel Post::send(const QList<DocRecord>& documents, Parcel::Form form, bool withMarkups,
                  const std::function<void()>& meanwhile) {
    Parcel parcel{form, withMarkups && form != Parcel::Files, {}, {}, {}};
    write(documents, parcel);
    send(parcel, meanwhile);
    return parcel;
}

Parcel Post::sendAgain(const std::function<void()>& meanwhile) {
    const QStringList sent = m_sent.value(glb_strCentralPath);
    m_transmittal = {};
    Parcel parcel{Parcel::PackagesOfOne};
    if (sent.isEmpty() || !m_transmittal.ShowTransid(sent[m_chance.below(int(sent.size()))])) return parcel;
    if (m_transmittal.outgoing(false).vzp2) parcel.form = Parcel::Package;
    send(parcel, meanwhile);
    return parcel;
}

void Post::send(Parcel& parcel, const std::function<void()>& meanwhile) {
    meanwhile();
    auto distribution = prepareDistribution(m_transmittal.outgoing(false), *this);
    if (!distribution) {
        fault += "The transmittal can't be sent\n";
        return;
    }
    if (parcel.form == Parcel::PackagesOfOne)
        for (DistributionRow& row : distribution->rows)
            if (row.to == "PARTNER") row.compression = "VMPACKAGE";
    const Outgoing& transmittal = distribution->transmittal;
    RunOptions options{.documentsPerRecipient = int(transmittal.entries.size()),
                       .transId = transmittal.id,
                       .singleMails = transmittal.vzp2 || m_chance.oneIn(2),
                       .wholeSet = transmittal.redlines,
                       .onePackage = transmittal.vzp2};
    m_deliveries.clear();
    for (int runs = 1 + m_chance.below(3); runs > 0; --runs) {
        m_stopAfter = runs == 1 ? INT_MAX : int(m_deliveries.size()) + m_chance.below(4);
        run(*distribution, options, parcel);
        if (runs > 1) meanwhile();
    }
    QList<DocKey> gone;
    for (const SentMessage& delivery : std::as_const(m_deliveries)) gone += delivery.document;
    const QScopedValueRollback open(glb_blnAutoDistOpen, true);
    m_transmittal.enterSent({gone, !gone.isEmpty(), options.done.size() == distribution->rows.size(),
                             transmittal.to, transmittal.to});
    if (!m_sent[glb_strCentralPath].contains(transmittal.id)) m_sent[glb_strCentralPath] += transmittal.id;
}

void Post::run(Distribution& distribution, RunOptions& options, Parcel& parcel) {
    struct Wanted {
        DocRecord document;
        QStringList contents;
    };
    QMap<int, Wanted> wanted;  // by row, as the documents are now
    for (int at = 0; at < distribution.rows.size(); ++at) {
        const DistributionRow& row = distribution.rows[at];
        const DocKey key = ParseDocList(row.attach).keys().value(0);
        if (const auto document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE))
            wanted[at] = {*document, contentsOf(*document, row, options)};
    }
    const qsizetype mailsBefore = m_server.received().size(), before = m_deliveries.size();
    subProcessMailEntries(distribution.rows, options, distribution.sheets, *this);
    options.recorded = m_deliveries;

    QStringList shouldHave, has;
    for (const SentMessage& delivery : m_deliveries.mid(before)) {
        options.done += delivery.row;
        const DistributionRow& row = distribution.rows[delivery.row];
        const auto& [document, contents] = wanted[delivery.row];
        for (const QString& content : contents) shouldHave += row.address + ' ' + content;
        if (row.to == "PARTNER") parcel.add(document);
    }
    if (m_stopAfter == INT_MAX && options.done.size() < wanted.size())
        fault += QString("Only %1 of %2 have gone\n").arg(options.done.size()).arg(wanted.size());
    for (const MailServer::Received& mail : m_server.received().mid(mailsBefore)) {
        QString letter = mail.name + '|' + distribution.transmittal.subject + "|<TR>";
        for (const auto& [row, one] : wanted.asKeyValueRange())
            if (distribution.rows[row].address == mail.to)
                letter += '{' + one.document.DWGNO + ' ' + one.document.SHEETNO + '}';
        if (const QString his = withoutHeadings(mail.files.value(0)); his != letter)
            fault += "The letter for " + mail.name + " says " + his + ", not " + letter + '\n';
        for (const QString& content : contentsOf(mail)) has += mail.to + ' ' + content;
        if (mail.name == "PARTNER") keep(mail, parcel);
    }
    shouldHave.sort();
    has.sort();
    if (has != shouldHave)
        fault +=
            "They have got\n" + has.join('\n') + "\nand should have got\n" + shouldHave.join('\n') + '\n';
}

void Post::keep(const MailServer::Received& mail, Parcel& parcel) {
    for (qsizetype at = 1; at < mail.files.size(); ++at) {
        const QString folder = "C:\\Post\\" + QString::number(++m_letters);
        files::createFolder(folder);
        parcel.paths += folder + '\\' + mail.names[at];
        files::write(parcel.paths.last(), mail.files[at]);
    }
}

}  // namespace exchange
