#pragma once

#include <QSet>
#include <utility>

#include "register/doc_record.h"

/// The document of the edit session that was interrupted, or that another program started this one for; empty
/// when there is none.
extern DocRecord glb_RecoverDoc;

/// Documents that a person has open for editing, each in a program that this one waits for.
extern qint16 glb_intEditSessions;
/// Files of documents that aren't in force, each as often as another program shows it that this one watches.
extern QStringList glb_ViewedFiles;

/// Names of applications, in capitals, with the types of files that the person trusts them with although this
/// workstation hasn't set them up for these.
extern QSet<std::pair<QString, QString>> glb_TrustedApplications;
