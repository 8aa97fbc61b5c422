#pragma once

#include "docfiles/kept_reports.h"

class QWidget;

/// Shows a report about a document as it will be printed, and returns when the user has closed it. From there
/// it can be printed, saved and registered.
void ShowPreview(QWidget* owner, const report::Document& report, const ReportSubject& about);
