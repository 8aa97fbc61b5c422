#pragma once

#include <QWidget>

class QLabel;

/// A page of text where a drawing would be.
class DrawingMessage : public QWidget {
    Q_OBJECT

public:
    explicit DrawingMessage(QWidget* parent = nullptr);
    void setMessage(const QString& title, const QString& text, const QString& pictureKey);

protected:
    void changeEvent(QEvent* event) override;

private:
    void showPicture();

    QString m_key;
    QLabel *m_picture, *m_title, *m_text;
};
