#include "foundation/status_line.h"

namespace {
StatusLine* present = nullptr;
}

void statusLineIs(StatusLine* line) {
    present = line;
}

StatusLine* statusLine() {
    return present;
}
