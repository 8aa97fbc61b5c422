#include "lifecycle/properties/properties.h"

#include <QRegularExpression>

#include "config/condition.h"
#include "config/doc_value.h"
#include "config/pick_lists.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/doc_properties.h"
#include "docfiles/document_moves.h"
#include "docfiles/numbers.h"
#include "foundation/file_helpers.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/gates.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/doc_fields.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/meanwhile.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/access_rights.h"
#include "startup/operations.h"

namespace {

bool isFreeOfStatusLock(const DocRecord& document, const QString& key) {
    static const QRegularExpression forCheckers("^(TITLE|DRGTYPE|VMUSER[1-9])$");
    return key == u"VMUSER8" || isInRegister(document, u"SCAN") ||
           (glb_blnSecCheck && forCheckers.match(key).hasMatch());
}

/// What names the document goes along to its new number.
bool storeRenumbered(const DocRecord& read, DocRecord& edited, const QStringList& reliedOn) {
    const QString source = registerKey(read.DBSOURCE);
    QStringList others = partsDatabase() + QStringList{"MAIN", "ARCH", "SCAN"};
    others.removeAll(source);
    const auto work = [&] {
        JointTransaction whole({.before = others, .deciding = source, .made = GetDocKey(edited)});
        const DocRecord stored = require(changeDocument(read, edited, reliedOn));
        relationsFollow(GetDocKey(read), GetDocKey(stored));
        transmittalsFollow(read, stored);
        whole.commit();
        edited = stored;
    };
    if (!attempt({}, work, ask::Icon::Exclamation)) return false;
    itemsFollow(GetDocKey(read), GetDocKey(edited));
    leaveOldNumber(GetDocKey(read), GetDocKey(edited));
    return true;
}

bool store(const DocRecord& read, DocRecord& edited, const QStringList& reliedOn) {
    if (!values::same(fnSafeTrim(read.DWGNO), fnSafeTrim(edited.DWGNO)))
        return storeRenumbered(read, edited, reliedOn);
    const ChangeResult result = changeDocument(read, edited, reliedOn);
    if (result) edited = result.document;
    return !refused(result.error);
}

/// What other commands keep isn't compared.
const QStringList notCompared = {"DBSOURCE", "DWGNO",   "SHEETNO",  "ISSUE",
                                 "USE",      "PROJECT", "FILEDESC", "EXT"};

/// As people know them.
QHash<const DocField*, QString> labelsOf(const DocRecord& document) {
    QHash<const DocField*, QString> labels;
    for (const Property& property : documentProperties(document, DetailFields::Full))
        labels.insert(memberOfField(property.key), property.label);
    return labels;
}

/// Where somebody else has changed the same fields since the document was read, the person decides. A status
/// or a project that has changed is not his to replace: storing refuses that.
bool mayReplaceOthersChanges(DocRecord& read, const DocRecord& edited) {
    const auto now = findDocument(read.DWGNO, read.SHEETNO, read.DBSOURCE);
    if (!now) return true;  // storing says so
    if (refused(objectionToAnother(read, *now))) return false;
    const QHash<const DocField*, QString> labels = labelsOf(read);
    Meanwhile others;
    for (const DocField& field : docFields()) {
        const QString name = field.name.toString();
        if (notCompared.contains(name)) continue;
        const auto text = [&](const DocRecord& one) { return fnSafeTrim(values::text(field.value(one))); };
        QString before = text(read);
        others.compare(labels.value(&field, name), before, text(*now), text(edited));
        if (before != text(read)) field.set(read, field.value(*now));
    }
    return others.mayBeReplaced("Document " + sheetName(read));
}

}  // namespace

