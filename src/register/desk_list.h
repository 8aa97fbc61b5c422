#pragma once

#include "foundation/doc_key.h"
#include "foundation/provided.h"
#include "register/doc_record.h"

/// The list of documents on the desktop, as far as work in the subsystems below changes what it shows. While
/// the window isn't open nothing happens.
class DeskList {
public:
    virtual ~DeskList() = default;
    virtual void refresh(const DocRecord& document, const DocKey& before) = 0;
    virtual void takeOut(const DocKey& document) = 0;
};

/// Shows a document as it is now. One that isn't in the list yet comes to its end; the tray that is shown
/// keeps only what is added to it as well. One that had another number before is shown where that stood.
void RefreshDesktopRow(const DocRecord& document, const DocKey& before = {});
/// For a document that is no longer there. It stays in the trays until they are loaded.
void RemoveDeskGridRow(const DocKey& document);
