#include "parts/side_files.h"

#include <QRegularExpression>
#include <QScopeGuard>

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/file_copies.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "platform/values/typed_number.h"
#include "platform/values/values.h"

namespace {

const QStringList types = {".PLO", ".MPL", ".MPF", ".SPL"};

/// Empty when there is none.
QString besideDocument(const DocRecord& document, const QString& extension) {
    const QString base = fnSafeTrim(document.FILEDESC);
    return base.isEmpty() || !files::exists(base + extension) ? QString() : base + extension;
}

/// Texts in drawings are often pasted. The catalogue has the same parts without what nobody sees.
std::optional<QStringList> linesOf(const DocRecord& document, const QString& extension) {
    const QString file = besideDocument(document, extension);
    if (file.isEmpty()) return {};
    QStringList lines = sideFileLines(file, files::Letters::OfCountry);
    for (QString& line : lines) line = withoutHidden(line).replace('\n', ' ');
    return lines;
}

int valuesIn(const QString& line) {
    auto reader = files::ValueReader::ofText(line);
    int count = 0;
    for (; !reader.atEnd(); ++count) (void)reader.next();
    return count;
}

/// Tells of the lines that are left out, all of them together.
void tellLeftOut(const DocRecord& document, const QString& what, const QStringList& lines) {
    if (!lines.isEmpty())
        ask::message("The parts list beside " + fnSafeTrim(document.DWGNO) + " Sh." +
                         fnSafeTrim(document.SHEETNO) + " has " + what + ". They are left out:\r\n" +
                         lines.join("\r\n"),
                     ask::Icon::Exclamation);
}

const char* const badQuantities = "parts without a proper quantity";

/// "1.250" is more than one, or more than a thousand: that depends on the country of who has written it.
/// "1.000" is how programs write one.
bool mayBeThousands(const QString& quantity) {
    static const QRegularExpression unclear(R"(\d\.(?!000)\d{3}(?!\d))");
    return quantity.contains(unclear);
}

/// A record whose quantity can't be read is left out, and the person is told.
QList<PartsListRow> ploRecords(const DocRecord& document, QStringList lines) {
    QStringList leftOut;
    lines.removeIf([&](const QString& line) {
        // "1,000" without quotes counts as two values, and would shift all that follows.
        const int count = valuesIn(line);
        const bool odd = count > 3 && count % 3 != 0;
        if (odd) leftOut.append(line.trimmed());
        return odd || line.trimmed().isEmpty();
    });
    lines.append(QString());  // ends the last value, which may be empty
    auto reader = files::ValueReader::ofText(lines.join('\n'));
    QList<PartsListRow> records;
    while (!reader.atEnd()) {
        const QString label = reader.next().trimmed();
        const QString partNo = reader.next().trimmed();
        const QString quantity = reader.next();
        try {
            if (mayBeThousands(quantity)) throw Failure('"' + quantity + "\" may be a thousand or more");
            records.append({partNo, label, values::typedWhole(quantity)});
        } catch (const Failure& failure) {
            leftOut.append(partNo + ": " + failure.description());
        }
    }
    tellLeftOut(document, badQuantities, leftOut);
    return records;
}

/// Adds up what a file says of each part.
class Staging {
public:
    /// The label follows, unless the new one holds a "-" or "/".
    void StagePartsListRow(const PartsListRow& row) {
        const QString partNo = row.partNo.trimmed(), label = row.label.trimmed();
        const auto place = m_places.constFind(matchKey(partNo));
        if (place == m_places.cend()) {
            m_places.insert(matchKey(partNo), m_rows.size());
            m_rows.append({partNo, label, row.quantity});
            return;
        }
        PartsListRow& there = m_rows[*place];
        there.quantity = values::toInt32(double(there.quantity) + row.quantity);
        if (!label.contains('-') && !label.contains('/')) there.label = label;
    }
    /// For lists that somebody may have edited: a row may lack its part.
    void StageExtractedRow(const PartsListRow& row) {
        if (!row.partNo.isEmpty()) return StagePartsListRow(row);
        if (row.label.isEmpty() && row.quantity == 0) return;  // an empty row of a table
        m_leftOut.append((row.label.isEmpty() ? "No label" : "Item " + row.label) + ", quantity " +
                         QString::number(row.quantity));
    }

    [[nodiscard]] StagedParts rowsOf(const DocRecord& document) const {
        tellLeftOut(document, "items without a part number", m_leftOut);
        return m_rows;
    }

private:
    StagedParts m_rows;
    QHash<QString, qsizetype> m_places;
    QStringList m_leftOut;
};

/// Records of fields that each end in a tab. Text behind the last tab begins the next record's first field,
/// and a field that a record doesn't reach keeps its value. A comma behind a tab ends a record, too; another
/// one belongs to a part's name, or stands for a decimal point.
QList<QStringList> tabbedRecords(const QStringList& lines) {
    constexpr int headings = 4, kept = 3;
    static const QRegularExpression end("(?<=\t),");
    QList<QStringList> records;
    QStringList fields(kept);
    QString unfinished;
    for (const QString& line : lines.mid(headings)) {
        for (const QString& item : line.split(end)) {
            unfinished += item;
            // An empty line would otherwise count the record before it twice.
            if (!item.contains('\t')) continue;
            QStringList texts = unfinished.split('\t');
            unfinished = texts.takeLast();
            for (int i = 0; i < kept && i < texts.size(); ++i) fields[i] = texts[i].trimmed();
            records.append(fields);
        }
    }
    return records;
}

/// The second occurrence of a file in an assembly is written "BOLT.PAR:2".
QString componentPath(QString line) {
    const qsizetype colon = line.indexOf(':');
    if (line.size() <= 2 || colon < 0 || colon == 1) return line;
    line.chop(2);
    if (line.endsWith(':')) line.chop(1);  // from the tenth on
    return line.endsWith('/') ? line.chopped(1).toUpper() : line;
}

}  // namespace

