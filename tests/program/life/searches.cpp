// Looking for documents, equipment and parts: whoever types what he has read in their fields finds them.

#include <QScopedValueRollback>

#include "config/doc_value.h"
#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/folfound_settings.h"
#include "desktop/search/criteria.h"
#include "desktop/search/personal.h"
#include "desktop/search/quick_find.h"
#include "desktop/search/tree_searches.h"
#include "detail/folder_list.h"
#include "detail/part_outlines.h"
#include "foundation/rows_of.h"
#include "maintenance/due.h"
#include "maintenance/item_desk.h"
#include "parts/part.h"
#include "parts/parts_desk.h"
#include "parts/where_used.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "program/life/deeds.h"
#include "program/life/trouble.h"
#include "register/doc_fields.h"
#include "register/doc_key_list.h"
#include "register/document_state.h"
#include "register/messages.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/access_rights.h"
#include "workflow/lists.h"

namespace life {

namespace {

/// Beside the tray of the job, which keeps its drawings.
constexpr int searchTray = 1;

/// What fields of dates hold until they are filled.
const QString noDate = "01-01-1900";

QString keyOf(const DocKey& document) {
    return matchKey(document.DWGNO, document.SHEETNO);
}

/// Who sees issued documents only finds no others, though he has on his tray what he is to sign.
bool mayFind(const DocRecord& document) {
    return GetDocRights(document, glb_strUserName).Exist && (!glb_blnSecIssuedDocOnly || isIssued(document));
}

/// What the search brings, unless the person doesn't want it. A tray has each sheet once, whatever its
/// register.
std::optional<QSet<QString>> found(Step& step, const std::function<bool()>& search) {
    const trouble::Calm calm;
    step.answers.meanwhile = {};  // what others do then may be found, or not
    const QScopedValueRollback<qint16> tray(glb_IntCurrentDesktop, searchTray);
    EmptyDeskTable(deskTable(searchTray));
    (void)search();
    QSet<QString> documents;
    for (const DocKey& document : GetDeskDocs(DeskDocs::All)) documents += keyOf(document);
    const bool isDeclined = !step.answers.told.filter(" - No").isEmpty();
    return isDeclined ? std::nullopt : std::optional(documents);
}

void compare(Step& step, const QSet<QString>& documents, const QStringList& registers,
             const std::function<bool(const DocRecord&)>& fits) {
    QSet<QString> fitting;
    for (const DocRecord& document : step.before.documents)
        if (registers.contains(document.DBSOURCE) && mayFind(document) && fits(document))
            fitting += keyOf(GetDocKey(document));
    for (const QString& missed : fitting - documents) step.misled += "The search has missed " + missed;
    for (const QString& wrong : documents - fitting) step.misled += "The search has brought " + wrong;
}

/// By how the number begins.
Outcome findByNumber(Step& step) {
    const auto document = step.pickAny();
    if (!document) return Outcome::NotOffered;
    const QString number = document->DWGNO.trimmed();
    QString typed = number.left(1 + step.chance.below(int(number.size())));
    if (typed.back().isHighSurrogate()) typed.chop(1);
    typed = step.words(typed);
    // Some letters of strangers, such as the Turkish i without a dot, are others once they are capitals.
    const bool staysTheSame = values::same(typed.toUpper(), typed);
    // These stand for other signs: quotes do, since word processors print them in several ways.
    static const QRegularExpression placeholders("[%*'\"\u2018-\u201E]");
    if (typed.isEmpty() || typed.contains(placeholders) || !staysTheSame) return Outcome::NotOffered;
    step.answers.typed = typed;
    step.say("looks for " + typed);
    const auto documents = found(step, [] { return QuickFindByNumber("ALL"); });
    step.answers.typed.reset();
    if (documents)
        compare(step, *documents, {"MAIN", "SCAN", "ARCH"}, [&](const DocRecord& one) {
            return one.DWGNO.startsWith(withoutHidden(typed).trimmed(), Qt::CaseInsensitive);
        });
    return Outcome::Done;
}

/// Some of what stands in the fields that one can search by.
QList<Criterion> typedFrom(Step& step, const QList<Criterion>& fields,
                           const std::function<QString(const QString& field)>& valueOf) {
    QList<Criterion> asked;
    for (int number = 1 + step.chance.below(3); number > 0; --number) {
        const Criterion* field = step.chance.among(fields, [](const Criterion& one) { return one.field; });
        if (!field) return {};
        Criterion one = *field;
        one.value = valueOf(one.field).trimmed();
        const QStringList words = one.value.split(' ');
        if (one.type != u"SELECT" && !one.asksDate() && step.chance.oneIn(2))
            one.value = step.chance.among(words);
        if (one.value.isEmpty() || one.value == noDate) continue;
        asked += one;
        step.say("looks for the " + one.field + " \"" + one.value + '"');
    }
    return asked;
}

Outcome findByFields(Step& step) {
    const auto document = step.pickAny(mayFind);
    if (!document) return Outcome::NotOffered;
    const QList<Criterion> asked = typedFrom(
        step, LoadDocSearchFields(), [&](const QString& field) { return GetDocValue(field, *document); });
    if (asked.isEmpty()) return Outcome::NotOffered;
    glb_FolfoundSettings.searchMain = glb_FolfoundSettings.searchArchive =
        glb_FolfoundSettings.searchScanned = true;
    const auto documents = found(step, [&] { return DocQuerySearch(asked); });
    if (documents && !documents->contains(keyOf(GetDocKey(*document))))
        step.misled += "The search has missed " + named(*document);
    return Outcome::Done;
}

/// What people have saved of a search is a statement.
Outcome findSaved(Step& step) {
    const auto document =
        step.pickAny([](const DocRecord& one) { return isInRegister(one, u"MAIN") && mayFind(one); });
    if (!document) return Outcome::NotOffered;
    QStringList asked;
    const QList<Criterion> fields = LoadDocSearchFields();
    for (int number = 1 + step.chance.below(3); number > 0; --number) {
        const Criterion* field = step.chance.among(fields, [](const Criterion& one) { return one.field; });
        // Notes may begin with a blank, which nobody sees.
        const bool isColumn = field && docField(field->field) && field->field != u"NOTES";
        QString value = isColumn ? GetDocValue(field->field, *document) : QString();
        if (value.trimmed().isEmpty() || value == noDate) continue;
        const QStringList day = value.split('-');  // statements have the year first
        value = field->asksDate() && day.size() == 3 ? '#' + day[2] + '-' + day[1] + '-' + day[0] + '#'
                                                     : '\'' + value.replace('\'', "''") + '\'';
        asked += '[' + field->field + "] = " + value;
    }
    if (asked.isEmpty()) return Outcome::NotOffered;
    const bool isOther = step.chance.oneIn(4);
    const QString statement = "WHERE " + QString(isOther ? "NOT (%1)" : "%1").arg(asked.join(" AND "));
    step.say("uses the saved search " + statement);
    const auto documents = found(step, [&] { return SearchTreeNode("SAVEDSEARCHES", statement); });
    if (documents && documents->contains(keyOf(GetDocKey(*document))) == isOther)
        step.misled += "The saved search has " + QString(isOther ? "brought " : "missed ") + named(*document);
    return Outcome::Done;
}

/// The archived revisions of a document.
Outcome findPreviousVersions(Step& step) {
    const auto document = step.pickAny([](const DocRecord& one) { return isInRegister(one, u"MAIN"); });
    if (!document) return Outcome::NotOffered;
    step.say("looks for the previous versions of " + named(*document));
    const auto documents = found(step, [&] { return FindPreviousVersions(*document); });
    // Where the number doesn't tell the revision, all of them are expected under the same one.
    const bool tellsRevision = legendAtEnd(document->DWGNO, document->REVDESCRIPTION) > 0;
    const auto belongs = [&](const DocRecord& old) {
        return sheetOf(old) == sheetOf(*document) &&
               (tellsRevision || values::same(old.DWGNO, document->DWGNO));
    };
    for (const DocRecord& old : step.before.documents)
        if (isInRegister(old, u"ARCH") && belongs(old) && mayFind(old) && documents &&
            !documents->contains(keyOf(GetDocKey(old))))
            step.misled += "The search has missed " + named(old);
    return Outcome::Done;
}

/// What he was sent inside the system, and what waits for his signature.
Outcome findHisOwn(Step& step) {
    const bool isMail = step.chance.oneIn(2);
    step.say(isMail ? "looks for what he was sent" : "looks for what he is to sign");
    QList<DocKey> listed;
    {
        const trouble::Calm calm;
        if (isMail) {
            for (const VmMail& message : messagesFor(glb_strUserName))
                if (isAmongRecipients(message.TO, glb_strUserName))
                    listed += ParseDocList(message.Attachment).keys();
        } else {
            for (const WorkflowDocRecord& note : subSearchWfDocs({.waiting = glb_strUserName}))
                listed += ParseDocList(note.Document).keys();
        }
    }
    const auto documents = found(step, [&] { return isMail ? LoadMailInTray() : SearchWorkflowDocs("IN"); });
    if (!documents) return Outcome::Done;
    QSet<QString> known, hidden;  // what has gone since, the tray leaves out by itself
    for (const DocRecord& one : step.before.documents)
        (GetDocRights(one, glb_strUserName).Exist ? known : hidden) += keyOf(GetDocKey(one));
    for (const DocKey& key : std::as_const(listed))
        if (known.contains(keyOf(key)) && step.before.find(key) && !documents->contains(keyOf(key)))
            step.misled += "The search has missed " + key.DWGNO;
    for (const QString& wrong : (*documents & hidden) - known)
        step.misled += "The search has brought " + wrong;
    return Outcome::Done;
}

/// In each list that tells what belongs to a document, or to what it belongs.
Outcome lookAround(Step& step) {
    const auto document = step.pickAny();
    if (!document) return Outcome::NotOffered;
    const trouble::Calm calm;
    step.answers.meanwhile = {};  // what others do then may be shown, or not
    step.say("looks at what belongs to " + named(*document));
    QMap<QString, QString> lists;  // by what they name
    Outlines outlines;
    addPartOutlines(outlines);
    for (int kind = 0; kind <= int(Subitem::WhereUsed); ++kind)
        for (const bool rootFolders : {false, true})
            for (const TrayRow& row :
                 outlines.open(Subitem(kind), *document, 0, rootFolders, DeskColumns({})))
                lists[keyOf(row.document)] = QString("the outline %1").arg(kind);
    for (const FolderRow& row : Loadfolders(allProjects, document->DBSOURCE))
        lists[keyOf(row.document)] = "the folders";
    for (const QStringList& row : whereReferenced(document->DWGNO, document->SHEETNO))
        lists[matchKey(row[0], row[1])] = "the report of references";
    for (const QStringList& row : whereUsed(document->PARTNO))
        lists[matchKey(row[0], row[1])] = "the report of parts";
    QSet<QString> known;  // a scan or an archived one may have the number of another
    for (const DocRecord& one : step.before.documents)
        if (GetDocRights(one, glb_strUserName).Exist) known += keyOf(GetDocKey(one));
    for (const DocRecord& one : step.before.documents)
        if (const QString key = keyOf(GetDocKey(one)); lists.contains(key) && !known.contains(key))
            step.misled += glb_strUserName + " may not know of " + ::life::named(one) + ", which " +
                           lists[key] + " shows";
    return Outcome::Done;
}

struct ListedItem {
    QString number;
    bool isOverdue = false;  ///< as its picture says
};

QList<ListedItem> listedItems() {
    QList<ListedItem> items;
    LoadDeskMaint(subLoadMaintGridCols(), clocks::now().date().addDays(1), [&](const QStringList& rows) {
        for (const QString& row : rows) items += {row.section('\t', 5, 5), row.section('\t', 2, 2) == u"1"};
    });
    return items;
}

/// What the list will call overdue tomorrow is what somebody finds who asks for that.
Outcome findOverdueItems(Step& step) {
    if (!glb_blnPlinth) return Outcome::NotOffered;
    const trouble::Calm calm;
    step.say("looks for the equipment that is overdue");
    (void)QuerySearchMaint({{"Overdue", overdueChoices().first(), "SELECT", "OVERDUE"}},
                           clocks::now().date());
    QSet<QString> overdue;
    for (const ListedItem& item : listedItems()) {
        overdue += item.number;
        if (!item.isOverdue) step.misled += item.number + " isn't overdue, and was found as if it were";
    }
    AddToDeskMaint(itemNumbers());
    for (const ListedItem& item : listedItems())
        if (item.isOverdue && !overdue.contains(item.number))
            step.misled += "The search has missed " + item.number + ", which is overdue";
    return Outcome::Done;
}

Outcome findItems(Step& step) {
    const QString record = step.chance.among(step.before.records.keys().filter("item "));
    if (!glb_blnPlinth || record.isEmpty()) return Outcome::NotOffered;
    QList<Criterion> fields = itemCriteria().fields();
    fields.removeIf([](const Criterion& one) {  // these ask for ranges
        static const QStringList others = {"REC", "INST", "LAST", "NEXT", "OVERDUE", "OVERDUESCHED"};
        return one.type == u"BOOLEANYN" || others.contains(one.field);
    });
    const QString schedule = QString::number(1 + step.chance.below(3));
    auto known = step.before.records[record];
    const QList<Criterion> asked = typedFrom(step, fields, [&](const QString& field) {
        return known[field == u"CODE" || field == u"FREQ" ? field + schedule : field];
    });
    if (asked.isEmpty()) return Outcome::NotOffered;
    const trouble::Calm calm;
    (void)QuerySearchMaint(asked, clocks::now().date());
    if (std::ranges::none_of(listedItems(), [&](const ListedItem& item) {
            return values::same("item " + item.number, record);
        }))
        step.misled += "The search has missed the " + record;
    return Outcome::Done;
}

Outcome findParts(Step& step) {
    const QString record = step.chance.among(step.before.records.keys().filter("part "));
    if (record.isEmpty()) return Outcome::NotOffered;
    auto known = step.before.records[record];
    const QList<Criterion> asked = typedFrom(step, LoadPartSearchFields(), [&](const QString& name) {
        const PartField* field = partField(name);
        return field ? known[field->column.toUpper()] : QString();
    });
    if (asked.isEmpty()) return Outcome::NotOffered;
    const trouble::Calm calm;
    LoadPartDesktop([](const QList<PartDeskRow>&) {});  // the first search makes the list
    EmptyDeskTable(deskTable(partsDesk));
    (void)PartQuerySearch(asked);
    if (desktopDb().value("SELECT COUNT(*) FROM [PARTSEARCH] WHERE [PARTNO] = ?", {known["PARTNO"]}) != 1)
        step.misled += "The search has missed the " + record;
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOnSearches() {
    return {{"find by number", 3, findByNumber},
            {"find by fields", 4, findByFields},
            {"use a saved search", 3, findSaved},
            {"find previous versions", 3, findPreviousVersions},
            {"find his own", 3, findHisOwn},
            {"look around", 3, lookAround},
            {"find overdue items", 2, findOverdueItems},
            {"find items", 2, findItems},
            {"find parts", 2, findParts}};
}

}  // namespace life
