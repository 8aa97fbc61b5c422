#include "transmittals/send/plan.h"

#include <QScopeGuard>

#include "config/applications.h"
#include "docfiles/sent_together.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/doc_key_list.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/read.h"

namespace {

QString unlessAuto(const QString& word) {
    return values::same(word, u"AUTO") ? "ORIGINAL" : word;
}

QString sendFormat(const SendEntry& entry, const DocRecord& document, const QString& preferences) {
    if (!values::same(entry.SendFormat, u"AUTO") || document.DWGNO.isEmpty()) return "ORIGINAL";
    return unlessAuto(GetFormatForExt(document, entry.SendFormat, preferences));
}

/// For a recipient who has no preference.
QString usualCompression(const SendEntry& entry, const DocRecord& document) {
    const QString word = entry.Compression.toUpper();
    if (word == u"AUTO") return unlessAuto(GetAppCompressType(document.APP.trimmed()).value_or(word));
    if (word == u"ORIGINAL" || word == u"INTERNAL") return "INTERNAL";
    return word == u"VZP2" ? word : "ORIGINAL";
}

/// Whether the documents of an earlier send stay as they are: they are the office's copies of what went out,
/// and somebody may have edited them. Nothing when the person cancels.
std::optional<bool> keepsOlderSheets(const Outgoing& transmittal, qsizetype recipients) {
    if (!transmittal.dontOverwrite) return false;
    QDateTime latest;
    for (int number = 1; number <= recipients; ++number)
        if (const QString path = transmittalDocumentPath(transmittal.id, number); files::exists(path))
            latest = latest.isValid() ? std::max(latest, files::modified(path)) : files::modified(path);
    if (!latest.isValid()) return false;
    const ask::Answer answer = ask::message(
        {.text = "The transmittal documents of " + transmittal.id + " are from " +
                 values::format(latest, u"dd/mm/yyyy hh:nn") +
                 ".\r\nThey may name other recipients and documents than now.\r\n\r\nWrite them anew ?",
         .icon = ask::Icon::Question,
         .buttons = ask::Buttons::YesNoCancel});
    if (answer == ask::Answer::Cancel) return std::nullopt;
    return answer == ask::Answer::No;
}

void writeSheets(const Outgoing& transmittal, const QList<Recipient>& recipients,
                 const QList<DocRecord>& documents, SheetWriter& sheets) {
    const SheetKind kind = configuredSheetKind();
    int number = 0;
    for (const Recipient& recipient : recipients) {
        if (kind == SheetKind::None)
            ask::message("Your system does not have a transmittal Configured");
        else
            Displaymes(kind == SheetKind::Word ? "Creating a Word based Transmittal"
                                               : "Creating an HTML based Transmittal");
        const XmtHeader header{transmittal.id + '-' + QString::number(++number),
                               glb_strUserName,
                               recipient.entry,
                               recipient.company,
                               transmittal.subject,
                               transmittal.message,
                               clocks::now()};
        // The run tries again, for those who need one.
        if (!sheets.write(header, documents)) return;
    }
}

}  // namespace

QString GetFormatForExt(const DocRecord& document, const QString& value, const QString& preferences) {
    if (preferences.isEmpty()) return value;
    QString extension = fnSafeTrim(document.EXT);
    if (extension.isEmpty()) {
        ask::message("Warning the Document \r\nDwgNo. " + document.DWGNO + " sht " + document.SHEETNO +
                         "\r\nDoes not have an file extension",
                     ask::Icon::Exclamation);
        return "ERROR";
    }
    if (extension.startsWith('.')) extension.remove(0, 1);
    const QRegularExpression item("\\(\\.?" + QRegularExpression::escape(extension) + "=([^)]*)\\)",
                                  QRegularExpression::CaseInsensitiveOption);
    const auto found = item.match(preferences);
    return found.hasMatch() ? found.captured(1) : value;
}

QList<DocRecord> documentsOf(const Outgoing& transmittal) {
    QList<DocKey> keys;
    for (const SendEntry& entry : transmittal.entries) keys += entry.document;
    const QList<std::optional<DocRecord>> found = findDocuments(keys);
    QList<DocRecord> documents;
    for (qsizetype at = 0; at < keys.size(); ++at) {
        const auto& [number, sheet, source] = keys[at];
        documents += (found[at] || !source.isEmpty() ? found[at] : FindDocInRegisters(number, sheet))
                         .value_or(DocRecord{});
    }
    return documents;
}

