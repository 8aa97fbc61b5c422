#include "parts/cad_lists.h"

#include <QRegularExpression>
#include <set>

#include "config/state.h"
#include "docfiles/office_places.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "parts/catalogue.h"
#include "parts/lookups.h"
#include "parts/part_properties.h"
#include "parts/services.h"
#include "platform/ask/afterwards.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"

namespace {

const QString noLabel = "n/l";

bool isLabel(const QString& label) {
    return !label.isEmpty() && label != "n/d" && label != noLabel;
}

/// A sheet's list as the merge makes it.
class MergedList {
public:
    MergedList(const QList<PartsListRow>& list, Merge how) {
        for (const PartsListRow& row : list) {
            const bool stays = how == Merge::IntoList || row.addedByHand();
            m_rows.append({row, stays ? std::optional(row) : std::nullopt});
            if (stays)
                enter(row, m_rows.size() - 1);
            else
                m_gone.insert(textOf(row), m_rows.size() - 1);
        }
    }

    /// The row that a staged one meets: that of its label or, without a label, that of its part.
    [[nodiscard]] const PartsListRow* FindPartsListEntry(const PartsListRow& staged) {
        m_found = isLabel(staged.label) ? first(m_labels, staged.label) : first(m_parts, staged.partNo);
        return m_found < 0 ? nullptr : &*m_rows.at(m_found).wanted;
    }
    /// Gives the row that was found last another part and quantity.
    void change(const PartsListRow& staged) {
        PartsListRow& row = *m_rows[m_found].wanted;
        m_parts.erase({matchKey(row.partNo), m_found});
        m_parts.insert({matchKey(staged.partNo), m_found});
        row.partNo = staged.partNo;
        row.quantity = staged.quantity;
    }
    void add(PartsListRow row) {
        if (!isLabel(row.label)) row.label = noLabel;
        qsizetype at = m_rows.size();
        if (const auto same = m_gone.find(textOf(row)); same != m_gone.end()) {
            at = *same;
            m_gone.erase(same);
            m_rows[at].wanted = row;
        } else {
            m_rows.append({{}, row});
        }
        enter(row, at);
    }

    [[nodiscard]] QList<PartsListChange> changes() const {
        QList<PartsListChange> changed = m_rows;
        changed.removeIf([](const PartsListChange& one) { return one.read == one.wanted; });
        return changed;
    }

private:
    using Places = std::set<std::pair<QString, qsizetype>>;

    static QString textOf(const PartsListRow& row) {
        return QStringList({row.label, row.partNo, QString::number(row.quantity)}).join('\n');
    }
    static qsizetype first(const Places& places, const QString& text) {
        const auto found = places.lower_bound({matchKey(text), 0});
        return found == places.end() || found->first != matchKey(text) ? -1 : found->second;
    }
    void enter(const PartsListRow& row, qsizetype at) {
        m_labels.insert({matchKey(row.label), at});
        m_parts.insert({matchKey(row.partNo), at});
    }

    QList<PartsListChange> m_rows;
    Places m_labels, m_parts;
    QMultiHash<QString, qsizetype> m_gone;  ///< rows that don't stay, unless the same comes again
    qsizetype m_found = -1;
};

/// The drawing's own numbers of those parts whose numbers the catalogue can't keep whole, by what it keeps.
using LongNumbers = QHash<QString, QString>;

/// What the person decides about a list before anything is changed.
class Decisions {
public:
    explicit Decisions(const LongNumbers& longNumbers) : m_longNumbers(longNumbers) {}

    /// False when he cancels the import.
    [[nodiscard]] bool ask(const MergedList& list, const StagedParts& staged) {
        return askAboutParts(staged) && askAboutLabels(list, staged) && createParts();
    }
    [[nodiscard]] MergedList merged(MergedList list, const StagedParts& staged) const {
        merge(list, staged, [&](const PartsListRow& row, const PartsListRow&) {
            return m_replacing.contains(matchKey(row.partNo));
        });
        return list;
    }

private:
    using MayReplace = std::function<bool(const PartsListRow& staged, const PartsListRow& held)>;

    [[nodiscard]] static std::optional<QList<qsizetype>> ticked(const TickedList::Question& question) {
        auto* const list = provided<TickedList>();
        return list ? list->choose(question) : std::nullopt;
    }

