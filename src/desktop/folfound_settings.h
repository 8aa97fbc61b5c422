#pragma once

/// What the desktop window keeps on this workstation between runs, beside the user's settings in the
/// database.
struct FolfoundSettings {
    /// The width of the document number's column in twips; 0 fits it to its contents.
    int documentColumn = 0;
    bool showRootFolder = true;
    bool searchMain = true, searchArchive = false, searchScanned = false;
    int tray = 0;
    bool maximised = true;  ///< the first time there is no place to come back to

    bool operator==(const FolfoundSettings&) const = default;
};
extern FolfoundSettings glb_FolfoundSettings;

void subLoadFormSettings();
void subSaveFormSettings();
