#include <QRegularExpression>
#include <algorithm>

#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/clock/clock.h"
#include "register/meanwhile.h"
#include "register/read.h"
#include "transmittals/outbound/outbound_transmittal.h"
#include "transmittals/send/recipients.h"

/// What colleagues do to the transmittal that is being edited.

namespace {

constexpr qsizetype mostLines = 20;  ///< that a box names

QString nameOf(const TransEntry& entry) {
    return entry.document.DWGNO + " Sht. " + entry.document.SHEETNO;
}

const TransEntry* entryOf(const QList<TransEntry>& entries, qint64 id) {
    const auto found = std::ranges::find(entries, id, &TransEntry::ID);
    return found == entries.end() ? nullptr : &*found;
}

void compareEntry(Meanwhile& others, TransEntry& read, const TransEntry& now, const TransEntry& wanted) {
    const QString name = nameOf(read) + ' ';
    others.compare(name + "Copies", read.Copies, now.Copies, wanted.Copies);
    const std::pair<const char*, QString TransEntry::*> texts[] = {{"Comment", &TransEntry::Comment},
                                                                   {"Revision", &TransEntry::Rev},
                                                                   {"Title", &TransEntry::title},
                                                                   {"Type", &TransEntry::Doctype},
                                                                   {"Format", &TransEntry::SendFormat},
                                                                   {"Method", &TransEntry::SendMethod},
                                                                   {"Compression", &TransEntry::Compression}};
    for (const auto& [label, text] : texts) others.compare(name + label, read.*text, now.*text, wanted.*text);
}

/// The texts that others have changed since they were read, and that the person doesn't see yet.
QStringList unseenTexts(const TransHeader& now, const TransHeader& read, const TransHeader& shown) {
    const std::pair<const char*, QString TransHeader::*> texts[] = {
        {"To", &TransHeader::FAO},
        {"Subject/Title", &TransHeader::Comments1},
        {"Message", &TransHeader::Comments2}};
    QStringList unseen;
    for (const auto& [label, text] : texts)
        if (now.*text != read.*text && now.*text != (shown.*text).trimmed())
            unseen += QString(label) + ": " + now.*text;
    return unseen;
}

/// Enter alone doesn't send what others have put in.
bool mayGoWith(const QStringList& changes, const QString& changed) {
    return changes.isEmpty() || ask::message({.text = "Somebody else has changed " + changed + ":\r\n" +
                                                      changes.join("\r\n") + "\r\n\r\nSend it as it is now ?",
                                              .icon = ask::Icon::Question,
                                              .buttons = ask::Buttons::OkCancel,
                                              .defaultButton = 2}) == ask::Answer::Ok;
}

/// Those of some entries whose documents others don't have.
QStringList missingFrom(const QList<TransEntry>& others, const QList<TransEntry>& some,
                        const QString& label) {
    QStringList names;
    for (const TransEntry& entry : some) {
        const auto isThere = [&](const TransEntry& other) {
            return sameSheet(other.document, entry.document);
        };
        if (std::ranges::none_of(others, isThere)) names += label + nameOf(entry);
    }
    return names;
}

/// A title that was corrected keeps some of its words.
bool areOtherTitles(const QString& one, const QString& other) {
    static const QRegularExpression between("[\\W_]+", QRegularExpression::UseUnicodePropertiesOption);
    const QStringList words = one.toUpper().split(between, Qt::SkipEmptyParts),
                      its = other.toUpper().split(between, Qt::SkipEmptyParts);
    return !words.isEmpty() && !its.isEmpty() &&
           std::ranges::none_of(words, [&](const QString& word) { return its.contains(word); });
}

/// Numbers of documents that were recycled may have been given to others since they were put on the list.
bool maySendAsTheyAre(const QList<TransEntry>& entries) {
    QList<DocKey> keys;
    for (const TransEntry& entry : entries) keys.append(entry.document);
    const QList<std::optional<DocRecord>> documents = findDocuments(keys);
    QStringList others;
    for (qsizetype at = 0; at < entries.size(); ++at)
        if (documents[at] && areOtherTitles(entries[at].title, documents[at]->TITLE))
            others += nameOf(entries[at]) + ": " + entries[at].title +
                      "\r\n    is now: " + documents[at]->TITLE.trimmed();
    return others.isEmpty() ||
           ask::confirmed("These may be other documents than when they were put on the transmittal:\r\n" +
                              others.join("\r\n") + "\r\n\r\nSend them as they are now ?",
                          ask::Icon::Exclamation, ask::productName, 2);
}

}  // namespace

bool OutboundTransmittal::mayReplaceOthersChanges(const std::optional<TransHeader>& now,
                                                  ReadTransmittal& read) {
    if (!now || !read.header) return true;
    Meanwhile others;
    others.compare("To", read.header->FAO, now->FAO, m_header.FAO);
    others.compare("Subject/Title", read.header->Comments1, now->Comments1, m_header.Comments1);
    others.compare("Message", read.header->Comments2, now->Comments2, m_header.Comments2);
    const auto isEdited = [this](TransEntry before) {
        const TransEntry* mine = entryOf(m_entries, before.ID);
        if (!mine) return false;
        before.Commited = mine->Commited;
        return before != *mine;
    };
    const bool any = std::ranges::any_of(read.entries, isEdited);
    const QList<TransEntry> stored = any ? LoadTransEntries(id()) : QList<TransEntry>();
    QStringList removed;
    for (TransEntry& before : read.entries) {
        const TransEntry *mine = entryOf(m_entries, before.ID), *theirs = entryOf(stored, before.ID);
        if (mine && theirs) compareEntry(others, before, *theirs, *mine);
        if (!theirs && isEdited(before)) removed += nameOf(before);
    }
    if (!removed.isEmpty()) {
        m_entries.removeIf([&](const TransEntry& entry) { return removed.contains(nameOf(entry)); });
        ask::message("Somebody else has taken these documents out of the transmittal meanwhile:\r\n" +
                         removed.join("\r\n"),
                     ask::Icon::Information);
    }
    return others.mayBeReplaced("Transmittal " + id());
}

