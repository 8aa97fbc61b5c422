#include "detail/part_outlines.h"

#include "desktop/command_rules.h"
#include "desktop/relations.h"
#include "foundation/rows_of.h"
#include "parts/lookups.h"

namespace {

using Parents = QList<Outlines::Parent>;
using Lists = QList<QList<Related>>;

const Relation partsOfSheet{"PARTSLISTBL", "PARTSDB", {"DWGNO", "SHEETNO"}, {"PARTNO"}};
const Relation usersOfPart{"PARTSLISTBL", "PARTSDB", {"PARTNO"}, {"DWGNO", "SHEETNO"}};

Lists LoadGridPartsMulti(const Parents& parents) {
    QList<DocKey> sheets;
    for (const auto& parent : parents) sheets.append(parent.document);
    const Links parts(partsOfSheet, sheets);
    QStringList partNos;
    for (const DocKey& part : parts.all()) partNos.append(part.DWGNO);
    const QHash<QString, QStringList> catalogue = partColumns(partNos, {});
    const QHash<QString, PartDocument> documents = documentsOfParts(partNos, Among::AllDocuments);

    Lists lists(parents.size());
    for (qsizetype i = 0; i < sheets.size(); ++i)
        for (const DocKey& part : parts.of(sheets[i]))
            if (const QString key = matchKey(part.DWGNO); catalogue.contains(key) && documents.contains(key))
                lists[i].append({documents[key].document});
    return lists;
}

Lists LoadGridUsedPartMulti(const Parents& parents) {
    QList<DocKey> parts;
    for (const auto& parent : parents) parts.append({parent.PARTNO});
    const Links users(usersOfPart, parts);

    Lists lists(parents.size());
    for (qsizetype i = 0; i < parts.size(); ++i)
        for (const DocKey& user : users.of(parts[i]))
            lists[i].append(Related{{user.DWGNO, user.SHEETNO, "MAIN"}});
    return lists;
}

/// The ticks of the Subitems menu outlast the right to see parts.
Outlines::Find forThoseWhoSeeParts(Lists (*find)(const Parents&)) {
    return [find](const Parents& parents, bool) {
        return desk::seesParts(desk::Situation::now()) ? find(parents) : Lists(parents.size());
    };
}

}  // namespace

void addPartOutlines(Outlines& outlines) {
    outlines.add(Subitem::Parts, forThoseWhoSeeParts(LoadGridPartsMulti));
    outlines.add(Subitem::WhereUsed, forThoseWhoSeeParts(LoadGridUsedPartMulti));
}
