#include "lifecycle/import/other_drawings.h"

#include <QRegularExpression>
#include <algorithm>

#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/vocabulary.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/import/as_sent.h"
#include "lifecycle/import/name_likeness.h"
#include "lifecycle/import/warnings.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/receipts.h"
#include "startup/access_rights.h"

namespace {

using vocabulary::About;

const QString mayBeAnother = QStringLiteral("May be another drawing");

/// What is dropped on the desktop has no delivery.
bool hasBrought(const QString& delivery, const DocRecord& ours) {
    if (delivery.isEmpty()) return isAmongChosen(fnSafeTrim(ours.SEEDFILE));
    TableQuestion receipt = receiptsOf(GetDocKey(ours));
    receipt.condition += " AND [TransID] = ?";
    receipt.values.append(delivery);
    bool has = false;
    quietly([&] { has = rowsAreThere({receipt}).first(); });
    return has;
}

/// "A-101_A_Part 1" and "A-101_A_Part 2" lie in one folder, and neither is the other's next revision. Nor are
/// "ISO-1001-01" and "ISO-1001-02" that come or are dropped at once, or "A-101_A_A1" and "A-101_A_A3".
/// "A-101_A Roof plan" may be the corrected "A-101_A Roof" of another one.
bool wereSentTogether(const DocRecord& existing, const DocRecord& incoming, const QString& delivery) {
    const QString ours = oursOnArrival(existing), theirs = nameOnArrival(incoming.SEEDFILE);
    if (ours.isEmpty() || values::same(ours, theirs) ||
        !values::same(GetExtension(ours), GetExtension(theirs)) ||
        !values::same(SplitPath(fnSafeTrim(existing.SEEDFILE)).folder, SplitPath(incoming.SEEDFILE).folder))
        return false;
    const QString title = titleIn(ours) + ' ', other = titleIn(theirs) + ' ';
    const bool goesOn = title == other || (title != u" " && other.startsWith(title)) ||
                        (other != u" " && title.startsWith(other));
    const bool isSameRevision = values::same(revisionInName(existing), revisionInName(incoming));
    if (isSameRevision && !goesOn) return true;
    return (isSameRevision || !tellsRevisionPlainly(theirs)) && hasBrought(delivery, existing);
}

/// Each house may have its own A-101, whether both come today, or the second one next month.
bool areOfOtherHouses(const DocRecord& existing, const DocRecord& incoming, const QString& delivery) {
    const QString ours = oursOnArrival(existing), theirs = nameOnArrival(incoming.SEEDFILE);
    if (ours.isEmpty() || wasPutAway(existing)) return false;
    if (!cameFromOthers(existing, incoming))
        return values::same(ours, theirs) && cameFromNamesake(existing, incoming) &&
               hasBrought(delivery, existing);
    const bool areParts = cameFromOtherParts(existing, incoming);
    if (areParts && values::same(revisionInName(existing), revisionInName(incoming))) return true;
    return (areParts || values::same(GetExtension(ours), GetExtension(theirs))) &&
           hasBrought(delivery, existing);
}

/// A drawing's calculation or photograph is named after it, and so is its schedule of areas. Empty for what
/// may be its next revision.
QString whyPaperAbout(const DocRecord& existing, const DocRecord& incoming) {
    static const QStringList papers = {".DOC",  ".DOCX", ".XLS", ".XLSX", ".CSV", ".JPG",
                                       ".JPEG", ".MSG",  ".EML", ".TXT",  ".IFC", ".BAK"};
    const QString file = GetFileNameOfPath(incoming.SEEDFILE), type = GetExtension(file).toUpper(),
                  itsType = fnSafeTrim(existing.EXT).toUpper(), title = titleIn(file);
    const QString known =
        QStringList{existing.DWGNO, existing.TITLE, existing.DRGTYPE, oursOnArrival(existing)}.join(' ');
    if (const QString word = vocabulary::wordIn(file, About::Paper);
        !word.isEmpty() && vocabulary::wordIn(known, About::Paper).isEmpty())
        return "Its name says \"" + word + "\".";
    const bool isOtherKind = papers.contains(type) && !papers.contains(itsType) &&
                             (title.isEmpty() || (title != titleIn(oursOnArrival(existing)) &&
                                                  title != titleIn(existing.TITLE + '.')));
    return isOtherKind ? "It is a " + type + " file, and the one within Vellumark a " + itsType + " file."
                       : QString();
}

}  // namespace

