#pragma once

#include "platform/report/document.h"
#include "register/state.h"

/// Reports about a document, and how they are kept: as a file somewhere, or as another sheet of that
/// document.

struct ReportSubject {
    QString style;  ///< what kind of report it is: "Parts List"
    QString DWGNO;
    QString SHEETNO;  ///< the sheet under which such reports are registered
    /// The document that it is about. Another may be selected when the report is kept.
    DocRecord document = glb_CurrentDoc;
};

/// Saves the report in the site's format. Gives the file's path; empty when the user cancelled.
[[nodiscard]] QString SavePreview(const report::Document& report, const ReportSubject& about);

/// Registers the report and files it in the document's folder. An earlier one is replaced when the user
/// agrees.
void RegisterPreview(const report::Document& report, const ReportSubject& subject);

/// Leaves a report about a document in the workstation's print file, unless the site's format is PDF.
void writePrintFile(const report::Document& report, const ReportSubject& about);
