#include "viewer/markups.h"

#include <QUuid>

#include "config/settings_row.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/drawing/document.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/read.h"

using drawing::MarkupFile;

namespace {

/// Extensions come from a table that people fill in: one that is none would lead elsewhere.
bool isExtension(const QString& text) {
    return !text.contains(u'.') && files::cleanName(text) == text;
}

QString ownExtension() {
    const QString extension = glb_strRedlineExt.trimmed();
    return isExtension(extension) ? extension : QString();
}

}  // namespace

bool maySeeMarkups() {
    return glb_blnSecViewMarkup && !ownExtension().isEmpty();
}

bool mayDrawMarkups() {
    return glb_blnSecCreateMarkup && maySeeMarkups();
}

bool isOwnMarkup(const QString& extension) {
    return mayDrawMarkups() && values::same(extension, '.' + ownExtension());
}

MarkupFile ownMarkups(const QString& document) {
    return {document, ownExtension()};
}

SeenMarkups otherMarkups(const QString& document) {
    // A sender's may lie beside it in any number of files. All are read, and their texts laid out, again and
    // again.
    constexpr qsizetype most = 2000, mostLetters = 100'000, mostUnread = 100;
    const Failure tooMany("There are too many markups on this document.");
    qsizetype letters = 0;
    SeenMarkups seen;
    if (!maySeeMarkups()) return seen;
    for (const QString& extension : markupExtsBeside(RemoveExtension(document), GetExtension(document))) {
        if (values::same(extension, ownExtension()) || !isExtension(extension)) continue;
        MarkupFile file(document, extension);
        try {
            if (seen.markups.size() >= most || seen.problems.size() >= mostUnread) throw tooMany;
            file.read();
            qsizetype with = letters;
            for (const drawing::Markup& one : file.markups()) with += one.text.size();
            if (with > mostLetters) throw tooMany;
            letters = with;
            seen.markups += file.markups();
        } catch (const Failure& failure) {
            seen.problems += file.path().section(u'\\', -1) + ": " + failure.description();
        }
    }
    return seen;
}

bool isBeingRevised(const QString& document) {
    bool isRevised = false;
    quietly([&] {
        const DocKey key = FindDocByFileDesc(RemoveExtension(document), false);
        const auto found = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        isRevised = found && statusOf(*found) == Status::IssuedUnderChange;
    });
    return isRevised;
}

drawing::Markup newMarkup(const drawing::Page& page) {
    constexpr int thickest = 72;
    return {.id = QUuid::createUuid().toString(QUuid::WithoutBraces),
            .width = std::clamp(glb_lngRedlineWidth, 1, thickest) * pointOf(page),
            .colour = colourOf(glb_lngRedlineColour, Qt::red),
            .layer = std::max(glb_intRedlineLayer - 1, 0),
            .author = glb_strUserName.trimmed(),
            .drawn = clocks::now(),
            .pageSize = page.size};
}
