#include "submissions/windows/display.h"

#include <QApplication>

#include "desktop/state.h"
#include "desktop/windows/desk_grid.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "docfiles/services.h"
#include "foundation/maker.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "platform/gateway/gateway.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"
#include "submissions/applications.h"

namespace {

/// From the parts desk a document goes to the first tray; the items desk takes none.
bool putOnDesk(const DocRecord& document) {
    if (glb_IntCurrentDesktop == itemsDesk) return false;
    const bool shown = glb_IntCurrentDesktop < partsDesk;
    const DocKey key = GetDocKey(document);
    const bool stored = AddToDeskTable({key.DWGNO, key.SHEETNO, fnSafeTrim(document.PARTNO), key.DBSOURCE,
                                        fnSafeTrim(document.PROJECT), access_code::archived},
                                       deskTable(shown ? glb_IntCurrentDesktop : 0));
    if (stored && shown) RefreshDesktopRow(document);
    return stored;
}

/// The marked row stays the same.
void scrollTo(DeskGrid& grid, const DocRecord& document) {
    const QList<int> rows = grid.rowsOf(GetDocKey(document));
    if (rows.isEmpty()) return;
    const int marked = grid.currentRow();
    grid.setCurrentRow(rows.first());
    grid.setAutoScroll(false);
    grid.setCurrentRow(marked);
    grid.setAutoScroll(true);
}

void selectAndOpen(Folfound& desktop, const DocRecord& document) {
    if (!desktop.desk().selectRowOf(GetDocKey(document))) return;
    if (auto* viewer = provided<FullView>()) viewer->subLoadFullView(document);
}

/// A request is handled only when the user could click on a row, too: a command that waits for an answer must
/// not find another document selected afterwards.
bool isFree(const Folfound& desktop) {
    return desktop.isLoaded() && !desktop.isBlocked() && desktop.isEnabled() && !glb_blnBusy &&
           !glb_blnClosing && !QApplication::activeModalWidget() && !QApplication::activePopupWidget();
}

class DesktopGateway : public QObject {
public:
    explicit DesktopGateway(Folfound& desktop) : QObject(&desktop), m_desktop(desktop) {
        static_cast<ferrylink::Identity&>(eFerrylink) = {.CompanyName = maker::name,
                                                         .ProductName = "Vellumark V8",
                                                         .ProgramName = "Vellumark",
                                                         .ProgramVersionMajor = 8,
                                                         .Notice = maker::notice};
        FerrylinkGateway::Events events;
        events.DataDisplay = [this](FLXML& request, qint32, qint32& result) {
            result = display(request.FieldValue(request.FieldIndex("APPNO")).trimmed()) ? ferrylink::done : 0;
        };
        quietly([&] { eFerrylink.listen(events); });
    }

private:
    bool display(const QString& reference) {
        const waits::Command once("eFerrylink_DataDisplay");
        return once && !reference.isEmpty() && isFree(m_desktop) && subDisplayBcDoc(m_desktop, reference);
    }

    Folfound& m_desktop;
    FerrylinkGateway eFerrylink;
};

}  // namespace

bool subDisplayBcDoc(Folfound& desktop, const QString& reference) {
    bool reached = false;
    attempt("subDisplayBcDoc:", [&] {
        const QList<DocRecord> found = fnFindDocBySubID({}, reference);
        for (const DocRecord& document : found) reached |= putOnDesk(document);
        if (!reached) return;
        desktop.context().update();
        desktop.bringToFront();
        if (glb_IntCurrentDesktop >= partsDesk) return;
        if (found.size() == 1) return selectAndOpen(desktop, found.first());
        for (const DocRecord* end : {&found.last(), &found.first()}) scrollTo(desktop.desk().grid(), *end);
    });
    return reached;
}

void fnInitFlinkObject(Folfound& desktop) {
    new DesktopGateway(desktop);
}
