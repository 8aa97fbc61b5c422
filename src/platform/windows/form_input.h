#pragma once

#include <QLineEdit>
#include <QPointer>
#include <QWidget>

class TypedAhead;

/// Watches what reaches the program: keeps input from blocked and closed windows, selects the text of a field
/// that is clicked into, and asks every window when the session ends.
class FormInput : public QObject {
    Q_OBJECT

public:
    static FormInput& watch();
    /// A window has come to the front, for which people may have begun to type.
    static void expectKeysIn(QWidget& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    FormInput();

    void noticeMouseOver(QWidget* widget);
    void followMouse(QWidget& widget, const QMouseEvent& event);
    bool staysOnPressed(QWidget& widget, const QMouseEvent& event) const;
    void selectOnEntry(QObject* watched, const QEvent& event);

    TypedAhead* m_typedAhead = nullptr;
    QPointer<QWidget> m_mouseOver;
    QPointer<QLineEdit> m_entered;  ///< by the click that is still going on
    QPointF m_pressed;              ///< where a mouse button was pressed last, on the screen
    quint64 m_arrived = 0;          ///< when the last press came to its window
    double m_strayed = 0;           ///< how far from there the mouse has been since
    int m_pressedAt = 0;            ///< the depth of waits at the last press of a mouse button
};
