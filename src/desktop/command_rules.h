#pragma once

#include "desktop/command_state.h"

/// The rules that the desktop's commands are added with, and the tests to make further ones from:
///     commands.add({"issuepull", desk::rules::issue, issueDocument, desk::Command::Needs::Document});
///     const desk::Rule mine{.visible = [](desk::Facts now) { return now.rights.Super; }, .enabled =
///     desk::selected};
namespace desk {

bool always(Facts now);
bool selected(Facts now);
/// The desk that is shown lists documents, not parts or equipment items.
bool onDocumentDesk(Facts now);
/// It is one of the trays that people fill themselves.
bool onTray(Facts now);
/// The site keeps parts and the user may see them.
bool seesParts(Facts now);

namespace rules {

extern const Rule always;          ///< for everybody, at any time
extern const Rule withDocument;    ///< enabled while a document is selected
extern const Rule onTray;          ///< enabled on the trays that people fill
extern const Rule onDocumentDesk;  ///< enabled on every desk of documents
extern const Rule parts;           ///< shown to those who see parts

// Create
extern const Rule basedOnSelected;  ///< Sheet, New Doc Based On
extern const Rule editsSelected;    ///< Draft File, Create Folder
extern const Rule newPart;

// Document, Access
extern const Rule edit, view, rapidView, properties, allowPublish, trustees, takeOffline, bringOnline;

// Search
extern const Rule findByPartNumber, previousVersions;

// Issue Control
extern const Rule approve, issue, release, deleteChange;

// Utility
extern const Rule reports;

// Sub-items
extern const Rule whereUsedSwitch, referencesSwitch;

}  // namespace rules
}  // namespace desk
