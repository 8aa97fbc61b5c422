#include "transmittals/send/sheets.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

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
    const QList<DocRecord> documents{{.DWGNO = "A-1"}, {.DWGNO = "A-2", .TITLE = "R&D"}};
};

TEST_F(SheetsTest, HtmlRepeatsItsRowAndEscapesValues) {
    const std::pair<QByteArray, QByteArray> cases[] = {
        {"\xE9[d_:MainTo][D^:MAINCOMMENT][D^:MAINFAO] [D^:MAINTITLE] [D^:MAINDATE] [D^:MAINFROM] [D^:open",
         "\xE9TOWN....CLIENT &lt;&#233;&gt; [D^:MAINTO] 05/03/2024 MANAGER [D^:open"},
        {"<tr a><tr>[D^:TITLE]|[D^:NOFF]|[D^:MAINTO]</tr>[D^:DWGNO]",
         "<tr a><tr><B>TITLE|<b>No.|.... </TR> \r\n <TR> ....|....|.... </TR> \r\n <TR> "
         "R&amp;D|....|....</tr>A-2"}};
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
    EXPECT_EQ(person.inputs[0].text, "Enter value for: vm-to");
}

TEST_F(SheetsTest, DontOverwriteKeepsOnlyWhatWasThereBeforeTheSend) {
    useTemplate("TRANSMITTAL.HTML", "<TR>[D^:DWGNO]</TR>");
    transmittal.dontOverwrite = true;
    SheetWriter first(transmittal), second(transmittal);
    const QString path = first.write(header, documents).value();
    ASSERT_EQ(first.write(header, documents.mid(1)), path);
    ASSERT_EQ(second.write(header, documents), path);
    EXPECT_FALSE(files::read(path).contains("A-1"));
    EXPECT_TRUE(files::read(path).contains("A-2"));
}

}  // namespace

TEST(FieldMarkers, NeedTheirClosingBracket) {
    EXPECT_EQ(ReturnFieldType("] [field:TITLE] [Field:REV]").value_or("none"), "TITLE");
    EXPECT_FALSE(ReturnFieldType("] [Field:TITLE"));
}
