#include "desktop/search/criteria.h"

#include <QRegularExpression>
#include <algorithm>

#include "config/applications.h"
#include "config/state.h"
#include "desktop/folfound_settings.h"
#include "desktop/search/search.h"
#include "desktop/search_scope.h"
#include "desktop/services.h"
#include "foundation/provided.h"
#include "foundation/wrong_entry.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "register/trays.h"
#include "startup/visible_projects.h"

namespace {

constexpr int ownFields = 10;  ///< VMUSER1 and so on
const QString dateRange = QStringLiteral("..");
const QString noApplication = QStringLiteral("INTERNAL");

Condition anyOf(const QStringList& values, const std::function<Condition(const QString&)>& asksFor) {
    QList<Condition> each;
    for (const QString& value : values) each.append(asksFor(value));
    return ::anyOf(each);
}

QDate dayOf(const Criterion& criterion, const QString& text) {
    const QDateTime day = values::date(text);
    const QString wrong = text.trimmed().isEmpty() ? criterion.value : text;
    if (values::isUnset(day)) throw WrongEntry::ofDate(wrong, criterion.label);
    return day.date();
}

/// A day with the next one, or all from one day to another, whichever comes first.
Condition dateCondition(const Criterion& criterion) {
    return anyOf(criterion.value.split(';'), [&](const QString& text) {
        const qsizetype points = text.indexOf(dateRange);
        const QDate first = dayOf(criterion, text.left(points));
        const QDate last =
            points < 0 ? first.addDays(1) : dayOf(criterion, text.mid(points + dateRange.size()));
        return columnWithin(criterion.field, std::min(first, last), std::max(first, last));
    });
}

/// Whether the register keeps the field as Yes or No, and not as a text.
bool isYesOrNo(const Criterion& criterion) {
    const DocField* field = docField(criterion.field);
    return field && std::holds_alternative<bool DocRecord::*>(field->member);
}

Condition textCondition(const Criterion& criterion) {
    // A title that is copied from a drawing may fill several lines there.
    static const QRegularExpression lineEnds("\\s*[\\r\\n]\\s*");
    const QString value = QString(criterion.value).replace(lineEnds, " ");
    // A value that has a semicolon of its own is found as well.
    QStringList texts = {criterion.value};
    for (const QString& part : value.split(';'))
        if (const QString text = part.trimmed(); !text.isEmpty() && !texts.contains(text)) texts += text;
    // What has no application set up for its type of file says so in one of two ways.
    if (criterion.field == "APP" && texts.contains(noApplication)) texts += '[' + noApplication + ']';

    const QString column = criterion.field == "NAMES" ? "DRAWNBY" : criterion.field;
    return anyOf(texts, [&](const QString& text) {
        const Condition asItStands =
            criterion.type == "SELECT" ? columnIs(column, text) : columnContains(column, text);
        // A title may say "2% fall" itself.
        const bool isPattern = text.contains('*') || text.contains('%');
        return isPattern ? columnFits(column, text) || asItStands : asItStands;
    });
}

QString chosenScope() {
    const FolfoundSettings& on = glb_FolfoundSettings;
    return GetRegisterScope(on.searchMain, on.searchArchive, on.searchScanned);
}

}  // namespace

QStringList CriteriaSet::choicesFor(const Criterion& criterion) const {
    if (criterion.type == "BOOLEANYN") return {"Yes", "No"};
    if (criterion.type == "BOOLEANTF") return {"True", "False"};
    if (criterion.type != "SELECT") return {};
    const auto list = lists.constFind(criterion.field);
    if (list != lists.constEnd()) return (*list)();
    ask::message("A query including " + criterion.field + " is not recognised", ask::Icon::Exclamation);
    return {};
}

CriteriaSet documentCriteria() {
    const auto people = [] { return LoadUserList("VMUSER") + QStringList(otherValue); };
    CriteriaSet documents{
        "DOCUMENT",
        LoadDocSearchFields,
        {{"APP", [] { return QStringList(noApplication) + LoadAppList("EDIT") + QStringList(otherValue); }},
         {"CUSTOMER", [] { return LoadCustomerList(Entries::All) + QStringList(otherValue); }},
         {"DRGTYPE", [] { return LoadDrgTypeList(Entries::All) + QStringList(otherValue); }},
         {"DSIZE",
          [] {
              return LoadBaseDocList(Entries::All) + QStringList{"[IMPORT]", "[EXTERNAL]", otherValue};
          }},
         {"ISSUE",
          [] {
              return LoadIssueList(IssueLevels::All) + QStringList{"ISSUED_", "IN-WORKFLOW", otherValue};
          }},
         {"PROJECT", [] { return LoadProjectList(Entries::All) + QStringList(otherValue); }},
         {"NAMES", people},
         {"ISSUEBY", people},
         {"EXT", [] { return LoadAppExtList("BOTH") + QStringList(otherValue); }}},
        DocQuerySearch};
    for (int number = 1; number <= ownFields; ++number) {
        const QString field = "VMUSER" + QString::number(number);
        documents.lists.insert(
            field, [field] { return LoadFieldOptionList(field, Entries::All) + QStringList(otherValue); });
    }
    return documents;
}

QList<Criterion> LoadDocSearchFields() {
    QList<Criterion> fields;
    for (const FieldDef& field : glb_FieldDefs)
        if (field.FieldQsearch && field.FieldEnabled && field.FieldName != "SHORTDWGNO")
            fields.append({field.FieldLabel, {}, field.FieldType, field.FieldName, field.Fieldtable});
    return fields;
}

Condition conditionOf(const QList<Criterion>& criteria) {
    Condition all;
    for (const Criterion& criterion : criteria) {
        const QString value = criterion.value.trimmed();
        if (value.isEmpty()) continue;
        if (isYesOrNo(criterion))
            all = all &&
                  columnHolds(criterion.field, values::same(value, u"Yes") || values::same(value, u"True"));
        else
            all = all && (criterion.asksDate() ? dateCondition(criterion) : textCondition(criterion));
    }
    return all;
}

bool DocQuerySearch(const QList<Criterion>& criteria) {
    return SQLSearchByADO(chosenScope(), conditionOf(criteria));
}

bool searchSubmissions(const QList<Criterion>& criteria) {
    auto* submissions = provided<DeskSubmissions>();
    const QString prefix = submissions ? submissions->submissionPrefix() : QString();
    return SQLSearchByADO(
        chosenScope(), conditionOf(criteria) && columnIs("EXT", ".XLS") && columnBeginsWith("DWGNO", prefix),
        {.order = "[DATE] DESC"});
}

QString whyNot(const QString& button, int desk) {
    if (desk == recentTray && QStringList{"POWERSEARCH", "CLEARDESK", "SEARCHREPLACE"}.contains(button))
        return "Select an active desk tray first";
    return desk > recentTray && button == "POWERSEARCH" ? "Select a document style desk tray first"
                                                        : QString();
}
