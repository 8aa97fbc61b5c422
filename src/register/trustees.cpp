#include "register/trustees.h"

#include <algorithm>

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "register/document_state.h"

namespace {

void refuseReservedName(const QString& name) {
    if (name.trimmed() == allTrustees)
        throw Failure("The name \"" + allTrustees + "\" stands for every trustee and can't be added");
}

void setRights(database::RecordSet& rows, const TrusteeRights& rights) {
    rows.set({{u"exist", rights.Exist},
              {u"View", rights.View},
              {u"Edit", rights.Edit},
              {u"issue", rights.Issue},
              {u"supervise", rights.Supervise}});
}

QList<Trustee> trusteesOf(database::Reader rows) {
    QList<Trustee> found;
    while (rows.next())
        found.append({rows.text(0).trimmed(),
                      values::same(rows.text(1).trimmed(), u"G"),
                      {rows.boolean(2), rows.boolean(3), rows.boolean(4), rows.boolean(5), rows.boolean(6)}});
    return found;
}

constexpr Statuses issued = Status::Issued | Status::IssuedUnderChange;

void store(const BorrowedTable& trustees, const Trustee& trustee, const QString& number,
           const QString& sheet) {
    database::RecordSet rows(*trustees, trustees.name(), "[DWGNO] = ? AND [PERSON] = ? AND [SHEETNO] = ?",
                             {number, trustee.name, sheet});
    if (rows.count() == 0) {
        rows.add();
        rows.set({{u"Person", trustee.name},
                  {u"Type", trustee.isGroup ? "G" : "P"},
                  {u"Dwgno", number},
                  {u"Sheetno", sheet}});
    }
    setRights(rows, trustee.rights);
    rows.update();
}

/// Keeps a document from being deleted until the transaction ends; what deletes it then takes its trustees
/// away, too. False when it is gone.
bool holdDocument(const QString& number, const QString& sheet) {
    return std::ranges::any_of(QStringList{"MAIN", "ARCH", "SCAN"}, [&](const QString& source) {
        const BorrowedTable documents("NEWMAIN", source);
        return documents->execute(
                   "UPDATE " + documents.quoted() + " SET [USE] = [USE] WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                   {number, sheet}) > 0;
    });
}

}  // namespace

QStringList revisionsProtectedAlike(const QString& number, const QString& sheet) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read("SELECT [DWGNO],[ISSUE] FROM " + documents.quoted() +
                                   " WHERE ([DWGNO] = ? OR [TMPOS] = ?) AND [SHEETNO] = ?",
                               {number, number, sheet});
    bool isThere = false;  // an archived one has been replaced
    QStringList following;
    while (row.next())
        if (const QString found = row.text(0).trimmed(); values::same(found, number.trimmed()))
            isThere = true;
        else if (!issued.testFlag(statusOf(row.text(1))))
            following.append(found);
    return isThere ? following : QStringList();
}

void SetDocTrustee(const QString& person, const QString& type, const QString& number, const QString& sheet,
                   const TrusteeRights& rights) {
    refuseReservedName(person);
    const BorrowedTable trustees("SECURITYTBL", "CRVDB");
    database::Transaction whole(*trustees);
    // The next document of that number would inherit them.
    if (!holdDocument(number, sheet))
        throw Failure("Document " + number + " Sht. " + sheet +
                      " has been archived, renumbered or deleted by somebody else meanwhile");
    store(trustees, {person, type == u"G", rights}, number, sheet);
    for (const QString& next : revisionsProtectedAlike(number, sheet))
        if (!holdDocument(next, sheet))
            continue;
        else if (docTrustees(next, sheet).isEmpty())
            takeOverTrustees({number, sheet, {}}, {next, sheet, {}});
        else
            store(trustees, {person, type == u"G", rights}, next, sheet);
    whole.commit();
}

void SetProjectTrustee(const QString& name, const QString& type, const QString& project,
                       const TrusteeRights& rights) {
    refuseReservedName(name);
    const BorrowedTable trustees("SECPROJECT", "CRVDB");
    database::RecordSet rows(*trustees, trustees.name(), "[PROJECT] = ? AND [NAME] = ?", {project, name});
    if (rows.count() == 0) {
        rows.add();
        rows.set({{u"Name", name}, {u"PROJECT", project}});
    }
    rows.set({{u"TYPE", type}, {u"OTHER", true}, {u"APPROVE", true}});
    setRights(rows, rights);
    rows.update();
}

void takeOverTrustees(const DocKey& from, const DocKey& to, const QString& joining) {
    // A scan of that number may have trustees of its own. Nobody gets among them by making a document.
    if (!joining.isEmpty() && !docTrustees(to.DWGNO, to.SHEETNO).isEmpty()) return;
    QList<Trustee> trustees = docTrustees(from.DWGNO, from.SHEETNO);
    if (!trustees.isEmpty() && !joining.isEmpty()) trustees.append({joining, false, TrusteeRights::all()});
    const BorrowedTable table("SECURITYTBL", "CRVDB");
    for (const Trustee& trustee : std::as_const(trustees)) store(table, trustee, to.DWGNO, to.SHEETNO);
}

void RemoveDocTrustees(const QString& person, const QString& number, const QString& sheet) {
    const BorrowedTable trustees("SECURITYTBL", "CRVDB");
    const auto remove = [&](const QString& from) {
        const bool all = person == allTrustees;
        return trustees->execute("DELETE FROM " + trustees.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?" +
                                     (all ? "" : " AND [PERSON] = ?"),
                                 all ? database::Values{from, sheet} : database::Values{from, sheet, person});
    };
    database::Transaction whole(*trustees);
    const qint64 removed = remove(number);
    for (const QString& next : revisionsProtectedAlike(number, sheet)) remove(next);
    whole.commit();
    ask::message(QString::number(removed) + " Trustees Removed", ask::Icon::Information);
}

void restrictToUser(const DocKey& document) {
    if (docTrustees(document.DWGNO, document.SHEETNO).isEmpty())
        SetDocTrustee(glb_strUserName.trimmed(), "P", document.DWGNO, document.SHEETNO, TrusteeRights::all());
}

void RemoveProjectTrustees(const QString& name, const QString& project) {
    const BorrowedTable trustees("SECPROJECT", "CRVDB");
    QString condition = " WHERE [PROJECT] = ?";
    QVariantList values = {project};
    if (name != allTrustees) {
        condition += " AND [NAME] = ?";
        values.append(name);
    }
    trustees->execute("DELETE FROM " + trustees.quoted() + condition, values);
}

QList<Trustee> docTrustees(const QString& number, const QString& sheet) {
    return docTrustees(BorrowedTable("SECURITYTBL", "CRVDB"), number, sheet);
}

QList<Trustee> docTrustees(const BorrowedTable& trustees, const QString& number, const QString& sheet) {
    return trusteesOf(
        trustees->read("SELECT [Person],[Type],[exist],[View],[Edit],[issue],[supervise] FROM " +
                           trustees.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                       {number.trimmed(), sheet.trimmed()}));
}

QList<Trustee> projectTrustees(const QString& project) {
    if (project.isEmpty()) return {};
    const BorrowedTable trustees("SECPROJECT", "CRVDB");
    return trusteesOf(trustees->read("SELECT [Name],[TYPE],[exist],[View],[Edit],[issue],[supervise] FROM " +
                                         trustees.quoted() + " WHERE [PROJECT] = ?",
                                     {project}));
}
