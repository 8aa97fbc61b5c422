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

QString folderOnArrival(const DocRecord& document) {
    const QString file = fnSafeTrim(document.SEEDFILE), folders = SplitPath(file).folder,
                  last = folders.section('\\', -2, -2);
    return values::same('.' + last, GetExtension(file)) ? folders.section('\\', -3, -3) : last;
}

bool wasPutAway(const DocRecord& document) {
    static const QRegularExpression around("^[^\\pL]+|[^\\pL]+$");
    const QString folder = folderOnArrival(document);
    return !vocabulary::wordIn(folder, About::Draft).isEmpty() ||
           vocabulary::isOne(QString(folder).remove(around), About::PutAway);
}

namespace {

/// Without what only tells of the delivery, such as "Issue 2" in "House 1 Issue 2".
QStringList nameOfFolder(const DocRecord& document) {
    QStringList name;
    bool isCalled = false;
    for (const Word& word : wordsOf(folderOnArrival(document).toUpper())) {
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
bool nameOtherParts(const QStringList& folder, const QStringList& other) {
    if (folder.size() != other.size()) return false;
    const auto [one, its] = std::ranges::mismatch(folder, other);
    return one != folder.end() && one != folder.begin() &&
           std::equal(std::next(one), folder.end(), std::next(its)) &&
           (vocabulary::isOne(*std::prev(one), About::Part) ||
            vocabulary::isOne(*std::prev(one), About::MaybePart));
}

}  // namespace

bool cameFromOthers(const DocRecord& existing, const DocRecord& incoming) {
    static const QRegularExpression letter("\\p{L}");
    const QString ours = nameOfFolder(existing).join(' '), theirs = nameOfFolder(incoming).join(' ');
    return ours != theirs && (ours + theirs).contains(letter);
}

bool cameFromOtherParts(const DocRecord& existing, const DocRecord& incoming) {
    return nameOtherParts(nameOfFolder(existing), nameOfFolder(incoming));
}
