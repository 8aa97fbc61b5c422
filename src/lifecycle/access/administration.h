#pragma once

#include <QString>

/// The programs that administer the system, and where people find help. The programs are installed apart from
/// this one; each call returns when its program has ended.

void runGeneralSetup();
void runPartsMaintenance();
/// The databases are closed meanwhile.
void runDatabaseUtilities();
void runReports();

/// In the workstation's PDF reader; without one, through the callback.
void openUserGuide(void (*view)(const QString& path));
void openSupportForum();
void openConsultationService();
