#include "foundation/windows/dialog_page.h"

#include <QHBoxLayout>
#include <QPushButton>
#include <QVBoxLayout>

#include "platform/windows/banner.h"
#include "platform/windows/theme.h"

QWidget* dialogPage(Banner* banner, QWidget* content, const QList<QPushButton*>& buttons) {
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    banner->setObjectName("DetailBanner");
    rows->addWidget(banner);
    rows->addWidget(content, 1);
    auto* row = new QHBoxLayout;
    row->setContentsMargins(Theme::margin, 0, Theme::margin, Theme::margin);
    row->setSpacing(Theme::gap);
    row->addStretch();
    for (QPushButton* button : buttons) row->addWidget(button);
    rows->addLayout(row);
    return page;
}
