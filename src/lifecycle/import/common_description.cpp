#include "lifecycle/import/common_description.h"

#include "foundation/text.h"
#include "lifecycle/import/counterparts.h"
#include "startup/access_rights.h"

namespace {

/// What all revisions of a drawing have in common.
constexpr QString DocRecord::*description[] = {
    &DocRecord::CUSTOMER, &DocRecord::DRGTYPE, &DocRecord::VMUSER1,         &DocRecord::VMUSER2,
    &DocRecord::VMUSER3,  &DocRecord::VMUSER4, &DocRecord::VMUSER5,         &DocRecord::VMUSER6,
    &DocRecord::VMUSER7,  &DocRecord::VMUSER8, &DocRecord::VMUSER9,         &DocRecord::VMUSER10,
    &DocRecord::NOTES,    &DocRecord::PARTNO,  &DocRecord::DRAWINGREGISTER, &DocRecord::SCALE,
    &DocRecord::TITLE,    &DocRecord::PROJECT};

}  // namespace

void takeOver(DocRecord& incoming, const DocRecord& archived) {
    for (const auto member : description) incoming.*member = archived.*member;
    incoming.USE = "NO";
}

bool describeByOurs(DocRecord& incoming) {
    const auto ours = latestRevisionOf(incoming);
    if (!ours || !mayKnowOf(*ours)) return false;
    const bool hasTitle = !fnSafeTrim(incoming.TITLE).isEmpty();
    for (const auto member : description)
        if (fnSafeTrim(incoming.*member).isEmpty()) incoming.*member = (*ours).*member;
    return !hasTitle && !fnSafeTrim(incoming.TITLE).isEmpty();
}

void forgetOurs(DocRecord& incoming, const DocRecord& underEarlierNumber, const DocRecord& sent) {
    const auto ours = latestRevisionOf(underEarlierNumber);
    if (!ours || !mayKnowOf(*ours)) return;
    for (const auto member : description)
        if (const QString value = fnSafeTrim((*ours).*member);
            !value.isEmpty() && fnSafeTrim(incoming.*member) == value)
            incoming.*member = sent.*member;
}
