#include "platform/windows/style.h"

#include <QPainter>
#include <QStyleFactory>
#include <QStyleOption>

namespace {

/// Line drawings turn white on the colour of a selection; coloured pictures stay as they are.
QPixmap onHighlight(const QPixmap& pixmap) {
    QImage image = pixmap.toImage().convertToFormat(QImage::Format_ARGB32);
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QColor dot = image.pixelColor(x, y);
            if (dot.alpha() > 60 && dot.hslSaturation() > 90) return pixmap;
            image.setPixelColor(x, y, QColor(255, 255, 255, dot.alpha()));
        }
    return QPixmap::fromImage(image);
}

}  // namespace

Style::Style(bool dark)
    : QProxyStyle(QStyleFactory::create("Fusion")),
      m_line(dark ? 0x737b85 : 0x959ca4),
      m_faint(dark ? 0x4b525a : 0xc3c8ce),
      m_focus(dark ? 0x5fa8ec : 0x2a6cb0) {}

int Style::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                     QStyleHintReturn* data) const {
    switch (hint) {
        case SH_DialogButtonLayout:
            return 0;  // OK before Cancel, on every desktop
        case SH_ComboBox_Popup:
            return 0;  // a list below the box, with a scroll bar, however long it is
        case SH_DialogButtonBox_ButtonsHaveIcons:
            return 0;
        case SH_UnderlineShortcut:
            return 1;
        default:
            return QProxyStyle::styleHint(hint, option, widget, data);
    }
}

int Style::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const {
    switch (metric) {
        case PM_ToolBarIconSize:
            return 22;
        case PM_SplitterWidth:
            return 7;
        default:
            return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

QSize Style::sizeFromContents(ContentsType type, const QStyleOption* option, const QSize& size,
                              const QWidget* widget) const {
    const QSize made = QProxyStyle::sizeFromContents(type, option, size, widget);
    switch (type) {
        case CT_ItemViewItem:
            return {made.width(), std::max(made.height(), option->fontMetrics.height() + 6)};
        case CT_LineEdit:
        case CT_ComboBox:
        case CT_SpinBox:
            return made + QSize(0, 2);
        case CT_PushButton:
            return made + QSize(8, 2);
        default:
            return made;
    }
}

void Style::outline(const QStyleOption* option, QPainter* painter, double corner) const {
    const bool focus = option->state.testFlag(State_HasFocus);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(focus ? m_focus : option->state.testFlag(State_Enabled) ? m_line : m_faint);
    painter->setBrush(Qt::NoBrush);
    painter->drawRoundedRect(QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5), corner, corner);
    painter->restore();
}

void Style::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                          const QWidget* widget) const {
    if (element == PE_IndicatorBranch && option->state.testFlag(State_Selected)) {
        // The arrow lies on the colour of the selection, as the text beside it does.
        QStyleOption arrow;
        arrow.rect = option->rect;
        arrow.state = option->state;
        arrow.palette = option->palette;
        arrow.palette.setColor(QPalette::WindowText, option->palette.color(QPalette::HighlightedText));
        return QProxyStyle::drawPrimitive(element, &arrow, painter, widget);
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
    switch (element) {
        case PE_FrameLineEdit:
        case PE_IndicatorCheckBox:
            return outline(option, painter, 2);
        case PE_IndicatorRadioButton:
            return outline(option, painter, option->rect.width() / 2.0);
        case PE_Frame:
        case PE_PanelMenu:
            return outline(option, painter, 0);
        default:
            return;
    }
}

void Style::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                        const QWidget* widget) const {
    QProxyStyle::drawControl(element, option, painter, widget);
    // In the dark theme the tabs' shades alone don't tell which one is open.
    const bool dark = option->palette.color(QPalette::Window).lightness() < 128;
    if (element == CE_TabBarTabShape && dark && option->state.testFlag(State_Selected))
        painter->fillRect(option->rect.x() + 1, option->rect.y(), option->rect.width() - 2, 2, m_focus);
}

void Style::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                               const QWidget* widget) const {
    QProxyStyle::drawComplexControl(control, option, painter, widget);
    if (control == CC_ComboBox || control == CC_SpinBox) outline(option, painter, 2);
}

QPixmap Style::generatedIconPixmap(QIcon::Mode mode, const QPixmap& pixmap,
                                   const QStyleOption* option) const {
    if (mode == QIcon::Selected) return onHighlight(pixmap);
    if (mode != QIcon::Disabled) return QProxyStyle::generatedIconPixmap(mode, pixmap, option);
    // Line drawings stay lines when they are greyed; what tells them apart is how faint they are.
    QPixmap faint(pixmap.size());
    faint.setDevicePixelRatio(pixmap.devicePixelRatio());
    faint.fill(Qt::transparent);
    QPainter painter(&faint);
    painter.setOpacity(0.5);
    painter.drawPixmap(0, 0, QProxyStyle::generatedIconPixmap(mode, pixmap, option));
    return faint;
}
