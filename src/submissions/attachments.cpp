#include "submissions/attachments.h"

#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/cabinet/cabinet.h"
#include "platform/files/files.h"
#include "platform/programs/program.h"

qsizetype clsAttachment::placeOf(const Selection& which) const {
    if (which.AttachFileName.isEmpty())
        return which.index >= 1 && which.index <= Count() ? which.index - 1 : -1;
    for (qsizetype place = 0; place < m_items.size(); ++place)
        if (values::same(m_items[place].AttachFileName, which.AttachFileName)) return place;
    return -1;
}

int clsAttachment::Add(const QString& name, const QString& extractedFile, const QString& attachFileName) {
    m_error = name.isEmpty() ? "Blank File" : placeOf({name}) >= 0 ? "Exists" : "";
    if (!m_error.isEmpty()) return 0;
    const QString extension = fnGetFileExt(attachFileName).toUpper();
    AttachmentItem& added = m_items.emplaceBack();
    added.AttachName = name;
    added.ExtractedFile = extractedFile;
    added.AttachFileName = attachFileName;
    added.Compressed = extension == u".CAB" || extension == u".ZIP";
    return Count();
}

void clsAttachment::AddApplication(const Selection& which, const QString& application) {
    if (const qsizetype place = placeOf(which); place >= 0)
        AddToDelimitedList(m_items[place].Application, application, ';');
}

bool clsAttachment::Delete(const Selection& which) {
    const qsizetype place = placeOf(which);
    m_error = place < 0 ? "Does not exist" : "";
    if (place >= 0) m_items.removeAt(place);
    return place >= 0;
}

void clsAttachment::SetAttachValue(const Selection& which, Text member, const QString& value) {
    if (const qsizetype place = placeOf(which); place >= 0) m_items[place].*member = value;
}

QStringList clsAttachment::ReturnAttachNames(const Selection& which) const {
    return SplitDelimited(item(which).Application, ';');
}

bool clsAttachment::Expand(const Selection& which, const QString& expandPath) {
    const AttachmentItem packed = item(which);
    if (!packed.Compressed || !packed.ExtractedFile.endsWith(".CAB", Qt::CaseInsensitive)) return false;
    QString expanded;
    quietly([&] {
        const QString folder = files::inside(expandPath, packed.AttachName);
        const QString cabinet = files::inside(folder, packed.AttachFileName);
        const QString expected = files::inside(folder, packed.FileName);
        if (!subFileCopy(packed.ExtractedFile, cabinet, true, true)) return;
        // A file of that name may be left from an earlier attachment, so only what was written now counts.
        if (cabinets::unpack(cabinet, folder, std::chrono::seconds(40))
                .contains(expected, Qt::CaseInsensitive))
            expanded = expected;
    });
    if (!expanded.isEmpty()) SetAttachValue(which, &AttachmentItem::ExpandedFile, expanded);
    return !expanded.isEmpty();
}

bool vmTesser::RunapCompletelySilentTimeOut(const programs::Command& command,
                                            std::chrono::milliseconds limit) {
    return quietly([&] {
        programs::Program program(command, {.minimised = true});
        Terminated = !program.wait(limit);
        if (Terminated) program.kill();
    });
}