bool isOtherPart(const DocRecord& existing, const DocRecord& incoming) {
    return areOtherParts(oursOnArrival(existing), nameOnArrival(incoming.SEEDFILE));
}

bool tellOtherPart(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming,
                   const QList<DocRecord>& sheets) {
    if (!sheets.isEmpty()) {
        const DocRecord& ours = sheets.last();
        const QString name = nameOnArrival(incoming.SEEDFILE);
        if (!tellsRevisionPlainly(name) && !values::same(nameOnArrival(ours.SEEDFILE), name)) {
            tellFirst(status, mayBeAnother, solutions::nextSheet);
            return true;
        }
        warn(status, "May be a revision of " + sheetName(ours), solutions::cancel,
             sheetName(ours) + " came by this name. If yours is its next revision, give it the sheet " +
                 fnSafeTrim(ours.SHEETNO) + '.');
        return true;
    }
    if (!isOtherPart(existing, incoming) || !mayKnowOf(existing)) return false;
    tellFirst(status, mayBeAnother, solutions::nextSheet);
    return true;
}

void tellOtherSheet(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    const QString sheet = sheetIn(incoming.SEEDFILE);
    const QStringList forms = formsOfSheet(sheet);
    const bool isIts =
        std::ranges::any_of(QStringList{fnSafeTrim(existing.SHEETNO), sheetIn(existing.DWGNO + '.'),
                                        sheetIn(oursOnArrival(existing))},
                            [&](const QString& one) { return forms.contains(one); });
    if (!sheet.isEmpty() && !isIts)
        warn(status, "May be another sheet", solutions::cancel,
             "Its name says sheet " + sheet + ". If that is right, give it that sheet.");
}

void tellThatItMayBeAnother(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming,
                            const QString& delivery) {
    if (!mayKnowOf(existing)) return;
    const QString ours = oursOnArrival(existing), theirs = nameBeyondNumber(nameOnArrival(incoming.SEEDFILE));
    const bool areOthers = nameBeyondNumber(ours) != theirs ||
                           (values::same(GetExtension(ours), GetExtension(incoming.SEEDFILE)) &&
                            cameFromOthers(existing, incoming));
    if ((!ours.isEmpty() && !theirs.isEmpty() && areOthers) ||
        wereSentTogether(existing, incoming, delivery) || areOfOtherHouses(existing, incoming, delivery) ||
        (values::same(ours, nameOnArrival(incoming.SEEDFILE)) && isNamedByMachine(ours)))
        tellFirst(status, mayBeAnother, solutions::nextSheet);
    else if (const QString why = whyPaperAbout(existing, incoming); !why.isEmpty())
        warn(status, mayBeAnother, solutions::nextSheet, why);
}

void tellOtherTitle(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    if (!mayKnowOf(existing) || !status.notice.isEmpty()) return;
    static const QRegularExpression ofCopy(R"( *\([^()]*\)(?=\.[^.]*$))");
    const QString title = fnSafeTrim(existing.TITLE), ours = oursOnArrival(existing),
                  known = (title == noTitle ? QString() : title) + ' ' + titleIn(ours),
                  theirs = nameOnArrival(incoming.SEEDFILE).remove(ofCopy);
    // Some add the title with the next revision, but not to the same one.
    const bool isKnown = known != u" " || (values::same(GetExtension(ours), GetExtension(theirs)) &&
                                           values::same(revisionInName(existing), revisionInName(incoming)));
    if (const QString unlike = wordsUnlike(titleIn(theirs), known); isKnown && !unlike.isEmpty())
        warn(status, mayBeAnother, solutions::nextSheet, "Its name says \"" + unlike + "\".");
}
