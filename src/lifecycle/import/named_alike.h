#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Senders don't always name a drawing alike.

[[nodiscard]] QString mayBeRevisionOf(const DocRecord& ours);
struct Likeness {
    QString text;  ///< "May be a revision of A-101-B Sht. 01"
    DocRecord ours;
};
/// For a new document that only a person can tell from a revision of ours, by its number or the name under
/// which ours came. Whoever has typed a number knows better than that name. Empty where we have nothing like
/// it, or he may not know of that.
[[nodiscard]] Likeness likenessToOurs(const DocRecord& incoming, bool hasTypedNumber = false);
/// For a file that is added to an application: the latest document there whose file was called alike. One
/// of its type comes first: applicants send a plan as .DWG and .PDF. Their numbers don't tell, since an
/// application counts its documents.
[[nodiscard]] std::optional<DocRecord> namedAlikeIn(const DocKey& folder, const QString& file);
