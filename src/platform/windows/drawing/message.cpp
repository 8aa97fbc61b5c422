#include "platform/windows/drawing/message.h"

#include <QLabel>
#include <QVBoxLayout>

#include "platform/windows/theme.h"

DrawingMessage::DrawingMessage(QWidget* parent) : QWidget(parent), m_title(new QLabel), m_text(new QLabel) {
    setObjectName("DrawingMessage");
    auto* layout = new QVBoxLayout(this);
    layout->addStretch(2);
    for (QLabel* label : {m_title, m_text}) {
        label->setAlignment(Qt::AlignHCenter);
        label->setWordWrap(true);
        label->setTextFormat(Qt::PlainText);
        layout->addWidget(label);
    }
    layout->addStretch(3);
    layout->setSpacing(Theme::gap);
    QFont large = font();
    large.setPointSizeF(large.pointSizeF() * 1.4);
    m_title->setFont(large);
    m_title->setObjectName("DrawingMessageTitle");
    m_text->setObjectName("DrawingMessageText");
}

void DrawingMessage::setMessage(const QString& title, const QString& text) {
    m_title->setText(title);
    m_text->setText(text);
}
