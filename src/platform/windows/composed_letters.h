#pragma once

#include <QAbstractNativeEventFilter>
#include <QObject>
#include <memory>
#include <vector>

/// Keeps letters whose accent is typed before them in their place. A display hands them over as soon as the
/// program looks for input, past all keys that still wait for a command's end: "Camión" would become
/// "óCamin", and what is typed after Tab would go into the field before.
class ComposedLetters : public QObject, public QAbstractNativeEventFilter {
public:
    explicit ComposedLetters(QObject* parent);

protected:
    bool nativeEventFilter(const QByteArray& kind, void* message, qintptr* result) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Letter {
        quint64 pressed;
        std::unique_ptr<QEvent> event;
    };
    void handOver(quint64 now);

    // When keys were pressed or let go, by the display's clock.
    quint64 m_read = 0;        ///< the one that the display tells of at this moment
    quint64 m_readBefore = 0;  ///< the one before
    quint64 m_reached = 0;     ///< the last one that has come to its window
    std::vector<Letter> m_letters;
    bool m_isHandingOver = false;
};
