#include "transmittals/inbound/delivery.h"

#include <QSet>
#include <algorithm>

#include "docfiles/incoming_files.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/namesakes.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/in_place.h"
#include "platform/ask/afterwards.h"
#include "platform/files/file_set.h"
#include "platform/files/links.h"
#include "register/read.h"
#include "transmittals/inbound/import_document.h"
#include "transmittals/inbound/records.h"
#include "transmittals/inbound/rows.h"

namespace {

/// Alike for all revisions of a sheet.
QString drawingOf(const ImportFileRecord& entry) {
    return matchKey(numberOf(entry), entry.SHEETNO);
}

/// The staging keys. Of several revisions of a sheet the later one is to replace the earlier one, whichever
/// stands first in the list: 10 does before 9.
QStringList inOrderOfRevisions(const QList<ImportFileRecord>& entries) {
    QStringList keys;
    QHash<QString, QList<qsizetype>> drawings;
    for (const ImportFileRecord& entry : entries) {
        drawings[drawingOf(entry)] += keys.size();
        keys += entry.StagingKey;
    }
    for (const QList<qsizetype>& places : std::as_const(drawings)) {
        if (places.size() < 2) continue;
        const auto first = ReadImportRec(keys.at(places.first()));
        const RevisionOrder order(first ? first->DRAWINGREGISTER : QString());
        QList<const ImportFileRecord*> revisions;
        for (const qsizetype place : places) {
            qsizetype at = revisions.size();
            while (at > 0 && order.legends(entries.at(place).REVD, revisions.at(at - 1)->REVD) < 0) --at;
            revisions.insert(at, &entries.at(place));
        }
        for (qsizetype at = 0; at < places.size(); ++at) keys[places.at(at)] = revisions.at(at)->StagingKey;
    }
    return keys;
}

bool makesRevision(const QString& solution) {
    return QStringList{solutions::nextRevision, solutions::latestAtStated, solutions::statedRevision}
        .contains(solution);
}

/// P02 may come before C01 or after it: the later one in the list isn't to replace the other unasked.
bool hasPlaceAmong(const QStringList& legends, const ImportFileRecord& row) {
    const auto staged = ReadImportRec(row.StagingKey);
    const RevisionOrder order(staged ? staged->DRAWINGREGISTER : QString());
    return std::ranges::none_of(legends, [&](const QString& legend) {
        return order.legends(row.REVD, legend) == std::partial_ordering::unordered;
    });
}

/// What has come of a delivery already.
class Come {
public:
    void add(const ImportFileRecord& row) {
        m_drawings[drawingOf(row)] += row.REVD;
        m_revisions += matchKey(row.DWGNO, row.SHEETNO);
    }
    /// Whether the row follows one of them, as the list has told. Two files of one revision, such as
    /// "A-101_B.dwg" and "A-101_B Plan.pdf", don't make two. Nor does the sender's B become our C unasked,
    /// because his other A has just become our B.
    [[nodiscard]] bool goesOnWith(const ImportFileRecord& row) const {
        const auto legends = m_drawings.find(drawingOf(row));
        if (legends == m_drawings.end()) return false;
        if (!makesRevision(row.ACTION)) return true;
        const bool isTaken = m_revisions.contains(matchKey(row.DWGNO, row.SHEETNO)) ||
                             !FindDocRegister(row.DWGNO, row.SHEETNO).isEmpty();
        return !isTaken && hasPlaceAmong(*legends, row);
    }

private:
    QHash<QString, QStringList> m_drawings;  ///< with their revisions
    QSet<QString> m_revisions;
};

/// Somebody else may go on with the same delivery.
bool isStillChosen(const ImportFileRecord& row, const ImportFileRecord& stored) {
    if (stored.ACTION == row.ACTION) return true;
    ask::message(row.DWGNO + " Sht. " + row.SHEETNO +
                     " was not imported, because somebody else has chosen another solution for it "
                     "meanwhile.\r\nPlease look at it again.",
                 ask::Icon::Exclamation);
    return false;
}

/// Each file with the sheet that it is to become, or none if somebody has cancelled it. Such a one may have
/// left the list since then.
QHash<QString, QString> sheetsOfFiles(const QList<ImportFileRecord>& list) {
    QHash<QString, QString> sheets;
    QHash<QString, QList<InTransEntry>> receipts;
    for (const ImportFileRecord& entry : list) {
        if (!isCancelled(entry)) sheets.insert(entry.file(), sheetOf(entry));
        if (!receipts.contains(entry.TRANSID))  // without them no import succeeds
            quietly([&] { receipts.insert(entry.TRANSID, LoadTransInEntries(entry.TRANSID)); });
    }
    const auto cancel = [&](const QString& file) {
        if (!sheets.contains(file)) sheets.insert(file, {});  // some people select one twice
    };
    for (const ImportFileRecord& entry : list) {
        if (isCancelled(entry)) cancel(entry.file());
        for (const InTransEntry& receipt : std::as_const(receipts[entry.TRANSID]))
            if (receipt.action == solutions::cancel) cancel(fnAddBackslash(entry.PATH) + receipt.origfile);
    }
    return sheets;
}

/// Those that don't come with the file of this row, though they may have its name.
QStringList thoseApart(const QHash<QString, QString>& sheets, const ImportFileRecord& row) {
    const QString own = sheetOf(row), ownFile = row.file();
    QStringList apart;
    for (const auto& [file, sheet] : sheets.asKeyValueRange())
        if (file != ownFile && sheet != own) apart += file;
    return apart;
}

}  // namespace

