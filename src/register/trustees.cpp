#include "register/trustees.h"

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"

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

}  // namespace

void SetDocTrustee(const QString& person, const QString& type, const QString& number, const QString& sheet,
                   const TrusteeRights& rights) {
    refuseReservedName(person);
    const BorrowedTable trustees("SECURITYTBL", "CRVDB");
    database::RecordSet rows(*trustees, trustees.name(), "[DWGNO] = ? AND [PERSON] = ? AND [SHEETNO] = ?",
                             {number, person, sheet});
    if (rows.count() == 0) {
        rows.add();
        rows.set({{u"Person", person}, {u"Type", type}, {u"Dwgno", number}, {u"Sheetno", sheet}});
    }
    setRights(rows, rights);
    rows.update();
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
    const QList<Trustee> trustees = docTrustees(from.DWGNO, from.SHEETNO);
    for (const Trustee& trustee : trustees)
        SetDocTrustee(trustee.name, trustee.isGroup ? "G" : "P", to.DWGNO, to.SHEETNO, trustee.rights);
    if (!trustees.isEmpty() && !joining.isEmpty())
        SetDocTrustee(joining, "P", to.DWGNO, to.SHEETNO, TrusteeRights::all());
}

void RemoveDocTrustees(const QString& person, const QString& number, const QString& sheet) {
    const BorrowedTable trustees("SECURITYTBL", "CRVDB");
    QString condition = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";
    QVariantList values = {number, sheet};
    if (person != allTrustees) {
        condition += " AND [PERSON] = ?";
        values.append(person);
    }
    const qint64 removed = trustees->execute("DELETE FROM " + trustees.quoted() + condition, values);
    ask::message(QString::number(removed) + " Trustees Removed", ask::Icon::Information);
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
    const BorrowedTable trustees("SECURITYTBL", "CRVDB");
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
