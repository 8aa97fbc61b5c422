// Whoever types what he reads in a register finds all that say so, and nothing else, whatever signs it has.
// Each row that comes onto the tray opens its own document.

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/desk_rows.h"
#include "desktop/folfound_settings.h"
#include "desktop/search/criteria.h"
#include "desktop/search/quick_find.h"
#include "desktop/search/tree_searches.h"
#include "platform/values/values.h"
#include "program/life/chance.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "support/both_kinds.h"
#include "support/scripted_person.h"

namespace {

const QStringList words = {
    "Süd", "SÜD",   "Hall", "hall", "O'Hara", "O’Hara", "2\"", "20", "a_b", "aXb", "[A]", "A",   "C:\\x",
    "x~1", "ПЛАН",  "план", "图纸", "تخطيط",  "Łódź",   "m?",  "mm", "😀",   "#3",  "(B)", "½ t", "--",
    "{d}", "Αθήνα", "plan", "Plan", "`x`",    "1.5",    "15",  "+1", "&",   "|",   "No,", "=1",
};
const QStringList fields = {"DWGNO", "TITLE", "NOTES", "PROJECT", "CUSTOMER", "PARTNO"};
const QStringList registers = {"MAIN", "SCAN", "ARCH"};

/// Printed quotes are found by typed ones.
QString plain(QString text) {
    return text.replace("’", "'");
}

class SearchesAtRandom : public OnBothKinds {
protected:
    SearchesAtRandom() {
        glb_IntCurrentDesktop = 0;
        glb_UserDeskSettings.ReplaceDesktop = true;
        glb_UserDeskSettings.Truncate = 1000;
        glb_FolfoundSettings.searchArchive = glb_FolfoundSettings.searchScanned = true;
        for (const QString& source : registers) {
            const BorrowedTable table("NEWMAIN", source);
            database::Transaction whole(*table);
            table->execute("DELETE FROM " + table.quoted());
            for (int count = 0; count < 40; ++count) add(table, source);
            whole.commit();
        }
    }
    ~SearchesAtRandom() override { glb_FolfoundSettings = {}; }

    /// Some words of a text as it stands there.
    QString some(const QString& text, bool fromTheStart) {
        const QStringList all = text.split(' ');
        const int first = fromTheStart ? 0 : chance.below(int(all.size()));
        return all.mid(first, 1 + chance.below(3)).join(' ');
    }

    void compare(const std::function<bool()>& search, const std::function<bool(const DocRecord&)>& fits) {
        ClearDeskTray(0);
        person.answers = {ask::Answer::Yes};
        (void)search();
        QList<ListedDocument> listed;
        for (const DocKey& key : GetDeskDocs(DeskDocs::All)) listed.append({.document = key});
        DeskRows(columns).ReadRdbForGrid(listed);
        QStringList found, fitting;
        for (const ListedDocument& one : listed) {
            found += one.record.VMUSER1;
            EXPECT_EQ(
                ReadRdb(one.document.DWGNO, one.document.SHEETNO, one.document.DBSOURCE).value().VMUSER1,
                one.record.VMUSER1);
        }
        for (const DocRecord& one : std::as_const(documents))
            if (fits(one)) fitting += one.VMUSER1;
        found.sort();
        fitting.sort();
        EXPECT_EQ(found, fitting);
    }

    life::Chance chance{1};
    QList<DocRecord> documents;
    ScriptedPerson person;

private:
    void add(const BorrowedTable& table, const QString& source) {
        DocRecord document{.DBSOURCE = source, .VMUSER1 = QString::number(documents.size())};
        QStringList texts;
        for (const QString& field : fields) {
            texts += chance.among(words);
            for (int more = chance.below(3); more > 0; --more) texts.last() += ' ' + chance.among(words);
            docField(field)->set(document, texts.last());
        }
        if (!FindDocRegister(document.DWGNO, "01").isEmpty()) return;  // files hold both "Süd" and "SÜD"
        documents += document;
        table->execute("INSERT INTO " + table.quoted() + " ([SHEETNO],[VMUSER1],[" + fields.join("],[") +
                           "]) VALUES ('01',?,?,?,?,?,?,?)",
                       database::Values{document.VMUSER1} + database::Values(texts.begin(), texts.end()));
    }

    const DeskColumns columns{{{"VMUSER1", "Place"}}};
};

}  // namespace

TEST_P(SearchesAtRandom, FindWhatAPlainLookFinds) {
    for (int question = 0; question < 60; ++question) {
        const DocRecord& seen = documents[chance.below(int(documents.size()))];
        const QString field = chance.among(fields), text = docField(field)->value(seen).toString();
        const QString typed = some(text, false), number = some(seen.DWGNO, true);
        SCOPED_TRACE((field + " \"" + typed + "\" of \"" + text + "\", number " + number).toStdString());
        const auto of = [&](const DocRecord& one) { return docField(field)->value(one).toString(); };
        const auto query = [&](const QString& value, const char* type) {
            return [=] { return DocQuerySearch({{.value = value, .type = type, .field = field}}); };
        };
        compare(query(typed, "TEXT"), [&](const DocRecord& one) {
            return plain(of(one)).contains(plain(typed), Qt::CaseInsensitive);
        });
        compare(query(text, "SELECT"), [&](const DocRecord& one) { return values::same(of(one), text); });
        person.texts = {number};
        compare([] { return QuickFindByNumber("ALL"); },
                [&](const DocRecord& one) {
                    return plain(one.DWGNO).startsWith(plain(number), Qt::CaseInsensitive);
                });
        if (HasFailure()) return;
    }
}

ON_FILES_AND_SERVER(SearchesAtRandom);
