#include "detail/windows/detail_tabs.h"

#include <QEvent>
#include <QScopedValueRollback>

#include "desktop/windows/desk_panel.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/folfound.h"
#include "detail/windows/detail_page.h"
#include "detail/windows/item_tabs.h"
#include "detail/windows/pages.h"
#include "docfiles/windows/frm_printer.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "platform/windows/report_grid.h"

namespace {

/// Keeps the tab that is shown in step with the current document. Tabs out of sight cost nothing: each is
/// loaded when it comes into view.
class DetailPages : public QObject {
public:
    explicit DetailPages(Folfound& desktop)
        : QObject(&desktop.detail()), m_desktop(desktop), m_tabs(desktop.detail().tabs()) {
        add(DetailPanel::Distribution, makeDistributionPage());
        add(DetailPanel::History, makeHistoryPage());
        add(DetailPanel::PartsList, makePartsListPage());
        add(DetailPanel::Activity, makeActivityPage());
        if (auto* items = provided<ItemTabs>()) {
            add(DetailPanel::Items, makeDrawingItemsPage(*items));
            add(DetailPanel::Inspection, makeInspectionPage(*items));
        }
        m_tabs.installEventFilter(this);
        connect(&m_tabs, &TabStrip::switching, this, [this](int from, int, bool& refuse) {
            refuse =
                m_tabs.offered(from) && fnNoDocSelected() && desk::onDocumentDesk(desk::Situation::now());
        });
        connect(&m_tabs, &TabStrip::switched, this, [this] { show(true); });
        // With no document selected this empties the list, too.
        connect(&desktop.context().document, &CurrentDocument::changed, this,
                [this] { show(CurrentDocument::key() != m_shown); });
        desktop.context().commands.add({"mnuQuickPrint", desk::rules::always, [this] { quickPrint(); }});
    }

    void show(bool usualOptions) {
        DetailPage* page = m_pages.value(m_tabs.current());
        if (!page || !m_tabs.isVisible() || !m_tabs.offered(m_tabs.current())) return;
        m_shown = CurrentDocument::key();
        if (usualOptions) page->LoadDetailOptions();
        page->load();
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Show && !event->spontaneous()) show(true);
        return false;
    }

private:
    void add(DetailPanel::Tab tab, DetailPage* page) {
        m_pages.insert(tab, page);
        m_desktop.detail().setPage(tab, page);
        connect(&page->grid(), &Grid::menuWanted, this, [this, page](int row, int column, QPoint place) {
            if (!desk::onDocumentDesk(desk::Situation::now()) || page->followLink(row, column)) return;
            const QScopedValueRollback<const Grid*> opened(m_quickPrintGrid, &page->grid());
            m_desktop.context().popUp("mnuPopupPrint", place);
        });
    }

    void quickPrint() {
        const auto print = [this] {
            const DetailReport report =
                quickReport(gridTable(m_quickPrintGrid ? *m_quickPrintGrid : m_desktop.desk().grid()));
            ShowPreview(&m_desktop, report.pages, report.about);
        };
        attempt("Unable to Quick Print\r\n", print, ask::Icon::Exclamation);
    }

    Folfound& m_desktop;
    TabStrip& m_tabs;
    QHash<int, DetailPage*> m_pages;
    DocKey m_shown;
    const Grid* m_quickPrintGrid = nullptr;  ///< while its menu is open; otherwise the desk's list is meant
};

QPointer<DetailPages> pages;

}  // namespace

void addDetailTabs(Folfound& desktop) {
    pages = new DetailPages(desktop);
}

void ShowtabDetail() {
    if (pages) pages->show(false);
}
