#include <QKeyEvent>

#include "detail/history_list.h"
#include "detail/services.h"
#include "detail/windows/detail_page.h"
#include "detail/windows/item_tabs.h"
#include "detail/windows/pages.h"
#include "foundation/provided.h"
#include "foundation/status_line.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/report_grid.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

const QString issueHistory = QStringLiteral("Issue History");
constexpr int workflowColumn = 4;

/// Nothing unless the desk of equipment items is shown.
ItemTabs* itemsShown() {
    return glb_IntCurrentDesktop == itemsDesk ? provided<ItemTabs>() : nullptr;
}

class HistoryPage : public DetailPage {
public:
    HistoryPage()
        : DetailPage(Tab::History, "History", "OLDVERS", {{"PRINT", "Print Document History"}}),
          m_type(addOption("DetailOption1", "History Type")) {
        m_type->setItems({issueHistory, "Development History"});
        connect(&grid(), &Grid::keyDown, this, [this](const QKeyEvent* event) {
            if (event->key() == Qt::Key_End && showsIssues())
                run([this] { saveIssueHistory(documentKey(), shownRows()); });
        });
    }

    void LoadDetailOptions() override { m_type->setText(issueHistory); }

    bool followLink(int row, int column) override {
        if (!showsIssues() || row < grid().firstRow() || column != workflowColumn) return false;
        const QString id = grid().text(row, column);
        if (auto* workflow = provided<NoteOpener>(); workflow && !id.isEmpty())
            run([&] { workflow->openNote(id); });
        return true;
    }

private:
    [[nodiscard]] bool showsIssues() const {
        return hasDocument() && !itemsShown() && m_type->text() == issueHistory;
    }

    void fill() override {
        showOptions(!itemsShown());
        if (ItemTabs* items = itemsShown()) return items->LoadItemHistory(grid());
        const bool issues = m_type->text() == issueHistory;
        grid().setFormatText(issues ? "<From|<To|<By|<Date|<WFid|<Reason" : "<Rev|<By|<Date|<Time|<Reason");
        QList<QStringList> rows;
        if (hasDocument()) rows = issues ? LoadIssueHistory(document()) : LoadDevHistory(documentKey());
        showRows(rows, grid().columnCount() - 1);
    }

    [[nodiscard]] bool isEnabledNow(const QString&) const override { return hasDocument() || itemsShown(); }

    void DetailToolCommand(const QString&) override {
        if (grid().lastRow() < grid().firstRow()) return;
        if (const ItemTabs* items = itemsShown()) {
            const ItemTabs::Item item = items->currentItem();
            showStatus("Sending Item History To Preview");
            return preview(itemHistoryReport(item.number, item.description, shownRows()));
        }
        showStatus("Sending Distribution List to To Preview");
        preview(historyReport(document(), gridTable(grid())));
    }

    ChoiceBox* m_type;
};

}  // namespace

DetailPage* makeHistoryPage() {
    return new HistoryPage;
}
