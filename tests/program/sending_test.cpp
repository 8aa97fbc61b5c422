#include <gtest/gtest.h>

#include <random>

#include "lifecycle/archive/archive.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "support/data_set.h"
#include "support/mail_server.h"
#include "support/sending_page.h"
#include "transmittals/send/run.h"

namespace {

const QList<std::pair<QString, QString>> people = {{"READER", "reader@site"},
                                                   {"CLIENT", "client@elsewhere"},
                                                   {"MANAGER", "manager@site"},
                                                   {"new@site", "new@site"}};

struct SaysYes : ask::Person {
    SaysYes() { ask::answeredBy(this); }
    ~SaysYes() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        return message.buttons == ask::Buttons::Ok ? ask::Answer::Ok : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input&) override { return std::nullopt; }
    QStringList files(const ask::FileChoice&) override { return {}; }
};

/// Somebody sends documents, and colleagues edit, release, issue, give up and archive them at any moment
/// meanwhile.
class SendingAmongColleagues : public testing::Test, RunObserver {
protected:
    SendingAmongColleagues() {
        LoadUserProfile("MANAGER");
        for (const DocKey& key : documents()) draw(read(key));
        smtp.useAsDefault();
    }

    static DocRecord read(const DocKey& key) {
        return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
    }
    static QList<DocKey> documents() {
        const BorrowedTable table("NEWMAIN");
        auto row = table->read("SELECT [DWGNO],[SHEETNO] FROM [NEWMAIN] ORDER BY [DWGNO],[SHEETNO]");
        QList<DocKey> keys;
        while (row.next()) keys.append({row.text(0), row.text(1), "MAIN"});
        return keys;
    }
    /// "BR-100 01", whatever the revision is.
    static QString drawingOf(const DocRecord& document) {
        return document.DWGNO.chopped(2) + ' ' + document.SHEETNO;
    }
    int pick(int below) { return int(random() % unsigned(below)); }

    void draw(const DocRecord& document) {
        files::createFolder(document.DWGFILE.left(document.DWGFILE.lastIndexOf('\\')));
        files::write(document.DWGFILE, (drawingOf(document) + " state " + QString::number(++state) + " of " +
                                        document.REVDESCRIPTION)
                                           .toLatin1());
    }

    void colleagueActs() {
        const QList<DocKey> all = documents();
        if (all.isEmpty()) return;  // they have archived everything
        DocRecord document = read(all[pick(int(all.size()))]);
        story += "    " + document.DWGNO + ' ' + document.SHEETNO + " is ";
        if (!isIssued(document) && pick(3) == 0) {
            draw(document);
            story += "edited";
        } else if (isUnderChange(document) && pick(3) == 0) {
            story += subDeleteChangeDoc(document.DWGNO, document.SHEETNO) ? "given up" : "not given up";
        } else if (!isIssued(document)) {
            story += IssueDoc(document, IssuedFrom::Desktop) ? "issued" : "not issued";
        } else if (pick(20) == 0) {
            story += ArchiveDocumentFull(document) ? "archived" : "not archived";
        } else {
            auto release = PrepareRevision(document);
            if (release) release->reason = "Corrected";
            story += release && Releasedb(*release) ? "released" : "not released";
        }
        story += '\n';
    }

    void send() {
        Outgoing transmittal{.id = "TR" + QString::number(++sends), .subject = "Plans", .message = "For you"};
        for (const auto& [name, address] : people)
            if (pick(3) > 0) transmittal.to += name + ';';
        if (transmittal.to.isEmpty()) return;
        for (const DocKey& key : documents())
            if (pick(3) == 0) transmittal.entries.append({key, "ORIGINAL", ""});
        if (transmittal.entries.isEmpty()) return;
        story += transmittal.id + " goes to " + transmittal.to + '\n';
        const auto distribution = prepareDistribution(transmittal, page);
        ASSERT_TRUE(distribution);
        SheetWriter sheets = distribution->sheets;
        isSending = true;
        subProcessMailEntries(distribution->rows,
                              {.documentsPerRecipient = int(transmittal.entries.size()),
                               .transId = transmittal.id,
                               .singleMails = pick(2) == 0,
                               .includeTransmittalDocument = false},
                              sheets, *this);
        isSending = false;
        for (const auto mails = smtp.received(); received < mails.size(); ++received)
            for (const QByteArray& file : mails[received].files)
                if (const QString text = file; !text.isEmpty()) {
                    had[{mails[received].to, text.section(" state", 0, 0)}] = text;
                    story += "  " + mails[received].to + " gets " + text + '\n';
                }
    }

    void expectEverybodyToHaveOrAwaitWhatIsInForce() const {
        for (const DocKey& key : documents()) {
            const DocRecord document = read(key);
            if (!isIssued(document)) continue;
            const QList<DistributionItem> list = LoadDistributionList(key);
            for (const auto& [name, address] : people) {
                const QString has = had.value({address, drawingOf(document)});
                const bool waits = std::ranges::any_of(list, [&, him = name](const DistributionItem& one) {
                    return !one.Actioned && values::same(one.Name, him);
                });
                // He may have a draft of the next one.
                const bool isEarlier = has.section(' ', -1) <= document.REVDESCRIPTION;
                if (has.isEmpty() || waits || !isEarlier) continue;
                EXPECT_EQ(has.toStdString(), files::read(document.DWGFILE).toStdString())
                    << name.toStdString() << '\n'
                    << story.toStdString();
            }
        }
    }

    void subSetHelpText(const QString& text) override {
        if (!isSending || pick(text.startsWith("Composing") ? 2 : 8) > 0) return;
        story += "  " + text + ":\n";
        colleagueActs();
    }
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage&) override {}

    TestDataSet data;
    SaysYes person;
    MailServer smtp;
    NotingPage page;
    std::mt19937 random;
    QMap<std::pair<QString, QString>, QString> had;  ///< by address and drawing
    QString story;
    qsizetype received = 0;
    int state = 0, sends = 0;
    bool isSending = false;
};

/// SENDS and SENDS_SEED play more of them, or others.
TEST_F(SendingAmongColleagues, LeavesNobodyWithWhatWasReplaced) {
    random.seed(3 + qEnvironmentVariableIntValue("SENDS_SEED"));
    const int all = qEnvironmentVariableIsSet("SENDS") ? qEnvironmentVariableIntValue("SENDS") : 10;
    while (sends < all && !HasFailure()) {
        send();
        colleagueActs();
        expectEverybodyToHaveOrAwaitWhatIsInForce();
    }
}

}  // namespace
