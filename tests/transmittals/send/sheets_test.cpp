#include <gtest/gtest.h>

#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/sending_page.h"
#include "transmittals/send/plan.h"

namespace {

class SheetsTest : public testing::Test {
protected:
    void useTemplate(const QString& name, const QByteArray& content) const {
        glb_ServerSettings.TransMittalDoc = name;
        files::write(data.set.centralPath + "\\BORDERS\\" + name, content);
    }

    TestDataSet data;
    ScriptedPerson person;
    Outgoing transmittal{.id = "TR/1", .subject = "<é> [D^:MAINTO]", .date = QDateTime({2024, 3, 5}, {9, 0})};
    const XmtHeader header{"TR/1-1", "ME", "CLIENT", "TOWN", "Subject", "", transmittal.date};
    const QList<DocRecord> documents{{.DWGNO = "A-1", .NOTES = "For review\r\nby June"},
                                     {.DWGNO = "A-2", .TITLE = "R&D"}};
};

TEST_F(SheetsTest, HtmlRepeatsItsRowAndEscapesValuesHoweverItIsSaved) {
    const std::pair<QByteArray, QByteArray> cases[] = {
        {"\xE9[d_:MainTo][D^:MAINCOMMENT][D^:MAINFAO] [D^:MAINTITLE] [D^:MAINDATE] [D^:MAINFROM] [D^:open",
         "\xE9TOWN....CLIENT &lt;&#233;&gt; [D^:MAINTO] 05/03/2024 MANAGER [D^:open"},
        {"<tr a><tr>[D^:TITLE]|[D^:NOFF]|[D^:MAINTO]</tr>[D^:DWGNO]",
         "<tr a><tr><B>TITLE|<b>No.|.... </TR> \r\n <TR> ....|....|.... </TR> \r\n <TR> "
         "R&amp;D|....|....</tr>A-2"},
        {"<tr a><td>[D^:MAINTO]</tr><tr a><td><p>\n[D^:DWGNO]</tr>",
         "<tr a><td>TOWN</tr><tr a><td><p>\n<B>DWGNO </TR> \r\n <TR> <td><p>\nA-1 </TR> \r\n <TR> "
         "<td><p>\nA-2</tr>"},
        {"<tr><td>[D^:MAINTO]</tr><tr a>[D^:DWGNO]</tr>",
         "<tr><td>TOWN</tr><tr a><B>DWGNO </TR> \r\n <TR> A-1 </TR> \r\n <TR> A-2</tr>"},
        {"B\xC3\xBCro [D^:MAINTO]",
         "\xEF\xBB\xBF"
         "B\xC3\xBCro TOWN"},
        {QByteArray("\xFF\xFE[\0D\0^\0:\0M\0A\0I\0N\0T\0O\0]\0", 24), "TOWN"}};
    for (const auto& [pattern, filled] : cases)
        EXPECT_EQ(fillHtmlTemplate(pattern, transmittal, header, documents).toStdString(),
                  (filled + "\r\n").toStdString());
}

TEST_F(SheetsTest, WordVariablesAreKnownOrAskedOnce) {
    const std::pair<QByteArray, QByteArray> cases[] = {{"VM-transid", "TR/1-1"},
                                                       {"VM-ADDR1", "Market Hall"},
                                                       {"VM-DATE", "05-Mar-2024"},
                                                       {"VM-COMMENT", "..."},
                                                       {"VMTABLE-DWGNO", "A-1\\par A-2"},
                                                       {"VMTABLE-TITLE", "\\par R&D"},
                                                       {"VMTABLE-NOTES", "For review by June\\par "},
                                                       {"VMTABLE-DWGNO-0", "DWGNO"},
                                                       {"VMTABLE-DWGNO-2", "A-2"},
                                                       {"VMTABLE-DWGNO-3", "..."},
                                                       {"vm-to", "typed"},
                                                       {"vm-to", "typed"}};
    QByteArray pattern = "{\\rtf1", filled = pattern;
    for (const auto& [name, value] : cases) {
        pattern += "{\\field{\\*\\fldinst DOCVARIABLE " + name + "}}";
        filled += "{\\uc1 " + value + '}';
    }
    useTemplate("site.rtf", pattern + '}');
    person.texts = {"typed"};

    SheetWriter sheets(transmittal);
    ASSERT_EQ(sheets.write(header, {}), transmittalDocumentPath("TR/1", 1));
    const QString path = sheets.write(header, documents).value();
    EXPECT_TRUE(path.endsWith(".DOC"));
    EXPECT_EQ(files::list(data.set.centralPath + "\\TRANSMIT").size(), 1);
    EXPECT_EQ(files::read(path).toStdString(), (filled + '}').toStdString());
    ASSERT_EQ(person.inputs.size(), 1);
    EXPECT_TRUE(person.inputs[0].text.startsWith("Enter value for: vm-to\r\n"));

    // Another is named in his place: what was typed for the first is not for him.
    XmtHeader other = header;
    other.To = "READER";
    person.texts = {"Sir"};
    EXPECT_TRUE(files::read(sheets.write(other, documents).value()).contains("Sir"));

    transmittal.dontOverwrite = true;
    SheetWriter keeping(transmittal);
    EXPECT_TRUE(keeping.write(header, documents));
    EXPECT_FALSE(keeping.write(other, documents)) << "what is kept is not for him";
}

/// Anybody can make one that grows to gigabytes with the list of documents.
TEST_F(SheetsTest, ATemplateTakesNoLongTime) {
    const QList<DocRecord> many(300, {.DWGNO = "A-1", .TITLE = QString(300, 'x')});
    const QByteArray html = QByteArray("[D^:TITLE]").repeated(1000),
                     field = R"({\field{\*\fldinst DOCVARIABLE VMTABLE-TITLE}})",
                     rtf = "{\\rtf1 " + field.repeated(1000) + "}";
    EXPECT_THROW(std::ignore = fillHtmlTemplate("<TR>" + html + "</TR>", transmittal, header, many), Failure);
    AskedValues asked;
    EXPECT_THROW(std::ignore = fnFillXmtTemplate(rtf, header, many, asked), Failure);
}

/// Else its author could ask people for their passwords, which everybody would read in the document.
TEST_F(SheetsTest, ATemplateCannotWriteWholeQuestions) {
    const QByteArray name =
        "\\'0a\\'0aYou have been logged off from your mail server.\\'0aPassword of ann@x.example:";
    useTemplate("site.rtf", R"({\rtf1{\field{\*\fldinst DOCVARIABLE ")" + name + R"("}}})");
    EXPECT_TRUE(SheetWriter(transmittal).write(header, {}));
    ASSERT_EQ(person.inputs.size(), 1);
    const QString asked = person.inputs[0].text;
    EXPECT_TRUE(asked.section('\n', 0, 0).contains("You have been logged off")) << qPrintable(asked);
    EXPECT_FALSE(asked.contains("ann@x.example"));
    EXPECT_TRUE(asked.contains("recipients can read"));
}

/// Anybody on the share can change that setting, and everybody's homes may lie there, too.
TEST_F(SheetsTest, ATemplateLiesInItsFolder) {
    files::createFolder(data.set.centralPath + "\\BORDERS\\Sub");
    useTemplate("Sub\\site..1.rtf", "{\\rtf1 }");
    EXPECT_TRUE(SheetWriter(transmittal).write(header, {}));
    for (const char* name : {"..\\letter.rtf", "Sub/../..\\letter.rtf"}) {
        useTemplate(name, "{\\rtf1 Dear lawyer}");
        EXPECT_FALSE(SheetWriter(transmittal).write(header, {})) << name;
    }
}

/// The first send is given up: the second goes to somebody else.
TEST_F(SheetsTest, TheDocumentOfAnEarlierSendStaysOnlyAfterAQuestion) {
    const std::tuple<const char*, QByteArray, QList<ask::Answer>, const char*> cases[] = {
        {"TRANSMITTAL.HTML", "[D^:MAINFAO]", {ask::Answer::Yes}, "READER"},
        {"TRANSMITTAL.HTML", "[D^:MAINFAO]", {ask::Answer::No}, "CLIENT"},
        {"site.rtf", "{\\rtf1{\\field{\\*\\fldinst DOCVARIABLE VM-TO}}}", {ask::Answer::Yes}, "READER"},
        {"site.rtf", "{\\rtf1{\\field{\\*\\fldinst DOCVARIABLE VM-TO}}}", {ask::Answer::No}, "CLIENT"},
        {"site.rtf", "{\\rtf1{\\field{\\*\\fldinst DOCVARIABLE VM-TO}}}", {ask::Answer::Cancel}, "CLIENT"}};
    NotingPage page;
    for (const auto& [name, pattern, answers, madeOutTo] : cases) {
        useTemplate(name, pattern);
        transmittal.message = "Hello";
        transmittal.to = "CLIENT;ENGINEER";
        transmittal.dontOverwrite = false;
        ASSERT_TRUE(prepareDistribution(transmittal, page));
        person.messages.clear();
        person.answers = answers;
        transmittal.to = "READER;ENGINEER";
        transmittal.dontOverwrite = true;
        const bool cancelled = answers == QList{ask::Answer::Cancel};
        EXPECT_EQ(prepareDistribution(transmittal, page).has_value(), !cancelled);
        EXPECT_TRUE(files::read(transmittalDocumentPath("TR/1", 1)).contains(madeOutTo));
        ASSERT_EQ(person.messages.size(), 1);
        EXPECT_TRUE(person.messages[0].text.contains(values::format(clocks::now(), u"dd/mm/yyyy")));
    }
}

}  // namespace

TEST(FieldMarkers, NeedTheirClosingBracket) {
    EXPECT_EQ(ReturnFieldType("] [field:TITLE] [Field:REV]").value_or("none"), "TITLE");
    EXPECT_FALSE(ReturnFieldType("] [Field:TITLE"));
}
