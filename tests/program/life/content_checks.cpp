// What people have typed for a document and stored in its file: it stays as it is until somebody types or
// stores something else there.

#include "config/state.h"
#include "foundation/rows_of.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "program/life/checks.h"
#include "register/doc_fields.h"
#include "register/document_state.h"
#include "register/read.h"

namespace life {

namespace {

/// The fields that nothing but a person's word should change.
const QStringList& typedFields() {
    static const QStringList names = {
        "TITLE",   "PARTNO",  "NOTES",   "DRAWINGREGISTER", "PROJECT", "DRAWNBY", "CUSTOMER", "DRGTYPE",
        "DSIZE",   "MOD1",    "NOSHEET", "SCALE",           "VOLUME",  "VMUSER1", "VMUSER2",  "VMUSER3",
        "VMUSER4", "VMUSER5", "VMUSER6", "VMUSER7",         "VMUSER8", "VMUSER9", "VMUSER10"};
    return names;
}

/// Blanks at the ends and what stands for an empty field don't count.
QString typedText(const QString& field, const DocRecord& document) {
    const QString text = docField(field)->value(document).toString().trimmed();
    return text == u"UNKNOWN" ? QString() : text;
}

QStringList differences(const DocRecord& was, const DocRecord& now) {
    QStringList found;
    for (const QString& name : typedFields()) {
        const QString before = typedText(name, was), after = typedText(name, now);
        if (before != after)
            found += described(now) + " has the " + name + " \"" + after + "\", which was \"" + before + '"';
    }
    return found;
}

/// The same document after the step. In one round of several people a scan may leave its number to the next
/// one, and a change be dropped and made again.
const DocRecord* laterForm(const DocRecord& document, const Played& played) {
    const bool mayBeAnother = isInRegister(document, u"SCAN") || !document.TMPOS.isEmpty();
    if (played.step.isOfSeveral && mayBeAnother) return nullptr;
    const DocRecord* now = successorOf(document, played.after);
    // Of several people, one may have recycled it, and another made a new one of that number.
    if (now && played.step.isOfSeveral && now->DATE != document.DATE && now->DRAWNBY != document.DRAWNBY)
        return nullptr;
    const bool isAnother =
        now && now->DBSOURCE != document.DBSOURCE && played.before.find(GetDocKey(*now)) != nullptr;
    return isAnother ? nullptr : now;
}

QStringList whatWasTypedStays(const Played& played) {
    QStringList faults;
    for (const DocRecord& was : played.before.documents) {
        if (played.step.retyped.contains(sheetOf(was))) continue;
        if (const DocRecord* now = laterForm(was, played)) faults += differences(was, *now);
    }
    return faults;
}

/// Where a file has gone, nothing tells any more in which letter case its name was written.
QByteArray fileOf(const DocRecord& document, const State& state) {
    const QString path = files::native(document.DWGFILE);
    if (const auto found = state.files.constFind(path); found != state.files.cend()) return *found;
    for (const auto& [one, content] : state.files.asKeyValueRange())
        if (values::same(one, path)) return content;
    return {};
}

QStringList whatWasStoredStays(const Played& played) {
    QStringList faults;
    for (const DocRecord& was : played.before.documents) {
        const DocRecord* now = laterForm(was, played);
        if (!now || isAway(was) || isAway(*now) || played.step.stored.contains(sheetOf(was)) ||
            played.before.sharesFile(was))
            continue;
        if (fileOf(was, played.before) != fileOf(*now, played.after))
            faults += described(*now) + " has another file, and nobody has stored one: " + was.DWGFILE +
                      " \"" + fileOf(was, played.before) + "\", " + now->DWGFILE + " \"" +
                      fileOf(*now, played.after) + '"';
    }
    return faults;
}

/// The next revision goes on from the one before.
QStringList changesBeginAsTheirPredecessors(const Played& played) {
    QStringList faults;
    for (const DocRecord& now : played.after.documents) {
        const DocRecord* from = played.before.find({now.TMPOS, now.SHEETNO, "MAIN"});
        const auto isSameChange = [&](const DocRecord& one) {  // under the number that it had
            return isInRegister(one, u"MAIN") && one.TMPOS == now.TMPOS && one.SHEETNO == now.SHEETNO;
        };
        if (!from || played.before.find(GetDocKey(now)) ||
            std::ranges::any_of(played.before.documents, isSameChange) || !isInRegister(now, u"MAIN") ||
            played.step.stored.contains(sheetOf(now)))
            continue;
        DocRecord begun = *from;
        if (glb_ServerSettings.MapDwgToPartno) begun.PARTNO = now.PARTNO;  // each revision has its own
        if (!played.step.retyped.contains(sheetOf(now))) faults += differences(begun, now);
        if (fileOf(*from, played.before) != fileOf(now, played.after))
            faults += described(now) + " doesn't begin with the file of " + described(*from);
    }
    return faults;
}

/// The part that a drawing details is looked up in the catalogue as long as the drawing is in use.
QStringList partsStay(const Played& played) {
    QStringList faults;
    for (const DocRecord& now : played.after.documents) {
        const QString part = now.PARTNO.trimmed().toUpper();
        if (isInRegister(now, u"MAIN") && played.before.records.contains("part " + part) &&
            !played.after.records.contains("part " + part))
            faults += described(now) + " details the part " + part + ", which the catalogue has lost";
    }
    return faults;
}

/// Empty fields of parts get "N/S" when they are saved. Where equipment stands has a check of its own.
QStringList recordsStay(const Played& played) {
    if (played.step.isOfSeveral) return {};
    QStringList faults;
    for (const auto& [record, fields] : played.before.records.asKeyValueRange()) {
        const auto now = played.after.records.find(record);
        if (now == played.after.records.end()) continue;
        for (const auto& [field, text] : fields)
            if (const QString later = now->at(field);
                later != text && later != u"N/S" && field != u"DWGNO" && field != u"SHEETNO" &&
                !played.step.changedFields.contains((record + ' ' + field).toUpper()))
                faults +=
                    "The " + record + " has the " + field + " \"" + later + "\", which was \"" + text + '"';
    }
    for (const QString& inspection : played.before.inspections)
        if (!played.after.inspections.contains(inspection))
            faults += "This inspection isn't on record any more: " + inspection;
    return faults;
}

/// People keep the drawings of a job on a tray. Where one has been replaced, they find the next one there,
/// and tick it themselves.
QStringList traysStay(const Played& played) {
    if (played.step.isOfSeveral) return {};
    QStringList faults;
    QSet<QString> listed, inForce, sheets, ticked;
    for (const DocRecord& document : played.after.documents)
        if (isInForce(document)) inForce.insert(sheetOf(document));
    for (const State::OnTray& one : played.after.tray) {
        listed.insert(matchKey(one.document.DWGNO, one.document.SHEETNO));
        if (const DocRecord* document = played.after.find(one.document)) sheets.insert(sheetOf(*document));
    }
    for (const State::OnTray& one : played.before.tray) {
        const auto& [number, sheet, source] = one.document;
        if (one.ticked) ticked.insert(matchKey(number, sheet));
        const DocRecord* was = played.before.find(one.document);
        if (!was) was = played.before.find({number, sheet, "ARCH"});
        // A tray has each number once, and that of a scan may go with it.
        if (played.before.find({number, sheet, "SCAN"})) continue;
        if (!was || listed.contains(matchKey(number, sheet)) || sheets.contains(sheetOf(*was))) continue;
        const bool isReplaced = played.after.find({number, sheet, "ARCH"}) &&
                                inForce.contains(sheetOf(*was)) &&
                                played.step.answers.told.filter("be put on the desktop").isEmpty();
        if (isReplaced || played.after.find(one.document)) faults += "The tray has lost " + described(*was);
    }
    for (const State::OnTray& one : played.after.tray)
        if (one.ticked && !played.step.ticks &&
            !ticked.contains(matchKey(one.document.DWGNO, one.document.SHEETNO)))
            faults += one.document.DWGNO + " is ticked on the tray, and nobody has done that";
    return faults;
}

}  // namespace

QList<Check> checksOnContents() {
    return {{"what was typed stays in its field", whatWasTypedStays},
            {"what was stored stays in its document", whatWasStoredStays},
            {"a drawing keeps its part", partsStay},
            {"what was typed for parts and equipment stays", recordsStay},
            {"a tray keeps its drawings", traysStay},
            {"a change begins as its predecessor", changesBeginAsTheirPredecessors}};
}

}  // namespace life