bool isPartsListFile(const QString& path) {
    return types.contains(GetExtension(path), Qt::CaseInsensitive);
}

QString noteOnNewParts(const DocKey& sheet) {
    if (!glb_ServerSettings.PartsEnabled) return {};
    bool hasList = false;
    quietly([&] { hasList = !GetPartsListRows(sheet).isEmpty(); });
    return sheet.DWGNO + " Sht. " + sheet.SHEETNO + " came with a new parts list" +
           (hasList ? ", and still shows the parts of the earlier one" : "") +
           ". Press \"Extract parts\" in its parts list" +
           (hasList ? ", and delete there what has gone from the drawing" : "");
}

QStringList madeFromOtherState(const QStringList& files, const QString& drawing, const QString& there) {
    if (files.contains(drawing, Qt::CaseInsensitive) || isCopyOf(drawing, there)) return {};
    QStringList made = files;
    made.removeIf([](const QString& file) {
        return !isPartsListFile(file) && !GetExtension(file).startsWith(u".PDF", Qt::CaseInsensitive);
    });
    return made;
}

bool bringsPartsList(const DocRecord& document, const DocRecord& earlier) {
    if (!glb_ServerSettings.PartsEnabled) return false;
    return std::ranges::any_of(types, [&](const QString& type) {
        const QString file = besideDocument(document, type);
        return !file.isEmpty() && !isCopyOf(file, fnSafeTrim(earlier.FILEDESC) + type);
    });
}

bool hasPloFile(const DocRecord& document) {
    return !besideDocument(document, ".PLO").isEmpty();
}

bool hasCadList(const DocRecord& document) {
    return std::ranges::any_of(
        types, [&](const QString& type) { return !besideDocument(document, type).isEmpty(); });
}

std::optional<StagedParts> ReadPloFile(const DocRecord& document) {
    const auto lines = linesOf(document, ".PLO");
    if (!lines) return {};
    Staging staged;
    for (const PartsListRow& record : ploRecords(document, *lines)) staged.StagePartsListRow(record);
    return staged.rowsOf(document);
}

std::optional<StagedParts> ExtractPloPartsList(const DocRecord& document) {
    const auto lines = linesOf(document, ".PLO");
    if (!lines) return {};
    const QList<PartsListRow> records = ploRecords(document, *lines);
    const auto labelled = [](const PartsListRow& row) { return !row.label.isEmpty() && row.label != "-"; };
    QSet<QString> counted;
    for (const PartsListRow& record : records)
        if (!labelled(record)) counted.insert(record.partNo.toCaseFolded());
    Staging staged;
    for (PartsListRow record : records) {
        if (labelled(record) && counted.contains(record.partNo.toCaseFolded())) record.quantity = 0;
        staged.StageExtractedRow(record);
    }
    return staged.rowsOf(document);
}

std::optional<StagedParts> ExtractMpfPartsList(const DocRecord& document) {
    auto lines = linesOf(document, ".MPL");
    const int partNo = lines ? 1 : 2, quantity = lines ? 2 : 1;
    if (!lines) lines = linesOf(document, ".MPF");
    if (!lines) return {};
    Staging staged;
    QStringList leftOut;
    // "1,000" is one or a thousand: that depends on the country of who has written it. "1'000" is clear, and
    // so is one with a blank of a spreadsheet. Parts are counted: "2.5" metres of them can't be kept.
    static const QRegularExpression unclear("\\d,\\d{3}(?!\\d)"), fraction("[.,]\\d*[1-9]"),
        grouped(R"((?<=\d)['\x{2019} ](?=\d{3}(?!\d)))");
    for (const QStringList& fields : tabbedRecords(*lines)) {
        const QString written = QString(fields[quantity]).remove(grouped);
        if (written.contains(unclear) || written.contains(fraction) || mayBeThousands(written))
            leftOut.append(fields[partNo] + ": " + fields[quantity]);
        else
            staged.StageExtractedRow({fields[partNo], fields[0], values::toInt32(values::number(written))});
    }
    tellLeftOut(document, badQuantities, leftOut);
    return staged.rowsOf(document);
}

bool isAssembly(const DocRecord& document) {
    return values::same(fnSafeTrim(document.EXT), u".ASM");
}

std::optional<StagedParts> ImportSolidEdgeBom(const DocRecord& document) {
    const QString file = isAssembly(document) ? besideDocument(document, ".SPL") : QString();
    if (file.isEmpty()) return {};
    const QStringList lines =
        files::readLines(file, files::Letters::OfCountry);  // of any length, since it can be stopped
    WaitingLine line;
    line.show("Importing Bill Of Materials From Solid Edge");
    const auto done = qScopeGuard([&] { line.show({}); });
    Staging staged;
    QHash<QString, std::optional<DocOfFile>> known;  // an assembly may have a hundred bolts of one kind
    int label = 0;
    for (qsizetype at = 1; at < lines.size(); ++at) {
        if (line.stopWanted()) throw Failure("The import was stopped. The parts list is as it was.");
        const QString path = componentPath(lines.at(at));
        // The assembly lists itself, under the name of its working copy.
        if (path.trimmed().isEmpty() || path.contains("FOLIANT")) continue;
        if (!known.contains(path)) known.insert(path, FindDocByFileName(path));
        const auto& component = known[path];
        if (!component) continue;
        ++label;
        if (!fnSafeTrim(component->PARTNO).isEmpty())
            staged.StagePartsListRow({component->PARTNO, values::format(label, u"000"), 1});
    }
    return staged.rowsOf(document);
}
