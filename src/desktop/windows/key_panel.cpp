#include "desktop/windows/key_panel.h"

#include <QHBoxLayout>
#include <QPainter>
#include <array>

#include "config/state.h"
#include "desktop/row_colour.h"
#include "platform/windows/theme.h"

namespace {

struct Key {
    const char* command;
    const char* caption;
    const char* toolTip;
    QColor UserDeskSettings::*colour;
};

constexpr std::array keys = {
    Key{"SHOWPARTS", "Parts", "Show documents parts", &UserDeskSettings::PartColour},
    Key{"SHOWREFS", "Refs", "Show documents reference files", &UserDeskSettings::RefColour},
    Key{"SHOWFOLDERS", "Folders", "Show Associated Folder Documents", &UserDeskSettings::FolderColour},
    Key{"SHOWWHEREUSED", "Where Used", "Show where a document's part has been used",
        &UserDeskSettings::WhereUsedColour},
    Key{"SHOWWHEREREF", "Where Ref", "Show where a document has been referenced",
        &UserDeskSettings::WhereRefColour},
};

/// A patch of the colour as the list shows it.
QIcon swatch(const QColor& colour, const QPalette& palette) {
    QPixmap patch(28, 28);
    patch.setDevicePixelRatio(2);
    patch.fill(Qt::transparent);
    QPainter painter(&patch);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette.color(QPalette::PlaceholderText));
    painter.setBrush(Theme::cell(softened(colour)));
    painter.drawRoundedRect(QRectF(0.5, 0.5, 13, 13), 2, 2);
    return QIcon(patch);
}

}  // namespace

KeyPanel::KeyPanel(const DeskContext& context, QWidget* parent)
    : QWidget(parent), m_commands(context.commands) {
    setObjectName("KeyPanel");
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(Theme::gap, 0, Theme::gap, 0);
    row->setSpacing(2);
    for (const Key& key : keys) {
        const QString command = desk::commandOfKey(key.command);
        if (!context.commands.has(command)) continue;
        auto* button = new QToolButton;
        button->setObjectName(key.command);
        button->setText(key.caption);
        button->setToolTip(key.toolTip);
        button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        button->setIconSize(QSize(14, 14));
        button->setAutoRaise(true);
        connect(button, &QToolButton::clicked, this, [run = context.run, command] { run(command); });
        row->addWidget(button);
        m_buttons.insert(key.command, button);
    }
}

void KeyPanel::showState(const desk::Situation& now) {
    for (const Key& key : keys) {
        QToolButton* button = m_buttons.value(key.command);
        if (!button) continue;
        button->setVisible(desk::buttonState(key.command, now).visible);
        button->setEnabled(m_commands.state(desk::commandOfKey(key.command), now).enabled);
        button->setIcon(swatch(glb_UserDeskSettings.*key.colour, palette()));
    }
}
