#include "startup/user_profile.h"

#include <concepts>
#include <utility>

#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/machine.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/afterwards.h"
#include "startup/user_groups.h"

namespace {

struct Right {
    QStringView column;
    bool* granted;
};

const Right rights[] = {
    {u"SecViewDoc", &glb_blnSecViewDoc},
    {u"SecEditDoc", &glb_blnSecEditDoc},
    {u"SecCreateDoc", &glb_blnSecCreateDoc},
    {u"SecViewPart", &glb_blnSecViewPart},
    {u"SecEditPart", &glb_blnSecEditPart},
    {u"SecCreatePart", &glb_blnSecCreatePart},
    {u"SecRelease", &glb_blnSecRelease},
    {u"SecCheck", &glb_blnSecCheck},
    {u"SecDel", &glb_blnSecDel},
    {u"SecIssue", &glb_blnSecIssue},
    {u"SecViewPartL", &glb_blnSecViewPartL},
    {u"SecEditPartL", &glb_blnSecEditPartL},
    {u"SecAssy", &glb_blnSecAssy},
    {u"SecGenRep", &glb_blnSecGenRep},
    {u"SecEditRep", &glb_blnSecEditRep},
    {u"SecSuper", &glb_blnSecSuper},
    {u"SecEditDB", &glb_blnSecEditDB},
    {u"SecViewHist", &glb_blnSecViewHist},
    {u"SecViewDist", &glb_blnSecViewDist},
    {u"SecApprove", &glb_blnSecApprove},
    {u"SecTiming", &glb_blnSecTiming},
    {u"SecUser1", &glb_blnSecUser1},
    {u"SecUser2", &glb_blnSecUser2},
    {u"SecUser3", &glb_blnSecUser3},
    {u"SecUser4", &glb_blnSecUser4},
    {u"SecUser5", &glb_blnSecUser5},
    {u"SecUser6", &glb_blnSecUser6},
    {u"SecUser7", &glb_blnSecUser7},
    {u"SecCreateMarkup", &glb_blnSecCreateMarkup},
    {u"SecViewMarkup", &glb_blnSecViewMarkup},
    {u"SecIssuedDocOnly", &glb_blnSecIssuedDocOnly},
};

/// A row of the users table, which may lack columns that came later.
class ProfileRow {
public:
    explicit ProfileRow(const database::Reader& row) : m_row(row) {}

    void take(QStringView column, QString& text) {
        if (has(column)) text = fnSafeTrim(m_row.text(column));
    }
    template <std::integral T>
    void take(QStringView column, T& number) {
        if (const qint64 value = has(column) ? m_row.integer(column) : 0; std::in_range<T>(value))
            number = T(value);
    }
    /// What was granted before stays so.
    void add(const Right& right) { *right.granted |= has(right.column) && m_row.boolean(right.column); }

    [[nodiscard]] bool complete() const { return m_complete; }

private:
    bool has(QStringView column) {
        const bool found = m_row.has(column);
        m_complete &= found;
        return found;
    }

    const database::Reader& m_row;
    bool m_complete = true;
};

/// False when the table lacks a column.
bool takeProfile(const database::Reader& found) {
    ProfileRow row(found);
    row.take(u"UserType", glb_strUserType);
    row.take(u"EmailAddress", glb_strEmailAddress);
    row.take(u"EmailPassword", glb_strEmailPassword);
    row.take(u"MailType", glb_strMailType);
    row.take(u"EMAILPROFILE", glb_strEmailProfile);
    row.take(u"Interface", glb_strInterface);
    row.take(u"InterfaceStyle", glb_strDeskKind);
    row.take(u"Full Name", glb_strFullName);
    row.take(u"Preferences", glb_strPreferences);
    row.take(u"RedlineExt", glb_strRedlineExt);
    if (glb_strRedlineExt.startsWith('.')) glb_strRedlineExt.remove(0, 1);
    row.take(u"REDLINECOLOUR", glb_lngRedlineColour);
    row.take(u"REDLINEWIDTH", glb_lngRedlineWidth);
    row.take(u"REDLINELAYER", glb_intRedlineLayer);
    for (const Right& right : rights) row.add(right);
    row.add({u"ENABLEREFERENCES", &glb_blnEnableReferences});
    return row.complete();
}

void addMissingColumns() {
    using database::Column, database::Type;
    for (const Column& column :
         {Column{"REDLINECOLOUR", Type::Long}, Column{"REDLINEWIDTH", Type::Integer},
          Column{"REDLINELAYER", Type::Integer}, Column{"EMAILPROFILE", Type::Text, 30},
          Column{"ENABLEREFERENCES", Type::Boolean}})
        fnDoesFieldExist("MAIN", "NAMESTBL", column, true);
    fnDoesFieldExist("MAIN", "WORKFLOWENTRIES", {"COMMENT", Type::Text, 255}, true);
}

/// The row of a user or group; whoever is missing is reported.
template <typename Visitor>
bool withRowOf(const QString& name, const QString& missing, Visitor visit) {
    const BorrowedTable names("NAMESTBL", "CRVDB");
    auto row = names->read("SELECT * FROM " + names.quoted() + " WHERE [NAME] = ?", {name});
    const bool found = row.next();
    if (found)
        visit(row);
    else
        ask::message(missing, ask::Icon::Exclamation, "Warning !!!");
    return found;
}

/// A profile that can't be read grants nothing; the log says why.
template <typename Step>
bool logged(const QString& routine, Step step) {
    try {
        step();
        return true;
    } catch (const Failure& failure) {
        WriteErrorLog(routine, failure);
        return false;
    }
}

}  // namespace

void ClearUserProfile() {
    for (const Right& right : rights) *right.granted = false;
    for (QString* text : {&glb_strUserType, &glb_strEmailAddress, &glb_strEmailPassword, &glb_strMailType,
                          &glb_strEmailProfile, &glb_strInterface, &glb_strDeskKind, &glb_strFullName,
                          &glb_strRedlineExt, &glb_strPreferences})
        text->clear();
    glb_lngRedlineColour = glb_lngRedlineWidth = glb_intRedlineLayer = 0;
    glb_blnEnableReferences = false;
}

bool LoadUserProfile(const QString& user) {
    if (user.isEmpty()) return false;
    ClearUserProfile();
    bool found = false;
    const bool read = logged("LoadUserProfile", [&] {
        bool complete = true;
        found = withRowOf(user, "Username Not Found", [&](const auto& row) { complete = takeProfile(row); });
        if (!complete) addMissingColumns();
    });
    if (glb_strEmailProfile.isEmpty()) glb_strEmailProfile = fnGetDefaultMailProfile();
    return MergeGroupRights(user) && read && found;
}

bool MergeGroupRights(const QString& user) {
    if (user.isEmpty()) return false;
    return logged("MergeGroupRights", [&] {
        ask::tellTogether(ask::toldBy([&] {
            for (const QString& group : GetUserGroups(user))
                withRowOf(group, "UserName Not Found in group", [](const auto& found) {
                    ProfileRow row(found);
                    for (const Right& right : rights) row.add(right);
                    if (glb_strPreferences.isEmpty()) row.take(u"Preferences", glb_strPreferences);
                });
        }));
    });
}
