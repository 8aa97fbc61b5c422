#pragma once

#include <QDeadlineTimer>
#include <array>

#include "foundation/status_line.h"
#include "platform/windows/form.h"
#include "transmittals/windows/centre_page.h"

class OutboundPage;
class ProgressPanel;
class StatusBar;
class TabStrip;
class ToolBar;

extern bool glb_blnCommsCentreOpen;

/// The communications centre: a frame of pages with one tool bar and one status line. What the commands do
/// belongs to the pages.
class FrmTrans : public Form {
public:
    FrmTrans();

    /// Switches as the user would, so the page that is left may offer to save. False when it stayed.
    bool showPage(CentrePage::Id id);
    template <class Page>
    [[nodiscard]] Page& page(CentrePage::Id id) const {
        return static_cast<Page&>(*m_pages.at(id));
    }
    [[nodiscard]] OutboundPage& outbound() const;

    /// Runs a command, unless one is running. Meanwhile no other starts, the user stays on the page and the
    /// window doesn't close, whatever events run. A failure is reported under the routine's name. The tool
    /// bar's commands come through here; a page's own buttons, menus and drops must, too.
    bool perform(const QString& routine, const std::function<void()>& command);
    [[nodiscard]] bool isBusy() const { return m_busy; }

    /// Enables the buttons that work on the page as it is now.
    void SetButtonsAccess();
    /// The status line; a maximum of 0 hides the bar. Lets events run, so that long loops stay alive.
    void showTransmittalProgress(const QString& message, int done = 0, int maximum = 0);
    /// The same for rules.
    [[nodiscard]] StatusLine& status() { return m_statusLine; }

    [[nodiscard]] bool usesDefaultProfile() const;
    /// The portable data set that was chosen last; kept between runs.
    QString remoteDataSet;

protected:
    void load() override;
    [[nodiscard]] bool queryUnload(CloseReason reason) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    class Status : public StatusLine {
    public:
        explicit Status(FrmTrans& centre) : m_centre(centre) {}
        void show(const QString& message) override;
        void progress(int done, const QString& caption) override;
        [[nodiscard]] bool stopWanted() override;

    private:
        FrmTrans& m_centre;
    };

    void addTools();
    void addPages();
    [[nodiscard]] CentrePage& currentPage() const;
    [[nodiscard]] bool finishEdits();
    void run(const QString& key);
    void enterPage(int from);
    void subLoadFormSettings();
    void subSaveFormSettings();

    ToolBar* m_tools;
    TabStrip* m_tabs;
    StatusBar* m_status;
    ProgressPanel* m_progress;
    QPushButton* m_stop;
    Status m_statusLine{*this};
    std::array<CentrePage*, CentrePage::Count> m_pages{};
    bool m_busy = false;
    bool m_stopWanted = false;       ///< of the command that is running
    QDeadlineTimer m_stopComesLate;  ///< until then Escape is still meant for the last one
    bool m_switchedByCode = false;
};

/// Shows the centre on a page, in front of the desktop, which can't be used until the centre is left. The
/// command runs once the window is up.
void ShowCommsCentre(
    CentrePage::Id page, const std::function<void(FrmTrans&)>& command = [](FrmTrans&) {});
