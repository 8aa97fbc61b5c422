#pragma once

#include <QFrame>
#include <QIcon>

class QLabel;
class QToolButton;

/// The title strip of a window or a page: a picture and a title.
class Banner : public QFrame {
    Q_OBJECT

public:
    explicit Banner(const QString& title = QString(), const QString& pictureKey = QString(),
                    QWidget* parent = nullptr);

    [[nodiscard]] QString title() const;
    void setTitle(const QString& title);
    void setPicture(const QString& pictureKey);
    /// Makes the picture a button that says what it does.
    void setPictureTip(const QString& toolTip);
    /// Adds a control at the right end.
    void addControl(QWidget* control);

Q_SIGNALS:
    void pictureClicked();

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    void makeRoom();

    QIcon m_icon;
    QToolButton* m_button = nullptr;
    QLabel* m_title;
};
