#include "platform/windows/report_view.h"

#include <QLabel>
#include <QLineEdit>
#include <QPrintDialog>
#include <QPrinterInfo>
#include <QSpinBox>
#include <QVBoxLayout>

#include "platform/ask/ask.h"
#include "platform/ask/saving.h"
#include "platform/files/files.h"
#include "platform/report/pages.h"
#include "platform/values/failure.h"
#include "platform/wait/busy.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/printed_file.h"
#include "platform/windows/report_pages.h"
#include "platform/windows/tool_bar.h"

namespace {

const QString pageWidth = QStringLiteral("Page Width");
const QString wholePage = QStringLiteral("Whole Page");

bool samePaper(const QPageLayout& one, const QPageLayout& other) {
    return one.pageSize().isEquivalentTo(other.pageSize()) && one.orientation() == other.orientation();
}

}  // namespace

ReportView::ReportView(const QString& name, QWidget* parent)
    : QWidget(parent),
      m_tools(new ToolBar("ReportTools")),
      m_page(new QSpinBox),
      m_count(new QLabel),
      m_zoom(new ChoiceBox("ReportZoom")),
      m_pages(new ReportPages) {
    setObjectName(name);
    addTools();
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_tools);
    layout->addWidget(m_pages, 1);
    setFocusProxy(m_pages);

    connect(m_tools, &ToolBar::clicked, this, &ReportView::run);
    connect(m_page, &QSpinBox::valueChanged, this, [this](int page) { m_pages->goTo(page - 1); });
    connect(m_zoom, &ChoiceBox::chosen, this, &ReportView::zoomTyped);
    connect(m_zoom->lineEdit(), &QLineEdit::returnPressed, this, &ReportView::zoomTyped);
    connect(m_pages, &ReportPages::pageChanged, this, &ReportView::showPage);
    connect(m_pages, &ReportPages::zoomChanged, this, &ReportView::showZoom);
    showZoom();
}

void ReportView::addTools() {
    m_page->setObjectName("ReportPage");
    m_page->setAccessibleName("Page");
    m_page->setButtonSymbols(QSpinBox::NoButtons);
    m_page->setKeyboardTracking(false);
    m_page->setAlignment(Qt::AlignRight);
    m_zoom->setAccessibleName("Zoom");
    m_zoom->setItems({pageWidth, wholePage, "50%", "75%", "100%", "125%", "150%", "200%", "400%"});

    m_tools->setAccessibleName("Report");
    const auto shortcuts = [](Entry& button, const QString& toolTip, const QList<QKeySequence>& keys) {
        button.setToolTip(toolTip);
        button.action()->setShortcuts(keys);
    };
    shortcuts(m_tools->add({"PRINT", "Print"}), "Print (Ctrl+P)", {Qt::CTRL | Qt::Key_P});
    m_tools->add({.kind = ToolItem::Kind::Line});
    m_tools->addAll({{"FIRST", "First Page"}, {"PREVIOUS", "Previous Page"}});
    m_tools->addPanel("PAGE", m_page);
    m_tools->addPanel("COUNT", m_count);
    m_tools->addAll({{"NEXT", "Next Page"}, {"LAST", "Last Page"}});
    m_tools->add({.kind = ToolItem::Kind::Line});
    shortcuts(m_tools->add({"ZOOMOUT", "Zoom Out", ToolItem::Kind::Button, "REMOVE"}), "Zoom Out (Ctrl+-)",
              {Qt::CTRL | Qt::Key_Minus});
    m_tools->addPanel("ZOOM", m_zoom);
    shortcuts(m_tools->add({"ZOOMIN", "Zoom In", ToolItem::Kind::Button, "ADD"}), "Zoom In (Ctrl++)",
              {Qt::CTRL | Qt::Key_Plus, Qt::CTRL | Qt::Key_Equal});
    m_tools->add({"CONTINUOUS", "Pages One Below the Other", ToolItem::Kind::TwoState}).setTicked(true);
}

void ReportView::setDocument(const report::Document& document) {
    m_document = document;
    m_pages->setDocument(document);
    const QSignalBlocker quiet(m_page);
    m_page->setRange(1, m_pages->pages()->count());
    m_count->setText(QStringLiteral(" of %1 ").arg(m_pages->pages()->count()));
    showPage();
}

