#include "parts/windows/folwused.h"

#include <QScopeGuard>
#include <QShortcut>
#include <QVBoxLayout>

#include "docfiles/kept_reports.h"
#include "docfiles/report_heading.h"
#include "docfiles/windows/frm_printer.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "parts/parts_desk.h"
#include "parts/where_used.h"
#include "platform/windows/banner.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/report_grid.h"
#include "platform/windows/tool_bar.h"
#include "register/read.h"

namespace {

struct Listing {
    ReportStyle style;
    QString picture;
    DocRecord document;  ///< without a number for a part that has no drawing
    QString partNo;      ///< where the report is about a part
    QList<QStringList> rows;
    QString headings = "<Dwgno|<Sht|<Partno";
    QString path;
};

class Folwused : public Form {
public:
    Folwused() : Form("Folwused"), m_grid(new Grid("Whereusedgrid")) {
        setWindowTitle("Vellumark - File Properties");
        auto* tools = new ToolBar("Toolbar1");
        tools->addAll({{.key = "PRINT", .toolTip = "Print Current Report", .caption = "Print"},
                       {.key = "EXIT", .toolTip = "Leave the report", .caption = "Close"}});
        addToolBar(tools);
        connect(tools, &ToolBar::clicked, this, [this](const QString& key) {
            if (key == "EXIT") return void(unload());
            attempt("PrintReport:", [this] { PrintReport(); });
        });
        new QShortcut(QKeySequence::Cancel, this, [this] { unload(); });
        resize(640, 440);
    }

    void present(QWidget* owner, const Listing& listing) {
        m_listing = listing;
        const DocKey document = GetDocKey(listing.document);
        auto* banner = new Banner(listing.style.title, listing.picture);
        banner->setObjectName("DetailBanner");
        auto* fields = new FieldPanel(2);
        fields->add<ShownText>("Fdwgno", "Dwg No")->setText(document.DWGNO);
        fields->add<ShownText>("Fsheetno", "Sht")->setText(document.SHEETNO);
        if (!listing.partNo.isEmpty())
            fields->add<ShownText>("Fpartno", "Report For Part", true)->setText(listing.partNo);
        if (!listing.path.isEmpty())
            fields->add<ShownText>("lblFilePath", "File Path (no ext)", true)->setText(listing.path);
        m_grid->setAccessibleName(listing.style.title);
        m_grid->setFormatText(listing.headings);
        for (const QStringList& row : listing.rows) m_grid->addRow(row);
        m_grid->fitColumns(0, -1, 24);
        m_grid->setStretchColumn(m_grid->columnCount() - 1);

        setCentralWidget(new QWidget);
        auto* rows = new QVBoxLayout(centralWidget());
        rows->setContentsMargins({});
        rows->setSpacing(0);
        rows->addWidget(banner);
        rows->addWidget(fields);
        rows->addWidget(m_grid, 1);
        m_grid->setFocus();
        CentreForm(*this);
        showAndWait(owner);
    }

private:
    void PrintReport() {
        const ReportStyle& style = m_listing.style;
        const DocRecord& document = m_listing.document;
        report::Document pages = reportAbout(document, style.title, style.title);
        if (style.type == whereUsedStyle.type) {
            pages.fields("<+20%|<+80%;", {{"Report For Part", m_listing.partNo}});
            pages.paragraph();
        }
        pages.table(gridTable(*m_grid));
        const ReportSubject about{style.type, GetDocKey(document).DWGNO, style.sheet, document};
        writePrintFile(pages, about);
        ShowPreview(this, pages, about);
    }

    Grid* m_grid;
    Listing m_listing;
};

void show(QWidget* owner, const Listing& listing) {
    if (auto* earlier = Form::loaded<Folwused>()) earlier->unload();
    Form::of<Folwused>().present(owner, listing);
}

DocRecord drawingOf(const QString& partNo) {
    const DocKey drawing = visibleDrawingOf(partNo);
    if (drawing.DWGNO.isEmpty()) return {};
    return ReadRdb(drawing.DWGNO, drawing.SHEETNO, drawing.DBSOURCE).value_or(DocRecord());
}

QList<QStringList> searching(const QString& what, const std::function<QList<QStringList>()>& search) {
    Displaymes("Searching to see where " + what + " is used", "SEARCH");
    const auto done = qScopeGuard([] { Displaymes({}); });
    return search();
}

}  // namespace

void FindWhereused(QWidget* owner, const QString& partNo) {
    const QString part = fnSafeTrim(partNo);
    if (part.isEmpty()) return;
    attempt("FindWhereused:", [&] {
        const QList<QStringList> rows = searching(part, [&] { return whereUsed(part); });
        if (!rows.isEmpty()) return show(owner, {whereUsedStyle, "SHOWPARTS", drawingOf(part), part, rows});
        ask::message("There were no drawings found with\r\n" + part + "\r\nin their parts lists",
                     ask::Icon::Information, "No matching drawings");
    });
}

void FindWhereRefUsed(QWidget* owner, const DocRecord& document) {
    const auto [number, sheet, source] = GetDocKey(document);
    attempt("FindWhereRefUsed:", [&] {
        const QList<QStringList> rows =
            searching(number + " sht " + sheet, [&] { return whereReferenced(number, sheet); });
        if (!rows.isEmpty()) show(owner, {whereReferencedStyle, "SHOWREFS", document, {}, rows});
    });
}

void showFileCheck(QWidget* owner, const DocRecord& document, const QList<QStringList>& rows,
                   const QString& path) {
    show(owner, {fileCheckStyle, "CHECK", document, {}, rows, "<File Ext|<Comments|< File Size|", path});
}
