#include "register/exchange_file.h"

#include "foundation/file_helpers.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "foundation/xml_fields.h"
#include "platform/clock/clock.h"
#include "platform/xml/xml.h"
#include "register/doc_fields.h"

namespace {

QString exchangeFile() {
    return glb_strLocalPath.trimmed() + "\\TALLOX2K.XML";
}

QString typeOf(const DocField& field) {
    static const char* const types[] = {"STRING", "INTEGER", "DATETIME", "BOOLEAN", "DOUBLE"};
    return types[field.member.index()];
}

DocRecord read(const QDomDocument& content) {
    DocRecord document;
    for (const DocField& field : docFields()) {
        QVariant value = ReadXmlFieldElement(content, field.name.toString());
        if (std::holds_alternative<QDateTime DocRecord::*>(field.member))
            value = values::date(value.toString());
        field.set(document, value);
    }
    document.DWGFILE = ReadXmlFieldElement(content, "DWGFILE").toString();
    return document;
}

void fillIn(DocRecord& document) {
    if (fnSafeTrim(document.DRAWNBY).isEmpty()) document.DRAWNBY = glb_strUserName.trimmed();
    if (values::isUnset(document.DATE)) document.DATE = clocks::now();
    if (fnSafeTrim(document.SHEETNO).isEmpty()) document.SHEETNO = "01";
    if (document.REV == 0) document.REV = 1;
    if (fnSafeTrim(document.ISSUE).isEmpty()) {
        document.ISSUE = "REGISTERED";
        document.ISSUEBY = "Not Issued";
        document.ISSDATE = values::unsetDate();
    }
    document.LOCATION = document.ONLINE = "ONLINE";
}

}  // namespace

void WriteTalloxXml(const DocRecord& document) {
    QDomDocument content;
    QDomNode root = content.appendChild(content.createElement("Vellumark_Document"));
    for (const DocField& field : docFields()) {
        const QVariant value = field.value(document);
        const bool none = value.typeId() == QMetaType::QDateTime && !value.toDateTime().isValid();
        AddXmlFieldElement(content, root, field.name.toString(), none ? QVariant("") : value, typeOf(field));
    }
    AddXmlFieldElement(content, root, "DWGFILE", document.DWGFILE, "STRING");
    xml::save(content, exchangeFile());
}

DocRecord ReadTalloxXml() {
    DocRecord document;
    if (fnFileExists(exchangeFile()))
        attempt("ReadTalloxXml:", [&] { document = read(xml::load(exchangeFile())); });
    fillIn(document);
    return document;
}

bool DeleteTalloxXml() {
    return !fnFileExists(exchangeFile()) || fnDeleteFile(exchangeFile());
}
