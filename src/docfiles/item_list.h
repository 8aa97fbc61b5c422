#pragma once

#include "foundation/doc_key.h"

/// Whether a working set gets the list of its drawing's equipment items. No setting turns this on.
inline bool glb_blnItemList = false;

/// The equipment register's share of a working set (see foundation/provided.h).
class ItemListFile {
public:
    virtual ~ItemListFile() = default;
    virtual void WriteItemListFile(const DocKey& drawing) = 0;
};
