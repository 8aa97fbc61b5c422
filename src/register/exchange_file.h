#pragma once

#include "register/doc_record.h"

/// The file in the workstation's folder through which a new document goes to the numbering program and comes
/// back with its number.

/// A file that can't be written is a Failure.
void WriteTalloxXml(const DocRecord& document);
/// What a new document must have and the file doesn't say gets its usual value. Without a file that is all
/// there is; one that can't be read is reported.
[[nodiscard]] DocRecord ReadTalloxXml();
/// False when the file has stayed.
[[nodiscard]] bool DeleteTalloxXml();