    bool askAboutParts(const StagedParts& staged) {
        QStringList partNos;
        for (const PartsListRow& row : staged) partNos.append(row.partNo);
        const QStringList missing = missingParts(partNos);
        for (const QString& partNo : missing) m_leftOut.insert(matchKey(partNo));
        if (missing.isEmpty()) return true;
        if (!glb_blnSecCreatePart)
            return ask::message({.text = "These parts do not exist, and you do not have the rights to create "
                                         "them. They are left out of the list:\r\n" +
                                         missing.join("\r\n"),
                                 .icon = ask::Icon::Exclamation,
                                 .buttons = ask::Buttons::OkCancel,
                                 .title = "Part Not Found"}) == ask::Answer::Ok;
        QList<QStringList> rows;
        for (const QString& partNo : missing) rows.append({partNo});
        const auto chosen = ticked({"Part Not Found",
                                    "These parts do not exist. Tick those that you want to create now, one "
                                    "after the other. The others are left out of the list.",
                                    "<Part No", rows});
        for (const qsizetype at : chosen.value_or(QList<qsizetype>())) {
            m_new.append(missing.at(at));
            m_leftOut.remove(matchKey(missing.at(at)));
        }
        return chosen.has_value();
    }

    bool askAboutLabels(MergedList list, const StagedParts& staged) {
        QList<QStringList> rows;
        merge(list, staged, [&](const PartsListRow& row, const PartsListRow& held) {
            rows.append({held.label, held.partNo, row.partNo});
            return false;
        });
        if (rows.isEmpty()) return true;
        const auto chosen = ticked({"Part label Already exists",
                                    "These labels already have a part number. Tick those that you would like "
                                    "to change. The others stay as they are.",
                                    "<Label|<Has|<Change it to", rows});
        for (const qsizetype at : chosen.value_or(QList<qsizetype>()))
            m_replacing.insert(matchKey(rows.at(at).last()));
        return chosen.has_value();
    }

    bool createParts() {
        for (qsizetype at = 0; at < m_new.size(); ++at) {
            // A colleague may have created it meanwhile.
            if (missingParts({m_new.at(at)}).isEmpty() ||
                createPartNumbered(m_new.at(at), m_longNumbers.value(matchKey(m_new.at(at)))))
                continue;
            m_leftOut.insert(matchKey(m_new.at(at)));
            const qsizetype left = m_new.size() - at - 1;
            if (left > 0 && !ask::confirmed(QString("Part %1 was not created, and is left out of the list."
                                                    "\r\n\r\nGo on with the other %2 ?")
                                                .arg(m_new.at(at), QString::number(left))))
                return false;
        }
        return true;
    }

    void merge(MergedList& list, const StagedParts& staged, const MayReplace& mayReplace) const {
        for (const PartsListRow& row : staged) {
            if (row.partNo.isEmpty() || m_leftOut.contains(matchKey(row.partNo))) continue;
            const PartsListRow* held = list.FindPartsListEntry(row);
            if (!held)
                list.add(row);
            else if (values::same(held->partNo, row.partNo) || mayReplace(row, *held))
                list.change(row);
        }
    }

