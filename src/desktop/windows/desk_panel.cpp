#include "desktop/windows/desk_panel.h"

#include <QScopeGuard>
#include <QVBoxLayout>
#include <algorithm>

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/folfound_settings.h"
#include "desktop/search/personal.h"
#include "desktop/state.h"
#include "desktop/tray_loader.h"
#include "desktop/windows/app_icons.h"
#include "desktop/windows/site_logo.h"
#include "foundation/report.h"
#include "platform/windows/banner.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/state.h"

namespace {

constexpr int firstOther = recentTray + 1;
constexpr int recentDocuments = 25;

/// What the trays are called here.
QString captionOf(int tray) {
    const UserDeskSettings& user = glb_UserDeskSettings;
    const std::array own = {user.Tray1name, user.Tray2name, user.Tray3name, user.Trayrecent};
    constexpr std::array usual = {"Tray 1", "Tray 2", "Tray 3", "Recent", "Parts", "Items"};
    const QString name = tray < firstOther ? fnSafeTrim(own[tray]) : QString();
    return name.isEmpty() ? QString(usual[tray]) : name;
}

Subitems tickedSubitems() {
    const UserDeskSettings& user = glb_UserDeskSettings;
    return {.parts = user.ShowParts,
            .references = user.Showrefs,
            .folders = user.showfolders,
            .whereReferenced = user.showwhereref,
            .whereUsed = user.showwhereused,
            .rootFolders = glb_FolfoundSettings.showRootFolder};
}

}  // namespace

DeskPanel::DeskPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_context(context),
      m_columns(LoadTitleGridKeys(glb_strInterface, glb_strDeskKind)),
      m_banner(new Banner(captionOf(0), "UPDATE")),
      m_trays(new TabStrip("tabTitle", nullptr, TabStrip::Side::Left)),
      m_grid(new DeskGrid) {
    setObjectName("PanelDesk");
    m_banner->setObjectName("ResultsBanner");
    m_banner->setPictureTip("Reload Desktop");
    addSiteLogo(*m_banner);
    m_trays->addTab(captionOf(0), m_grid);
    for (int tray = 1; tray < 6; ++tray) m_trays->addTab(captionOf(tray));
    glb_IntCurrentDesktop = 0;  // a desktop that was open before may have ended on another tray
    useColumns();

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_banner);
    rows->addWidget(m_trays, 1);
    listen();
    addCommands();
}

void DeskPanel::useColumns() {
    const PictureList pictures = LoadAppsIconsAll();
    QStringList keys;
    for (int number = 1; number <= pictures.count(); ++number) keys.append(pictures.key(number));
    m_columns.setPictures(keys);
    m_grid->setColumns(m_columns, pictures);
}

OtherDesk* DeskPanel::otherDesk() const {
    return m_others.value(m_trays->current());
}

// --- trays

void DeskPanel::showTray(int tray) {
    m_trays->showTab(tray);
    const bool otherColumns = otherDesk() || glb_IntCurrentDesktop >= firstOther;
    glb_IntCurrentDesktop = static_cast<qint16>(tray);
    m_banner->setTitle(captionOf(tray));
    if (otherColumns) useColumns();
    m_context.update();
    m_place = 0;
    if (tray == recentTray) (void)changesTray([] { return SearchLastUsedDocs(recentDocuments); });
    loadAndReturnTo(m_last.value(tray));
}

void DeskPanel::loadAndReturnTo(const DocKey& document) {
    load();
    // People may have gone to another row while the list was still loading.
    if (m_grid->currentRow() == Grid::noRow) selectRowOf(document, CurrentDocument::By::List);
}

bool DeskPanel::selectRowOf(const DocKey& document, CurrentDocument::By by) {
    const QList<int> rows = otherDesk() ? QList<int>() : m_grid->rowsOf(document);
    if (rows.isEmpty()) return false;
    // It may stand below others, too, before its own row.
    const int row = *std::min_element(rows.begin(), rows.end(), [this](int one, int other) {
        return m_grid->rowOutlineLevel(one) < m_grid->rowOutlineLevel(other);
    });
    for (int above = row - 1, level = m_grid->rowOutlineLevel(row); level > 0; --above) {
        if (m_grid->rowOutlineLevel(above) >= level) continue;
        level = m_grid->rowOutlineLevel(above);
        m_grid->setRowOpen(above, true);
    }
    m_grid->setCurrentRow(row);
    select(row, by);
    return true;
}

void DeskPanel::load() {
    if (glb_blnBusy) return;
    m_context.document.clear();
    m_grid->clearRows();
    OtherDesk* const desk = otherDesk();
    m_grid->setHint(desk ? desk->hint() : QString());
    if (desk) {
        desk->load(*m_grid);
        return m_grid->saveScrolling();
    }

    // The first rows can be read, and worked with, while the others are on their way.
    bool fitted = false, loaded = false;
    attempt("LoadDesktop:", [&] {
        loaded = LoadDesktop(glb_IntCurrentDesktop, m_columns, m_outlines, tickedSubitems(),
                             [&](const QList<TrayRow>& rows) {
                                 m_grid->add(rows);
                                 if (!std::exchange(fitted, true)) m_grid->fit();
                             });
    });
    m_grid->openToLevel(1);
    m_grid->fit();
    m_context.update();  // the number of documents is known now
    if (loaded) tellOfHiddenTicks();
}

void DeskPanel::fill(const std::function<bool()>& search) {
    if (glb_blnBusy) return;
    if (changesTray(search)) {
        const QWidget* before = window()->focusWidget();
        m_place = 0;
        loadAndReturnTo(CurrentDocument::key());
        // The arrow keys go on among the finds, unless people have turned to something else meanwhile.
        const bool some = m_grid->rowCount() > m_grid->firstRow();
        if (some && window()->focusWidget() == before) m_grid->setFocus();
    }
    glb_blnWholeList = false;
}

bool DeskPanel::changesTray(const std::function<bool()>& search) {
    const auto done = qScopeGuard([] { glb_blnBusy = false; });
    glb_blnBusy = true;
    bool changed = false;
    attempt({}, [&] { changed = search(); });
    return changed;
}

void DeskPanel::refresh(const DocRecord& document, const DocKey& before) {
    if (before != GetDocKey(document) && CurrentDocument::is(before)) leaveRow();
    m_context.document.show(document);
    if (otherDesk()) return;
    const DocKey key = GetDocKey(document);
    const auto now = deskRow(document, m_columns, fnIsDeskDocSelected(key));
    if (!now) return takeOut(key);
    const QList<int> rows = m_grid->rowsOf(before.DWGNO.isEmpty() ? now->document : before);
    if (rows.isEmpty()) {
        m_grid->add({*now});
        m_grid->scrollToBottom();
        if (CurrentDocument::is(key)) m_grid->setCurrentRow(m_grid->lastRow());
        m_context.update();  // the number of documents
    }
    for (const int row : rows) m_grid->refresh(row, *now);
    m_grid->fit();
}

void DeskPanel::takeOut(const DocKey& document) {
    if (!otherDesk()) takeRowsOut(document, std::numeric_limits<int>::max());
    if (CurrentDocument::is(document)) leaveRow();
}

// --- what the window asks for

void DeskPanel::showState(const desk::Situation& now) {
    for (int tray = 0; tray < m_trays->count(); ++tray) {
        const bool there = tray < firstOther || m_others.contains(tray);
        m_trays->setOffered(tray, there && desk::tabOffered(desk::Strip::Title, tray, now));
        if (m_trays->caption(tray) != captionOf(tray)) m_trays->setCaption(tray, captionOf(tray));
    }
}
