// Texts as people paste them, out of mails, spreadsheets, drawings and web pages. One after the other goes
// into a document, a part, an item of equipment and the name of a project. Wherever it comes out again it
// reads as it is kept, and it is found by what was pasted, by what is shown, and by what somebody types who
// sees it.
//
// Other offices' texts may be words that mean something here. None gives anybody a right.

#include <gtest/gtest.h>

#include <QTextDocument>

#include "config/doc_value.h"
#include "desktop/folfound_settings.h"
#include "desktop/search/criteria.h"
#include "desktop/search/tree_searches.h"
#include "docfiles/incoming_files.h"
#include "docfiles/title_file.h"
#include "foundation/user.h"
#include "maintenance/item_desk.h"
#include "maintenance/item_properties.h"
#include "parts/catalogue.h"
#include "parts/part_properties.h"
#include "parts/parts_desk.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/change.h"
#include "register/doc_fields.h"
#include "register/document_marks.h"
#include "register/exchange_file.h"
#include "register/read.h"
#include "register/trays.h"
#include "startup/operations.h"
#include "startup/visible_projects.h"
#include "support/both_kinds.h"
#include "support/scripted_person.h"
#include "transmittals/inbound/receiver.h"
#include "transmittals/send/sheets.h"
#include "workflow/office.h"

namespace {

struct Text {
    const char *pasted, *kept = pasted, *typed = kept;
};

constexpr Text texts[] = {
    {"Plan\tlevel 2\r\n", "Plan level 2"},
    {"Quay wall, \r\nplan\r\n", "Quay wall, plan"},
    {"Ground\vfloor", "Ground floor"},
    {"Ground\u2028floor", "Ground floor"},
    {"12\u00A0500\u202Fmm", "12 500 mm"},
    {"\u200BFounda\u00ADtion\uFEFF", "Foundation"},
    {"Pump\u200E A\u2011101", "Pump A-101"},
    {"Axes 1-4", "Axes 1-4", "Axes 1–4"},
    {"Cafe\u0301 Mu\u0308ller", "Café Müller", "CAFÉ MÜLLER"},
    {"St John’s “Hall” – east", "St John’s “Hall” – east", "St John's \"Hall\" - east"},
    {"O'Hara; \"The Barn\"", "O'Hara; \"The Barn\"", "O’Hara; “The Barn”"},
    {"\u05EA\u05D5\u05DB\u05E0\u05D9\u05EA\u200F (3D)"},
    {"平面図 1F"},
    {"Phase \U0001F3D7\uFE0F 2"},
    {"İstanbul Übergröße"},
    {"KAT PLANI, HAUPTSTRASSE", "KAT PLANI, HAUPTSTRASSE", "Kat planı, Hauptstraße"},
    {"P&ID <b>lab</b> &amp; office"},
    {"=SUM(A1)"},
    {"100% oak, 50_50"},
    {"Beam 50 * 70 [draft] ?"},
    {"C:\\Temp\\plan.dwg"},
    {"[D^:DWGNO] {\\rtf1} %1"},
    {"Door | window ~2"},
    {"'Quoted'"},
    {"\"Quoted\""},
    {"[Site]"},
    {"; = # a,b;c:d"},
    {"^ ~ %% __ ??"},
    {"$(id) `id` \\"},
    {"NULL"},
    {"-1"},
    {"007"},
    {"1/2/2026"},
    {"m² ⌀Ø20 5%_~\\[½]"},
};

class OutsideTexts : public OnBothKinds {
protected:
    OutsideTexts() {
        glb_blnSecEditPart = glb_blnSecCreatePart = glb_blnSecUser3 = true;
        glb_FolfoundSettings = {.searchMain = true};
    }
    ~OutsideTexts() override { glb_FolfoundSettings = {}; }

    /// The tray of this table holds nothing else afterwards.
    static void expectFound(const Text& text, const QString& tray,
                            const std::function<void(QString)>& search) {
        for (const char* asked : {text.pasted, text.kept, text.typed}) {
            desktopDb().execute("DELETE FROM [" + tray + ']');
            search(inOneLine(QString::fromUtf8(asked)));  // as the search page takes it
            EXPECT_EQ(desktopDb().value("SELECT COUNT(*) FROM [" + tray + ']').toInt(), 1) << asked;
        }
    }