QString lockOnField(const DocRecord& document, const QString& key) {
    static const QStringList fixed = {"", "PARTNO", "DWGNO", "ISSUEBY", "ISSUEDATE", "ISSDATE", "REV", "REVD",
                                      "REVDESCRIPTION", "SHORTDWGNO", "REVDESC", "SHEETNO",
                                      // What commands keep, some of them with rights of their own.
                                      "FILEDESC", "DRGNO", "EXT", "SEEDFILE", "ONLINE", "USE", "APPROVED"};
    const QString field = key.trimmed().toUpper();
    if (isLockedByStatus(document) && !isFreeOfStatusLock(document, field))
        return "Not alterable in this state";
    if (fixed.contains(field)) return "It is not possible to change this field";
    return field == u"ISSUE" && hasFixedStatus(document) ? "Not alterable in this state" : QString();
}

PropertySheet editableProperties(const DocRecord& document) {
    PropertySheet sheet = documentProperties(document, DetailFields::Full);
    for (Property& property : sheet) property.locked = !lockOnField(document, property.key).isEmpty();
    if (Property* status = findProperty(sheet, "ISSUE"))
        status->choices = [underChange = isUnderChange(document)] {
            return underChange ? QStringList{"RELEASED_FOR_CHANGE", "READY_FOR_REISSUE"}
                               : LoadIssueList(IssueLevels::NonIssue);
        };
    return sheet;
}

void followLegend(DocRecord& edited, const DocRecord& read) {
    const QString number = fnSafeTrim(read.DWGNO), before = fnSafeTrim(read.REVDESCRIPTION),
                  legend = fnSafeTrim(edited.REVDESCRIPTION);
    if (!isInRegister(read, u"SCAN") || values::same(before, legend)) return;
    edited.REVDESCRIPTION = legend;
    const qsizetype old = legendAtEnd(number, before);
    if (!before.isEmpty() && old == 0) return;
    const QString head = number.chopped(old);
    for (int counter = 1; CheckDwgNoInScan(head + edited.REVDESCRIPTION); ++counter)
        edited.REVDESCRIPTION = legend + '~' + QString::number(counter);
    edited.DWGNO = head + edited.REVDESCRIPTION;
}

bool storeInProject(const DocRecord& read, DocRecord& edited) {
    const QString base = fnSafeTrim(read.FILEDESC);
    if (!fnFileExists(base + fnSafeTrim(read.EXT)))
        return !refused("The file of " + sheetName(read) + " could not be found, so it stays in its project");
    if (isNamedByAnother(read, base))
        return !refused(sheetName(read) +
                        " shares its file with another document, so it stays in its project");
    const bool moved = MoveDocToProject(edited, read, [&] {
        return store(read, edited, {"ISSUE", "USE", "FILEDESC", "EXT"});
    });
    if (moved) attempt("Folder:", [&] { folderFollows(GetDocKey(edited), fnSafeTrim(edited.PROJECT)); });
    return moved;
}

