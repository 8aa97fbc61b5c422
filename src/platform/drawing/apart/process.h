#pragma once

#include <QProcess>
#include <QTemporaryFile>
#include <memory>

#include "platform/drawing/document.h"

namespace drawing::apart {

/// A running vlmarkreader. Starting one takes longer than reading most files: those that did well go on with
/// the next file.
class Process {
public:
    /// Lets go of the file, if need be by ending the process.
    struct GiveBack {
        void operator()(Process* process) const;
    };
    using Lent = std::unique_ptr<Process, GiveBack>;
    /// One that has no file open.
    [[nodiscard]] static Lent take();

    Process();
    ~Process();

    /// The answer to a request; a Failure when there is one, or when the process ended over it. No matter
    /// what it is once stopped; the process may not be alive() any more then.
    [[nodiscard]] QByteArray ask(const QByteArray& request, const Stop& stop);
    [[nodiscard]] bool alive() const { return m_process.state() != QProcess::NotRunning; }
    /// Whether it can be asked. It may have ended while nobody did so, as where the machine ran out of
    /// memory.
    [[nodiscard]] bool ready();
    /// To the thread that goes on with it, or to none.
    void moveTo(QThread* thread);

    /// The memory in which pictures are drawn: a file that both programs have mapped. Sending them takes many
    /// times as long.
    [[nodiscard]] const uchar* canvas(qint64 bytes);
    [[nodiscard]] QString canvasName() const { return m_canvas->fileName(); }

private:
    void send(const QByteArray& message);
    [[nodiscard]] bool answered();
    void end();

    QProcess m_process;
    qint64 m_length = -1;  ///< of the answer that is arriving
    std::unique_ptr<QTemporaryFile> m_canvas;
    uchar* m_dots = nullptr;
    qint64 m_bytes = 0;
};

}  // namespace drawing::apart
