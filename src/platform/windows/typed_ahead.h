#pragma once

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>
#include <memory>
#include <vector>

class QWindow;

/// What people type on before the window is there that they have opened. A display gives those keys to the
/// window before. Text goes on in the first field of the new one, as soon as that has the keys. Whatever
/// might press or answer something there is dropped, with all that follows: nobody has seen that window yet.
class TypedAhead : public QObject {
public:
    explicit TypedAhead(QObject* parent);

    /// A window has come to the front, and is to have the keys.
    void expect(QWidget& window);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void notice(const QWindow& window, const QMouseEvent& press);
    void notice(const QKeyEvent& key);
    void followFocus(const QWindow* now);
    [[nodiscard]] bool isLate(const QObject& window, const QKeyEvent& key);
    bool takes(const QObject& window, const QKeyEvent& key);
    void handOver();
    void forget();

    bool m_opens = false;        ///< the last click or key was no text, and led into no field
    QPointer<QWidget> m_opened;  ///< by that
    QPointer<QWindow> m_before;  ///< had the keys then
    bool m_isThere = false;      ///< the new one has them
    QElapsedTimer m_sinceFirst;  ///< key that went to another
    std::vector<std::unique_ptr<QKeyEvent>> m_keys;
    bool m_isHandingOver = false;
    bool m_isRefused = false;  ///< a key, and so what follows without a pause
    quint64 m_last = 0;        ///< when the last of them was pressed
};