namespace {

/// What is told of it comes once everything is stored: a server that fails then has done no harm.
std::optional<DocRecord> changeBehind(const DocRecord& stored) {
    std::optional<DocRecord> change;
    quietly([&] { change = nextVersionOf(stored); });
    return change;
}

/// A revision under way has a copy of what was corrected on the one in force.
QString noteOnFieldsLeftBehind(const DocRecord& read, const DocRecord& edited) {
    const auto change =
        statusOf(edited) == Status::IssuedUnderChange ? changeBehind(edited) : std::optional<DocRecord>();
    if (!change) return {};
    const QHash<const DocField*, QString> labels = labelsOf(read);
    QStringList left;
    for (const DocField& field : docFields()) {
        const QString name = field.name.toString();
        const auto text = [&](const DocRecord& one) { return fnSafeTrim(values::text(field.value(one))); };
        if (!notCompared.contains(name) && text(edited) != text(read) && text(*change) == text(read))
            left += labels.value(&field, name);
    }
    return left.isEmpty()
               ? QString()
               : "The next revision of " + sheetName(edited) + " is under way, and still has the earlier " +
                     left.join(", ") + ". Change " + sheetName(*change) + ", too";
}

/// What is on the web site is taken off there by its application's reference. Papers that have none of their
/// own are found by that of the form.
QString noteOnReferenceLeft(const DocRecord& read, const DocRecord& edited) {
    auto* publishing = provided<Publishing>();
    const QString before = backOfficeIdOf(read);
    if (!publishing || before.isEmpty() || values::same(before, backOfficeIdOf(edited))) return {};
    bool mayBePublic = false;
    quietly([&] { mayBePublic = publishing->mayBePublic({GetDocKey(edited)}) || holdsPublicPapers(read); });
    return mayBePublic ? sheetName(edited) + ", or what lies in its folder, may be on the web site under " +
                             before + ", and UnPublish doesn't look there any more. To take it off, enter " +
                             before + " again, choose UnPublish, and correct it once that has been done"
                       : QString();
}

/// A mistyped reference may be another applicant's, whose page would show these papers.
QString noteOnReferenceOfOther(const DocRecord& read, const DocRecord& edited) {
    const QString reference = backOfficeIdOf(edited), submission = submissionIdOf(edited);
    if (reference.isEmpty() || submission.isEmpty() || values::same(reference, backOfficeIdOf(read)))
        return {};
    const auto columnOf = [](const QString& field) {
        return memberOfField(field.trimmed())->name.toString();
    };
    const Condition shares = columnIs(columnOf(glb_strBcIDField), reference);
    const QString columns = "[DWGNO],[SHEETNO],[" + columnOf(glb_strSubIDField) + ']';
    std::optional<DocRecord> other;
    quietly([&] {
        // The page of one that is closed is still there.
        const QStringList sources = {"MAIN", "ARCH"};
        QList<TableQuestion> questions;
        for (const QString& source : sources)
            questions.append({"NEWMAIN", source, columns, shares.text, shares.values});
        std::optional<DocKey> found;
        readTogether(questions, [&](qsizetype at, const database::Reader& row) {
            const QString its = row.text(2).trimmed();
            if (!its.isEmpty() && !values::same(its, submission))
                found = {row.text(0).trimmed(), row.text(1).trimmed(), sources[at]};
        });
        if (found) other = findDocument(found->DWGNO, found->SHEETNO, found->DBSOURCE);
    });
    return other ? reference + " is also the reference of " +
                       (mayKnowOf(*other) ? other->DWGNO : QString("an application")) +
                       ", which came with another submission. Unless both are one application, correct it "
                       "before " +
                       sheetName(edited) + " is published"
                 : QString();
}

}  // namespace

QString noteOnChangeLeftBehind(const DocRecord& moved) {
    const auto change = changeBehind(moved);
    return !change || values::same(fnSafeTrim(change->PROJECT), fnSafeTrim(moved.PROJECT))
               ? QString()
               : "The next revision of " + sheetName(moved) + " is in the project " +
                     fnSafeTrim(change->PROJECT) + " still. Move " + sheetName(*change) + ", too";
}

bool subSaveDocProperties(const DocRecord& read, DocRecord& edited) {
    const bool moves = !values::same(fnSafeTrim(read.PROJECT), fnSafeTrim(edited.PROJECT));
    if (refused(objectionTo(moves ? Operation::MoveFiles : Operation::Change, read))) return false;
    DocRecord wanted = edited;
    followLegend(wanted, read);
    DocRecord known = read;
    if (refused(objectionToNewWorkflow(read, wanted)) || !mayReplaceOthersChanges(known, edited))
        return false;
    if (!(moves ? storeInProject(known, wanted) : store(known, wanted, {"ISSUE"}))) return false;
    edited = wanted;
    for (const QString& left :
         {moves ? noteOnChangeLeftBehind(edited) : QString(), noteOnFieldsLeftBehind(read, edited),
          noteOnReferenceLeft(read, edited), noteOnReferenceOfOther(read, edited)})
        if (!left.isEmpty()) ask::message(left, ask::Icon::Exclamation);
    return true;
}
