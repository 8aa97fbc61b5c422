#pragma once

#include <QWidget>

class QLabel;

/// A page of text where a drawing would be.
class DrawingMessage : public QWidget {
    Q_OBJECT

public:
    explicit DrawingMessage(QWidget* parent = nullptr);
    void setMessage(const QString& title, const QString& text);

private:
    QLabel *m_title, *m_text;
};