void ReportView::showPage() {
    const int page = m_pages->page();
    const int last = m_pages->pages()->count() - 1;
    const QSignalBlocker quiet(m_page);
    m_page->setValue(page + 1);
    for (const char* key : {"FIRST", "PREVIOUS"}) (*m_tools)[key].setEnabled(page > 0);
    for (const char* key : {"NEXT", "LAST"}) (*m_tools)[key].setEnabled(page < last);
}

void ReportView::showZoom() {
    switch (m_pages->fit()) {
        case ReportPages::Fit::Width:
            return m_zoom->setText(pageWidth);
        case ReportPages::Fit::Page:
            return m_zoom->setText(wholePage);
        case ReportPages::Fit::None:
            m_zoom->setText(QStringLiteral("%1%").arg(m_pages->zoom()));
    }
}

void ReportView::zoomTyped() {
    QString text = m_zoom->text();
    if (text == pageWidth) return m_pages->setFit(ReportPages::Fit::Width);
    if (text == wholePage) return m_pages->setFit(ReportPages::Fit::Page);
    const int percent = text.remove(u'%').trimmed().toInt();
    if (percent > 0) m_pages->setZoom(percent);
    showZoom();
}

void ReportView::run(const QString& key) {
    if (key == "PRINT") print();
    if (key == "FIRST") m_pages->goTo(0);
    if (key == "PREVIOUS") m_pages->goTo(m_pages->page() - 1);
    if (key == "NEXT") m_pages->goTo(m_pages->page() + 1);
    if (key == "LAST") m_pages->goTo(m_pages->pages()->count() - 1);
    if (key == "ZOOMIN") m_pages->zoomIn();
    if (key == "ZOOMOUT") m_pages->zoomOut();
    if (key == "CONTINUOUS") m_pages->setContinuous((*m_tools)[key].ticked());
}

bool ReportView::print() {
    if (!m_pages->pages()) return false;
    QPrinter printer(QPrinter::HighResolution);
    printer.setDocName(m_document.title);
    printer.setPageLayout(m_document.page());
    QPrintDialog dialog(&printer, this);
    dialog.setOption(QAbstractPrintDialog::PrintPageRange);
    dialog.setOption(QAbstractPrintDialog::PrintCurrentPage);
    dialog.setMinMax(1, m_pages->pages()->count());
    const waits::Idle pointer;
    if (dialog.exec() != QDialog::Accepted) return false;
    const QString file = printer.outputFileName(),
                  against = file.isEmpty() ? QString() : ask::objectionToSaving(files::system(file));
    if (!against.isEmpty()) {
        ask::message(against, ask::Icon::Exclamation);
        return false;
    }
    if (printer.printRange() == QPrinter::CurrentPage) {
        printer.setFromTo(m_pages->page() + 1, m_pages->page() + 1);
    }
    if (printReport(m_document, printer)) return true;
    ask::message(QStringLiteral("The report could not be printed on \"%1\".").arg(printer.printerName()),
                 ask::Icon::Exclamation);
    return false;
}

bool printReport(const report::Document& document, QPrinter& printer) {
    const PrintedFile file(printer);
    report::Document printed = document;
    if (!samePaper(document.page(), printer.pageLayout())) {
        printed.setPaper(printer.pageLayout().pageSize(), printer.pageLayout().orientation());
    }
    const report::Pages pages(printed);
    printer.setFullPage(true);
    const int first = printer.fromPage() > 0 ? printer.fromPage() - 1 : 0;
    const int last = printer.toPage() > 0 ? std::min(printer.toPage(), pages.count()) - 1 : pages.count() - 1;
    QPainter painter;
    if (first > last || !painter.begin(&printer)) return false;
    for (int page = first; page <= last; ++page) {
        if (page > first && !printer.newPage()) return false;
        painter.save();
        painter.scale(printer.resolution() / 1440.0, printer.resolution() / 1440.0);
        pages.paint(painter, page);
        painter.restore();
    }
    if (!painter.end()) return false;
    if (file.name().isEmpty()) return isJobTaken();
    try {
        file.store(file.name());
    } catch (const Failure&) {
        return false;
    }
    return true;
}

void useDefaultPrintersPaper() {
    report::paperFrom([] { return QPrinterInfo::defaultPrinter().defaultPageSize(); });
}
