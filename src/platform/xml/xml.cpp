#include "platform/xml/xml.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

/// A tree's elements are freed from within each other, which takes room on the stack. By definitions of its
/// own, a small file could name others, or take all memory: nothing of ours has any.
void expectPlain(const QByteArray& content) {
    constexpr int deepest = 200;
    QXmlStreamReader reader(content);
    reader.setNamespaceProcessing(false);  // as the tree is read, or an unknown prefix would end this early
    reader.setEntityExpansionLimit(0);
    for (int depth = 0; !reader.atEnd();) {
        const auto token = reader.readNext();
        if (token == QXmlStreamReader::EndElement) --depth;
        const bool isDeep = token == QXmlStreamReader::StartElement && ++depth > deepest;
        const QString reason = isDeep                           ? "too many elements within each other"
                               : token == QXmlStreamReader::DTD ? "definitions aren't read"
                                                                : reader.errorString();
        if (!reason.isEmpty())
            throw Failure(QString("Line %1: %2").arg(reader.lineNumber()).arg(reason),
                          failures::invalidArgument);
    }
}

}  // namespace

QDomDocument xml::parse(const QByteArray& content) {
    expectPlain(content);
    QDomDocument document;
    QString reason;
    int line = 0;
    if (!document.setContent(content, false, &reason, &line))
        throw Failure(QString("Line %1: %2").arg(line).arg(reason), failures::invalidArgument);
    return document;
}

QDomDocument xml::load(const QString& path) {
    return parse(files::read(path, files::longestText));
}

QString xml::fit(QString text) {
    static const QRegularExpression unfit(
        QStringLiteral("[\\x00-\\x08\\x0B\\x0C\\x0E-\\x1F\\x{FFFE}\\x{FFFF}]"));
    return text.remove(unfit);
}

void xml::save(const QDomDocument& document, const QString& path) {
    files::write(path, fit(document.toString()).toUtf8());
}
