#include "lifecycle/create/arriving_files.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/document_marks.h"
#include "register/document_state.h"

QList<ArrivingFile> filesArrivingWith(const QString& path, const QString& otherwise) {
    if (GetExtension(path).isEmpty()) return {{path, otherwise}};
    QList<ArrivingFile> arriving;
    for (const QString& member : files::set(RemoveExtension(path)))
        if (const QString extension = member.mid(RemoveExtension(path).size());
            !extension.isEmpty() && !values::same(extension, u".V_I"))
            arriving.append({member, extension});
    return arriving;
}

void copyArriving(const QList<ArrivingFile>& arriving, const QString& base) {
    QList<files::Step> steps;
    for (const ArrivingFile& one : arriving) steps.append({one.source, base + one.extension});
    files::copyAll(steps);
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
