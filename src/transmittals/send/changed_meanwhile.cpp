#include "transmittals/send/changed_meanwhile.h"

#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

QString whyLeftOut(const DocRecord& read, const std::optional<DocRecord>& now) {
    if (now) return "has been issued or approved";
    const DocKey key = GetDocKey(read);
    return FindDocRegister(key.DWGNO, key.SHEETNO).isEmpty()
               ? "has been renumbered, perhaps by an approval, or deleted"
               : whatBecameOf(key);
}

}  // namespace

QList<DocKey> ChangedMeanwhile::among(const QList<DocRecord>& read) {
    QList<DocKey> keys, changed;
    for (const DocRecord& document : read) keys += GetDocKey(document);
    const QList<std::optional<DocRecord>> found = findDocuments(keys);
    for (qsizetype at = 0; at < keys.size(); ++at) {
        const std::optional<DocRecord>& now = found[at];
        if (now && isIssued(*now) == isIssued(read[at]) && now->REVDESCRIPTION == read[at].REVDESCRIPTION)
            continue;
        changed += keys[at];
        QString& became = m_became[sheetName(read[at])];
        if (became.isEmpty()) became = whyLeftOut(read[at], now);
    }
    return changed;
}

void ChangedMeanwhile::tell() const {
    QStringList lines;
    for (const auto& [sheet, became] : m_became.asKeyValueRange()) lines += sheet + ' ' + became;
    if (!lines.isEmpty())
        ask::message(
            "These have changed meanwhile, and did not go to everybody:\r\n" + firstOf(lines).join("\r\n"),
            ask::Icon::Exclamation);
}
