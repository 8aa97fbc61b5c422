// What officers let the public see.

#include "submissions/publishing.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/state.h"

namespace authority {

namespace {

/// What a document's folder holds as its people know it: of each paper the revision in force.
QList<Document> folderOf(const Office& office, const Document& holder) {
    const Paper& paper = holder.paper;
    QList<Document> filed = office.all([&](const Document& one) {
        if (one.isDraft() || one.record.DWGNO == holder.record.DWGNO) return false;
        if (paper.isOverview())
            return one.paper.submission() == paper.submission() &&
                   (one.paper.isForm() || one.paper.application == paper.application);
        return paper.isForm() && one.paper.application == paper.application && !one.paper.isForm();
    });
    const QList<Document> candidates = filed;
    filed.removeIf([&](const Document& one) {
        return std::ranges::any_of(candidates, [&](const Document& other) {
            return other.paper.isSameDrawing(one.paper) && other.paper.revision > one.paper.revision;
        });
    });
    return filed;
}

std::optional<Document> pickInForce(Office& office) {
    return office.pick([](const Document& one) { return !one.isArchived() && !one.isDraft(); });
}

void publish(Office& office) {
    const auto selected = pickInForce(office);
    if (!selected) return;
    const bool isFolder = office.chance.oneIn(2);
    const PublishScope scope = isFolder ? PublishScope::Folder : PublishScope::Single;
    glb_CurrentDoc = selected->record;
    office.say("publishes " + sheetName(selected->record) + (isFolder ? " and its folder" : ""));
    QList<Document> meant = {*selected};
    if (isFolder) meant += folderOf(office, *selected);
    (void)subSetPrivacy(scope, true);
    subPublishDocs(scope, false);
    for (const Document& one : std::as_const(meant)) {
        if (!fnIsDocPublishable(one.key())) office.blame("Not allowed: " + sheetName(one.record));
        const QString reference = office.references.value(one.paper.application);
        // A closed application speaks for nothing new, and the person is told.
        const auto form = office.holderOf(one.paper.application);
        const bool isClosed = form && form->isArchived() &&
                              office.officer.wasTold(one.record.DWGNO + " Sht.01 Could not be published");
        if (!reference.isEmpty() && !isClosed) office.published[one.paper.text()] = reference;
    }
}

void withdraw(Office& office) {
    const auto selected = pickInForce(office);
    if (!selected) return;
    const bool isFolder = office.chance.oneIn(2);
    glb_CurrentDoc = selected->record;
    office.say("takes " + sheetName(selected->record) + (isFolder ? " and its application" : "") +
               " off the web site");
    subPublishDocs(isFolder ? PublishScope::Folder : PublishScope::Single, true);
    const Paper& paper = selected->paper;
    const bool isOfAll = paper.application.endsWith("/0");
    // Beside two forms, one of our letters doesn't tell which is meant.
    const bool isAlone = !isFolder || (isOfAll && !paper.isOverview() &&
                                       office.officer.wasTold(selected->record.DWGNO + " Sht.01 Could not"));
    office.published.removeIf([&](const auto& one) {
        const Paper other = Paper::read(one.key().toUtf8());
        if (isAlone) return other.text() == paper.text();
        return isOfAll ? other.submission() == paper.submission() : other.application == paper.application;
    });
}

/// What waits to be published isn't any more. What is public stays so until somebody withdraws it.
void prevent(Office& office) {
    const auto selected = pickInForce(office);
    if (!selected) return;
    glb_CurrentDoc = selected->record;
    office.say("lets nobody publish " + sheetName(selected->record));
    (void)subSetPrivacy(PublishScope::Single, false);
    const QString text = selected->paper.text();
    if (!office.site.shown().contains(shownUnder(selected->paper, office.published.value(text))))
        office.published.remove(text);
}

void passNight(Office& office) {
    office.say("the web site is brought up to date");
    office.site.update();
}

}  // namespace

QList<Deed> deedsOnWebSite() {
    return {{"publish", 12, publish},
            {"withdraw", 8, withdraw},
            {"prevent", 2, prevent},
            {"night", 5, passNight}};
}

}  // namespace authority
