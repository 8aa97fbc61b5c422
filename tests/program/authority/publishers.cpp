// What officers let the public see.

#include "desktop/desk_documents.h"
#include "program/authority/office.h"
#include "register/add_to_desk.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "submissions/publish_tables.h"
#include "submissions/publishing.h"

namespace authority {

namespace {

bool mayPublish(const Document& document) {
    return objectionTo(Operation::AskToPublish, document.record).isEmpty();
}

/// What a document's folder holds as its people know it.
QList<Document> folderOf(const Office& office, const Document& holder) {
    const Paper& paper = holder.paper;
    return office.all([&](const Document& one) {
        if (one.isDraft() || one.isReplaced || one.paper.drawing() == paper.drawing()) return false;
        if (paper.isOverview())
            return one.paper.submission() == paper.submission() &&
                   (one.paper.isForm() || one.paper.application == paper.application);
        return paper.isForm() && one.paper.application == paper.application;
    });
}

/// What somebody has selected for a command, and with that perhaps its folder, or what he has ticked.
struct Choice {
    PublishScope scope;
    Document selected;
    QList<Document> ticked;
};

std::optional<Choice> choose(Office& office, const Office::Fits& fits) {
    static const PublishScope scopes[] = {PublishScope::Single, PublishScope::Folder, PublishScope::Folder,
                                          PublishScope::Selected};
    const PublishScope scope = scopes[office.chance.below(4)];
    const auto selected = office.pick(fits);
    if (!selected) return {};
    Choice choice{scope, *selected, {}};
    glb_CurrentDoc = selected->record;
    office.say(sheetName(selected->record) + (scope == PublishScope::Folder ? " and its folder:" : ":"));
    if (scope != PublishScope::Selected) return choice;
    SubClearAllDeskDocs();
    for (int more = 1 + office.chance.below(3); more > 0; --more)
        if (const auto one = office.pick(fits); one && !choice.ticked.contains(*one)) {
            choice.ticked += *one;
            (void)AddRecToDesktop(one->record);
            SaveDeskDocMark(one->key(), true);
            office.say("ticks " + sheetName(one->record));
        }
    return choice;
}

bool isInForce(const Document& one) {
    return !one.isArchived() && !one.isDraft();
}

void publish(Office& office) {
    const auto choice = choose(office, isInForce);
    if (!choice) return;
    const auto& [scope, selected, ticked] = *choice;
    office.say("publishes that");
    QList<Document> meant = ticked.isEmpty() ? QList{selected} : ticked;
    if (scope == PublishScope::Folder) meant += folderOf(office, selected);
    meant.removeIf(std::not_fn(mayPublish));
    // What was put aside there isn't published again with the rest, nor what the others may not see.
    const auto isRestricted = [&](const Document& one) {
        const QString drawing = one.paper.drawing();
        return office.restricted.contains(drawing) && one.paper.revision >= office.restricted[drawing];
    };
    if (scope == PublishScope::Folder)
        meant.removeIf([&](const Document& one) {
            const bool staysOff = office.staysOff(one.paper) && !(one == selected);
            return one.isArchived() || staysOff || (isRestricted(one) && !isRestricted(selected));
        });
    const auto isPrivateInCase = [&](const Document& one) {
        const Paper form{one.paper.application, "Application form"};
        return isRestricted(one) && !office.restricted.contains(form.drawing());
    };
    if (!ticked.isEmpty() && !std::ranges::all_of(ticked, isRestricted)) meant.removeIf(isPrivateInCase);
    // Who means a paper that isn't finished selects that alone.
    meant.removeIf([&](const Document& one) {
        const bool isAlone = ticked.isEmpty() ? one == selected : ticked.size() == 1;
        return statusOf(one.record) == Status::InWork && !isAlone;
    });
    (void)subSetPrivacy(scope, true);
    subPublishDocs(scope, false);
    for (const Document& one : std::as_const(meant)) {
        const auto wasTold = [&](const QString& text) {
            return office.officer.wasTold(one.record.DWGNO + text.arg(one.record.SHEETNO));
        };
        office.setOff(one.paper, false);
        if (!fnIsDocPublishable(one.key())) office.blame("Not allowed: " + sheetName(one.record));
        const QString reference = office.references.value(one.paper.application);
        // A closed application speaks for nothing new, and the person is told.
        const bool isClosed =
            office.isClosed(one.paper.application) && wasTold(" Sht.%1 Could not be published");
        if (!reference.isEmpty() && !isClosed && !wasTold(" Sht. %1 was to be taken off"))
            office.publish(one.paper, reference);
    }
}

void withdraw(Office& office) {
    // Who selects a replaced revision means that one alone.
    const auto choice = choose(office, [](const Document& one) { return !one.isDraft() && !one.isReplaced; });
    if (!choice) return;
    const auto& [scope, selected, ticked] = *choice;
    office.say("takes that off the web site");
    subPublishDocs(scope, true);
    const Paper& paper = selected.paper;
    const bool isOfAll = paper.application.endsWith("/0");
    // Beside two forms, one of our letters doesn't tell which is meant.
    const bool isAlone = scope != PublishScope::Folder ||
                         (isOfAll && !paper.isOverview() &&
                          office.officer.wasTold(selected.record.DWGNO + " Sht.01 Could not"));
    const auto isMeant = [&](const Paper& other) {
        if (!ticked.isEmpty())
            return std::ranges::any_of(ticked,
                                       [&](const Document& one) { return one.paper.text() == other.text(); });
        if (isAlone) return other.text() == paper.text();
        return isOfAll ? other.submission() == paper.submission() : other.application == paper.application;
    };
    for (const Document& one : office.all([&](const Document& each) { return isMeant(each.paper); })) {
        const bool isAsked =
            !office.officer.wasTold(one.record.DWGNO + " Sht." + one.record.SHEETNO + " Could not");
        if (mayPublish(one)) {
            office.unpublish(one.paper);
            office.withdrawnToday += one.paper.text();
            if (isAlone && isAsked) office.setOff(one.paper, true);
            // With the whole application, its form isn't put aside any more.
            const DocRecord holder = paper.isOverview() ? selected.record : formOf(selected.record);
            if (!isAlone && one.key() == GetDocKey(holder)) office.setOff(one.paper, false);
        } else if (office.published.contains(one.paper.text()) &&
                   !office.officer.wasTold("somebody with other rights") &&
                   !office.officer.wasTold("do not have the rights"))
            office.blame("Nobody is told that it stays public: " + sheetName(one.record));
    }
}

/// What waits to be published isn't any more. What is public stays so until somebody withdraws it.
void prevent(Office& office) {
    const auto selected = office.pick(isInForce);
    if (!selected) return;
    glb_CurrentDoc = selected->record;
    office.say("lets nobody publish " + sheetName(selected->record));
    (void)subSetPrivacy(PublishScope::Single, false);
    office.takeBackRequest(selected->paper);
}

void passNight(Office& office) {
    office.say("the web site is brought up to date");
    office.passNight();
}

}  // namespace

QList<Deed> deedsOnWebSite() {
    return {{"publish", 16, publish},
            {"withdraw", 10, withdraw},
            {"prevent", 2, prevent},
            {"night", 5, passNight}};
}

}  // namespace authority
