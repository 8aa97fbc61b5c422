#pragma once

#include "register/doc_record.h"

/// What all revisions of a drawing have in common, such as their title, type and project.

void takeOver(DocRecord& incoming, const DocRecord& archived);

/// What a sender hasn't said of a document, such as its type and project, is taken from our latest revision
/// of it, if the person may know of that. Whether the title is ours.
bool describeByOurs(DocRecord& incoming);

/// Gives back what was taken from our drawing of an earlier number: in its place comes what the sender says.
void forgetOurs(DocRecord& incoming, const DocRecord& underEarlierNumber, const DocRecord& sent);
