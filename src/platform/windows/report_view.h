#pragma once

#include <QPrinter>
#include <QWidget>

#include "platform/report/document.h"

class ChoiceBox;
class QLabel;
class QSpinBox;
class ReportPages;
class ToolBar;

/// Shows a report as it will be printed, and prints it.
class ReportView : public QWidget {
    Q_OBJECT

public:
    explicit ReportView(const QString& name, QWidget* parent = nullptr);

    void setDocument(const report::Document& document);
    /// An empty one until a report has been set.
    [[nodiscard]] const report::Document& document() const { return m_document; }
    [[nodiscard]] ReportPages& pages() const { return *m_pages; }

    /// Asks the user for printer and pages with the system's dialog. False when cancelled or not printed.
    bool print();

private:
    void addTools();
    void showPage();
    void showZoom();
    void zoomTyped();
    void run(const QString& key);

    report::Document m_document;
    ToolBar* m_tools;
    QSpinBox* m_page;
    QLabel* m_count;
    ChoiceBox* m_zoom;
    ReportPages* m_pages;
};

/// Prints the pages that the printer was set to; on other paper than the report's it is laid out anew.
/// False when the printer can't be used.
[[nodiscard]] bool printReport(const report::Document& document, QPrinter& printer);

/// New reports get the paper of the system's default printer.
void useDefaultPrintersPaper();
