#include <QXmlStreamWriter>

#include "platform/gateway/gateway.h"
#include "platform/values/failure.h"

QString ferrylink::Identity::ProgramVersion() const {
    return QString("%1.%2.%3").arg(ProgramVersionMajor).arg(ProgramVersionMinor).arg(ProgramVersionBuild);
}

qint32 FLXML::FieldIndex(const QString& name) const {
    return qint32(m_names.indexOf(name.toUpper()));
}

void FLXML::setFieldValue(qint32 index, const QString& value) {
    const bool plain =
        std::none_of(value.begin(), value.end(), [](QChar sign) { return sign < u' ' && !sign.isSpace(); });
    if (index < 0 || index >= m_values.size()) {
        m_status = failures::subscript;
    } else if (!plain) {
        m_status = failures::typeMismatch;
    } else {
        m_values[index] = value;
        m_status = accepted;
    }
}

QString FLXML::XML() const {
    QString text;
    QXmlStreamWriter xml(&text);
    xml.setAutoFormatting(true);
    xml.writeStartElement("FLXML");
    for (qsizetype field = 0; field < m_names.size(); ++field)
        xml.writeTextElement(m_names[field], m_values[field]);
    xml.writeEndElement();
    return text.trimmed();
}

QJsonObject FLXML::fields() const {
    QJsonObject all;
    for (qsizetype field = 0; field < m_names.size(); ++field) all.insert(m_names[field], m_values[field]);
    return all;
}

void FLXML::takeFields(const QJsonObject& fields) {
    for (qint32 field = 0; field < m_names.size(); ++field)
        if (const QJsonValue value = fields[m_names[field]]; value.isString())
            setFieldValue(field, value.toString());
}
