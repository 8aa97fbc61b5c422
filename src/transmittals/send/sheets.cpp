#include "transmittals/send/sheets.h"

#include "config/state.h"
#include "docfiles/office_places.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

QString folder(const char* name) {
    return glb_strCentralPath.trimmed() + '\\' + name;
}

QString documentPath(const QString& name) {
    return folder("TRANSMIT") + '\\' + files::cleanName(name) +
           (configuredSheetKind() == SheetKind::Word ? ".DOC" : ".HTML");
}

}  // namespace

SheetKind configuredSheetKind() {
    const QString ending = fnGetFileExt(glb_ServerSettings.TransMittalDoc.trimmed()).toUpper();
    if (ending == u".DOC" || ending == u".DOCX" || ending == u".RTF") return SheetKind::Word;
    return ending == u".HTM" || ending == u".HTML" ? SheetKind::Html : SheetKind::None;
}

QString transmittalDocumentPath(const QString& transId, int recipient) {
    return documentPath(transId.trimmed() + '-' + QString::number(recipient));
}

std::optional<QString> SheetWriter::write(const XmtHeader& header, const QList<DocRecord>& documents) {
    return configuredSheetKind() == SheetKind::Word ? fnCreateXmtDoc(header, documents)
                                                    : fnCreateHTML(header, documents);
}

std::optional<QString> SheetWriter::fnCreateHTML(const XmtHeader& header, const QList<DocRecord>& documents) {
    std::optional<QString> path;
    attempt("fnCreateHTML:", [&] {
        path = make("TRANSMITTAL.HTML", header, [&](const QByteArray& pattern) {
            return fillHtmlTemplate(pattern, m_transmittal, header, documents);
        });
    });
    return path;
}

std::optional<QString> SheetWriter::fnCreateXmtDoc(const XmtHeader& header,
                                                   const QList<DocRecord>& documents) {
    try {
        return make(glb_ServerSettings.TransMittalDoc.trimmed(), header, [&](const QByteArray& pattern) {
            return fnFillXmtTemplate(pattern, header, documents, m_asked[header.To]);
        });
    } catch (const Failure& failure) {
        if (failure.number() == failures::permissionDenied)
            ask::message("Unable to open file. It may already be open", ask::Icon::Exclamation);
        else
            ask::message("fnCreateXmtDoc:" + failure.description());
        return std::nullopt;
    }
}

QString SheetWriter::make(const QString& templateName, const XmtHeader& header,
                          const std::function<QByteArray(const QByteArray&)>& fill) {
    const QString source = inBorders(templateName), path = documentPath(header.TransID);
    if (!files::exists(source)) return {};
    if (m_transmittal.dontOverwrite && !m_written.contains(path) && files::exists(path)) {
        if (const QString first = m_keptFor.value(path, header.To); first != header.To)
            throw Failure(
                path + " was kept for " + first + ", and is not for " + header.To +
                ".\r\nRelease \"Don't overwrite Transmittal Document\" to have one written for him");
        m_keptFor.insert(path, header.To);
        return path;
    }
    const QByteArray pattern = files::read(source, files::longestText);
    if (pattern.isEmpty()) throw Failure("The template " + source + " is empty");
    const QByteArray filled = fill(pattern);
    files::createFolder(folder("TRANSMIT"));
    files::write(path, filled);
    m_written += path;
    return path;
}
