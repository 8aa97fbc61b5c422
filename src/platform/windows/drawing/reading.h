#pragma once

#include <QObject>
#include <QPointer>
#include <QThread>
#include <chrono>
#include <functional>
#include <memory>

#include "platform/drawing/comparison.h"

namespace drawing {

/// An open file in a thread of its own, where it is read and drawn, so that no window waits for it. The
/// signals come in the thread of this object.
class Reading : public QObject {
    Q_OBJECT

public:
    /// Begins at once. The file is a path on this machine. With files to compare, it is these that are read.
    Reading(const QString& file, const QString& extension, const QList<ComparedFile>& compared = {});
    /// Doesn't wait: a reader that can't stop is left alone with its file.
    ~Reading() override;

    /// Asks for the size of a page; measured() answers.
    void measure(int page);
    /// Draws a part of a page, in units of the page, as so many pixels; drawn() answers, or changed().
    void draw(int page, const QRectF& part, const QSize& pixels, const Look& look);
    /// Looks whether the file is still there, and has been written to, though nothing has to be drawn;
    /// soughtAgain() answers, and changed().
    void lookAgain();
    /// The same at once. Only after it was opened.
    [[nodiscard]] bool isOutdated() const;
    /// Has any other work done on the document in its thread. Answers come in the order of the questions,
    /// with the reason if the work failed; none comes once the file is closed.
    void ask(std::function<void(Document&)> work, std::function<void(const QString& failure)> answer);
    /// The picture that is being drawn is no longer wanted: drawn() brings none.
    void giveUp();

    /// Lets go of the file as soon as the reader can: nothing more is reported but closed().
    void close();
    /// Waits until nothing of the file is open any more. False when that takes longer.
    bool waitForClosed(std::chrono::milliseconds patience);

Q_SIGNALS:
    void opened(int pages);
    void failed(const QString& why);
    void measured(int number, const drawing::Page& page, const QString& failure);
    void drawn(const QImage& picture, const QString& failure);
    /// Another program has written to the file since it was opened: it has to be read anew.
    void changed();
    void soughtAgain(bool isThere);
    void closed();

private:
    struct Work;
    static void run(const std::shared_ptr<Work>& work, const QString& file, const QString& extension,
                    const QList<ComparedFile>& compared);
    void add(std::function<void(Document&)> task);

    std::shared_ptr<Work> m_work;
    QPointer<QThread> m_thread;  ///< goes by itself when it has finished
};

}  // namespace drawing
