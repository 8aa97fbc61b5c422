#include <gtest/gtest.h>

#include <QScopedValueRollback>
#include <random>

#include "foundation/report.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "platform/zip/entries.h"
#include "register/doc_key_list.h"
#include "register/messages.h"
#include "register/read.h"
#include "support/data_set.h"
#include "support/mail_server.h"
#include "support/printing.h"
#include "transmittals/outbound/outbound_transmittal.h"
#include "transmittals/send/run.h"
#include "transmittals/send/to_line.h"

namespace {

/// How a To line may name people, and whom it means.
const std::pair<QString, QString> entries[] = {
    {"ENGINEER", "ENGINEER"},  {"eva engineer", "ENGINEER"}, {"Reader", "READER"},
    {"reader@site", "READER"}, {"Cora Client", "CLIENT"},    {"client", "CLIENT"},
    {"CLERK", "CLERK"},        {"BUILDER", "BUILDER"},       {"STORE", "STORE"},
    {"Store@site", "STORE"},   {"MANAGER", "MANAGER"},       {"MOVED", "MOVED"},
    {"LOST", "LOST"},          {"new@site", "new@site"},     {"OFFICE", "CLIENT ENGINEER STORE"}};
const QStringList byMail = {"READER", "CLIENT", "CLERK", "new@site"}, canLogOn = {"ENGINEER", "MANAGER"},
                  handedOver = {"BUILDER", "MANAGER", "STORE"};

const DocKey documents[] = {{"BR-100-A", "01", "ARCH"},
                            {"BR-100-B", "01", "MAIN"},
                            {"BR-200-A", "01", "MAIN"},
                            {"BR-300-A", "01", "MAIN"}};

QStringList peopleMeant(const QString& to) {
    QStringList people;
    for (const QString& part : to.split(';'))
        for (const auto& [entry, meant] : entries)
            if (values::same(entry, part)) {
                people += meant.split(' ');
                break;
            }
    people.removeDuplicates();
    people.sort();
    return people;
}

/// Agrees to everything, and remembers what it was told.
struct Agreeable : ask::Person {
    Agreeable() { ask::answeredBy(this); }
    ~Agreeable() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        told += message.text;
        const bool plain = message.buttons == ask::Buttons::Ok || message.buttons == ask::Buttons::OkCancel;
        return plain ? ask::Answer::Ok : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input&) override { return std::nullopt; }
    QStringList files(const ask::FileChoice&) override { return {}; }
    QStringList told;
};

/// Somebody who writes transmittals, gives up, stops, sends what is left, and sends old ones again, while a
/// colleague changes them. After each send, mails, messages, registers and transmittal say the same.
class AnySends : public testing::Test, SendingPage, RunObserver {
protected:
    AnySends() {
        LoadUserProfile("MANAGER");
        glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
        glb_ServerSettings.TransPrefix = "TR";
        files::write(glb_strCentralPath + "\\BORDERS\\TRANSMITTAL.HTML",
                     "[D^:MAINFAO]|[D^:MAINTITLE]|<TR>[D^:DWGNO]</TR>");
        for (const DocKey& key : documents) {
            const QString path = read(key).DWGFILE;
            files::createFolder(path.left(path.lastIndexOf('\\')));
            files::write(path, key.DWGNO.toLatin1());
            // Which stay in the office.
            files::write(read(key).FILEDESC + ".XCM", "markups");
            files::write(read(key).FILEDESC + ".BAK", "before the last save");
        }
        const BorrowedTable names("NAMESTBL"), members("GROUPTABLE");
        names->execute("UPDATE [NAMESTBL] SET [MailType] = 'PAPER' WHERE [Name] = 'MANAGER'");
        names->execute(
            "INSERT INTO [NAMESTBL] ([Name],[UserType],[MailType],[EmailAddress]) VALUES "
            "('CLERK','USER','EMAIL','client@elsewhere'), ('BUILDER','USER','VELLUMARK','builder@site'), "
            "('STORE','USER','DISK','store@site'), ('MOVED','USER','EMAIL','refused@site'), "
            "('LOST','USER','',''), ('OFFICE','GROUP','','')");
        for (const char* member : {"CLIENT", "ENGINEER", "STORE"})
            members->execute("INSERT INTO [GROUPTABLE] ([GroupName],[GroupMember]) VALUES ('OFFICE',?)",
                             {member});
        smtp.useAsDefault();
    }