    const LongNumbers& m_longNumbers;
    QStringList m_new;
    QSet<QString> m_leftOut, m_replacing;
};

/// Of a long number the catalogue keeps the beginning. "M8x30 - 8.8" and "M8x30 - 10.9" may become one part
/// by that: only the first of them is taken, and the person is told.
StagedParts withStoredNumbers(const StagedParts& staged, LongNumbers& longNumbers) {
    StagedParts taken;
    QHash<QString, QString> numbers;
    QStringList leftOut;
    for (PartsListRow row : staged) {
        const QString whole = std::exchange(row.partNo, storedPartNo(row.partNo));
        const QString first = numbers.value(matchKey(row.partNo), whole);
        numbers.insert(matchKey(row.partNo), first);
        if (!values::same(first, row.partNo)) longNumbers.insert(matchKey(row.partNo), first);
        if (values::same(first, whole))
            taken.append(row);
        else
            leftOut.append(whole + ": " + QString::number(row.quantity) + ", begins like " + first);
    }
    if (!leftOut.isEmpty())
        ask::message("Part numbers are too long to be told apart. These parts are left out of the list:\r\n" +
                         leftOut.join("\r\n"),
                     ask::Icon::Exclamation);
    return taken;
}

/// The catalogue's part may come from another drawing, and be one that only begins alike. Those that its
/// description doesn't tell, and that the sheet doesn't list yet, the person decides about.
StagedParts withoutPartsOnlyAlike(StagedParts staged, const LongNumbers& longNumbers,
                                  const QList<PartsListRow>& listed) {
    QSet<QString> alike, decided;
    QStringList partNos, lines;
    for (const PartsListRow& row : listed) decided.insert(matchKey(row.partNo));
    for (const PartsListRow& row : std::as_const(staged))
        if (const QString key = matchKey(row.partNo); longNumbers.contains(key) && !decided.contains(key))
            partNos.append(row.partNo);
    const QHash<QString, QStringList> known = partColumns(partNos, {"DESC"});
    for (const QString& partNo : std::as_const(partNos)) {
        const QString key = matchKey(partNo), whole = longNumbers.value(key),
                      description = known.value(key).value(0);
        if (!known.contains(key) || values::same(description, whole.left(partField("DESC")->width).trimmed()))
            continue;
        alike.insert(key);
        lines.append(whole + "\r\n    as " + partNo + ": " + description);
    }
    const bool areSame =
        lines.isEmpty() ||
        ask::confirmed(
            "The catalogue keeps only the beginning of long part numbers. List these parts of the "
            "drawing as those that begin alike ?\r\n\r\n" +
                lines.join("\r\n") + "\r\n\r\nNo leaves them out of the list.",
            ask::Icon::Exclamation);
    if (!areSame)
        staged.removeIf([&](const PartsListRow& row) { return alike.contains(matchKey(row.partNo)); });
    return staged;
}

/// How many of each part the sheet's list and the drawing have. What was added by hand doesn't count.
std::pair<QMap<QString, qint64>, QMap<QString, qint64>> partsOf(const DocKey& sheet,
                                                                const StagedParts& staged) {
    QMap<QString, qint64> listed, drawn;
    for (const PartsListRow& row : GetPartsListRows(sheet))
        if (!row.addedByHand()) listed[matchKey(row.partNo)] += row.quantity;
    for (const PartsListRow& row : staged)
        if (!row.partNo.isEmpty()) drawn[matchKey(storedPartNo(row.partNo))] += row.quantity;
    return {listed, drawn};
}

/// Whether the sheet's list has all that was drawn. People correct quantities, and add parts.
bool hasAllParts(const DocKey& sheet, const StagedParts& staged) {
    const auto [listed, drawn] = partsOf(sheet, staged);
    return std::ranges::all_of(drawn.keys(), [&](const QString& part) { return listed.contains(part); });
}

bool isDrawing(const DocRecord& document) {
    return values::same(fnSafeTrim(document.EXT), u".DWG");
}

bool isIn(const StagedParts& drawn, const PartsListRow& row) {
    return std::ranges::any_of(drawn, [&](const PartsListRow& one) {
        return values::same(storedPartNo(one.partNo), row.partNo) && one.quantity == row.quantity &&
               values::same(isLabel(one.label) ? one.label : noLabel, row.label);
    });
}

/// The components of an assembly are numbered.
bool isComponent(const PartsListRow& row) {
    static const QRegularExpression count("^\\d{3,}$");
    return count.match(row.label).hasMatch();
}

/// People may have entered parts, or corrected quantities, since the drawing listed its own.
void tellOfReplaced(const DocKey& sheet, const QList<PartsListRow>& before,
                    const std::function<bool(const PartsListRow& row)>& wasDrawn) {
    const QList<PartsListRow> now = GetPartsListRows(sheet);
    QStringList replaced;
    for (const PartsListRow& row : before)
        if (!row.addedByHand() && !wasDrawn(row) && !now.contains(row))
            replaced.append(row.label + ' ' + row.partNo + ": " + QString::number(row.quantity));
    if (!replaced.isEmpty())
        ask::message("The document's parts have replaced the parts list of " + sheet.DWGNO + " Sht. " +
                         sheet.SHEETNO + ", which also had:\r\n" + replaced.join("\r\n") +
                         "\r\n\r\nParts that are to stay need the label ND.",
                     ask::Icon::Exclamation);
}

}  // namespace

