#include "register/document_state.h"

#include <QHash>
#include <limits>

#include "foundation/text.h"
#include "register/read.h"

namespace {

bool isOneOf(const DocRecord& document, Statuses statuses) {
    return statuses.testFlag(statusOf(document));
}

QString placeOf(const DocRecord& document) {
    return fnSafeTrim(document.ONLINE).toUpper();
}

/// A database that numbers its rows by itself gives higher numbers than a record can hold.
bool isMarked(const DocRecord& document) {
    return document.UI != 0 && document.UI != std::numeric_limits<qint16>::max();
}

}  // namespace

Status statusOf(const QString& issue) {
    static const QHash<QString, Status> words = {{"", Status::Unknown},
                                                 {"REGISTERED", Status::Registered},
                                                 {"ISSUED", Status::Issued},
                                                 {"ISSUED_", Status::IssuedUnderChange},
                                                 {"IN-WORKFLOW", Status::InWorkflow},
                                                 {"REJECTED", Status::Rejected},
                                                 {"RELEASED_FOR_CHANGE", Status::ReleasedForChange},
                                                 {"READY_FOR_REISSUE", Status::ReadyForReissue},
                                                 {"ARCHIVED", Status::Archived}};
    return words.value(fnSafeTrim(issue).toUpper(), Status::InWork);
}

Status statusOf(const DocRecord& document) {
    return statusOf(document.ISSUE);
}

bool isIssued(const DocRecord& document) {
    return isOneOf(document, Status::Issued | Status::IssuedUnderChange);
}

bool isUnderChange(const DocRecord& document) {
    return isOneOf(document, Status::ReleasedForChange | Status::ReadyForReissue);
}

bool isLockedByStatus(const DocRecord& document) {
    return isOneOf(document, Status::Issued | Status::IssuedUnderChange | Status::InWorkflow);
}

bool hasFixedStatus(const DocRecord& document) {
    return isLockedByStatus(document) || isOneOf(document, Status::Archived);
}

bool isInUse(const DocRecord& document) {
    const QString use = fnSafeTrim(document.USE);
    return !use.isEmpty() && !values::same(use, u"NO");
}

QString inUseText(const DocRecord& document) {
    return sheetName(document) + " is in use (" + fnSafeTrim(document.USE) + ')';
}

bool isFreeToOpen(const DocRecord& document) {
    return document.USE.trimmed().startsWith("NO", Qt::CaseInsensitive) || document.USE.contains(QChar(0));
}

bool isOffline(const DocRecord& document) {
    return placeOf(document) == u"OFFLINE";
}

bool isOnRemovableMedium(const DocRecord& document) {
    const QString place = placeOf(document);
    return place == u"REMOVABLE" || place == u"REMOVEABLE";
}

QString placeElsewhere(const DocRecord& document) {
    return fnSafeTrim(document.LOCATION) + " (" + fnSafeTrim(document.LOCATIONNOTE) + ')';
}

bool isCopiedOut(const DocRecord& document) {
    return placeOf(document) == u"REMOTE" && !values::same(fnSafeTrim(document.LOCATION), u"ONLINE");
}

bool isInWorkflow(const DocRecord& document) {
    return !fnSafeTrim(document.ACTIVEWFID).isEmpty();
}

bool isOwner(const QString& checked, const QString& user) {
    return fnSafeTrim(checked).toUpper() == fnSafeTrim(user).toUpper();
}

bool isInRegister(const DocRecord& document, QStringView source) {
    return registerKey(document.DBSOURCE) == source;
}

QString sheetName(const DocRecord& document) {
    return fnSafeTrim(document.DWGNO) + " Sht. " + fnSafeTrim(document.SHEETNO);
}

bool wereRegisteredTogether(const DocRecord& one, const DocRecord& other) {
    const bool haveOneMark = isMarked(one) && one.UI == other.UI;
    return haveOneMark || (one.DATE == other.DATE && !values::isUnset(one.DATE));
}

bool areMarkedApart(const DocRecord& one, const DocRecord& other) {
    return isMarked(one) && isMarked(other) && !wereRegisteredTogether(one, other);
}

QString objectionToAnother(const DocRecord& read, const DocRecord& now) {
    const QString before = fnSafeTrim(read.TITLE), title = fnSafeTrim(now.TITLE);
    const auto isAlike = [&] {
        // People correct a title, but nobody registers a document a second time. All that has come with one
        // delivery may have the same day, or no title of its own.
        const bool hasDate = read.DATE == now.DATE,
                   hasOrigin = fnSafeTrim(read.SEEDFILE) == fnSafeTrim(now.SEEDFILE);
        return (hasDate && hasOrigin) || ((hasDate || hasOrigin) && values::same(before, title));
    };
    if (isMarked(read) && isMarked(now) ? read.UI == now.UI : isAlike()) return {};
    return sheetName(now) + " is another document now: " + title + "\r\nThe one that was shown, " + before +
           ", has been replaced, deleted or renumbered meanwhile";
}
