#pragma once

#include <QFile>
#include <memory>

#include "platform/drawing/apart/messages.h"

/// Answers what arrives at the standard input, one request after the other, until it ends. The messages are
/// in platform/drawing/apart/messages.h.
class Server {
public:
    int run();

private:
    QByteArray answer(const QByteArray& message);
    /// A page, if it is one that can be drawn.
    [[nodiscard]] drawing::Page measured(int number);
    void draw(QDataStream& request);
    [[nodiscard]] QByteArray record(QDataStream& request);
    /// The memory that both programs share.
    uchar* map(const QString& canvas, qint64 bytes);

    std::unique_ptr<drawing::Document> m_document;
    int m_patience = 0;  ///< with its file
    QFile m_canvas;
    uchar* m_dots = nullptr;
};
