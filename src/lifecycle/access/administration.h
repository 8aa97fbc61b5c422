#pragma once

/// The programs that administer the system, and where people find help. The programs are installed apart from
/// this one; each call returns when its program has ended.

void runGeneralSetup();
void runPartsMaintenance();
/// The databases are closed meanwhile.
void runDatabaseUtilities();
void runReports();

void openUserGuide();
void openSupportForum();
void openConsultationService();
