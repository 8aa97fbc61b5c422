#include "startup/access_rights.h"

#include <QHash>
#include <QScopedValueRollback>
#include <algorithm>

#include "config/state.h"
#include "foundation/read_together.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/user_groups.h"

namespace {

constexpr TrusteeRights everything = TrusteeRights::all();

/// Of trustee rows, the same in both tables but for the name of the trustee's column.
QString columnsOf(const QString& person) {
    return "[TYPE],[" + person + "],[exist],[View],[Edit],[issue],[supervise]";
}

struct Trustees {
    explicit Trustees(const QString& table, const QString& person)
        : rows(table, "CRVDB"), columns(columnsOf(person)) {}

    BorrowedTable rows;
    QString columns;
};

/// Adds what a trustee row grants to the user. Rows of other people and groups grant nothing.
void grant(const database::Reader& row, const QString& user, TrusteeRights& rights) {
    const QString name = row.text(1).trimmed();
    if (row.text(0) == "G" ? !IsUserInGroup(name) : name != user) return;
    rights.Exist |= row.boolean(2);
    rights.View |= row.boolean(3);
    rights.Edit |= row.boolean(4);
    rights.Issue |= row.boolean(5);
    rights.Supervise |= row.boolean(6);
}

TableQuestion trusteesOf(const QString& project) {
    return {"SECPROJECT", "CRVDB", columnsOf("NAME"), "[PROJECT] = ?", {project}};
}

TableQuestion trusteesOf(const QString& number, const QString& sheet) {
    return {"SECURITYTBL", "CRVDB", columnsOf("PERSON"), "[DWGNO] = ? AND [SHEETNO] = ?", {number, sheet}};
}

/// The rights by the last of the questions that finds trustees.
TrusteeRights rightsBy(const QList<TableQuestion>& questions, const QString& user) {
    QMap<qsizetype, TrusteeRights> rights;
    readTogether(questions, [&](qsizetype question, const auto& row) { grant(row, user, rights[question]); });
    return rights.isEmpty() ? everything : rights.last();
}

QHash<QString, TrusteeRights> sheetRights(const QList<ProjectSheet>& sheets, const QString& user) {
    QStringList numbers;
    numbers.reserve(sheets.size());
    for (const ProjectSheet& sheet : sheets) numbers.append(sheet.DWGNO);

    QHash<QString, TrusteeRights> rights;
    const Trustees trustees("SECURITYTBL", "PERSON");
    rowsOf(trustees.rows, trustees.columns + ",[DWGNO],[SHEETNO]", "DWGNO", numbers,
           [&](const auto& row) { grant(row, user, rights[matchKey(row.text(7), row.text(8))]); });
    return rights;
}

/// The names of their trustees, by number and sheet.
QHash<QString, QStringList> namesOfTrustees(const QList<DocKey>& documents) {
    QStringList numbers;
    for (const DocKey& key : documents) numbers += key.DWGNO;
    QHash<QString, QStringList> trustees;
    rowsOf(BorrowedTable("SECURITYTBL", "CRVDB"), "[DWGNO],[SHEETNO],[PERSON]", "DWGNO", numbers,
           [&](const database::Reader& row) {
               trustees[matchKey(row.text(0), row.text(1))] += row.text(2).trimmed();
           });
    return trustees;
}

/// By the first column of a small table, what the second one has.
QHash<QString, QStringList> lists(const QString& name, const QString& columns) {
    QHash<QString, QStringList> found;
    const BorrowedTable table(name, "CRVDB");
    for (auto row = table->read("SELECT " + columns + " FROM " + table.quoted()); row.next();)
        found[matchKey(row.text(0))] += row.text(1).trimmed();
    return found;
}

/// Where documents have no trustees, their projects' count.
void addTrusteesOfProjects(const QList<DocKey>& documents, QHash<QString, QStringList>& trustees) {
    const auto ofProjects = lists("SECPROJECT", "[PROJECT],[NAME]");
    if (ofProjects.isEmpty()) return;
    for (const auto& document : findDocuments(documents))
        if (const QString sheet = document ? matchKey(document->DWGNO, document->SHEETNO) : QString();
            document && !trustees.contains(sheet))
            trustees[sheet] = ofProjects.value(matchKey(document->PROJECT));
}

/// Who can find documents. Whoever has made one may be named beside a group to which he belongs.
QHash<QString, QStringList> whoFinds(const QList<DocKey>& documents, KeptBy by = KeptBy::ItsProjectToo) {
    QHash<QString, QStringList> trustees;
    if (glb_ServerSettings.DocumentSecurity) trustees = namesOfTrustees(documents);
    if (glb_ServerSettings.ProjectSecurity && by == KeptBy::ItsProjectToo)
        addTrusteesOfProjects(documents, trustees);
    if (trustees.isEmpty()) return trustees;
    const auto groups = lists("GROUPTABLE", "[GroupName],[GroupMember]");
    for (QStringList& names : trustees) {
        QStringList people;
        for (const QString& name : std::as_const(names))
            people += groups.value(matchKey(name), QStringList(name));
        names = people;
    }
    return trustees;
}

/// Whether a document with the first of these trustees is kept from people who find one with the others.
bool isKept(const QStringList& own, const QStringList& others) {
    const auto isMore = [&](const QString& one) {
        return !own.contains(one, Qt::CaseInsensitive) && !values::same(one, builtInManager);
    };
    return !own.isEmpty() && (others.isEmpty() || std::ranges::any_of(others, isMore));
}

}  // namespace

