#include <QScopeGuard>
#include "detail/activity_list.h"
#include "detail/windows/detail_page.h"
#include "detail/windows/pages.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/report_grid.h"

namespace {

class ActivityPage : public DetailPage {
public:
    ActivityPage()
        : DetailPage(Tab::Activity, "Activity", "CLOCK", {{"PRINT", "Print Activity"}}),
          m_period(addOption("DetailOption3", "Activity Display")) {
        m_period->setItems(activityPeriods());
        grid().setFormatText(
            "<A.No.|<Dwg No.|<Sht.|<Part No.|<User|<Time & Date|<Reason|<Operation|<Duration");
    }

    void LoadDetailOptions() override { m_period->setText("Today"); }

private:
    void fill() override {
        if (!hasDocument()) return showRows({}, -1);
        showStatus("Loading activity");
        const auto done = qScopeGuard([] { showStatus({}); });
        showRows(LoadActivityTab(documentKey(), glb_strUserName.trimmed(), m_period->text()), -1);
    }

    void DetailToolCommand(const QString&) override {
        const DetailReport report = activityReport(document(), gridTable(grid()));
        showStatus("Sending Activity report to preview");
        preview(report);
    }

    ChoiceBox* m_period;
};

}  // namespace

DetailPage* makeActivityPage() {
    return new ActivityPage;
}
