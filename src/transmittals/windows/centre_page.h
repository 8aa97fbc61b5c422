#pragma once

#include <QHash>
#include <QWidget>
#include <functional>

class FrmTrans;
class QVBoxLayout;

/// A page of the communications centre. It owns its controls and its state, and says which buttons of the
/// main tool bar work on it; the others are disabled while it is shown. FrmTrans::addPages() makes the pages.
class CentrePage : public QWidget {
public:
    /// In the order of the side tabs.
    enum Id { None = -1, Outbound, SentSearch, Inbound, InboundSearch, Inbox, RemoteWorking, Count };

    CentrePage(FrmTrans& centre, const QString& name, const QString& bannerTitle,
               const QString& bannerPicture);

    /// The page has come to the front. A failure is reported by the window.
    virtual void entered(Id /*from*/) {}
    /// Before another page is shown or the tool bar's EXIT closes the window; False stays on the page.
    [[nodiscard]] virtual bool mayLeave() { return true; }
    /// After every command, also a failed one: the place to show what it has changed.
    virtual void showState() {}

    [[nodiscard]] bool isCommandEnabled(const QString& key) const;
    void runCommand(const QString& key) const;

protected:
    /// The key is that of a button of the main tool bar, or of an entry in a button's menu.
    void addCommand(const QString& key, std::function<void()> run, std::function<bool()> enabled = {});
    /// Adds below the banner and what is there already.
    void addPanel(QWidget* panel, int stretch = 0);
    [[nodiscard]] FrmTrans& centre() const { return m_centre; }

private:
    struct Command {
        std::function<void()> run;
        std::function<bool()> enabled;
    };

    FrmTrans& m_centre;
    QVBoxLayout* m_rows;
    QHash<QString, Command> m_commands;
};
