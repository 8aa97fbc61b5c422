#pragma once

#include "lifecycle/import/check.h"

/// What a person is told of a file whose revision isn't plainly the next one of ours.

/// The sender's revision may get another legend here, and then all that follow it do.
void tellOtherLegend(ImportStatus& status, const DocRecord& latest, const DocRecord& incoming);

/// Senders also send an old revision by mistake. One that is archived here has this very file then, whatever
/// its name tells.
void tellThatItIsOlder(ImportStatus& status, const DocRecord& later, const DocRecord& incoming,
                       bool isArchived);
/// Nobody can tell the order of P02 and C01 but the office that has drawn them.
void tellThatItMayBeOlder(ImportStatus& status, const DocRecord& latest, const DocRecord& incoming);
/// Of a sender who left out B, his C is B here. His B may come after all.
void tellThatOursCameLater(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);
