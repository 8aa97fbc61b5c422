#pragma once

#include <QString>

/// The workstation's file and the small files beside it, which remember where things lie, who worked here
/// last and how the desktop was left.

/// The values of the workstation file, in its order.
struct LocalCfg {
    QString local, central, data, productType, temp, removableDrive, databaseKind;
};

/// Reads the workstation file (a first start writes one), opens the databases and reads the small files. A
/// failure has been told to the person when it ends the program.
void ReadWorkstationConfig();

/// The file itself: FOLPATW.CFG on drive C, or where the environment variables FOLDISK and FOLNUM say.
[[nodiscard]] QString localCfgFile();
void CreateDefaultLocalCfg();
void SaveLocalCfg(const LocalCfg& config);

/// The place and panes of the desktop window, in glb_ScreenLayout; what is not sensible takes its default.
void ReadScreenLayout();
void SaveScreenLayout();

/// The drive or share that holds the central folder, as the data set remembers it.
void ReadTreeRootDrive();

/// The user of the running desktop, in capitals.
void WriteUserFile();
[[nodiscard]] QString ReadCurrentUserFile();
void RemoveCurrentUserFile();
/// The user whose desktop ended last.
void WriteLastUserFile();

/// How far the viewer refines pictures, as this workstation has it set; empty when it doesn't.
[[nodiscard]] QString ReadImageRefineSetting();
