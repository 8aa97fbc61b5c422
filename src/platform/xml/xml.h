#pragma once

#include <QDomDocument>

/// XML documents in files. What a document holds is read and written through the elements themselves.
namespace xml {

/// A Failure when the text is no XML, or wants something from outside itself.
[[nodiscard]] QDomDocument parse(const QByteArray& content);
[[nodiscard]] QDomDocument load(const QString& path);
/// Replaces the file in one step. Characters that XML can't hold are left out.
void save(const QDomDocument& document, const QString& path);
/// Without the control characters that no XML may hold: a reader refuses the whole file for one of them.
[[nodiscard]] QString fit(QString text);

}  // namespace xml