bool OutboundTransmittal::takeOverOthersChanges() {
    if (id().isEmpty() || (!m_storedHeader && m_storedEntries.isEmpty())) return true;
    const auto now = readTransHeader(id());
    requireUnsent(now, {m_storedHeader, {}});
    if (m_storedHeader && !now)
        return ask::confirmed(
            "Transmittal " + id() + " has been deleted by somebody else meanwhile.\r\nSend it all the same ?",
            ask::Icon::Question, ask::productName, 2);
    if (!takeOverDocuments()) return false;
    const bool isOfToday = m_header.Date.date() >= clocks::now().date();
    if (!isOfToday && !maySendAsTheyAre(m_storedEntries)) return false;
    const bool isChanged = now && m_storedHeader && !m_actioned &&
                           (now->FAO != m_storedHeader->FAO || now->Comments1 != m_storedHeader->Comments1 ||
                            now->Comments2 != m_storedHeader->Comments2);
    if (!isChanged) return true;
    const TransHeader read = *m_storedHeader, shown = m_header;
    if (!SaveTransMittal(Confirmation::None)) return false;
    return mayGoWith(unseenTexts(m_header, read, shown), "transmittal " + id());
}

bool OutboundTransmittal::takeOverDocuments() {
    const QList<TransEntry> now = LoadTransEntries(id()), before = std::exchange(m_storedEntries, now);
    const QStringList changes = missingFrom(before, now, "Added: ") + missingFrom(now, before, "Taken out: ");
    const QList<TransEntry> mine = std::exchange(m_entries, now);
    for (const TransEntry& entry : mine)
        if (entry.ID == 0) insertInOrder(m_entries, entry);  // not stored yet
    const auto keepEdit = [&](const TransEntry& read) {
        const TransEntry* edited = entryOf(mine, read.ID);
        if (!edited || *edited == read) return;
        std::ranges::replace(m_entries, read.ID, *edited, &TransEntry::ID);
        std::ranges::replace(m_storedEntries, read.ID, read, &TransEntry::ID);  // saving compares them
    };
    std::ranges::for_each(before, keepEdit);
    return mayGoWith(firstOf(changes, mostLines), "the documents of transmittal " + id());
}

void OutboundTransmittal::keepAsSent(const TransHeader& now) {
    const QStringList theirs = m_storedHeader ? unseenTexts(now, *m_storedHeader, m_header) : QStringList();
    m_storedHeader = now;
    if (!theirs.isEmpty())
        ask::message("Somebody else has changed transmittal " + id() +
                         " while it was being sent. It is kept as it was sent, without this:\r\n" +
                         theirs.join("\r\n"),
                     ask::Icon::Information);
}

void OutboundTransmittal::enterSent(const SendResult& result) {
    const QString before = m_header.FAO;
    const bool isFirst = !m_actioned;
    if (isFirst) m_header.FAO = result.to;
    bool isSent = false, isClosed = false;  // by a colleague, or now
    const bool read = attempt("SaveTransMittal:", [&] {
        // Colleagues may have taken out what was on its way, and sent the rest.
        QList<TransEntry> stored = LoadTransEntries(id());
        QList<TransEntry> removed, renumbered;
        for (const DocKey& document : result.documents) {
            subSetActioned(document);
            const auto isIt = [&](const TransEntry& entry) { return sameSheet(entry.document, document); };
            const auto entry = std::ranges::find_if(m_entries, isIt);
            if (entry == m_entries.end() || std::ranges::any_of(stored, isIt)) continue;
            removed += *entry;
            const TransEntry* now = entryOf(stored, entry->ID);
            if (now && !now->Commited) renumbered += *now;
        }
        if (!removed.isEmpty()) SaveTransEntries(id(), removed);
        // What was approved meanwhile has another number, under which it hasn't gone.
        for (const TransEntry& entry : std::as_const(renumbered)) {
            DeleteTransEntry(entry);
            stored.removeOne(entry);
        }
        isClosed = std::ranges::all_of(stored, [&](const TransEntry& entry) {
            return entry.Commited || std::ranges::any_of(result.documents, [&](const DocKey& document) {
                       return sameSheet(entry.document, document);
                   });
        });
        const auto now = readTransHeader(id());
        isSent = now && now->Commited && ShowTransid(id());
        if (now && !isSent && result.reachedAnybody) keepAsSent(*now);
    });
    if (!read) return;
    if (m_entries.isEmpty()) m_header.Commited = result.reachedAnybody || m_header.Commited;
    if (isSent) {
        const QString now = m_header.FAO;
        // Who got a mail without documents before is on no record.
        const bool isKnown = isFirst && !m_entries.isEmpty();
        if (result.reachedAnybody) m_header.FAO = isKnown ? result.served : result.to;
        if (result.reachedAnybody && now != before) addRecipients(splitRecipients(now));
        if (m_header.FAO == m_storedHeader->FAO) return;
    } else if (isFirst && isClosed && result.reachedAnybody) {
        m_header.FAO = result.served;  // it goes to nobody else
    }
    if (SaveTransMittal(Confirmation::None) && result.reachedEverybody && allEntriesActioned())
        m_actioned = true;
}
