#include "platform/windows/status_bar.h"

#include <QHelpEvent>
#include <QPainter>
#include <QStyleOptionToolButton>
#include <QToolTip>

#include "platform/values/failure.h"
#include "platform/windows/accessible.h"
#include "platform/windows/pictures.h"

namespace {
constexpr int pad = 5;
}

StatusPanel::StatusPanel(const QString& key, QWidget* parent) : QToolButton(parent) {
    accessible::install();
    setObjectName(key);
    setAutoRaise(true);
    setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    setIconSize(QSize(16, 16));
    setClickable(false);
}

void StatusPanel::setText(const QString& text) {
    QToolButton::setText(text);
    setShortcut({});
}

void StatusPanel::setPicture(const QString& pictureKey) {
    setIcon(pictures::icon(pictureKey));
}

void StatusPanel::setClickable(bool clickable) {
    m_clickable = clickable;
    setFocusPolicy(clickable ? Qt::TabFocus : Qt::NoFocus);
    setAttribute(Qt::WA_Hover, clickable);
}

QSize StatusPanel::sizeHint() const {
    const int picture = icon().isNull() ? 0 : iconSize().width() + (text().isEmpty() ? 0 : pad);
    const int words = text().isEmpty() ? 0 : fontMetrics().horizontalAdvance(text()) + 2;
    return {picture + words + 2 * pad, std::max(iconSize().height(), fontMetrics().height()) + 6};
}

QSize StatusPanel::minimumSizeHint() const {
    return {iconSize().width() + 2 * pad, sizeHint().height()};
}

void StatusPanel::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    if (m_clickable) {
        QStyleOptionToolButton option;
        initStyleOption(&option);
        option.icon = QIcon();
        option.text.clear();
        style()->drawComplexControl(QStyle::CC_ToolButton, &option, &painter, this);
    }
    QRect room = rect().adjusted(pad, 0, -pad, 0);
    if (!icon().isNull()) {
        const QRect place(room.left(), (height() - iconSize().height()) / 2, iconSize().width(),
                          iconSize().height());
        icon().paint(&painter, place, Qt::AlignCenter, isEnabled() ? QIcon::Normal : QIcon::Disabled);
        room.setLeft(place.right() + 1 + pad);
    }
    const QString line = QString(text()).replace(QLatin1Char('\n'), QLatin1Char(' '));
    style()->drawItemText(&painter, room, Qt::AlignVCenter | Qt::AlignLeft, palette(), isEnabled(),
                          fontMetrics().elidedText(line, Qt::ElideRight, room.width()), QPalette::WindowText);
}

bool StatusPanel::event(QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
            if (!m_clickable) return event->ignore(), true;
            break;
        case QEvent::ToolTip:
            // What was cut off can be read here.
            if (width() < sizeHint().width()) {
                QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(),
                                   toolTip().isEmpty() ? text() : text() + QLatin1Char('\n') + toolTip(),
                                   this);
                return true;
            }
            break;
        default:
            break;
    }
    return QToolButton::event(event);
}

StatusBar::StatusBar(const QString& name, QWidget* parent) : QStatusBar(parent) {
    setObjectName(name);
}

StatusPanel& StatusBar::add(const QString& key, const QString& toolTip, bool wide) {
    auto* panel = new StatusPanel(key, this);
    panel->setToolTip(toolTip);
    connect(panel, &QToolButton::clicked, this, [this, key] { Q_EMIT clicked(key); });
    if (wide) panel->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    addWidget(panel, wide ? 1 : 0);
    m_panels.insert(key.toUpper(), panel);
    return *panel;
}

StatusPanel& StatusBar::operator[](const QString& key) const {
    if (StatusPanel* panel = m_panels.value(key.toUpper())) return *panel;
    throw Failure(QStringLiteral("Element not found: %1").arg(key), 35601);
}
