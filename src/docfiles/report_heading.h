#pragma once

#include "platform/report/document.h"
#include "register/doc_record.h"

/// Begins a report about a document: the company and the title, then its number, the date, its revision and
/// its sheet. The header stands at the top of every page.
[[nodiscard]] report::Document reportAbout(const DocRecord& document, const QString& header,
                                           const QString& title);
