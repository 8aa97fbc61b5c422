#pragma once

#include <QString>

/// What every subsystem builds its paths and statements from. Start-up fills it.

// Folders, as the workstation file gives them (blanks included: trim before building a path).
extern QString glb_strLocalPath;    ///< of this workstation and user
extern QString glb_strCentralPath;  ///< shared by all workstations of the data set
extern QString glb_strDataPath;     ///< the data set's database files
extern QString glb_strTempPath;
extern QString glb_strProgPath;  ///< the running program's folder

// The data set's databases.
extern QString glb_strDbKind;      ///< ADOACCESS or ADOSQL
extern QString glb_strProvider;    ///< provider name or connection string
extern QString glb_strWildcard;    ///< many characters in a LIKE condition
extern QString glb_strWildChar;    ///< one character
extern QString glb_strDateDelim;   ///< around a date in a statement
extern QString glb_strDateFormat;  ///< of a date in a statement
