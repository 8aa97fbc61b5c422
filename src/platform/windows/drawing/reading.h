#pragma once

#include <QObject>
#include <chrono>
#include <functional>
#include <memory>
#include <thread>

#include "platform/drawing/document.h"

namespace drawing {

/// A part of a page as a picture.
struct Piece {
    int page = 0;
    QRectF part;  ///< in the page's units
    QSize pixels;
    Look look;
};

/// An open file in a thread of its own, where it is read and drawn, so that no window waits for it. The
/// signals come in the thread of this object.
class Reading : public QObject {
    Q_OBJECT

public:
    /// Begins at once. The file is a path on this machine.
    Reading(const QString& file, const QString& extension);
    /// Doesn't wait: a reader that can't stop is left alone with its file.
    ~Reading() override;

    /// Asks for the size of a page; pageKnown answers.
    void measure(int page);
    /// Draws a piece; drawn answers, also when the piece was given up.
    void draw(const Piece& piece);
    /// The piece that is being drawn is no longer wanted.
    void giveUp();

    /// Lets go of the file as soon as the reader can: nothing more is reported but closed().
    void close();
    /// Waits until nothing of the file is open any more. False when that takes longer.
    bool waitForClosed(std::chrono::milliseconds patience);

Q_SIGNALS:
    void opened(int pages);
    void failed(const QString& why);
    void pageKnown(int number, const drawing::Page& page, const QString& failure);
    /// The picture is null when the piece was given up or failed.
    void drawn(const drawing::Piece& piece, const QImage& picture, const QString& failure);
    void closed();

private:
    struct Work;
    static void run(const std::shared_ptr<Work>& work, const QString& file, const QString& extension);
    void add(std::function<void(Document&)> task);

    std::shared_ptr<Work> m_work;
    std::thread m_thread;
};

}  // namespace drawing
