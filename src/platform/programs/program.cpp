#include "platform/programs/program.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QPointer>
#include <QProcess>
#include <QTimer>
#include <QUrl>

#include "platform/files/files.h"
#include "platform/files/held.h"
#include "platform/values/failure.h"
#include "platform/wait/wait.h"

#ifdef Q_OS_WIN
#include <windows.h>
#endif

namespace {

QList<programs::Program*> waitedFor;

/// Invalid when the file isn't there or out of reach.
QDateTime lastSaved(const QString& document) {
    return document.isEmpty() ? QDateTime() : QFileInfo(files::native(document)).lastModified();
}

/// Office programs keep such a file beside a document that they have open. One that crashes leaves it there.
QDateTime lastLocked(const QString& document) {
    if (document.isEmpty()) return {};
    const QFileInfo file(files::native(document));
    return QFileInfo(file.path() + "/.~lock." + file.fileName() + '#').lastModified();
}

}  // namespace

programs::Program::Program(const Command& command, const Options& options)
    : m_process(std::make_unique<QProcess>()), m_document(options.document) {
    const QString program = find(command.program);
    if (program.isEmpty()) throw Failure("Program not found: " + command.program, failures::fileNotFound);
    m_process->setProgram(program);
    QStringList arguments;
    for (const QString& argument : command.arguments) arguments += machineForm(argument);
    m_process->setArguments(arguments);

    if (!options.folder.isEmpty()) m_process->setWorkingDirectory(files::native(options.folder));
    // No pipes between us: they would fill up, or break when we end first.
    m_process->setProcessChannelMode(QProcess::ForwardedChannels);
    m_process->setStandardInputFile(QProcess::nullDevice());
#ifdef Q_OS_WIN
    if (options.minimised)
        m_process->setCreateProcessArgumentsModifier([](QProcess::CreateProcessArguments* start) {
            start->startupInfo->dwFlags |= STARTF_USESHOWWINDOW;
            start->startupInfo->wShowWindow = SW_SHOWMINIMIZED;
        });
#endif
    m_savedBefore = lastSaved(m_document);
    m_lockedBefore = lastLocked(m_document);
    m_process->start();
    if (!m_process->waitForStarted(-1))
        throw Failure("Unable to start " + command.program + ": " + m_process->errorString(),
                      failures::permissionDenied);
    m_sinceStart.start();
}

programs::Program::~Program() {
    waitedFor.removeAll(this);
    if (m_process->state() == QProcess::NotRunning) return;
    // The handle of a running program would end it; this one goes when the program does.
    QProcess* const process = m_process.release();
    QObject::connect(process, &QProcess::finished, process, &QObject::deleteLater);
}

bool programs::Program::running() {
    if (m_process->state() != QProcess::NotRunning && !m_process->waitForFinished(0)) return true;
    return !m_document.isEmpty() && handedOver();
}

bool programs::Program::handedOver() {
    constexpr qint64 patience = 3000, pause = 500;
    if (!m_sinceEnd.isValid()) {
        m_sinceEnd.start();
        m_savedIt = lastSaved(m_document) != m_savedBefore;
    }
    if (!m_sinceLook.isValid() || m_sinceLook.elapsed() >= pause) {
        if (!files::held({m_document}).isEmpty()) {
            m_sinceHeld.start();
            ++m_looksHeld;
        }
        m_sinceLook.start();
    }
    // A program that saves may let go of its file for a moment, an office program for several seconds.
    const qint64 saving = locksDocument() ? 30000 : 2000;
    if (m_sinceHeld.isValid()) return m_sinceHeld.elapsed() < saving;
    // A program that came and went may have passed the file on; the other one needs a moment to open it.
    return cameAndWent() && m_sinceEnd.elapsed() < patience;
}

bool programs::Program::cameAndWent() {
    constexpr qint64 quick = 5000;
    // One that has saved the document worked on it itself, however quickly.
    return exitCode() == 0 && !m_savedIt && m_sinceEnd.isValid() &&
           m_sinceStart.elapsed() - m_sinceEnd.elapsed() < quick;
}

bool programs::Program::locksDocument() const {
    const QDateTime locked = lastLocked(m_document);
    return locked.isValid() && locked != m_lockedBefore;
}

programs::Left programs::Program::documentLeft() {
    constexpr int looksWhileLoading = 40;
    if (running()) return Left::MaybeOpen;
    if (exitCode() != 0 || locksDocument()) return Left::Crashed;
    return cameAndWent() && m_looksHeld <= looksWhileLoading ? Left::MaybeOpen : Left::Closed;
}

int programs::Program::exitCode() {
    if (m_process->state() != QProcess::NotRunning && !m_process->waitForFinished(0)) return -1;
    return m_process->exitStatus() == QProcess::NormalExit ? m_process->exitCode() : -1;
}

bool programs::Program::crashed() {
    // A shell adds this to the signal that has ended what it ran.
    constexpr int signalled = 128, lastSignal = 31;
    const int signal = exitCode() - signalled;
    return m_process->exitStatus() == QProcess::CrashExit || (signal > 0 && signal <= lastSignal);
}

bool programs::Program::wait(std::chrono::milliseconds most) {
    m_stop = false;
    waitedFor += this;
    const auto end = waits::until([this] { return m_stop || !running(); }, most);
    waitedFor.removeAll(this);
    return end == waits::End::Done && !m_stop;
}

void programs::Program::follow(std::function<void()> atEnd) {
    using namespace std::chrono_literals;
    m_stop = false;
    waitedFor += this;
    m_look = std::make_unique<QTimer>();
    m_look->setInterval(50ms);
    QObject::connect(m_look.get(), &QTimer::timeout, m_look.get(), [this, atEnd = std::move(atEnd)] {
        if (!m_stop && running()) return;
        m_look->stop();
        waitedFor.removeAll(this);
        // Whoever is told may delete this object, with the timer that is at work here.
        const auto tell = [atEnd, followed = QPointer(m_look.get())] {
            if (followed) atEnd();
        };
        QMetaObject::invokeMethod(QCoreApplication::instance(), tell, Qt::QueuedConnection);
    });
    // What it may have passed its file on to is looked for from then on.
    QObject::connect(m_process.get(), &QProcess::finished, m_look.get(), qOverload<>(&QTimer::start));
    if (m_process->state() == QProcess::NotRunning) m_look->start();
}

void programs::Program::kill() {
    m_process->kill();
    m_process->waitForFinished(-1);
}

void programs::stopWaiting() {
    if (waitedFor.isEmpty()) return;
    Program& last = *waitedFor.last();
    last.m_stop = true;
    if (last.m_look && !last.m_look->isActive()) last.m_look->start();
}

bool programs::showAddress(const QString& address) {
    const QUrl url(address.trimmed(), QUrl::StrictMode);
    static const QStringList known = {"https", "http", "mailto"};
    return known.contains(url.scheme()) && QDesktopServices::openUrl(url);
}
