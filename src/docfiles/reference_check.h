#pragma once

#include "register/doc_record.h"

/// Whether a drawing may be issued without a further question: its references have been issued. Each one
/// that has not is reported. References of which none can be found count as not issued.
[[nodiscard]] bool CheckRefs2k(const DocRecord& document);
