#include "config/pick_lists.h"

#include "config/field_defs.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"

namespace {

struct Choice {
    const char* table;
    const char* key;
    QString condition{};
    QVariantList values{};
    const char* order = key;
    QString more{};  ///< further columns, for the visitor
};

/// Every entry that is not blank and that the visitor wants.
template <typename Wanted>
QStringList entriesOf(const QString& what, const Choice& choice, Wanted wanted) {
    QStringList entries;
    attempt("Error Loading " + what + " ", [&] {
        const BorrowedTable table(choice.table, "CRVDB");
        auto row =
            table->read("SELECT [" + QString(choice.key) + "]" + choice.more + " FROM " + table.quoted() +
                            (choice.condition.isEmpty() ? QString() : " WHERE " + choice.condition) +
                            " ORDER BY [" + choice.order + "]",
                        choice.values);
        while (row.next())
            if (const QString entry = fnSafeTrim(row.text(0)); !entry.isEmpty() && wanted(row))
                entries.append(entry);
    });
    return entries;
}

QStringList entriesOf(const QString& what, const Choice& choice) {
    return entriesOf(what, choice, [](const auto&) { return true; });
}

QString condition(Entries entries) {
    return entries == Entries::Enabled ? "[ENABLED] <> 0" : "";
}

}  // namespace

QStringList projectNames(Entries entries) {
    return entriesOf("Projects", {"PROJECTBL", "PROJECT", condition(entries)});
}

QStringList LoadRegisterList(Entries entries) {
    const QString user = glb_strUserName.trimmed();
    return entriesOf("Registers",
                     {.table = "REGISTERS",
                      .key = "REGISTER",
                      .condition = condition(entries),
                      .more = ",[LOCKED],[USERS]"},
                     [&](const auto& row) {
                         if (!row.boolean(1)) return true;
                         const QStringList users = SplitByChar(row.text(2), ';');
                         return std::any_of(users.begin(), users.end(),
                                            [&](const QString& name) { return name.trimmed() == user; });
                     });
}

QStringList LoadCustomerList(Entries entries) {
    return entriesOf("Customers", {"CUSTOMERTBL", "CUSTOMER", condition(entries)});
}

QStringList LoadDrgTypeList(Entries entries) {
    return entriesOf("Drawing Types", {"DRGTYPETBL", "DRGTYPE", condition(entries)});
}

QStringList LoadBaseDocList(Entries entries, const QString& ending) {
    return entriesOf(
        "Base Documents",
        {.table = "DSIZETBL", .key = "DSIZE", .condition = condition(entries), .more = ",[FILENAME]"},
        [&](const auto& row) {
            return row.text(1).trimmed().endsWith(ending.trimmed(), Qt::CaseInsensitive);
        });
}

QStringList LoadFieldOptionList(const QString& field, Entries entries) {
    const auto definition = GetFieldDefByName(field);
    if (!definition || definition->Fieldtable.isEmpty()) return {};
    const QByteArray table = definition->Fieldtable.toUtf8();
    return entriesOf(
        "Options of " + definition->FieldLabel,
        {.table = table.constData(), .key = "OPTION", .condition = condition(entries), .order = "CODE"});
}

QStringList LoadIssueList(IssueLevels levels) {
    Choice choice{.table = "ISSUETBL", .key = "ISSUE", .order = "COUNTER"};
    if (levels != IssueLevels::All) {
        choice.condition = "[ISSUETYPE] = ?";
        choice.values = {levels == IssueLevels::Issue ? "ISSUE" : "NON-ISSUE"};
    }
    return entriesOf("Issue Types", choice);
}

QStringList LoadUserList(const QString& type) {
    Choice choice{.table = "NAMESTBL", .key = "NAME"};
    if (type != "ALL") {
        choice.condition = "[USERTYPE] = ?";
        choice.values = {type};
    }
    return entriesOf("Names of Users", choice);
}