TrusteeRights GetProjectRights(const QString& project, const QString& user) {
    return rightsBy({trusteesOf(project)}, user);
}

bool mayChangeProjectTrustees(const QString& project, const QString& user) {
    return user == builtInManager || GetProjectRights(project, user).Supervise;
}

TrusteeRights GetDocRights(const QString& number, const QString& sheet, const QString& project,
                           const QString& user) {
    if (glb_ServerSettings.DocumentSecurity && user == builtInManager) return everything;
    QList<TableQuestion> questions;
    if (glb_ServerSettings.ProjectSecurity) questions += trusteesOf(project);
    if (glb_ServerSettings.DocumentSecurity) questions += trusteesOf(number, sheet);
    return rightsBy(questions, user);
}

TrusteeRights GetDocRights(const DocRecord& document, const QString& user) {
    return GetDocRights(fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO),
                        fnSafeTrim(document.PROJECT), user);
}

QList<TrusteeRights> GetProjectRights(const QStringList& projects, const QString& user) {
    QHash<QString, TrusteeRights> rights;
    const Trustees trustees("SECPROJECT", "NAME");
    rowsOf(trustees.rows, trustees.columns + ",[PROJECT]", "PROJECT", projects,
           [&](const auto& row) { grant(row, user, rights[matchKey(row.text(7))]); });

    QList<TrusteeRights> all;
    all.reserve(projects.size());
    for (const QString& project : projects) all.append(rights.value(matchKey(project), everything));
    return all;
}

QList<TrusteeRights> GetDocRights(const QList<ProjectSheet>& sheets, const QString& user) {
    QList<TrusteeRights> all(sheets.size(), everything);
    if (glb_ServerSettings.DocumentSecurity && user == builtInManager) return all;
    if (glb_ServerSettings.ProjectSecurity) {
        QStringList projects;
        projects.reserve(sheets.size());
        for (const ProjectSheet& sheet : sheets) projects.append(sheet.PROJECT);
        all = GetProjectRights(projects, user);
    }
    if (!glb_ServerSettings.DocumentSecurity) return all;

    const auto ofSheets = sheetRights(sheets, user);
    if (ofSheets.isEmpty()) return all;
    for (qsizetype i = 0; i < sheets.size(); ++i)
        all[i] = ofSheets.value(matchKey(sheets[i].DWGNO, sheets[i].SHEETNO), all[i]);
    return all;
}

