#pragma once

#include "docfiles/kept_reports.h"
#include "register/doc_record.h"

/// The reports of the detail panel: each puts a heading about the document above the list of its tab.
struct DetailReport {
    report::Document pages;
    ReportSubject about;
};

[[nodiscard]] DetailReport partsListReport(const DocRecord& document, const report::Table& list);
[[nodiscard]] DetailReport historyReport(const DocRecord& document, const report::Table& list);
// These two first ask for a message to print with the list.
[[nodiscard]] DetailReport distributionReport(const DocRecord& document, const report::Table& list);
[[nodiscard]] DetailReport activityReport(const DocRecord& document, const report::Table& list);

/// The inspections of an equipment item, six cells each.
[[nodiscard]] DetailReport itemHistoryReport(const QString& item, const QString& description,
                                             const QList<QStringList>& inspections);
/// Any list of the desktop, with the time at which it was printed.
[[nodiscard]] DetailReport quickReport(const report::Table& list);
