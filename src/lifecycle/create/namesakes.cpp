#include "lifecycle/create/namesakes.h"

#include <QFileInfo>
#include <utility>

#include "config/doc_value.h"
#include "config/pick_lists.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"

using drawing::Markup, drawing::MarkupFile;

namespace {

QStringList* ofAll = nullptr;

QString noteOn(QStringList names) {
    names.sort();
    names.removeDuplicates();
    return names.isEmpty() ? QString()
                           : "The remarks of " + names.join(", ") +
                                 " that came along were drawn elsewhere, or have been taken off here since";
}

/// Since when the files of a name have been on this disk, whatever their sender's clock says.
QDateTime arrivalOf(const QString& file) {
    QDateTime first;
    for (const QString& path : files::set(RemoveExtension(file)))
        if (const QDateTime since = QFileInfo(files::native(path)).metadataChangeTime();
            !first.isValid() || since < first)
            first = since;
    return first;
}

QList<Markup> markupsIn(const QString& path) {
    MarkupFile file(path, GetExtension(path).mid(1));
    quietly([&] { file.read(); });  // one that can't be read shows nobody's
    return file.markups();
}

}  // namespace

QString noteOnNamesakes(const QList<ArrivingFile>& arriving, const QString& base) {
    QStringList authors;
    for (const ArrivingFile& one : arriving) {
        if (!drawing::isMarkupFile(one.source)) continue;
        const QList<Markup> ours = markupsIn(base + one.extension);
        const QDateTime arrival = arrivalOf(one.source);
        for (const Markup& sent : markupsIn(one.source)) {
            // We may have sent him ours, and corrected it since. And who looks at what has come may draw on
            // it before he takes it in.
            const bool isReturned = std::ranges::any_of(ours, [&](const Markup& own) {
                return own.id == sent.id && (own.text == sent.text || own.drawn > sent.drawn);
            });
            const bool isNew = values::same(sent.author, glb_strUserName.trimmed()) && sent.drawn >= arrival;
            if (!isReturned && !isNew) authors += withoutHidden(sent.author).trimmed();
        }
    }
    if (authors.isEmpty() || isFileOfOurs(RemoveExtension(arriving.first().source))) return {};
    QStringList names = LoadUserList("VMUSER");
    names.removeIf([&](const QString& name) { return !authors.contains(name, Qt::CaseInsensitive); });
    if (ofAll) *ofAll += std::exchange(names, {});
    return noteOn(names);
}

NamesakesOfAll::NamesakesOfAll() : m_before(std::exchange(ofAll, &m_names)) {}

NamesakesOfAll::~NamesakesOfAll() {
    ofAll = m_before;
}

void NamesakesOfAll::tell() const {
    if (!m_names.isEmpty()) ask::message(noteOn(m_names), ask::Icon::Information);
}
