#include "lifecycle/import/check.h"

#include <QRegularExpression>
#include <algorithm>

#include "config/condition.h"
#include "docfiles/application_papers.h"
#include "docfiles/file_copies.h"
#include "docfiles/names/received_names.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/predecessor.h"
#include "lifecycle/create/untold_revisions.h"
#include "lifecycle/import/as_sent.h"
#include "lifecycle/import/common_description.h"
#include "lifecycle/import/conflicts.h"
#include "lifecycle/import/incoming_values.h"
#include "lifecycle/import/name_likeness.h"
#include "lifecycle/import/named_alike.h"
#include "lifecycle/import/older_revisions.h"
#include "lifecycle/import/other_drawings.h"
#include "lifecycle/import/warnings.h"
#include "parts/side_files.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/access_rights.h"

namespace {

QString described(const DocRecord& document) {
    return "Doc No. " + fnSafeTrim(document.DWGNO) + " Sht. " + fnSafeTrim(document.SHEETNO) +
           "\r\nTitle:" + fnSafeTrim(document.TITLE);
}

/// A number can't be kept from somebody who asks for it, but a title can.
QString describedForUser(DocRecord document) {
    if (!mayKnowOf(document)) document.TITLE.clear();
    return described(document);
}

/// A document may have got another number since its file was named, or two numbers may give one name.
bool isFileNameTaken(const DocRecord& incoming) {
    const QString name =
        nameOfNewFile({}, fnSafeTrim(incoming.DWGNO), incoming.SHEETNO, incoming.REVDESCRIPTION);
    QList<TableQuestion> questions;
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        questions.append({"NEWMAIN", source, {}, "[DRGNO] = ?", {name}});
    return rowsAreThere(questions).contains(true);
}

bool follows(const QString& legend, const QString& before) {
    // 1A may come after 0 or 1, but the next available one would have no letter.
    static const QRegularExpression lettered("^\\d+\\p{L}");
    if (legend.isEmpty() || before.isEmpty() || legend.contains(lettered) || before.contains(lettered))
        return false;
    if (const double number = values::number(legend); number > 0) return number == values::number(before) + 1;
    // B2 comes after A2, but the next available one would be B.
    return legend.size() == 1 && legend[0].unicode() == before[0].unicode() + 1;
}

bool keepsStatedRevision(const QString& solution) {
    return solution == solutions::statedRevision || solution == solutions::latestAtStated;
}

/// Two revisions that were made together elsewhere come back together: one is to replace the other. An issued
/// revision still names its predecessor, but has replaced it already.
bool areMadeTogether(const DocRecord& one, const DocRecord& other) {
    const auto isToReplace = [](const DocRecord& next, const DocRecord& previous) {
        return isUnderChange(next) && values::same(fnSafeTrim(next.TMPOS), fnSafeTrim(previous.DWGNO));
    };
    return isToReplace(one, other) || isToReplace(other, one);
}

/// Whether ours came as this very file.
bool cameAs(const DocRecord& ours, const DocRecord& incoming) {
    const QString name = GetFileNameOfPath(fnSafeTrim(ours.SEEDFILE));
    return !name.isEmpty() && values::same(name, GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE))) &&
           isCopyOf(incoming.SEEDFILE, fnSafeTrim(ours.DWGFILE));
}

/// A letter about a drawing is often made a further sheet of that, and comes again with the next delivery, as
/// it was or changed. So does section B, beside A, and "ISO-1001-02" beside "ISO-1001-01".
QList<DocRecord> sheetsNamedSo(const DocRecord& incoming, const DocRecord& latest) {
    const auto nameOf = [](const DocRecord& document) {
        return GetFileNameOfPath(fnSafeTrim(document.SEEDFILE));
    };
    const QString name = nameOf(incoming), drawing = nameWithoutRevision(name),
                  start = name.left(std::ranges::mismatch(name, drawing).in1 - name.begin());
    const bool mayBeOfSeries = drawing != name && !tellsRevisionPlainly(name);
    const bool isNamesake =
        values::same(name, nameOf(latest)) || (values::same(drawing, nameWithoutRevision(nameOf(latest))) &&
                                               !mayBeOfSeries && !isOtherPart(latest, incoming));
    if (isNamesake && !cameFromOthers(latest, incoming)) return {};
    Condition mayBeIt =
        columnBeginsWith("DWGNO", withoutLegend(fnSafeTrim(latest.DWGNO), latest.REVDESCRIPTION)) &&
        columnIsNoneOf("SHEETNO", formsOfSheet(latest.SHEETNO));
    if (!start.isEmpty()) mayBeIt = mayBeIt && columnContains("SEEDFILE", start);
    const BorrowedTable documents("NEWMAIN", "MAIN");
    QList<DocKey> sheets;
    {
        auto row = documents->read(
            "SELECT [DWGNO],[SHEETNO] FROM " + documents.quoted() + " WHERE " + mayBeIt.text, mayBeIt.values);
        while (row.next()) sheets.append({row.text(0), row.text(1), "MAIN"});
    }
    QList<DocRecord> found;
    for (const auto& ours : findDocuments(sheets))
        if (ours && mayKnowOf(*ours) && values::same(nameWithoutRevision(nameOf(*ours)), drawing) &&
            !(isNamesake && cameFromOthers(*ours, incoming)))
            found += *ours;
    return found;
}

