#include "lifecycle/create/arriving_files.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_marks.h"
#include "register/document_state.h"

namespace {

/// Somebody has chosen a file. What comes with it is its sender's choice, and may not be another file of this
/// computer. The office's own base documents may be links.
void refuseLinkAway(const QString& file) {
    const QString office = fnAddBackslash(glb_strCentralPath.trimmed());
    if (!file.startsWith(office, Qt::CaseInsensitive) && !files::leadsInto(SplitPath(file).folder, file))
        throw Failure(file + " is a link to another folder. Put the file itself there, or delete it.");
}

}  // namespace

QList<ArrivingFile> filesArrivingWith(const QString& path, const QString& otherwise) {
    if (GetExtension(path).isEmpty()) return {{path, otherwise}};
    QList<ArrivingFile> arriving;
    for (const QString& member : files::set(RemoveExtension(path)))
        if (const QString extension = member.mid(RemoveExtension(path).size());
            !extension.isEmpty() && !values::same(extension, u".V_I")) {
            if (!values::same(member, path)) refuseLinkAway(member);
            arriving.append({member, extension});
        }
    return arriving;
}

void copyArriving(const QList<ArrivingFile>& arriving, const QString& base) {
    QList<files::Step> steps;
    for (const ArrivingFile& one : arriving) steps.append({one.source, base + one.extension});
    transferOrThrow({.steps = steps});
    // Base drawings, and files from a disc, are often protected; the document's own must take its edits.
    for (const files::Step& step : steps)
        if (files::readOnly(step.to)) files::setReadOnly(step.to, false);
}

QString copyOver(const QList<ArrivingFile>& arriving, const DocRecord& document) {
    const QString base = fnSafeTrim(document.FILEDESC);
    QStringList kept;
    for (const ArrivingFile& one : arriving) {
        const QString there = base + one.extension;
        if (!files::exists(there) || isCopyOf(one.source, there)) continue;
        QStringList owners = markupOwners(one.extension);
        owners.removeIf([](const QString& name) { return values::same(name, glb_strUserName.trimmed()); });
        if (owners.isEmpty()) continue;
        kept.append("The markups of " + owners.join(", ") + " on " + sheetName(document) +
                    " were replaced. The earlier ones are at " + keepInRecycle(there, document));
    }
    copyArriving(arriving, base);
    return kept.join("\r\n");
}
