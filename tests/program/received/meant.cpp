#include "program/received/meant.h"

#include <QDirIterator>

#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"

namespace received {

namespace {

int drawingIn(const DocRecord& document) {
    return Sent::in(document.DWGFILE).drawing;
}

/// Folders have their numbers in capitals.
bool holds(const DocRecord& folder, const DocRecord& document) {
    return std::ranges::any_of(ReturnFolderSubEntries(GetDocKey(folder)), [&](const DocKey& entry) {
        return values::same(entry.DWGNO, document.DWGNO) && values::same(entry.SHEETNO, document.SHEETNO);
    });
}

/// What lies in the projects, in the archive and in Recycle.
QSet<QByteArray> filesOfOffice() {
    QSet<QByteArray> texts;
    QDirIterator found(files::native(glb_strCentralPath), {"*.dwg*", "*.pdf*"}, QDir::Files,
                       QDirIterator::Subdirectories);
    while (found.hasNext()) texts += files::read(files::system(found.next()));
    return texts;
}

}  // namespace

QList<DocRecord> documentsIn(const QString& source) {
    const BorrowedTable table("NEWMAIN", source);
    auto row = table->read("SELECT * FROM " + table.quoted(), {});
    QList<DocRecord> found;
    while (row.next()) found += documentOf(row, source);
    return found;
}

std::optional<DocRecord> inForce(int drawing) {
    for (const DocRecord& document : documentsIn("MAIN"))
        if (isIssued(document) && drawingIn(document) == drawing) return document;
    return {};
}

std::optional<DocRecord> documentOf(int drawing) {
    const QList<DocRecord> all = documentsIn("MAIN") + documentsIn("ARCH");
    const auto found = std::ranges::find(all, drawing, drawingIn);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

std::optional<DocRecord> documentWith(const Sent& sent) {
    for (const char* source : {"MAIN", "ARCH"})
        for (const DocRecord& document : documentsIn(source))
            if (Sent::in(document.DWGFILE).text() == sent.text()) return document;
    return {};
}

bool hasType(const DocRecord& document, const QString& type) {
    return files::exists(document.FILEDESC + type);
}

void Meant::take(const QString& file) {
    const Sent sent = Sent::in(file);
    m_files += files::read(file);
    Drawing& drawing = m_drawings[sent.drawing];
    if (!drawing.issued.isEmpty() && !sent.isLaterThan(drawing.issued.last())) return;
    // Behind a later draft it only goes to the archive, unless it is what an earlier one has become.
    if (const auto now = inForce(sent.drawing); drawing.draft && drawing.draft->isLaterThan(sent) &&
                                                (!now || Sent::in(now->DWGFILE).text() != sent.text()))
        return;
    if (sent.state == Sent::State::ForComment) {
        if (!drawing.draft || sent.isLaterThan(*drawing.draft)) drawing.draft = sent;
        return;
    }
    drawing.before += drawing.recipients;
    if (drawing.draft && sent.isLaterThan(*drawing.draft)) {
        drawing.draft.reset();
        drawing.recipients += std::exchange(drawing.ofDraft, {});
    }
    drawing.issued += sent;
    drawing.isInForce = true;
}

void Meant::archive(int number) {
    m_drawings[number].isInForce = false;
}

void Meant::remove(int number) {
    archive(number);
    Drawing& drawing = m_drawings[number];
    drawing.issued.removeLast();
    drawing.recipients = drawing.before.takeLast();
    if (!drawing.issued.isEmpty()) return;
    // Nothing is left that could go on where it lay, and hold what it held.
    drawing.folders.clear();
    for (Drawing& other : m_drawings) other.folders.remove(number);
}

void Meant::enter(int drawing, const QString& name, bool onDraft) {
    (onDraft ? m_drawings[drawing].ofDraft : m_drawings[drawing].recipients) += name;
}

std::optional<Sent> Meant::latest(int drawing) const {
    const QList<Sent> issued = m_drawings.value(drawing).issued;
    return issued.isEmpty() ? std::nullopt : std::optional(issued.last());
}

QStringList Meant::typesOf(const Sent& sent) const {
    QStringList types;
    for (const char* type : {".dwg", ".pdf"})
        if (m_files.contains(sent.text() + type)) types += type;
    return types;
}

QString Meant::fault() const {
    QHash<QString, int> drawings;
    QHash<int, QString> numbers;
    const QList<DocRecord> main = documentsIn("MAIN");
    for (const DocRecord& document : main + documentsIn("ARCH")) {
        const QString name = sheetName(document);
        if (!files::exists(document.DWGFILE)) return "No file: " + name;
        const Sent own = Sent::in(document.DWGFILE);
        const int drawing = own.drawing;
        // Earlier ones are kept for who wants to look at them.
        for (const QString& beside : files::set(document.FILEDESC))
            if (const Sent his = Sent::in(beside);
                beside.endsWith('~') ? his.drawing != drawing : his.text() != own.text())
                return "Another's file: " + beside + " beside " + name + " is " + his.text();
        const QString number =
            withoutLegend(document.DWGNO, document.REVDESCRIPTION) + " Sht. " + document.SHEETNO;
        if (drawings.value(number, drawing) != drawing) return "Two drawings became one: " + name;
        if (numbers.value(drawing, number) != number)
            return "One drawing became two: " + number + " and " + numbers[drawing];
        drawings.insert(number, drawing);
        numbers.insert(drawing, number);
    }
    for (const auto& [number, drawing] : m_drawings.asKeyValueRange())
        if (const QString fault = faultOf(number, drawing, main); !fault.isEmpty())
            return fault + " (" + numbers.value(number, "nowhere") + ')';
    const QSet<QByteArray> lost = m_files - filesOfOffice();
    return lost.isEmpty() ? QString() : "Lost: " + *lost.begin();
}

QString Meant::faultOf(int number, const Drawing& drawing, const QList<DocRecord>& main) const {
    QList<DocRecord> here = main;
    here.removeIf([&](const DocRecord& one) { return drawingIn(one) != number; });
    const auto isDraft = [&](const DocRecord& one) {
        return Sent::in(one.DWGFILE).text() == drawing.draft->text();
    };
    if (drawing.draft && std::ranges::none_of(here, isDraft)) return "No draft: " + drawing.draft->text();
    // One with remarks is a draft, though its sender has issued it.
    if (number < letters || !drawing.isInForce) here.removeIf(std::not_fn(isIssued));
    if (here.size() > 1) return "Two are in force: " + sheetName(here[0]) + " and " + sheetName(here[1]);
    if (!drawing.isInForce) return here.isEmpty() ? QString() : "In force again: " + sheetName(here[0]);
    const Sent& latest = drawing.issued.last();
    if (here.isEmpty()) return "Not in force: " + latest.text();
    if (const Sent own = Sent::in(here[0].DWGFILE); own.text() != latest.text())
        return "Not the latest: " + own.text() + " is in force, and " + latest.text() + " has come";
    for (const QString& type : typesOf(latest))
        if (!hasType(here[0], type)) return "Not beside it: " + latest.text() + type;
    if (!drawing.recipients.isEmpty()) {
        QSet<QString> forgotten = drawing.recipients;
        for (const DistributionItem& item : LoadDistributionList(GetDocKey(here[0])))
            forgotten.remove(item.Name);
        if (!forgotten.isEmpty()) return "Not entered any more: " + *forgotten.begin();
    }
    for (const int other : drawing.folders)
        if (const auto folder = inForce(other); folder && !holds(*folder, here[0]))
            return "Not filed any more in " + sheetName(*folder);
    return {};
}

}  // namespace received