    ScriptedPerson person;
};
ON_FILES_AND_SERVER(OutsideTexts);

class SendersTexts : public receiving::Receiving {};

}  // namespace

TEST_P(OutsideTexts, OfDocuments) {
    for (const Text& text : texts) {
        const QString pasted = QString::fromUtf8(text.pasted), kept = QString::fromUtf8(text.kept);
        const DocRecord read = findDocument("BR-300-A", "01", "MAIN").value();
        DocRecord wanted = read;
        ASSERT_TRUE(SetDocValue(wanted, "TITLE", pasted) && changeDocument(read, wanted));
        const DocRecord stored = findDocument("BR-300-A", "01", "MAIN").value();
        EXPECT_EQ(stored.TITLE, kept);
        expectFound(text, deskTable(0), [this](const QString& asked) {
            person.answers = {ask::Answer::Yes};
            DocQuerySearch({{"Title", asked, "TEXT", "TITLE"}});
        });

        glb_FieldDefs = {{"DWGNO", "Number"}, {"TITLE", "Title"}, {"PROJECT", "Project"}};
        WriteTitleFile(stored, TitleForm::Plain, "C:\\Sent.V_I");
        DocRecord received;
        ReadDiFile("C:\\Sent.V_I", received);
        EXPECT_EQ(received.TITLE + received.PROJECT, kept + stored.PROJECT);
        WriteTitleFile(stored, TitleForm::Cad, "C:\\Cad.DAT");
        EXPECT_EQ(files::readLines("C:\\Cad.DAT").indexOf("PROJECT") % 2, 1) << "a key where a value belongs";
        WriteTalloxXml(stored);
        EXPECT_EQ(ReadTalloxXml().TITLE, kept);

        QTextDocument sheet;
        sheet.setHtml(QString::fromLatin1(
            fillHtmlTemplate("<p>[D^:MAINTITLE]<table><TR><td>[D^:TITLE]</td></TR></table>",
                             {.subject = kept}, {}, {stored})));
        EXPECT_EQ(sheet.toPlainText().count(kept), 2) << qPrintable(sheet.toPlainText());
    }
    const QByteArray accent = "\xCC\x81", rare = "\xF0\x9E\xA5\x84", hidden = "\xE2\x81\xA0";
    for (const QByteArray& accents : {accent.repeated(30) + hidden, accent + rare.repeated(30)}) {
        files::write("C:\\Sent.V_I", "Title File\nNOTES\nCafe" + accents.repeated(600) + " Mu\xCC\x88ller");
        DocRecord received;
        ReadDiFile("C:\\Sent.V_I", received);
        EXPECT_TRUE(received.NOTES.startsWith("Café") && received.NOTES.endsWith(" Müller"));
        EXPECT_LT(received.NOTES.size(), 80) << "it would take seconds to type a letter there";
    }
}

TEST_P(OutsideTexts, OfProjects) {
    const BorrowedTable projects("PROJECTBL");
    for (const Text& text : texts) {
        const QString name = QString::fromUtf8(text.kept);
        projects->execute("UPDATE " + projects.quoted() + " SET [PROJECT] = ? WHERE [CODE] = 'BR'", {name});
        EXPECT_TRUE(LoadProjectList(Entries::All).contains(name)) << text.kept;
        EXPECT_TRUE(fnGetProjectPath(name)) << text.kept;
        const DocRecord read = findDocument("BR-300-A", "01", "MAIN").value();
        DocRecord wanted = read;
        wanted.PROJECT = name;
        ASSERT_TRUE(changeDocument(read, wanted));
        const QString saved = "WHERE [PROJECT] = '" + QString(name).replace('\'', "''") + '\'';
        const std::function<bool()> searches[] = {
            [&] {
                return DocQuerySearch({{"Project", name, "SELECT", "PROJECT"}});
            },
            [&] { return SearchTreeNode("PROJECT", name); },
            [&] { return SearchTreeNode("SAVEDSEARCHES", saved); }};
        for (const auto& search : searches) {
            desktopDb().execute("DELETE FROM [" + deskTable(0) + ']');
            person.answers = {ask::Answer::Yes};
            EXPECT_TRUE(search()) << text.kept;
        }
    }
}

