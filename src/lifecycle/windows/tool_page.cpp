#include "lifecycle/windows/tool_page.h"

#include <QVBoxLayout>

#include "platform/ask/ask.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/theme.h"

ToolBar* addCaptionedTools(Form& window, const QString& name, const std::vector<ToolItem>& items) {
    auto* tools = new ToolBar(name);
    tools->setAccessibleName("Toolbar");
    tools->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    tools->addAll(items);
    window.addToolBar(tools);
    return tools;
}

QVBoxLayout* addBannerPage(Form& window, Banner* banner) {
    auto* page = new QWidget;
    auto* whole = new QVBoxLayout(page);
    whole->setContentsMargins({});
    whole->setSpacing(0);
    banner->setObjectName("DetailBanner");
    whole->addWidget(banner);
    auto* rows = new QVBoxLayout;
    rows->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::gap);
    rows->setSpacing(Theme::gap);
    whole->addLayout(rows, 1);
    window.setCentralWidget(page);
    return rows;
}

StatusPanel* addMessagePanel(Form& window) {
    auto* bar = new StatusBar("StatusBar1");
    window.setStatusBar(bar);
    return &bar->add("MESSAGE", {}, true);
}

void leaveByEscape(Form& window, Entry& button) {
    auto* escape = new QAction(&window);
    escape->setShortcut(Qt::Key_Escape);
    window.addAction(escape);
    QObject::connect(escape, &QAction::triggered, &button, &Entry::click);
}

bool mayDiscardEntries() {
    return ask::confirmed("What you have entered has not been saved.\r\nClose and discard it ?",
                          ask::Icon::Question, ask::productName, 2);
}