class Check {
public:
    Check(DocRecord& incoming, const DocKey& folder, const QStringList& typed, const QString& delivery)
        : m_incoming(incoming),
          m_folder(folder),
          m_delivery(delivery),
          m_typed(typed),
          m_hasTypedNumber(typed.contains("DWGNO")) {
        findOurs();
    }

    ImportStatus run() {
        const auto& latest = m_related ? m_related : m_existing;
        const QList<DocRecord> sheets = latest ? sheetsNamedSo(m_incoming, *latest) : QList<DocRecord>();
        for (const DocRecord& ours : sheets) {
            if (!isCopyOf(m_incoming.SEEDFILE, fnSafeTrim(ours.DWGFILE))) continue;
            tellThatItIsThere(ours);
            return m_result;
        }
        if (m_existing)
            tellOfExisting();
        else if (m_related && (m_related->DBSOURCE == u"MAIN" || m_isEarlier))
            tellOfRelated();
        else if (!m_isRegistered && !m_nameIsTaken)
            tellThatItIsNew();
        if (latest && !submissionIdOf(*latest).isEmpty()) offerToKeepOnRecord();
        if (latest && m_result.isConflict()) tellOtherProject(m_result, *latest, m_incoming);
        const bool isOther = latest && m_result.isConflict() && !m_hasTypedNumber &&
                             tellOtherPart(m_result, *latest, m_incoming, sheets);
        if (latest && !m_isOlder) tellOtherLegend(m_result, *latest, m_incoming);
        const bool isArchived =
            m_existing && isInRegister(*m_existing, u"ARCH") && hasBeside(*m_existing, m_incoming.SEEDFILE);
        // Of one that is still in force here, the later one is our own draft.
        if (m_isOlder && !isOther && !(m_existing && isInRegister(*m_existing, u"MAIN")))
            tellThatItIsOlder(m_result, *m_related, m_incoming, isArchived);
        if (m_related && !m_isOlder) tellThatItMayBeOlder(m_result, *m_related, m_incoming);
        if (m_existing && !m_related) tellThatOursCameLater(m_result, *m_existing, m_incoming);
        if (isArchived && m_result.notice.isEmpty()) {
            tellFirst(m_result, "Has come already", solutions::cancel);
            m_result.status += "\r\n" + sheetName(*m_existing) + " has this very file, and is archived.";
        }
        if (latest && m_result.isConflict()) tellDoubts(*latest);
        return m_result;
    }

private:
    void findOurs() {
        QString number = fnSafeTrim(m_incoming.DWGNO), sheet = fnSafeTrim(m_incoming.SHEETNO);
        QString source = FindDocRegister(number, sheet);
        m_related = latestRevisionOf(m_incoming);
        if (source.isEmpty() && m_related)
            if (const auto same = sameRevisionOf(m_incoming, *m_related)) {
                number = fnSafeTrim(same->DWGNO);
                sheet = fnSafeTrim(same->SHEETNO);
                source = same->DBSOURCE;
            }
        if (m_related &&
            ((values::same(fnSafeTrim(m_related->DWGNO), number) && m_related->DBSOURCE == source) ||
             areMadeTogether(m_incoming, *m_related)))
            m_related.reset();
        m_isRegistered = !source.isEmpty();
        m_nameIsTaken = !m_isRegistered && isFileNameTaken(m_incoming);
        // A scan may share the number; the drawing's other revisions count all the same.
        if (!source.isEmpty() && source != u"SCAN") m_existing = findDocument(number, sheet, source);
        if (!m_related) return;
        m_relatedState = stateForImport(*m_related);
        m_isEarlier =
            isEarlier(m_incoming, *m_related) ||
            (m_existing && RevisionOrder(m_related->DRAWINGREGISTER).revisions(*m_existing, *m_related) < 0);
        m_tellsNoRevision = m_isEarlier && isNewToItsDrawing(m_incoming);
        m_isOlder = m_isEarlier && !m_tellsNoRevision && !isNameOfEachRevision(m_incoming, *m_related) &&
                    !hasBeside(*m_related, m_incoming.SEEDFILE);
        m_result.nextRevision =
            follows(fnSafeTrim(m_incoming.REVDESCRIPTION), fnSafeTrim(m_related->REVDESCRIPTION));
    }

