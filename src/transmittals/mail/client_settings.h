#pragma once

#include <QString>

/// How this workstation talks to the mail system: MAILCLIENT.INI in the local folder. Texts are in capitals.

extern QString glb_strInternetMail;  ///< the template that an address is written into
extern bool glb_blnSmtp;             ///< addresses are written with "SMTP:" in front
extern QString glb_strNameStyle;     ///< DUPLICATE: a recipient is named by its address
/// Commands that run before a log-on to the submissions, tracking or information profile.
extern QString glb_strSubInit, glb_strTrackInit, glb_strInfoInit;

// The file is shared with other programs of the system. These settings have no effect in this one.
extern QString glb_strMailClientName;
extern double glb_dblAttachLongNameTag, glb_dblSenderEmailTag;
extern qint16 glb_intFirstMail;
extern bool glb_blnHideSpooler, glb_blnCheckSpooler, glb_blnSingleProfile, glb_blnUniqueGuid;
extern bool glb_blnVerbose, glb_blnLogFiles, glb_blnDelete, glb_blnFileMessages, glb_blnRunDelivery;

/// Reads lines such as "[SMTP]=TRUE". A value that makes no sense leaves the default; nothing is reported.
void LoadMailClientSettings();
