#pragma once

#include <QDomDocument>
#include <QVariant>

/// Typed values in the XML files that windows and programs of this system keep and exchange. A type is one of
/// STRING, INTEGER, LONG, DOUBLE, BOOLEAN, DATE and DATETIME.

/// Appends an element that holds a value, and gives it back.
QDomElement AddXmlFieldElement(QDomDocument& document, QDomNode parent, const QString& name,
                               const QVariant& value, const QString& type);
/// The value of the first element with this name, wherever it stands; an empty text when there is none. A
/// text that its type can't have is a Failure.
[[nodiscard]] QVariant ReadXmlFieldElement(const QDomDocument& document, const QString& name);

/// Texts are stored with their special characters written out, beside what the XML itself does.
[[nodiscard]] QString fnXMLUnescape(const QString& text);