    void offer(Conflict conflict, const QString& details) {
        // They would make a revision beside the one that is under way, or a file of the other's name.
        if (m_relatedState == Status::ReleasedForChange) conflict.offered.removeAll(solutions::nextRevision);
        if (m_nameIsTaken || m_tellsNoRevision) conflict.offered.removeIf(keepsStatedRevision);
        // Remarks and parts lists may come alone, and make no drawing. A list is for its own revision only.
        const DocRecord& ours = m_existing ? *m_existing : *m_related;
        const bool isList = isPartsListFile(m_incoming.SEEDFILE) && !isPartsListFile(ours.DWGFILE);
        if (isList && m_related)
            conflict.offered.clear();
        else if (isList || (conflict.offered.contains(solutions::markUps) &&
                            drawing::isMarkupFile(m_incoming.SEEDFILE)))
            conflict.offered = {solutions::markUps};
        m_result.status = conflict.problem + "\r\n" + details;
        if (isList && m_related) m_result.status += "\r\nYours is a parts list, which needs its own drawing.";
        m_result.solutions = conflict.offered + QStringList(solutions::cancel);
    }

    void tellOfExisting() {
        const DocRecord& latest = m_related ? *m_related : *m_existing;
        const Status status = stateForImport(*m_existing);
        if (status == Status::Archived && m_isEarlier) {
            offer(withExisting(status, true), describedForUser(latest));
            tellWhatItCameAs(m_result, latest, m_incoming);
        } else {
            // Known by its file's name only, it may be called otherwise here: BR-205-CALC, for BR-205.
            offer(withExisting(status, m_isEarlier), haveOneNumber(*m_existing, m_incoming)
                                                         ? m_result.description
                                                         : describedForUser(*m_existing));
            tellWhatDiffers(m_result, *m_existing, m_incoming);
        }
        withhold(m_result, *m_existing, latest, m_isEarlier);
        tellWhatReplacingLeaves(m_result, *m_existing, m_incoming);
        tellThatDraftIsThere(m_result, *m_existing, m_incoming);
        tellThatItWasSent(m_result, *m_existing, m_incoming.SEEDFILE);
        tellWhatIsReplaced(m_result, *m_existing, m_incoming);
        tellWhatHasCome(m_result, m_isEarlier && !m_isOlder ? latest : *m_existing, m_incoming.SEEDFILE);
        if (!m_related || isNameOfEachRevision(m_incoming, latest))
            tellWhatGoesBeside(m_result, latest, m_incoming);
    }

    void tellOfRelated() {
        offer(withRelated(m_relatedState, m_isEarlier && !m_tellsNoRevision, m_result.nextRevision),
              describedForUser(*m_related));
        tellWhatItCameAs(m_result, *m_related, m_incoming);
        withhold(m_result, *m_related, *m_related, m_isEarlier);
        if (m_relatedState == Status::ReleasedForChange &&
            m_result.solutions.contains(solutions::latestAtStated))
            m_result.status += followsDrafts(m_incoming, previousVersionOf(*m_related))
                                   ? "\r\nAs the latest document it comes in force, and " +
                                         sheetName(*m_related) + " goes to the archive."
                                   : "\r\nAs the latest document it takes the place of " +
                                         sheetName(*m_related) + ", which goes to Recycle.";
        tellWhatReplacingLeaves(m_result, *m_related, m_incoming);
        tellWhatIsReplaced(m_result, *m_related, m_incoming);
        if (m_isEarlier && !m_isOlder) tellWhatHasCome(m_result, *m_related, m_incoming.SEEDFILE);
    }

    /// What an applicant has submitted, and amends. Replaced, it would lie in Recycle only. An older plan
    /// goes to the archive at its stated revision.
    void offerToKeepOnRecord() {
        if (m_result.solutions.value(0) != solutions::replace) return;
        offerFirst(m_result, solutions::nextRevision);
        offerFirst(m_result, solutions::latestAtStated);
    }

