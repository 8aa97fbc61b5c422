#pragma once

#include <QTabBar>
#include <QWidget>

class QStackedWidget;

/// Tabs over pages, or several tabs over one page that the window fills anew at each switch. Tabs are
/// numbered from 0. A tab can be withdrawn; when it is the one showing, it stays until another is chosen.
class TabStrip : public QWidget {
    Q_OBJECT

public:
    /// On top, or upright at the left with texts that still read from left to right.
    enum class Side { Top, Left };

    explicit TabStrip(const QString& name, QWidget* parent = nullptr, Side side = Side::Top);

    /// Captions may have several lines. Without a page the tab shows that of the tab before it.
    int addTab(const QString& caption, QWidget* page = nullptr);
    /// Gives a tab another page; the one that it had goes.
    void setPage(int tab, QWidget* page);
    [[nodiscard]] bool hasPage(int tab) const { return m_pageOf.value(tab) != nullptr; }

    [[nodiscard]] int count() const;
    [[nodiscard]] int current() const { return m_current; }
    /// Switches as the user would: it can be refused, and raises the signals.
    void setCurrent(int tab);
    /// Switches without asking or telling anyone.
    void showTab(int tab);

    [[nodiscard]] QString caption(int tab) const;
    void setCaption(int tab, const QString& caption);
    [[nodiscard]] bool offered(int tab) const { return m_offered.value(tab); }
    void setOffered(int tab, bool offered);

    [[nodiscard]] QTabBar* bar() const { return m_bar; }

Q_SIGNALS:
    /// Before a switch; setting refuse keeps the old tab.
    void switching(int oldTab, int newTab, bool& refuse);
    void switched(int oldTab, int newTab);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void take(int tab);
    void showInBar(int tab, bool visible);

    QTabBar* m_bar;
    QStackedWidget* m_pages;
    QList<QWidget*> m_pageOf;
    QList<bool> m_offered;
    int m_current = -1;
};
