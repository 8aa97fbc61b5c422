#pragma once

#include <QFile>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>

#include "platform/drawing/apart/messages.h"

/// Answers what arrives at the standard input, one request after the other. The messages are in
/// platform/drawing/apart/messages.h.
class Server {
public:
    int run();

private:
    struct Task {
        QByteArray request;
        std::shared_ptr<drawing::Stop> stop;
    };

    void listen();
    Task next();
    QByteArray answer(const Task& task);
    /// A page, if it is one that can be drawn.
    [[nodiscard]] drawing::Page measured(int number);
    void draw(QDataStream& request, const drawing::Stop& stop);
    /// The memory that both programs share.
    uchar* map(const QString& canvas, qint64 bytes);
    static void send(drawing::apart::Outcome outcome, const QByteArray& reply);

    std::mutex m_lock;
    std::condition_variable m_news;
    std::deque<Task> m_tasks;
    std::shared_ptr<drawing::Stop> m_latest;  ///< of the request that came last
    std::unique_ptr<drawing::Document> m_document;
    int m_patience = 0;  ///< with its file
    QFile m_canvas;
    uchar* m_dots = nullptr;
};