    static DocRecord read(const DocKey& key) {
        return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
    }
    int pick(int below) { return int(random() % unsigned(below)); }
    QString anyEntry() { return entries[pick(int(std::size(entries)))].first; }
    DocRecord anyDocument() { return read(documents[pick(int(std::size(documents)))]); }

    void write() {
        if (!ids.isEmpty() && pick(3) == 0)
            ASSERT_TRUE(transmittal.ShowTransid(ids[pick(int(ids.size()))]));
        else if (pick(3) > 0 || transmittal.isActioned())
            transmittal.subCreateNewTransmittal();
        if (transmittal.isActioned()) return;
        QStringList to;
        for (int count = 1 + pick(4); count > 0; --count) to += anyEntry();
        transmittal.setTo(to.join(';'));
        transmittal.setSubject("Subject " + QString::number(pick(1000)));
        transmittal.setMessage("Hello");
        for (int count = pick(4); count > 0; --count) transmittal.subAddDocToTransmittal(anyDocument());
        if (pick(3) == 0) {
            EXPECT_TRUE(transmittal.SaveTransMittal()) << person.told.join('|').toStdString();
        }
    }

    /// What can't be changed any more is refused.
    void colleagueChanges() {
        OutboundTransmittal theirs;
        if (pick(2) == 0 || !theirs.ShowTransid(transmittal.id())) return;
        attempt("Colleague: ", [&] {
            const int deed = pick(3);
            if (deed == 0) theirs.subAddDocToTransmittal(anyDocument());
            if (deed == 1 && !theirs.entries().isEmpty()) theirs.removeEntry(0);
            if (deed == 2) theirs.setTo(anyEntry());
            if (deed == 2) std::ignore = theirs.SaveTransMittal();
        });
    }

    void send() {
        if (!attempt("Write: ", [&] { write(); })) return;
        colleagueChanges();
        bool mayGo = false;
        attempt("Send: ", [&] { mayGo = transmittal.takeOverOthersChanges(); });
        if (!mayGo) return;
        auto distribution = prepareDistribution(transmittal.outgoing(false), *this);
        if (!distribution) return;
        const Outgoing& outgoing = distribution->transmittal;
        if (!ids.contains(outgoing.id)) ids += outgoing.id;

        const qsizetype mailsBefore = smtp.received().size();
        const QStringList rowsBefore = registered(outgoing.id), messagesBefore = messages();
        person.told.clear();
        deliveries.clear();
        sentNow.clear();
        addresses.clear();
        done.clear();
        rows = distribution->rows;
        for (DistributionRow& row : rows)
            if (!row.attach.isEmpty())
                row.compression = QStringList{"ORIGINAL", "INTERNAL", "VMPACKAGE"}[pick(3)];
        const bool sentBefore = outgoing.sentBefore;
        const int each = std::max(int(outgoing.entries.size()), 1);
        for (int runs = pick(3); runs > 0; --runs) {
            if (pick(3) == 0) nameAnother(each);
            stopAfter = pick(2) == 0 ? INT_MAX : int(done.size()) + pick(4);
            const RunOptions options{.documentsPerRecipient = int(outgoing.entries.size()),
                                     .transId = outgoing.id,
                                     .singleMails = pick(2) == 0,
                                     .recorded = deliveries,
                                     .done = done};
            subProcessMailEntries(rows, options, distribution->sheets, *this);
            colleagueChanges();
        }
        QList<DocKey> sent;
        for (const SentMessage& delivery : std::as_const(deliveries))
            if (!delivery.document.DWGNO.isEmpty()) sent += delivery.document;
        QStringList servedBefore;
        for (const QString& row : rowsBefore) servedBefore += row.section(' ', 0, 0);
        const QScopedValueRollback open(glb_blnAutoDistOpen, true);
        const bool wasClosed = transmittal.isActioned();  // a colleague has taken out the rest
        const auto toLine = [&](NotServed notServed) {
            return toLineAfter(*distribution, rows, deliveries, servedBefore, notServed);
        };
        transmittal.enterSent({sent, !deliveries.isEmpty(), done.size() == rows.size(),
                               toLine(NotServed::Stay), toLine(NotServed::Leave)});

        EXPECT_EQ(recipientsIn(distribution->rows), peopleMeant(outgoing.to));
        compareMails(*distribution, smtp.received().mid(mailsBefore));
        EXPECT_EQ(without(registered(outgoing.id), rowsBefore), said(deliveries, {}));
        EXPECT_EQ(without(messages(), messagesBefore), said(sentNow, canLogOn, true));
        compareToLine(each, sentBefore, wasClosed, servedBefore);
        const auto isHandedOver = [](const SentMessage& one) { return handedOver.contains(one.recipient); };
        EXPECT_EQ(person.told.join('|').contains("Please hand it over to them:"),
                  std::ranges::any_of(deliveries, isHandedOver));
        compareTransmittal(sent);
    }