TEST_P(OutsideTexts, OfParts) {
    for (const Text& text : texts) {
        PartRec part{.PartNo = "P-1", .Group = "Plates"};
        for (const char* field : {"DESC", "USER1"})
            ASSERT_TRUE(enterPartValue(part, field, QString::fromUtf8(text.pasted)));
        ASSERT_TRUE(fnSavePart(part));
        const PartRec stored = ReadPartRec("P-1").value();
        EXPECT_EQ(stored.DESC + '/' + stored.User1, QString::fromUtf8(text.kept) + '/' + text.kept);
        expectFound(text, "PARTSEARCH", [](const QString& asked) {
            PartQuerySearch({{"", asked, "TEXT", "DESC"}});
        });
    }
}

TEST_P(OutsideTexts, OfEquipment) {
    addMaintItem({.ITEM = "7", .BLMA = "Y1"});
    for (const Text& text : texts) {
        const auto read = findItem("7");
        ItemPage page = pageOf(*read, {{"SERIAL", "Serial No."}});
        page.description = page.fields[0].value = QString::fromUtf8(text.pasted);
        ASSERT_TRUE(SaveItemProperties(read, page));
        const EquipmentRecord stored = findItem("7").value();
        EXPECT_EQ(stored.DESC + '/' + stored.SERIAL, QString::fromUtf8(text.kept) + '/' + text.kept);
        expectFound(text, "DESKMAINT", [](const QString& asked) {
            QuerySearchMaint({{"", asked, "TEXT", "DESC"}}, {2026, 3, 10});
        });
    }
}

/// Who may do what with a document, and whether it is signed.
static QStringList allowedWith(const DocRecord& document) {
    QStringList all{"is signed by " + fnGetDocWorkFlowName(document)};
    for (const QString user : {"READER", "ENGINEER"}) {
        office::logOn(user);
        for (int one = 0; one <= int(Operation::AskToPublish); ++one)
            if (objectionTo(Operation(one), document).isEmpty())
                all += user + " may do " + QString::number(one);
    }
    office::logOn("MANAGER");
    return all;
}

TEST_F(SendersTexts, GiveNobodyARight) {
    const BorrowedTable registers("REGISTERS");
    registers->execute("UPDATE [REGISTERS] SET [WORKFLOW] = 'Approval'");
    registers->execute("INSERT INTO [REGISTERS] ([REGISTER]) VALUES ('SKETCHES')");
    glb_ServerSettings.WORKFLOW = true;
    delivery.SetTransInValue("REGISTER", "GENERAL");
    const QStringList words{"",       "Engineer", "READER", "CHECKERS", "Sketches",
                            "SCHOOL", "Detail",   "NO",     "IMPORT"};
    for (const QString status : {"ISSUED", "REGISTERED"}) {
        delivery.SetTransInValue("ISSUE", status);
        const QString number = status.left(1) + "-%1";
        QStringList files;
        for (const QString& word : words) {
            QStringList fields{"SCALE", word};
            for (const DocField& field : docFields())
                if (const QString name = field.name.toString();
                    !word.isEmpty() &&
                    !QStringList{"DWGNO", "SHEETNO", "REVDESCRIPTION", "ISSUE"}.contains(name))
                    fields += {name, word};
            files += file(number.arg(files.size()) + "_01_A.PDF", fields);
        }
        delivery.receive(files);
        EXPECT_EQ(runImport(), QString("%1 imported, 0 failed").arg(words.size()));
        const QStringList usual = allowedWith(registered(number.arg(0) + "-A"));
        EXPECT_TRUE(usual.contains("is signed by Approval") && usual.size() > 10);
        for (qsizetype at = 1; at < words.size(); ++at)
            EXPECT_EQ(allowedWith(registered(number.arg(at) + "-A")), usual) << words[at].toStdString();
    }
}