Hidden hiddenFrom(const QString& user) {
    Hidden hidden;
    if (glb_ServerSettings.DocumentSecurity && user == builtInManager) return hidden;
    if (glb_ServerSettings.ProjectSecurity) {
        QStringList projects;
        const BorrowedTable trustees("SECPROJECT", "CRVDB");
        auto row = trustees->read("SELECT DISTINCT [PROJECT] FROM " + trustees.quoted());
        while (row.next()) projects.append(row.text(0));
        const auto rights = GetProjectRights(projects, user);
        for (qsizetype i = 0; i < projects.size(); ++i)
            if (!rights[i].Exist) hidden.projects.append(projects[i]);
    }
    if (glb_ServerSettings.DocumentSecurity) {
        QList<ProjectSheet> sheets;
        const BorrowedTable trustees("SECURITYTBL", "CRVDB");
        auto row = trustees->read("SELECT DISTINCT [DWGNO],[SHEETNO] FROM " + trustees.quoted());
        while (row.next()) sheets.append({row.text(0), row.text(1), {}});
        const auto rights = sheetRights(sheets, user);
        for (const ProjectSheet& sheet : sheets)
            if (!rights.value(matchKey(sheet.DWGNO, sheet.SHEETNO)).Exist) hidden.sheets.append(sheet);
    }
    return hidden;
}

bool maySeeStatus(const QString& issue) {
    constexpr Statuses seen = Status::Issued | Status::IssuedUnderChange | Status::InWorkflow;
    return !glb_blnSecIssuedDocOnly || seen.testFlag(statusOf(issue));
}

bool mayKnowOf(const DocRecord& document) {
    return maySeeStatus(document.ISSUE) && GetDocRights(document, fnSafeTrim(glb_strUserName)).Exist;
}

QList<DocRecord> closedTo(const QString& colleague, const QList<DocRecord>& documents) {
    const BorrowedTable names("NAMESTBL", "CRVDB");
    const bool hasColumn = names->catalogue().column(names.name(), "SecIssuedDocOnly").has_value();
    QStringList his{colleague}, issuedOnly;
    readTogether({{"GROUPTABLE", "CRVDB", "[GroupName]", "[GroupMember] = ?", {colleague}},
                  {"NAMESTBL", "CRVDB", "[NAME]", hasColumn ? "[SecIssuedDocOnly] <> 0" : "1 = 0", {}}},
                 [&](qsizetype question, const database::Reader& row) {
                     (question == 0 ? his : issuedOnly).append(row.text(0).trimmed());
                 });
    // The rules ask for the groups and the restriction of who is logged on: meanwhile they find his.
    const QScopedValueRollback groups(glb_UserGroups, his);
    const QScopedValueRollback status(glb_blnSecIssuedDocOnly,
                                      std::ranges::any_of(his, [&](const QString& name) {
                                          return issuedOnly.contains(name, Qt::CaseInsensitive);
                                      }));
    QList<ProjectSheet> sheets;
    for (const DocRecord& document : documents)
        sheets.append(
            {fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO), fnSafeTrim(document.PROJECT)});
    const QList<TrusteeRights> rights = GetDocRights(sheets, colleague);
    QList<DocRecord> closed;
    for (qsizetype at = 0; at < documents.size(); ++at)
        if (!rights[at].View || !maySeeStatus(documents[at].ISSUE)) closed.append(documents[at]);
    return closed;
}

QList<DocKey> openToOthers(const QList<DocKey>& papers, const DocKey& beside) {
    const QHash<QString, QStringList> people = whoFinds(papers + QList{beside});
    const auto of = [&](const DocKey& key) { return people.value(matchKey(key.DWGNO, key.SHEETNO)); };
    QList<DocKey> open = papers;
    open.removeIf([&, its = of(beside)](const DocKey& paper) { return !isKept(its, of(paper)); });
    return open;
}

QList<DocKey> keptFromOthers(const QList<DocKey>& papers, const QList<DocKey>& beside, KeptBy by) {
    const QHash<QString, QStringList> people = whoFinds(papers + beside, by);
    const auto of = [&](const DocKey& key) { return people.value(matchKey(key.DWGNO, key.SHEETNO)); };
    QSet<QStringList> ofOthers;  // in most offices, thousands of documents have the same few
    for (const DocKey& other : beside) ofOthers += of(other);
    QList<DocKey> kept = papers;
    kept.removeIf([&](const DocKey& paper) {
        return std::ranges::none_of(
            ofOthers, [own = of(paper)](const QStringList& others) { return isKept(own, others); });
    });
    return kept;
}
