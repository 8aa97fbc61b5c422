#pragma once

#include <QWidget>

#include "desktop/windows/desk_context.h"
#include "platform/windows/tab_strip.h"

/// The lower right of the desktop: the details of the current document, a tab a kind. A tab is offered once
/// its page has been given, to those who may see it. Without any the panel is a strip that says which
/// document is selected.
class DetailPanel : public QWidget, public desk::DetailTabs {
    Q_OBJECT

public:
    explicit DetailPanel(const DeskContext& context, QWidget* parent = nullptr);

    void setPage(Tab tab, QWidget* page) { m_tabs->setPage(tab, page); }
    [[nodiscard]] bool hasTabs() const { return m_hasTabs; }
    /// Offers the tabs that fit the situation, and leaves one that doesn't.
    void showState(const desk::Situation& now);

    [[nodiscard]] TabStrip& tabs() { return *m_tabs; }

private:
    void showTabs(bool shown);

    bool m_hasTabs = false;
    QWidget* m_card;
    TabStrip* m_tabs;
};
