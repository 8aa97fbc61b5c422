#include "lifecycle/import/as_sent.h"

#include <QRegularExpression>
#include <algorithm>

#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/vocabulary.h"
#include "docfiles/names/words.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "lifecycle/create/pending_document.h"
#include "platform/values/values.h"

using vocabulary::About;

QString oursOnArrival(const DocRecord& existing) {
    return existing.DSIZE == importedBase ? nameOnArrival(existing.SEEDFILE) : QString();
}

QString revisionInName(const DocRecord& received) {
    return drawingNamed(GetFileNameOfPath(fnSafeTrim(received.SEEDFILE))).revision;
}

namespace {

/// The innermost first. "PDF" says nothing of a .PDF.
QStringList foldersOnArrival(const DocRecord& document) {
    const QString file = fnSafeTrim(document.SEEDFILE);
    QStringList folders = SplitPath(file).folder.split('\\', Qt::SkipEmptyParts);
    if (!folders.isEmpty() && values::same('.' + folders.last(), GetExtension(file))) folders.removeLast();
    std::ranges::reverse(folders);
    return folders;
}

}  // namespace

QString folderOnArrival(const DocRecord& document) {
    return foldersOnArrival(document).value(0);
}

bool wasPutAway(const DocRecord& document) {
    static const QRegularExpression around("^[^\\pL]+|[^\\pL]+$");
    const QString folder = folderOnArrival(document);
    return !vocabulary::wordIn(folder, About::Draft).isEmpty() ||
           vocabulary::isOne(QString(folder).remove(around), About::PutAway);
}

namespace {

/// Without what only tells of the delivery, such as "Issue 2" in "House 1 Issue 2".
QStringList nameOfFolder(const QString& folder) {
    QStringList name;
    bool isCalled = false;
    for (const Word& word : wordsOf(folder.toUpper())) {
        const bool isItsSign =
            isCalled && word.is({Meaning::Letter, Meaning::Figures, Meaning::Code, Meaning::Stage});
        isCalled = word.is({Meaning::Revision, Meaning::Version, Meaning::Index}) || word.tellsState() ||
                   vocabulary::isOne(word.text, About::Delivery);
        if (!isItsSign && !isCalled && !word.is({Meaning::Day, Meaning::Revised}) &&
            !vocabulary::isOne(word.text, About::Purpose))
            name += word.text;
    }
    return name;
}

/// As "House 1" and "House 2" do.
bool nameOtherParts(const QString& folder, const QString& otherFolder) {
    const QStringList name = nameOfFolder(folder), other = nameOfFolder(otherFolder);
    if (name.size() != other.size()) return false;
    const auto [one, its] = std::ranges::mismatch(name, other);
    return one != name.end() && one != name.begin() &&
           std::equal(std::next(one), name.end(), std::next(its)) &&
           (vocabulary::isOne(*std::prev(one), About::Part) ||
            vocabulary::isOne(*std::prev(one), About::MaybePart));
}

}  // namespace

Folders foldersOf(const DocRecord& existing, const DocRecord& incoming) {
    const QStringList ours = foldersOnArrival(existing), theirs = foldersOnArrival(incoming);
    const auto [one, other] = std::ranges::mismatch(ours, theirs);
    if (one != ours.end() && other != theirs.end() && nameOtherParts(*one, *other)) return {*one, *other};
    return {ours.value(0), theirs.value(0)};
}

bool cameFromOthers(const DocRecord& existing, const DocRecord& incoming) {
    static const QRegularExpression letter("\\p{L}");
    const Folders folders = foldersOf(existing, incoming);
    const QString ours = nameOfFolder(folders.ours).join(' '),
                  theirs = nameOfFolder(folders.theirs).join(' ');
    return ours != theirs && (ours + theirs).contains(letter);
}

bool cameFromOtherParts(const DocRecord& existing, const DocRecord& incoming) {
    const Folders folders = foldersOf(existing, incoming);
    return nameOtherParts(folders.ours, folders.theirs);
}

bool cameFromNamesake(const DocRecord& existing, const DocRecord& incoming) {
    const QStringList ours = foldersOnArrival(existing), theirs = foldersOnArrival(incoming);
    return ours != theirs && ours.value(0) == theirs.value(0);
}
