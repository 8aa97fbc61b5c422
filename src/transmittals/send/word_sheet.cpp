#include "config/customers.h"
#include "config/doc_value.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/word/variables.h"
#include "transmittals/send/sheets.h"

namespace {

QHash<QString, QString> headerValues(const XmtHeader& header) {
    const CustomerRecord customer = ReadCustomer(header.Customer).value_or(CustomerRecord{});
    const QString date = values::format(header.Date, u"dd-mmm-yyyy");
    return {{"VM-TRANSID", header.TransID},
            {"VM-TRANSBY", header.By},
            {"VM-TRANSFROM", header.By},
            {"VM-FROM", header.By},
            {"VM-TRANSTO", header.To},
            {"VM-TO", header.To},
            {"VM-CUSTOMER", customer.CUSTOMER},
            {"VM-COMPANY", customer.CUSTOMER},
            {"VM-ADDR1", customer.Address1},
            {"VM-ADDR2", customer.Address2},
            {"VM-ADDR3", customer.Address3},
            {"VM-POSTCODE", customer.PostCode},
            {"VM-TRANSDATE", date},
            {"VM-DATE", date},
            {"VM-TITLE", header.Subject},
            {"VM-COMMENT", header.Message},
            {"VM-REASON", header.Message}};
}

QString cell(const QString& field, const DocRecord& document) {
    return fnSafeTrim(document.DWGNO).isEmpty() ? GetFieldLabel(field) : GetDocValue(field, document);
}

/// "TITLE-2" is the second document's title, "TITLE-0" the heading, "TITLE" every title.
QString tableValue(const QString& name, const QList<DocRecord>& documents) {
    if (const qsizetype dash = name.indexOf('-'); dash >= 0) {
        const double row = values::roundHalfEven(values::number(name.mid(dash + 1)));
        if (row < 0) throw Failure("VMTABLE-" + name + " names no document", failures::subscript);
        if (row > double(documents.size())) return {};
        return cell(name.left(dash), documents.value(qsizetype(row) - 1));
    }
    // Empty values keep their line, so that the lists of a table's columns stay side by side.
    QStringList lines;
    for (const DocRecord& document : documents) lines += inOneLine(cell(name, document));
    return lines.join(QString()).isEmpty() ? QString() : lines.join('\r');
}

/// Anybody on the share can write the template, and have the name of a field read like a question of the
/// program's own, such as for a password.
QString questionFor(const QString& name) {
    constexpr qsizetype longest = 60;
    const QString line = inOneLine(name);
    return "Enter value for: " + (line.size() > longest ? line.left(longest) + "..." : line) +
           "\r\n\r\nIt will stand in the transmittal document, which colleagues and recipients can read.";
}

}  // namespace

QByteArray fnFillXmtTemplate(const QByteArray& pattern, const XmtHeader& header,
                             const QList<DocRecord>& documents, AskedValues& asked) {
    const QHash<QString, QString> known = headerValues(header);
    const auto fnXmtFieldValue = [&](const QString& name) {
        if (name.startsWith("VM-") && known.contains(name.toUpper())) return known[name.toUpper()];
        if (name.startsWith("VMTABLE-")) return tableValue(name.mid(8), documents);
        if (!asked.contains(name))
            asked[name] =
                ask::input({questionFor(name), "Value not recognised for Transmittal!"}).value_or(QString());
        return asked[name];
    };
    QHash<QString, QString> resolved;
    return word::fill(pattern, [&](const QString& name) {
        if (!resolved.contains(name)) resolved.insert(name, fnXmtFieldValue(name));
        return resolved[name].isEmpty() ? QString("...") : resolved[name];
    });
}
