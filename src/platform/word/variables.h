#pragma once

#include <QByteArray>
#include <QString>
#include <functional>
#include <optional>

/// The DOCVARIABLE fields of Word documents.
namespace word {

/// The value of a variable; CR, LF or both begin a new line in it.
using Values = std::function<QString(const QString& name)>;

/// The document with each such field, in the body, headers and footers, replaced by its value as ordinary
/// text in the field's formatting: no later update of fields can change it. DOCX and RTF are told by their
/// content; anything else is a Failure.
[[nodiscard]] QByteArray fill(const QByteArray& document, const Values& valueOf);
[[nodiscard]] QByteArray fillDocx(const QByteArray& document, const Values& valueOf);
[[nodiscard]] QByteArray fillRtf(const QByteArray& document, const Values& valueOf);

/// The variable that a field's code names; nothing for another kind of field.
[[nodiscard]] std::optional<QString> fnDocVariableName(const QString& code);

}  // namespace word