    /// The worst first, since only that becomes the notice.
    void tellDoubts(const DocRecord& latest) {
        tellThatItIsWrapped(m_result, latest, m_incoming);
        tellOtherSheet(m_result, latest, m_incoming);
        // Whoever has typed our number for it has been told that it may be a revision, or knows.
        if (!m_hasTypedNumber) tellThatItMayBeAnother(m_result, latest, m_incoming, m_delivery);
        tellThatItMayBeADraft(m_result, m_incoming);
        if (!m_hasTypedNumber) tellOtherTitle(m_result, latest, m_incoming);
        tellWhoIsAtWork(m_result, latest, m_incoming);
    }

    /// Two people may take in one e-mail.
    void tellThatItIsThere(const DocRecord& ours) {
        m_result.notice = "Has come already";
        m_result.status = "There is nothing to import: " + sheetName(ours) + " has this very file.";
        m_result.solutions = {solutions::cancel};
    }

    void tellThatItIsNew() {
        m_result.status = "Ok";
        if (m_related && mayKnowOf(*m_related)) {
            ImportStatus warned = m_result;
            warned.status = "Its earlier revisions are archived.";
            warned.solutions = {solutions::statedRevision, solutions::cancel};
            tellOtherProject(warned, *m_related, m_incoming);
            warned.status += "\r\nIf it goes on with that one, give it that project.";
            if (!warned.notice.isEmpty()) m_result = warned;
            const DocRecord given = m_incoming;
            takeOver(m_incoming, *m_related);
            takeTyped(m_incoming, given, m_typed);
        }
        QString likeness;
        if (const auto ours = m_related || m_folder.DWGNO.isEmpty()
                                  ? std::nullopt
                                  : namedAlikeIn(m_folder, m_incoming.SEEDFILE)) {
            if (isCopyOf(m_incoming.SEEDFILE, fnSafeTrim(ours->DWGFILE))) return tellThatItIsThere(*ours);
            likeness = mayBeRevisionOf(*ours);
        }
        if (!m_related && likeness.isEmpty()) {
            const Likeness found = likenessToOurs(m_incoming, m_hasTypedNumber);
            // An earlier version may have read another number from its name. Whoever types one means another
            // document.
            if (!m_hasTypedNumber && cameAs(found.ours, m_incoming)) return tellThatItIsThere(found.ours);
            likeness = found.text;
        }
        if (m_related && mayKnowOf(*m_related) && !haveOneNumber(*m_related, m_incoming))
            likeness = mayBeRevisionOf(*m_related);
        const bool hasItsSheet = std::ranges::any_of(
            formsOfSheet(fnSafeTrim(m_incoming.SHEETNO)),
            [&](const QString& sheet) { return (likeness + ',').contains(" Sht. " + sheet + ','); });
        m_result.hint = likeness.isEmpty()
                            ? noteOnWrapping(m_incoming.SEEDFILE)
                            : likeness + ". If so, give it that number" + (hasItsSheet ? "" : " and sheet");
        // Senders name the next revision of a drawing in ways that nobody can foresee. Whoever knows that it
        // is one must see that it would stand beside ours.
        const QString why = whyNotInForce(m_incoming);
        if (m_result.hint.isEmpty() && !m_related && why.isEmpty()) m_result.hint = newDocument;
        if (!why.isEmpty())
            m_result.hint =
                mayNotBeInForce + (m_result.hint.isEmpty() ? "" : ". " + m_result.hint) + "\r\n" + why + '.';
    }

    DocRecord& m_incoming;
    const DocKey m_folder;
    const QString m_delivery;
    const QStringList m_typed;
    const bool m_hasTypedNumber;
    ImportStatus m_result{.description = described(m_incoming)};
    std::optional<DocRecord> m_existing,  ///< has its number
        m_related;                        ///< the latest revision of its drawing, if that is another one
    Status m_relatedState = Status::Unknown;
    bool m_isEarlier = false;        ///< by its revision
    bool m_tellsNoRevision = false;  ///< and so it only seems to be
    bool m_isOlder = false;          ///< and its sender doesn't give every revision that name
    bool m_isRegistered = false, m_nameIsTaken = false;
};

}  // namespace

std::optional<ImportStatus> subCheckImportStatus(DocRecord& incoming, const DocKey& folder,
                                                 const QStringList& typed, const QString& delivery) {
    std::optional<ImportStatus> status;
    attempt(
        "errsubCheckImportStatus:", [&] { status = Check(incoming, folder, typed, delivery).run(); },
        ask::Icon::Exclamation);
    return status;
}
