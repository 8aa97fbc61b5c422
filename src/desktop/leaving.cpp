#include "desktop/leaving.h"

#include "docfiles/state.h"
#include "platform/ask/ask.h"
#include "startup/state.h"

bool allCheckedIn() {
    if (glb_intEditSessions <= 0) return true;
    ask::message("You need to check in any open documents first", ask::Icon::Critical);
    return false;
}

bool viewersMayRunOn() {
    QStringList files = glb_ViewedFiles;
    files.removeDuplicates();
    return files.isEmpty() ||
           ask::confirmed(
               "These are still open in other programs:\r\n" + files.join("\r\n") +
                   "\r\n\r\nClose them there first: once Vellumark has ended, saving there changes "
                   "the documents themselves.\r\n\r\nLeave Vellumark all the same ?",
               ask::Icon::Exclamation, ask::productName, 2);
}

bool confirmExit() {
    const QString& start = glb_strSwitch;
    if (start.isEmpty()) return ask::confirmed("Are you sure you wish to leave Vellumark");
    QString question = "The application you were in required you to return a document, exit ?";
    if (start == "/NEW")
        question = "The application you were in required a new document to be created, Exit ?";
    else if (start == "/OPEN")
        question = "The application you were in required you to select a document to open, Exit ?";
    else if (start == "/MERGE" || start == "/REF")
        question = "The application you were in required a document to be referenced/Merged, Exit ?";
    return ask::confirmed(question, ask::Icon::Question, "Confirm Exit");
}
