#pragma once

#include <optional>

#include "register/doc_record.h"

/// Which of our documents an incoming one is a revision of. Senders write numbers in their own way.

/// The latest registered revision of the incoming document's number and sheet, which may be that very
/// document.
[[nodiscard]] std::optional<DocRecord> latestRevisionOf(const DocRecord& incoming);

/// Of that drawing, the registered revision of the incoming legend, where its number is written otherwise
/// than the sender's: what we have sent as A-104_01_C may be A-104/C here.
[[nodiscard]] std::optional<DocRecord> sameRevisionOf(const DocRecord& incoming, const DocRecord& latest);

/// Whether their numbers differ by the revision only. What is written otherwise may be another drawing.
[[nodiscard]] bool haveOneNumber(const DocRecord& one, const DocRecord& other);

/// Whether the sender's revision comes before ours. Where nobody can tell, it doesn't.
[[nodiscard]] bool isEarlier(const DocRecord& incoming, const DocRecord& registered);
