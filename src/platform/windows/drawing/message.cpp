#include "platform/windows/drawing/message.h"

#include <QEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "platform/windows/pictures.h"
#include "platform/windows/theme.h"

namespace {
constexpr int pictureSide = 48;
constexpr int widestText = 420;
}  // namespace

DrawingMessage::DrawingMessage(QWidget* parent)
    : QWidget(parent), m_picture(new QLabel), m_title(new QLabel), m_text(new QLabel) {
    setObjectName("DrawingMessage");
    setAutoFillBackground(true);
    setBackgroundRole(QPalette::Base);
    m_title->setObjectName("DrawingMessageTitle");
    m_text->setObjectName("DrawingMessageText");
    QFont bold = font();
    bold.setWeight(QFont::DemiBold);
    m_title->setFont(bold);
    auto* column = new QVBoxLayout;
    column->setSpacing(Theme::gap);
    column->addStretch(2);
    for (QLabel* label : {m_picture, m_title, m_text}) {
        label->setAlignment(Qt::AlignHCenter);
        label->setTextFormat(Qt::PlainText);
        label->setWordWrap(label != m_picture);
        label->setMaximumWidth(widestText);
        column->addWidget(label);
    }
    column->addStretch(3);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
    row->addStretch(1);
    row->addLayout(column, 100);
    row->addStretch(1);
}

void DrawingMessage::setMessage(const QString& title, const QString& text, const QString& pictureKey) {
    m_title->setText(title);
    m_text->setText(text);
    m_text->setVisible(!text.isEmpty());
    m_key = pictureKey;
    showPicture();
}

void DrawingMessage::showPicture() {
    m_picture->setPixmap(pictures::icon(m_key).pixmap(QSize(pictureSide, pictureSide), devicePixelRatioF()));
}

void DrawingMessage::changeEvent(QEvent* event) {
    if (event->type() == QEvent::PaletteChange) showPicture();  // light and dark have their own
    QWidget::changeEvent(event);
}