Delivery::Counts Delivery::RunImport(Stopping stopping) {
    QList<ImportFileRecord> ticked;
    for (int row = 0; row < m_rows.size(); ++row)
        if (isTicked(row)) ticked += m_rows.at(row);
    leaveOutNewLinks(ticked);
    const QStringList keys = inOrderOfRevisions(ticked);
    if (!mayRegister(false)) return {0, int(keys.size())};
    // Before the documents, so that none is logged under a transmittal that can't be found.
    SaveGridXmitIn();

    const QHash<QString, QString> sheets = sheetsOfFiles(m_rows);
    const bool isReturned = m_header.Comments == fromRemoteWorking;
    Counts counts;
    QList<ask::Message> told;
    Come come;
    const NamesakesOfAll namesakes;
    const PlotsOfAll plots;
    for (qsizetype at = 0; at < keys.size(); ++at) {
        if (stopping == Stopping::Allowed && stopWanted()) break;
        const auto stored = ReadFileEntry(keys.at(at));
        if (!stored) continue;  // it has come along with one before it
        const ImportFileRecord row = *std::ranges::find(m_rows, keys.at(at), &ImportFileRecord::StagingKey);
        ImportOutcome outcome = ImportOutcome::Failed;
        told += ask::toldBy([&] {
            attempt("ImportDocument:", [&] {
                // What a laptop's document has beside it is its own.
                const ChosenFiles chosen(isReturned ? files::set(RemoveExtension(row.file())) : sheets.keys(),
                                         thoseApart(sheets, row));
                if (isStillChosen(row, *stored) && stillFits(keys.at(at), !come.goesOnWith(row)))
                    outcome = ImportDocument(keys.at(at));
            });
        });
        if (outcome == ImportOutcome::Imported) come.add(row);
        counts.imported += outcome == ImportOutcome::Imported;
        counts.failed += outcome == ImportOutcome::Failed;
        showProgress(at + 1, keys.size());
    }
    ask::tellTogether(told);
    if (!isReturned) namesakes.tell();
    LoadInXmitDocList();
    checkRepeatsAgain();
    return counts;
}

void Delivery::leaveOutNewLinks(QList<ImportFileRecord>& rows) const {
    QStringList links;
    for (const ImportFileRecord& row : std::as_const(rows))
        if (!isCancelled(row) && !m_links.contains(row.file()) && !files::leadsInto(row.PATH, row.file()))
            links += row.file();
    if (!links.isEmpty() && !mayTakeLinks(links))
        rows.removeIf([&](const ImportFileRecord& row) { return links.contains(row.file()); });
}

/// The row before it, or a colleague, may have registered another revision since the list was checked. What
/// clashes now stays in the list, with its solutions. So does what clashes with another revision than the one
/// for which its solution was chosen, unless that came with this delivery. A file that has just come is never
/// replaced, though: the person wanted to replace the one before it.
bool Delivery::stillFits(const QString& key, bool isFirst) {
    const auto entry = std::ranges::find(m_rows, key, &ImportFileRecord::StagingKey);
    const int row = int(entry - m_rows.begin());
    if (!entry->COMPLIANT) return true;  // ticked by hand: the import says why not
    const ImportFileRecord before = *entry;
    for (const QString& one : QStringList(key) + comingWith(row)) {
        const int at = int(std::ranges::find(m_rows, one, &ImportFileRecord::StagingKey) - m_rows.begin());
        CheckInXmitDocRow(at, repeatsEarlierRow(at));
        const ImportFileRecord& file = m_rows.at(at);
        if (file.COMMENTS != isAnotherFile || isCancelled(file)) continue;
        ask::message(legibleName(file.SHORTFILE) + " was not imported. " + file.COMMENTS + '.',
                     ask::Icon::Exclamation);
        return false;
    }
    const ImportFileRecord& now = m_rows.at(row);
    if ((isFirst || now.ACTION == solutions::replace) && clashesOtherwise(row, before.COMMENTS)) {
        ask::message(now.DWGNO + " Sht. " + now.SHEETNO +
                         " was not imported, because what it clashes with has changed since the list was "
                         "checked.\r\nPlease look at its comment, and choose its solution again.",
                     ask::Icon::Exclamation);
        chooseAgain(row);
    }
    return m_rows.at(row).COMPLIANT;
}

bool Delivery::clashesOtherwise(int row, const QString& before) const {
    const ImportFileRecord& now = m_rows.at(row);
    return now.COMMENTS != before && !isOk(now) && !isCancelled(now);
}

void Delivery::chooseAgain(int row) {
    m_rows[row].ACTION.clear();
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
    SaveFileEntry(m_rows.at(row));
}

void Delivery::solveAnewInProject(int row, const QString& edited, const QString& before) {
    if (values::same(edited.trimmed(), u"PROJECT") && !m_rows.at(row).ACTION.isEmpty() &&
        m_rows.at(row).COMMENTS.startsWith(ofAnotherProject) && clashesOtherwise(row, before))
        chooseAgain(row);
}
