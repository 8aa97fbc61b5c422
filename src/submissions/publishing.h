#pragma once

/// Publishing takes two steps: a document is marked as publishable, and then the submission server is asked
/// to publish it or to take it off again. These commands test the rights and report their own failures.

enum class PublishScope {
    Single,    ///< the current document
    Selected,  ///< the ticked documents of the tray
    Folder     ///< the entries of the current document, and then itself
};
/// Marks or unmarks the documents. False when the user may not.
bool subSetPrivacy(PublishScope scope, bool allow);
/// Asks the submission server. False when that could be done for none of them.
bool subPublishDocs(PublishScope scope, bool unpublish);
