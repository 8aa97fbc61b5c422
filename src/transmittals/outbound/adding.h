#pragma once

#include "transmittals/outbound/outbound_transmittal.h"

class StatusLine;

/// Ways to put documents on a transmittal. One that is in no register, or that the person may not know of, is
/// passed over without a word.

/// False when none is selected, or when it has gone or has no file, which the person is told.
bool addCurrentDocument(OutboundTransmittal& transmittal);

/// The documents that are ticked on the desk, or all of them. One without a file is refused with a warning.
void subAddSelectedDocs(OutboundTransmittal& transmittal, StatusLine& status);
void subAddDesktopDocs(OutboundTransmittal& transmittal, StatusLine& status);

/// For each document that is there: what it refers to, what lies in the same folders, what is filed under it.
enum class RelatedDocs { References, Folders, SubFolders };
void subAddRelatedDocs(OutboundTransmittal& transmittal, RelatedDocs kind);
