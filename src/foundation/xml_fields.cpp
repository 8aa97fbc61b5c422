#include "foundation/xml_fields.h"

#include "foundation/text.h"
#include "platform/values/failure.h"

namespace {

// In the order in which they are written out; they are read the other way round.
const std::pair<QString, QString> entities[] = {
    {"&", "&amp;"}, {"<", "&lt;"}, {">", "&gt;"}, {"\"", "&quot;"}, {"'", "&apos;"}};

QString escaped(QString text) {
    for (const auto& [character, entity] : entities) text.replace(character, entity);
    return text.trimmed();
}

QString textOf(const QVariant& value, const QString& type) {
    if (type != "DATE" && type != "DATETIME") return values::text(value);
    const QDateTime when =
        value.typeId() == QMetaType::QString ? values::date(value.toString()) : value.toDateTime();
    if (!when.isValid()) return values::text(value);
    return values::format(when, type == "DATE" ? u"dd/mm/yyyy" : u"dd/mm/yyyy hh:nn:ss");
}

}  // namespace

QDomElement AddXmlFieldElement(QDomDocument& document, QDomNode parent, const QString& name,
                               const QVariant& value, const QString& type) {
    static const QStringList types = {"STRING", "INTEGER", "LONG", "DOUBLE", "BOOLEAN", "DATE", "DATETIME"};
    const QString word = type.toUpper();
    QDomElement element = document.createElement(name);
    if (types.contains(word)) element.setAttribute("Field_TYPE", word == "DATE" ? "DATETIME" : word);
    if (const QString text = escaped(textOf(value, word)); !text.isEmpty())
        element.appendChild(document.createTextNode(text));
    parent.appendChild(element);
    return element;
}

QVariant ReadXmlFieldElement(const QDomDocument& document, const QString& name) {
    const QDomElement element = document.elementsByTagName(name).at(0).toElement();
    const QDomAttr first = element.attributes().item(0).toAttr();
    if (first.isNull() || !values::same(first.name(), u"Field_Type")) return QString();

    const QString type = first.value().toUpper(), text = element.text();
    if (type == "LONG" || type == "INTEGER" || type == "DOUBLE") return values::number(text);
    if (type == "DATETIME") return text;
    if (type == "BOOLEAN") return values::boolean(text);
    if (type == "DATE") {
        const QDateTime date = values::date(text);
        if (!date.isValid()) throw Failure("\"" + text + "\" is no date", failures::typeMismatch);
        return date;
    }
    return fnXMLUnescape(text);
}

QString fnXMLUnescape(const QString& text) {
    QString result = text;
    for (auto entity = std::rbegin(entities); entity != std::rend(entities); ++entity)
        result = ReplaceNoCase(result, entity->second, entity->first);
    return result.trimmed();
}
