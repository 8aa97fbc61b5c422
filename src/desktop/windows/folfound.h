#pragma once

#include "desktop/windows/desk_context.h"
#include "platform/windows/form.h"
#include "startup/services.h"

class DeskMenus;
class DeskPanel;
class DeskStatus;
class DeskToolBar;
class DetailPanel;
class InformationPanel;
class Panes;
class QueryPanel;

/// The desktop: the window in which people spend their day. It puts the panels together, keeps the states of
/// menus, buttons and tabs in step, and is found again where people left it. What the commands do belongs to
/// the subsystems that add them.
class Folfound : public Form {
    Q_OBJECT

public:
    Folfound();
    ~Folfound() override;

    [[nodiscard]] const DeskContext& context() const { return m_context; }
    [[nodiscard]] DeskPanel& desk() { return *m_desk; }
    [[nodiscard]] QueryPanel& query() { return *m_query; }
    [[nodiscard]] InformationPanel& information() { return *m_information; }
    [[nodiscard]] DetailPanel& detail() { return *m_detail; }

    /// Shows the window where it was left, and the tray that people left in it.
    void open();
    void ShowDetailPanel(bool show);
    /// Shows the workflow documents that wait for the user, if there are any and chasing isn't disabled.
    void chaseWaitingWork();

Q_SIGNALS:
    /// A command has come to its end, whatever has become of it.
    void commandOver();

protected:
    void load() override;
    [[nodiscard]] bool queryUnload(CloseReason reason) override;
    void moveEvent(QMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    // What goes into the window.
    void addCommands();
    void addToolSwitches();
    void addUtilityExit();
    void LoadAdditionsMenu();
    void layOutPanels();

    // Where it stands.
    void placeWindow();
    void applyShares();
    void keepLayout();
    void noticePlace();

    void openDesk();
    void run(const QString& command);
    void showState();

    /// Asks whether to leave. After a No the desktop is as if nobody had asked.
    [[nodiscard]] bool mayLeave();
    void leave();
    /// False while a list is being loaded: the window is left as soon as that has stopped.
    [[nodiscard]] bool stopLoading();

    CurrentDocument m_document;
    desk::Commands m_commands{m_document};
    DeskContext m_context;

    bool m_hadPlace = false;    ///< was neither maximised nor minimised at some time
    bool m_panesMoved = false;  ///< by the person; until then they are shares of the window

    DeskToolBar* m_tools = nullptr;
    DeskMenus* m_deskMenus = nullptr;
    DeskStatus* m_status = nullptr;
    Panes *m_panes = nullptr, *m_left = nullptr, *m_right = nullptr;
    QueryPanel* m_query = nullptr;
    InformationPanel* m_information = nullptr;
    DeskPanel* m_desk = nullptr;
    DetailPanel* m_detail = nullptr;
};

/// The window as the start of the program knows it.
class DesktopForm : public Desktop {
public:
    void show(const QString& reference) override;
    [[nodiscard]] bool isOpen() const override;
};
