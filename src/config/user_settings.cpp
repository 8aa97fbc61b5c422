#include "config/interface_layout.h"
#include "config/settings.h"
#include "config/settings_row.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "register/document_marks.h"

#define SETTING(name) \
    { u## #name, &UserDeskSettings::name }

namespace {

using Columns = std::span<const Setting<UserDeskSettings>>;

/// What the user changes on the desktop itself.
const Setting<UserDeskSettings> desktop[] = {
    SETTING(PartsDeep),     SETTING(ReplaceDesktop), SETTING(AutoView),  SETTING(simpledesktop),
    SETTING(ToolMain),      SETTING(ToolKey),        SETTING(ToolUser),  SETTING(ToolUtility),
    SETTING(ToolOther),     SETTING(ShowParts),      SETTING(Showrefs),  SETTING(showfolders),
    SETTING(showwhereused), SETTING(showwhereref),   SETTING(Tray1name), SETTING(Tray2name),
    SETTING(Tray3name),     SETTING(Trayrecent),
};

/// What the set-up program changes, too.
const Setting<UserDeskSettings> preferences[] = {
    SETTING(Truncate),        SETTING(Recent),         SETTING(defaultpartslist), SETTING(EditColour),
    SETTING(RequiredColour),  SETTING(PartColour),     SETTING(RefColour),        SETTING(FolderColour),
    SETTING(WhereUsedColour), SETTING(WhereRefColour),
};

QVariant stored(const QColor& value) {
    return storedColour(value);
}
template <typename T>
QVariant stored(const T& value) {
    return value;
}

void write(database::RecordSet& row, Columns columns, const UserDeskSettings& settings) {
    for (const database::Column& column : row.columns())
        for (const auto& setting : columns) {
            if (!values::same(setting.column, column.name)) continue;
            QVariant value =
                std::visit([&](auto member) { return stored(settings.*member); }, setting.member);
            if (column.type == database::Type::Text && column.width > 0)
                value = value.toString().left(column.width);
            row.set(column.name, value);
        }
}

void fillIfEmpty(QString& value, const char* usual) {
    if (value.trimmed().isEmpty()) value = usual;
}

}  // namespace

void LoadUserSettings(const QString& user, const QString& type) {
    UserDeskSettings settings;
    attempt("Error Loading User Settings ", [&] {
        const bool ofType = values::same(type, u"USER") || values::same(type, u"DEFAULT");
        const BorrowedTable table("USERSETTINGS", "CRVDB");
        // The user's own row comes before a default one.
        auto row = table->read("SELECT * FROM " + table.quoted() + " WHERE [USERNAME] = ?" +
                                   (ofType ? " AND [TYPE] = ?" : " ORDER BY [TYPE] DESC"),
                               ofType ? QVariantList{user, type} : QVariantList{user});
        if (!row.next()) return;
        takeSettings<UserDeskSettings>(row, desktop, settings);
        takeSettings<UserDeskSettings>(row, preferences, settings);
    });
    glb_UserDeskSettings = settings;

    fillIfEmpty(glb_strInterface, usualInterface);
    fillIfEmpty(glb_strDeskKind, "DRAWING");
    fillIfEmpty(glb_strUserType, "USER");
    glb_strRedlineExt = redlineExtOf(glb_strRedlineExt);
}

void SaveUserSettings(const QString& user, const QString& type, const UserDeskSettings& settings,
                      bool closing) {
    attempt("Error Saving User Settings ", [&] {
        const BorrowedTable table("USERSETTINGS", "CRVDB");
        database::RecordSet row(*table, table.name(), "[USERNAME] = ? AND [TYPE] = ?", {user, type});
        const bool added = row.count() == 0;
        if (added) {
            row.add();
            row.set(u"USERNAME", user);
            row.set(u"TYPE", type);
        }
        write(row, desktop, settings);
        if (added || !closing) write(row, preferences, settings);
        row.update();
    });
}