void SyncPartsList(const DocRecord& document, StagedParts staged, Merge how) {
    const DocKey sheet = GetDocKey(document);
    LongNumbers longNumbers;
    const QList<PartsListRow> listed = GetPartsListRows(sheet);
    staged = withoutPartsOnlyAlike(withStoredNumbers(staged, longNumbers), longNumbers, listed);
    const MergedList list(listed, how);
    Decisions decisions(longNumbers);
    if (!decisions.ask(list, staged)) return;
    requireStillThere(document);  // the next one of its number would have the parts
    const QList<PartsListChange> changes = decisions.merged(list, staged).changes();
    if (!changePartsList(sheet, changes))
        throw Failure("Somebody else has changed the parts list meanwhile. Nothing was imported.");
    if (!changes.isEmpty()) tellOfNextList(document);
}

std::optional<StagedParts> drawnParts(const DocRecord& document) {
    std::optional<StagedParts> parts;
    if (!isDrawing(document)) return parts;
    // What can't be read in it was told when it was taken over.
    (void)ask::toldBy([&] { quietly([&] { parts = ReadPloFile(document).value_or(StagedParts()); }); });
    return parts;
}

QList<PartsListRow> enteredRows(const DocRecord& document, QList<PartsListRow> rows) {
    if (!hasCadList(document)) return rows;
    QSet<QString> drawn;
    bool isRead = false;
    (void)ask::toldBy([&] {
        isRead = quietly([&] {
            for (const auto& list : {ExtractMpfPartsList(document), ExtractPloPartsList(document)})
                for (const PartsListRow& row : list.value_or(StagedParts()))
                    drawn += matchKey(storedPartNo(row.partNo));
        });
    });
    const bool isOfAssembly = isAssembly(document) || drawn.isEmpty();
    rows.removeIf([&](const PartsListRow& row) {
        const bool isDrawn = isOfAssembly ? isComponent(row) : drawn.contains(matchKey(row.partNo));
        return !row.addedByHand() && (isDrawn || !isRead);
    });
    return rows;
}

bool takeOverPartsList(const DocRecord& document, ListFile file,
                       const std::optional<StagedParts>& drawnBefore) {
    return attempt("SyncPartsList:", [&] {
        const bool drawing = isDrawing(document);
        const DocKey sheet = GetDocKey(document);
        const QList<PartsListRow> listed = GetPartsListRows(sheet);
        if (drawing && file == ListFile::Untouched && hasPloFile(document) &&
            !std::ranges::all_of(listed, &PartsListRow::addedByHand))
            return;
        const auto staged = drawing ? ReadPloFile(document) : ImportSolidEdgeBom(document);
        if (!staged || (drawing && file == ListFile::WrittenAgain && hasAllParts(sheet, *staged))) return;
        SyncPartsList(document, *staged, Merge::InPlaceOfList);
        if (drawnBefore)
            tellOfReplaced(sheet, listed, [&](const PartsListRow& row) { return isIn(*drawnBefore, row); });
        else if (!drawing)
            tellOfReplaced(sheet, listed, isComponent);
    });
}

void tellOfPartsListLeft(const DocRecord& document) {
    if (!glb_ServerSettings.PartsEnabled || !isDrawing(document)) return;
    quietly([&] {
        const auto staged = ReadPloFile(document);
        if (!staged) return;
        if (const auto [listed, drawn] = partsOf(GetDocKey(document), *staged); listed != drawn)
            ask::message("The drawing has other parts or quantities now than the parts list of " +
                             sheetName(document) +
                             ", which stays as it was. Press \"Extract parts\" in its parts list, and delete "
                             "there what has gone from the drawing",
                         ask::Icon::Information);
    });
}

bool ExtractPartsList(const DocRecord& document) {
    // A colleague's row may lead to a list of the person's own.
    if (refused(objectionTo(Operation::EditPartsList, document)) ||
        refused(objectionToPlace(document.FILEDESC)))
        return false;
    return attempt("ExtractPartsList:", [&] {
        auto staged = ExtractMpfPartsList(document);
        const bool components = !staged && isAssembly(document);
        if (!staged) staged = components ? ImportSolidEdgeBom(document) : ExtractPloPartsList(document);
        if (refused(staged ? "" : "No parts list file lies beside this document")) return;
        SyncPartsList(document, *staged, components ? Merge::InPlaceOfList : Merge::IntoList);
    });
}
