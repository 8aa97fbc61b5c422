#pragma once

#include <QColor>
#include <QList>
#include <QStringList>

/// What the site and the user have set up, read at the start of the program.

/// How a field of the document record is called, shown and filled in here: one row of FIELDS.
struct FieldDef {
    QString FieldName;  ///< the record's member; the revision legend is always REVDESCRIPTION
    QString FieldLabel;
    int Fieldlen = 0;
    bool FieldEnabled = false;
    QString FieldType;  ///< "SELECT" for a pick list
    bool FieldQsearch = false;
    QString Fieldtable;  ///< the table that holds the pick list's entries
    int FieldOrder = 0;
    QString FieldDispType;  ///< MAIN or FILE: the group it is shown in
    bool FieldRequired = false;
};
extern QList<FieldDef> glb_FieldDefs;  ///< in their order

/// The site's switches and words: the one row of SERVERSETTINGS.
struct ServerSettingsRecord {
    bool WORKFLOW = false, PartsEnabled = false, Owners = false, RealNames = false;
    bool MultiEdit = false;      ///< the desktop stays usable during an edit session
    bool ViewWhileEdit = false;  ///< and so do the databases
    bool WindowsLogin = false, ProjectSecurity = false, DocumentSecurity = false;
    bool Developmentrevisions = false, MapDwgToPartno = false, MapShortDwgToPartno = false,
         NamedPlots = false;
    bool ApprovalRequiresChange = false;
    QString InternalDocFormat;  ///< of reports: HTML or HTM, RTF, PDF
    QString ReportExt;          ///< the extension that goes with it
    QString ChangeRequestWorkPath, TransMittalDoc;
    QString TransPrefix, MailPrefix, ChangeReqPrefix, ChangeNotePrefix, IssuePrefix, ScanPrefix;
    /// The sheets under which reports are registered.
    QString partslistsheet, distlistsheet, histlistsheet, inspsheet, revnotesheet;
};
extern ServerSettingsRecord glb_ServerSettings;

/// What the user likes on the desktop: a row of USERSETTINGS. Colours are those of rows below a document.
struct UserDeskSettings {
    int Truncate = 25;  ///< rows a list loads without asking
    int Recent = 25;
    int PartsDeep = 2;
    bool ReplaceDesktop = true;  ///< a search replaces the list
    bool AutoView = true, simpledesktop = false;
    bool ToolMain = true, ToolKey = true, ToolUser = true, ToolUtility = true, ToolOther = true;
    bool ShowParts = false, Showrefs = false, showfolders = false, showwhereused = false,
         showwhereref = false;
    QColor PartColour{255, 128, 128}, RefColour{255, 128, 255}, FolderColour{128, 128, 255};
    QColor WhereUsedColour{255, 255, 128}, WhereRefColour{128, 255, 128};
    QColor EditColour{128, 255, 128}, RequiredColour{255, 128, 128};
    QString defaultpartslist = QStringLiteral("DEFAULT");
    QString Tray1name, Tray2name, Tray3name, Trayrecent;  ///< captions; empty: the usual ones
};
extern UserDeskSettings glb_UserDeskSettings;

extern QStringList glb_RegisterNames;  ///< of drawing registers, in order
extern QString glb_strPrintFile;       ///< where a report is written before it is saved
extern QString glb_strCompany;

/// The document fields that say which application a document belongs to: the submission id, and the reference
/// of the back office. Empty when the site has none.
extern QString glb_strSubIDField, glb_strBcIDField;