    /// As somebody does in the distribution window, who then sends it to him, too.
    void nameAnother(int each) {
        const int first = pick(int(rows.size()) / each) * each;
        Recipient other = KnownPeople().find(anyEntry());
        if (isGroup(other)) return;
        lookUpStranger(other);
        for (int row = first; row < first + each; ++row) {
            if (!values::same(rows[row].to, other.entry)) {
                done -= row;
                rows[row].title = "For " + other.entry;
            }
            rows[row].to = other.entry;
            rows[row].mailType = other.mailType;
            rows[row].address = other.address;
        }
    }

    std::string story() const {
        QString text = "\n";
        for (const DistributionRow& row : rows) text += row.to + ' ' + row.attach + '\n';
        for (const SentMessage& one : deliveries)
            text += QString("%1 got %2 in row %3\n").arg(one.recipient, one.document.DWGNO).arg(one.row);
        return (text + person.told.join('|')).toStdString();
    }

    /// Whoever has got it stands there, and until it is closed whom the distribution named last.
    void compareToLine(int each, bool sentBefore, bool wasClosed, const QStringList& servedBefore) const {
        const QStringList named = peopleMeant(transmittal.header().FAO);
        for (const SentMessage& one : deliveries)
            EXPECT_TRUE(named.contains(one.recipient)) << one.recipient.toStdString();
        if (sentBefore || deliveries.isEmpty()) return;
        for (const QString& name : named) {
            const auto isHim = [&](const DistributionRow& row) { return peopleMeant(row.to).contains(name); };
            const bool served = std::ranges::any_of(
                deliveries, [&](const SentMessage& one) { return one.recipient == name; });
            const bool waits = (wasClosed || !transmittal.isActioned()) && std::ranges::any_of(rows, isHim);
            EXPECT_TRUE(served || servedBefore.contains(name) || waits)
                << name.toStdString() << " in " << transmittal.header().FAO.toStdString() << story();
        }
        // The document under a recipient's number names him.
        for (qsizetype row = 0; row < rows.size(); row += each) {
            const QString path = transmittalDocumentPath(transmittal.id(), int(row) / each + 1);
            if (done.contains(int(row)) && !rows[row].attach.isEmpty()) {
                EXPECT_TRUE(files::read(path).startsWith(rows[row].to.toLatin1() + '|'))
                    << path.toStdString();
            }
        }
    }

    static QStringList recipientsIn(const QList<DistributionRow>& rows) {
        QStringList people;
        for (const DistributionRow& row : rows)
            if (row.attach == rows.first().attach) people += peopleMeant(row.to);
        people.sort();
        return people;
    }

    /// "READER BR-100-B" for each row that is said to have gone; with a list, only those of its people.
    static QStringList said(const QList<SentMessage>& sent, const QStringList& people,
                            bool withMails = false) {
        QStringList lines;
        for (const SentMessage& one : sent)
            if ((people.isEmpty() || people.contains(one.recipient)) &&
                (withMails || !one.document.DWGNO.isEmpty()))
                lines += one.recipient + ' ' + one.document.DWGNO;
        lines.sort();
        return lines;
    }

    static void expectOnly(const QByteArray& document, const QString& name, const QByteArray& file) {
        const bool isPacked = name.endsWith(".ZIP") || name.endsWith(".VZP");
        const QList<zips::Member> members =
            isPacked ? zips::membersOf(file) : QList<zips::Member>{{name, file}};
        for (const zips::Member& member : members)
            EXPECT_TRUE(member.content == document || member.name.endsWith(".V_I"))
                << member.name.toStdString() << " in " << name.toStdString();
    }

