#include "platform/windows/banner.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "platform/windows/pictures.h"

Banner::Banner(const QString& title, const QString& pictureKey, QWidget* parent)
    : QFrame(parent), m_picture(new QToolButton), m_title(new QLabel) {
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Midlight);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    m_picture->setAutoRaise(true);
    m_picture->setIconSize(QSize(22, 22));
    m_picture->setFocusPolicy(Qt::NoFocus);
    m_picture->setAttribute(Qt::WA_TransparentForMouseEvents);
    QFont bold = m_title->font();
    bold.setWeight(QFont::DemiBold);
    m_title->setFont(bold);
    m_title->setTextFormat(Qt::PlainText);
    m_title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);

    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(6, 3, 6, 3);
    layout->addWidget(m_picture);
    layout->addWidget(m_title, 1);
    connect(m_picture, &QToolButton::clicked, this, &Banner::pictureClicked);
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
    const QIcon icon = pictures::icon(pictureKey);
    m_picture->setIcon(icon);
    m_picture->setVisible(!icon.isNull());
}

void Banner::setPictureTip(const QString& toolTip) {
    m_picture->setToolTip(toolTip);
    m_picture->setAccessibleName(toolTip);
    m_picture->setFocusPolicy(Qt::TabFocus);
    m_picture->setAttribute(Qt::WA_TransparentForMouseEvents, false);
}

void Banner::addControl(QWidget* control) {
    layout()->addWidget(control);
}
