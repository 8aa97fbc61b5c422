#include "platform/windows/banner.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QToolButton>

#include "platform/windows/pictures.h"

namespace {
constexpr int edge = 8, side = 22, tall = 34;

/// Gives way to the controls beside it, and shows that it did.
class Title : public QLabel {
protected:
    void paintEvent(QPaintEvent*) override {
        QPainter(this).drawText(rect(), Qt::AlignVCenter,
                                fontMetrics().elidedText(text(), Qt::ElideRight, width()));
    }
};

}  // namespace

Banner::Banner(const QString& title, const QString& pictureKey, QWidget* parent)
    : QFrame(parent), m_title(new Title) {
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Midlight);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    setMinimumHeight(tall);
    QFont bold = m_title->font();
    bold.setWeight(QFont::DemiBold);
    m_title->setFont(bold);
    m_title->setTextFormat(Qt::PlainText);
    m_title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    auto* row = new QHBoxLayout(this);
    row->addWidget(m_title, 1);
    setTitle(title);
    setPicture(pictureKey);
}

QString Banner::title() const {
    return m_title->text();
}

void Banner::setTitle(const QString& title) {
    m_title->setText(title.trimmed());
    setAccessibleName(title.trimmed());
}

void Banner::setPicture(const QString& pictureKey) {
    m_icon = pictures::icon(pictureKey);
    if (m_button) m_button->setIcon(m_icon);
    makeRoom();
}

void Banner::setPictureTip(const QString& toolTip) {
    if (!m_button) {
        m_button = new QToolButton;
        m_button->setAutoRaise(true);
        m_button->setIconSize(QSize(side, side));
        m_button->setIcon(m_icon);
        static_cast<QHBoxLayout*>(layout())->insertWidget(0, m_button);
        connect(m_button, &QToolButton::clicked, this, &Banner::pictureClicked);
        makeRoom();
    }
    m_button->setToolTip(toolTip);
    m_button->setAccessibleName(toolTip);
}

void Banner::addControl(QWidget* control) {
    layout()->addWidget(control);
}

void Banner::makeRoom() {
    const int left = m_button ? edge - 3 : m_icon.isNull() ? edge + 2 : edge + side + edge;
    layout()->setContentsMargins(left, 2, edge, 2);
    update();
}

void Banner::paintEvent(QPaintEvent* event) {
    QFrame::paintEvent(event);
    if (m_button) return;
    QPainter painter(this);
    m_icon.paint(&painter, QRect(edge, (height() - side) / 2, side, side));
}
