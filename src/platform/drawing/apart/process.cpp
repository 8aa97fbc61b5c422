#include "platform/drawing/apart/process.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QThread>
#include <QtEndian>
#include <array>
#include <mutex>
#include <vector>

#ifdef Q_OS_UNIX
#include <fcntl.h>
#endif

#include "platform/drawing/apart/messages.h"
#include "platform/values/failure.h"

namespace {

using namespace drawing;

constexpr int lengthBytes = sizeof(quint32);  // also of the outcome
// Milliseconds. What nobody waits for any more may still end by itself, because a new process costs more. The
// process bounds its own work: the longest wait is for a server of files that doesn't answer.
constexpr int betweenLooks = 20, toEndByItself = 150, longest = 30 * 1000;

/// Processes without a file. They belong to no thread, so that any can take them.
struct Idle {
    std::mutex lock;
    std::vector<std::unique_ptr<apart::Process>> processes;
};

Idle& idle() {
    static Idle all;
    return all;
}

/// Makes a file as long as it shall be. Where the disk is full it is now that one knows, and not when
/// somebody writes to its memory: that would end the program.
bool reserve(QFile& file, qint64 bytes) {
#ifdef Q_OS_UNIX
    return file.resize(bytes) && posix_fallocate(file.handle(), 0, bytes) == 0;
#else
    return file.resize(bytes);
#endif
}

void endIdle() {
    const std::lock_guard held(idle().lock);
    for (const auto& process : idle().processes) process->moveTo(QThread::currentThread());
    idle().processes.clear();
}

}  // namespace

apart::Process::Lent apart::Process::take() {
    std::unique_lock held(idle().lock);
    while (!idle().processes.empty()) {
        std::unique_ptr<Process> process = std::move(idle().processes.back());
        idle().processes.pop_back();
        process->moveTo(QThread::currentThread());
        if (process->ready()) return Lent(process.release());
    }
    held.unlock();  // others need not wait until a new one has started
    return Lent(new Process);
}

void apart::Process::GiveBack::operator()(Process* process) const {
    constexpr size_t most = 2;  // while people walk through documents, one closes as the next opens
    std::unique_ptr<Process> back(process);
    try {
        if (back->alive()) (void)back->ask(written(Request::Close), {});
    } catch (const Failure&) {
        return;
    }
    static std::once_flag once;
    std::call_once(once, [] { qAddPostRoutine(endIdle); });
    const std::lock_guard held(idle().lock);
    if (!back->alive() || idle().processes.size() >= most || QCoreApplication::closingDown()) return;
    back->moveTo(nullptr);
    idle().processes.push_back(std::move(back));
}

apart::Process::Process() {
    m_process.setStandardErrorFile(QProcess::nullDevice());
    m_process.start(QCoreApplication::applicationDirPath() + "/vlmarkreader", QStringList());
    if (!m_process.waitForStarted())
        throw Failure(
            "Vellumark is not installed completely: its program vlmarkreader, which reads files of "
            "this kind, can't be started.");
}

apart::Process::~Process() {
    end();
}

QByteArray apart::Process::ask(const QByteArray& request, const Stop& stop) {
    send(request);
    QElapsedTimer waited, stopping;
    waited.start();
    while (!answered()) {
        if (!alive()) throw Failure("The file is damaged, or too large to be shown.");
        if (stop.asked() && !stopping.isValid()) stopping.start();
        if (waited.elapsed() > longest || (stopping.isValid() && stopping.elapsed() > toEndByItself)) end();
        if (stop.asked() && !alive()) return {};
        m_process.waitForReadyRead(betweenLooks);
    }
    const auto outcome = Outcome(qFromLittleEndian<quint32>(m_process.read(lengthBytes).constData()));
    QByteArray answer = m_process.read(std::exchange(m_length, -1) - lengthBytes);
    if (outcome == Outcome::Failed && !stop.asked()) throw Failure(QString::fromUtf8(answer));
    return answer;
}

bool apart::Process::ready() {
    (void)m_process.waitForFinished(0);  // which notices that
    return alive();
}

void apart::Process::send(const QByteArray& message) {
    std::array<char, lengthBytes> length{};
    qToLittleEndian(quint32(message.size()), length.data());
    m_process.write(length.data(), lengthBytes);
    m_process.write(message);
}

bool apart::Process::answered() {
    if (m_length < 0 && m_process.bytesAvailable() >= lengthBytes)
        m_length = qFromLittleEndian<quint32>(m_process.read(lengthBytes).constData());
    return m_length >= 0 && m_process.bytesAvailable() >= m_length;
}

void apart::Process::end() {
    m_process.kill();
    m_process.waitForFinished();
}

void apart::Process::moveTo(QThread* thread) {
    m_process.moveToThread(thread);
    if (m_canvas) m_canvas->moveToThread(thread);
}

const uchar* apart::Process::canvas(qint64 bytes) {
    if (bytes <= m_bytes) return m_dots;
    m_bytes = 0;
    m_canvas = std::make_unique<QTemporaryFile>();
    if (!m_canvas->open() || !reserve(*m_canvas, bytes))
        throw Failure("There is no room for temporary files in " +
                      QDir::toNativeSeparators(QDir::tempPath()));
    m_dots = m_canvas->map(0, bytes);
    if (!m_dots) throw std::bad_alloc();
    m_bytes = bytes;
    return m_dots;
}
