#pragma once

#include "transmittals/outbound/outbound_transmittal.h"

class StatusLine;

/// A transmittal that goes to a folder of the consultation service instead of to people. Its To line is
/// "[PARLEY_FOLDER=" and the folder and "]".

/// Nothing for a To line that names people; an empty text for one that names no usable folder.
[[nodiscard]] std::optional<QString> parleyFolderOf(const QString& to);

/// A new transmittal of the desktop's current document, and perhaps of those filed under it, for a folder
/// that the person chooses.
void subCreateCopyToFolder(OutboundTransmittal& transmittal, bool withFiledDocuments);
/// Asks for the folder, makes it, and addresses the transmittal to it. One that has gone to people keeps its
/// record: the copy gets a number of its own. Reports its own failure.
void subSetCopyToFolder(OutboundTransmittal& transmittal);
/// Copies the documents' files into the folder of the To line, and marks those that have arrived.
void subCopyFilesToFolder(OutboundTransmittal& transmittal, StatusLine& status);