QList<DistributionRow> distributionRows(const Outgoing& transmittal, const QList<Recipient>& recipients,
                                        const QList<DocRecord>& documents) {
    QStringList compressions;
    for (qsizetype at = 0; at < documents.size(); ++at)
        compressions += usualCompression(transmittal.entries[at], documents[at]);

    QList<DistributionRow> rows;
    for (const Recipient& recipient : recipients) {
        const bool wantsPackages =
            recipient.preferences.contains("(COMPRESSION=VMPACKAGE)", Qt::CaseInsensitive);
        DistributionRow row{.reference = transmittal.id,
                            .title = transmittal.subject,
                            .to = recipient.entry,
                            .mailType = recipient.mailType,
                            .address = recipient.address,
                            .message = transmittal.message};
        if (documents.isEmpty()) rows += row;
        for (qsizetype at = 0; at < documents.size(); ++at) {
            const SendEntry& entry = transmittal.entries[at];
            DocKey key = entry.document;
            if (key.DBSOURCE.isEmpty()) key.DBSOURCE = documents[at].DBSOURCE;
            row.attach = DocKeyList({key}).text();
            row.sendFormat = sendFormat(entry, documents[at], recipient.preferences);
            row.compression =
                wantsPackages && values::same(entry.Compression, u"AUTO") ? "VMPACKAGE" : compressions[at];
            if (transmittal.vzp2) {  // all go in one package, as they are
                row.sendFormat = "ORIGINAL";
                row.compression = "VZP2";
            }
            rows += row;
        }
    }
    return rows;
}

std::optional<Distribution> prepareDistribution(Outgoing transmittal, SendingPage& page) {
    for (QString* text : {&transmittal.id, &transmittal.subject, &transmittal.message})
        *text = text->trimmed();
    if (splitRecipients(transmittal.to).isEmpty() ||
        (transmittal.message.isEmpty() && transmittal.entries.isEmpty())) {
        ask::message("Your Email/Transmittal is incomplete !!!", ask::Icon::Exclamation);
        return std::nullopt;
    }
    if (const QStringList taken = takenForNames(transmittal.to);
        !taken.isEmpty() &&
        !ask::confirmed(taken.join(", ") +
                            " would get nothing: this counts as part of the name that follows it. "
                            "Put a semicolon behind each recipient."
                            "\r\n\r\nSend it all the same ?",
                        ask::Icon::Question, ask::productName, 2))
        return std::nullopt;
    if (values::isUnset(transmittal.date)) transmittal.date = clocks::now();

    std::optional<Distribution> prepared;
    attempt("fnSendMessages:", [&] {
        Displaymes("Constructing Transmittal");
        const auto closeWait = qScopeGuard([] { Displaymes({}); });
        if (transmittal.id.isEmpty()) {
            transmittal.id = newTransmittalId("MAILREF");
            page.showTransId(transmittal.id);
        }
        QList<Recipient> recipients = recipientsOf(transmittal.to);
        if (recipients.isEmpty()) return;
        std::ranges::for_each(recipients, lookUpStranger);
        const QList<DocRecord> documents = documentsOf(transmittal);
        if (!mayGoTogether(documents)) return;
        QList<std::pair<DocRecord, QString>> drafts;  // as they are before anything else is asked
        for (const DocRecord& document : documents)
            if (!document.DWGNO.isEmpty() && !isIssued(document))
                drafts.append({document, markOfFile(document)});
        const auto keep = keepsOlderSheets(transmittal, recipients.size());
        if (!keep) return;
        transmittal.dontOverwrite = *keep;
        Distribution distribution{transmittal, distributionRows(transmittal, recipients, documents),
                                  SheetWriter(transmittal), drafts};
        writeSheets(transmittal, recipients, documents, distribution.sheets);
        prepared = std::move(distribution);
    });
    if (!prepared || !page.saveForSending()) return std::nullopt;
    return prepared;
}

bool mayGoAsStored(Distribution& distribution) {
    QStringList stored;
    for (auto& [draft, seen] : distribution.drafts)
        // One that has been moved since is looked for by the run.
        if (const QString now = markOfFile(draft); !now.isEmpty() && std::exchange(seen, now) != now)
            stored += sheetName(draft);
    // They may do so again before he answers.
    return stored.isEmpty() ||
           (ask::confirmed("Somebody has stored these since you pressed Send:\r\n" +
                               firstOf(stored).join("\r\n") + "\r\n\r\nSend them as they are now ?",
                           ask::Icon::Question, ask::productName, 2) &&
            mayGoAsStored(distribution));
}
