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
#include "register/state.h"

namespace {

struct Listing {
    ReportStyle style;
    QString picture;
    DocKey document;
    QString partNo;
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
        m_style = listing.style;
        m_partNo = listing.partNo;
        auto* banner = new Banner(listing.style.title, listing.picture);
        banner->setObjectName("DetailBanner");
        auto* fields = new FieldPanel(2);
        fields->add<ShownText>("Fdwgno", "Dwg No")->setText(listing.document.DWGNO);
        fields->add<ShownText>("Fsheetno", "Sht")->setText(listing.document.SHEETNO);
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
        report::Document pages = reportAbout(glb_CurrentDoc, m_style.title, m_style.title);
        if (m_style.type == whereUsedStyle.type) {
            pages.fields("<+20%|<+80%;", {{"Report For Part", m_partNo}});
            pages.paragraph();
        }
        pages.table(gridTable(*m_grid));
        const ReportSubject about{m_style.type, GetDocKey(glb_CurrentDoc).DWGNO, m_style.sheet};
        writePrintFile(pages, about);
        ShowPreview(this, pages, about);
    }

    Grid* m_grid;
    ReportStyle m_style;
    QString m_partNo;
};

void show(QWidget* owner, const Listing& listing) {
    if (auto* earlier = Form::loaded<Folwused>()) earlier->unload();
    Form::of<Folwused>().present(owner, listing);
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
        if (!rows.isEmpty())
            return show(owner, {whereUsedStyle, "SHOWPARTS", visibleDrawingOf(part), part, rows});
        ask::message("There were no drawings found with\r\n" + part + "\r\nin their parts lists",
                     ask::Icon::Information, "No matching drawings");
    });
}

void FindWhereRefUsed(QWidget* owner, const QString& number, const QString& sheet) {
    attempt("FindWhereRefUsed:", [&] {
        const QList<QStringList> rows =
            searching(number + " sht " + sheet, [&] { return whereReferenced(number, sheet); });
        if (!rows.isEmpty()) show(owner, {whereReferencedStyle, "SHOWREFS", {number, sheet, {}}, {}, rows});
    });
}

void showFileCheck(QWidget* owner, const DocRecord& document, const QList<QStringList>& rows,
                   const QString& path) {
    show(owner, {fileCheckStyle, "CHECK", GetDocKey(document), fnSafeTrim(document.PARTNO), rows,
                 "<File Ext|<Comments|< File Size|", path});
}
