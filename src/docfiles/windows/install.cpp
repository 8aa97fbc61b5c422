#include "docfiles/windows/install.h"

#include "docfiles/windows/frm_numbering.h"
#include "foundation/provided.h"

void installDocFiles(Providers& providers) {
    providers.provide<NumberingWindow, NumberingForm>();
}
