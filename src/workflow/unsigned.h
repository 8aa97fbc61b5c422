#pragma once

#include "docfiles/services.h"

namespace workflow {

class Unsigned : public UnsignedNotes {
public:
    void leave(const DocKey& key) override;
};

}  // namespace workflow
