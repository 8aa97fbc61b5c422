#include "transmittals/send/plan.h"

#include <QScopeGuard>

#include "config/applications.h"
#include "docfiles/numbers.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "register/doc_key_list.h"
#include "register/read.h"
#include "startup/user_directory.h"
#include "startup/user_groups.h"

namespace {

EmailProps lookUp(const QString& entry) {
    if (!entry.contains('@')) return errGetEmailProps(entry);
    EmailProps person = errGetEmailProps({}, entry);
    person.address = entry;
    return person;
}

/// A group stands for those of its members who aren't named already.
QString withMembers(const QString& to) {
    const QStringList entries = splitRecipients(to);
    QStringList people;
    for (const QString& entry : entries) {
        if (entry.contains('@') || !values::same(GetNameUserType(entry), u"GROUP")) {
            people.append(entry);
            continue;
        }
        const QStringList members = GetGroupMembers(entry);
        for (const QString& member : members)
            if (!(people + entries).contains(member.trimmed(), Qt::CaseInsensitive))
                people.append(member.trimmed());
        if (members.isEmpty())
            ask::message("The group " + entry + " has no members: nothing is sent to it",
                         ask::Icon::Exclamation);
    }
    return people.join(';');
}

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

void writeSheets(const Outgoing& transmittal, const QList<DocRecord>& documents, SheetWriter& sheets) {
    const SheetKind kind = configuredSheetKind();
    int number = 0;
    for (const QString& entry : splitRecipients(transmittal.to)) {
        if (kind == SheetKind::None)
            ask::message("Your system does not have a transmittal Configured");
        else
            Displaymes(kind == SheetKind::Word ? "Creating a Word based Transmittal"
                                               : "Creating an HTML based Transmittal");
        const XmtHeader header{transmittal.id + '-' + QString::number(++number),
                               glb_strUserName,
                               entry,
                               recipientCompany(entry),
                               transmittal.subject,
                               transmittal.message,
                               clocks::now()};
        // The run tries again, for those who need one.
        if (!sheets.write(header, documents)) return;
    }
}

}  // namespace

QStringList splitRecipients(const QString& to) {
    QStringList entries;
    for (const QString& entry : to.split(';'))
        if (!entry.trimmed().isEmpty()) entries += entry.trimmed();
    return entries;
}

QString recipientName(const QString& entry) {
    const QString name = entry.contains('@') ? lookUp(entry).name : QString();
    return name.isEmpty() ? entry : name;
}

QString recipientCompany(const QString& entry) {
    return fnGetUserCustomer(recipientName(entry)).value_or(QString());
}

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

QList<DistributionRow> distributionRows(const Outgoing& transmittal, const QList<DocRecord>& documents) {
    QStringList compressions;
    for (qsizetype at = 0; at < documents.size(); ++at)
        compressions += usualCompression(transmittal.entries[at], documents[at]);

    QList<DistributionRow> rows;
    for (const QString& recipient : splitRecipients(transmittal.to)) {
        const EmailProps person = lookUp(recipient);
        const bool wantsPackages =
            person.preferences.contains("(COMPRESSION=VMPACKAGE)", Qt::CaseInsensitive);
        DistributionRow row{.reference = transmittal.id,
                            .title = transmittal.subject,
                            .to = recipient,
                            .mailType = person.mailType,
                            .address = person.address,
                            .message = transmittal.message};
        if (documents.isEmpty()) rows += row;
        for (qsizetype at = 0; at < documents.size(); ++at) {
            const SendEntry& entry = transmittal.entries[at];
            DocKey key = entry.document;
            if (key.DBSOURCE.isEmpty()) key.DBSOURCE = documents[at].DBSOURCE;
            row.attach = DocKeyList({key}).text();
            row.sendFormat = sendFormat(entry, documents[at], person.preferences);
            row.compression =
                wantsPackages && values::same(entry.Compression, u"AUTO") ? "VMPACKAGE" : compressions[at];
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
    if (values::isUnset(transmittal.date)) transmittal.date = clocks::now();

    std::optional<Distribution> prepared;
    attempt("fnSendMessages:", [&] {
        Displaymes("Constructing Transmittal");
        const auto closeWait = qScopeGuard([] { Displaymes({}); });
        if (transmittal.id.isEmpty()) {
            transmittal.id = GetNumber("MAILREF");
            page.showTransId(transmittal.id);
        }
        transmittal.to = withMembers(transmittal.to);
        const QList<DocRecord> documents = documentsOf(transmittal);
        Distribution distribution{transmittal, distributionRows(transmittal, documents),
                                  SheetWriter(transmittal)};
        writeSheets(transmittal, documents, distribution.sheets);
        prepared = std::move(distribution);
    });
    if (!prepared || !page.saveForSending()) return std::nullopt;
    return prepared;
}