    void compareMails(const Distribution& distribution, const QList<MailServer::Received>& mails) const {
        QStringList got, told;
        for (const auto& mail : mails) {
            if (mail.files.isEmpty()) got += mail.to + ' ';
            for (qsizetype at = 1; at < mail.files.size(); ++at) {
                // "BR-100_01_B.ZIP"
                const QString name = mail.names[at], number = name.section('_', 0, 0) + '-' +
                                                              name.section('_', 2).section('.', 0, 0);
                got += mail.to + ' ' + number;
                expectOnly(number.toLatin1(), name, mail.files[at]);
            }
            if (mail.files.isEmpty()) continue;
            const QString sheet = mail.files[0];
            const QString title = sheet.section('|', 1, 1);
            EXPECT_TRUE(sheet.startsWith(mail.name + '|') && !title.isEmpty() &&
                        mail.subject.contains(" - " + title))
                << mail.subject.toStdString() << '\n'
                << sheet.toStdString();
            for (const SendEntry& entry : distribution.transmittal.entries)
                EXPECT_TRUE(sheet.contains(entry.document.DWGNO)) << sheet.toStdString();
        }
        for (qsizetype at = 0; at < sentNow.size(); ++at)
            if (byMail.contains(sentNow[at].recipient))
                told += addresses[at] + ' ' + sentNow[at].document.DWGNO;
        got.sort();
        told.sort();
        EXPECT_EQ(got, told);
    }

    void compareTransmittal(const QList<DocKey>& sent) {
        const QList<TransEntry> stored = LoadTransEntries(transmittal.id());
        for (const DocKey& document : sent)
            EXPECT_TRUE(std::ranges::any_of(stored, [&](const TransEntry& entry) {
                return entry.Commited && sameSheet(entry.document, document);
            })) << document.DWGNO.toStdString();
        if (stored.isEmpty()) {
            EXPECT_TRUE(deliveries.isEmpty() || readTransHeader(transmittal.id())->Commited);
            return;
        }
        EXPECT_EQ(transmittal.isActioned(), std::ranges::all_of(stored, &TransEntry::Commited));
        EXPECT_EQ(readTransHeader(transmittal.id())->Commited, transmittal.isActioned());
    }

    static QStringList registered(const QString& id) {
        QStringList lines;
        for (const char* source : {"MAIN", "ARCH"}) {
            const BorrowedTable table("DISTRIBUTION", source);
            auto row =
                table->read("SELECT [Name],[Dwgno] FROM " + table.quoted() + " WHERE [TransID] = ?", {id});
            while (row.next()) lines += row.text(0) + ' ' + row.text(1);
        }
        return lines;
    }
    static QStringList messages() {
        QStringList lines;
        for (const QString& name : canLogOn)
            for (const VmMail& mail : messagesFor(name)) {
                const DocKeyList keys = ParseDocList(mail.Attachment);
                for (const DocKey& key : keys) lines += name + ' ' + key.DWGNO;
                if (keys.isEmpty()) lines += name + ' ';
            }
        return lines;
    }
    static QStringList without(QStringList lines, const QStringList& before) {
        for (const QString& line : before) lines.removeOne(line);
        lines.sort();
        return lines;
    }

    void showTransId(const QString& id) override { transmittal.setId(id); }
    bool saveForSending() override { return transmittal.SaveTransMittal(); }
    void enterSent(const SendResult&) override {}
    void subSetHelpText(const QString&) override {}
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage& delivery) override {
        if (!deliveries.contains(delivery)) deliveries += delivery;
        sentNow += delivery;
        addresses += rows[delivery.row].address;
        done += delivery.row;
    }
    bool stopWanted() override { return done.size() >= stopAfter; }

    TestDataSet data;
    Agreeable person;
    MailServer smtp;
    OutboundTransmittal transmittal;
    std::mt19937 random;
    QStringList ids;
    QList<DistributionRow> rows;
    QList<SentMessage> deliveries, sentNow;  ///< the second has what went twice two times
    QStringList addresses;                   ///< to which that went
    QSet<int> done;
    int stopAfter = INT_MAX;
};

/// SENDS and SENDS_SEED play more of them, or others.
TEST_F(AnySends, SayWhatHasHappened) {
    const unsigned seed = qEnvironmentVariableIntValue("SENDS_SEED");
    const int sends = qEnvironmentVariableIsSet("SENDS") ? qEnvironmentVariableIntValue("SENDS") : 20;
    random.seed(seed);
    for (int number = 1; number <= sends && !HasFailure(); ++number) {
        SCOPED_TRACE("send " + std::to_string(number) + " of seed " + std::to_string(seed));
        send();
    }
}

}  // namespace
