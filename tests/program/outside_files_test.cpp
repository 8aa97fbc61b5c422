// The small files that other programs leave beside a document, and those that people write by hand. However
// an editor has saved one, it says the same.

#include <gtest/gtest.h>

#include "detail/history_list.h"
#include "docfiles/incoming_files.h"
#include "foundation/text.h"
#include "parts/side_files.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "register/read.h"
#include "register/references.h"
#include "register/revisions.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

namespace {

QByteArray saved(QString text, const char* lineEnd) {
    return text.replace('\n', lineEnd).toUtf8();
}

struct Form {
    const char* name;
    QByteArray (*of)(const QString& text);
};
constexpr Form forms[] = {
    {"on another system", [](const QString& text) { return saved(text, "\n"); }},
    {"by an old program", [](const QString& text) { return saved(text, "\r\n") + '\x1a'; }},
    {"with blanks behind the lines", [](const QString& text) { return saved(text, " \r\n"); }},
    {"with empty lines below", [](const QString& text) { return saved(text + "\n\n", "\r\n"); }},
    {"without the last line end", [](const QString& text) { return saved(text.chopped(1), "\r\n"); }},
    {"as UTF-8", [](const QString& text) { return "\xEF\xBB\xBF" + saved(text, "\r\n"); }},
    {"as Unicode text", [](const QString& text) {
         const QString all = QChar(0xFEFF) + QString(text).replace("\n", "\r\n");
         return QByteArray(reinterpret_cast<const char*>(all.utf16()), 2 * all.size());
     }}};

/// A kind of file, and what the program takes from one.
struct Kind {
    QString path, sample;
    std::function<QString()> taken;

    [[nodiscard]] QString takenFrom(const QByteArray& content) const {
        files::write(path, content);
        try {
            return taken();
        } catch (const Failure& failure) {
            return failure.description();
        }
    }
};

QString listed(const std::optional<StagedParts>& parts) {
    QStringList texts;
    for (const PartsListRow& row : parts.value_or(StagedParts()))
        texts += row.label + ' ' + row.partNo + ' ' + QString::number(row.quantity);
    return texts.join(", ");
}

class OutsideFiles : public testing::Test {
protected:
    OutsideFiles() { files::createFolder(data.set.centralPath + "\\REGS"); }

    static QString titles() {
        DocRecord record;
        ReadDiFile("C:\\In.V_I", record);
        return record.DWGNO + ", " + record.TITLE + ", " + record.PROJECT;
    }
    QString references() const {
        QStringList numbers;
        if (ImportRfaReferences(document))
            for (const DocKey& key : ReturnRefs(GetDocKey(document)))
                numbers += key.DWGNO + ' ' + key.SHEETNO;
        return numbers.join(", ");
    }
    QString history() const {
        BorrowedTable("HISTORY")->execute("DELETE FROM [HISTORY]");
        QStringList rows;
        for (const QStringList& row : LoadIssueHistory(document)) rows += row.join(' ');
        return rows.join(", ");
    }

    const TestDataSet data;
    ScriptedPerson person;
    const DocRecord document = findDocument("BR-300-A", "01", "MAIN").value();
    const QString base = fnSafeTrim(document.FILEDESC);
    const QList<Kind> kinds = {
        {"C:\\In.V_I", "Title File\nDWGNO\nÜ-1-A\nTITLE\nGround floor, plan\nPROJECT\nBRIDGE\n", titles},
        {base + ".PLO", "1,BOLT,4\n2,\"NUT, M8\",3\n", [this] { return listed(ReadPloFile(document)); }},
        {base + ".MPF", "\n\n\n\n1\t4\tBOLT\t\n2\t3\tNUT\t\n",
         [this] { return listed(ExtractMpfPartsList(document)); }},
        {base + ".RFA", "BR-100-B,01,MAIN\nSITE PLAN,02\n", [this] { return references(); }},
        {base.chopped(2) + ".HST", "A\nB\nANN\n01-02-2020\nWider door\n", [this] { return history(); }},
        {data.set.centralPath + "\\REGS\\SITE.RSF", "A\nC\n..Approved Section..\n1\n",
         [] { return ReadRevSequence("SITE", "A") + ',' + ReadRevSequence("SITE", "C"); }}};
};

}  // namespace

TEST_F(OutsideFiles, SayTheSameHoweverTheyWereSaved) {
    for (const Kind& kind : kinds) {
        const QString expected = kind.takenFrom(saved(kind.sample, "\r\n"));
        EXPECT_GT(expected.size(), 1) << kind.path.toStdString();
        for (const Form& form : forms)
            EXPECT_EQ(kind.takenFrom(form.of(kind.sample)), expected)
                << kind.path.toStdString() << ", saved " << form.name;
    }
}

/// Such as one out of an unpacked archive.
TEST_F(OutsideFiles, DescribeNothingByALinkToThePersonsOwn) {
    files::createFolder("C:\\Unpacked");
    files::write("C:\\Own.V_I", "Title File\nTITLE\nNobody else's business\n");
    files::write("C:\\Unpacked\\A.DWG", "a drawing");
    ASSERT_TRUE(QFile::link(files::native("C:\\Own.V_I"), files::native("C:\\Unpacked\\A.V_I")));
    EXPECT_EQ(FillImportRec("C:\\Unpacked\\A.DWG", "A.DWG").TITLE, "C:\\Unpacked\\A.DWG");
    ASSERT_FALSE(person.messages.isEmpty());
    EXPECT_TRUE(person.messages[0].text.contains("A.V_I"));
}
