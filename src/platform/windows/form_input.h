#pragma once

#include <QPointer>
#include <QWidget>

/// Watches what reaches the program: keeps input from blocked and closed windows, and asks every window when
/// the session ends.
class FormInput : public QObject {
    Q_OBJECT

public:
    static void watch();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    FormInput();

    void noticeMouseOver(QWidget* widget);

    QPointer<QWidget> m_mouseOver;
    int m_pressedAt = 0;  ///< the depth of waits at the last press of a mouse button
};
