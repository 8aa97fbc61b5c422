#include "platform/windows/drawing/reading.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QThreadPool>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "platform/drawing/formats.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

/// Whether somebody else writes to files while they are open. What is drawn then might be of two drawings.
class Written {
public:
    void watch(const QStringList& files) {
        m_files = files;
        m_state = now();
        m_watched.start();
    }
    /// A log that never stops growing is shown all the same: it is read anew once a second at most.
    [[nodiscard]] bool since() const { return m_watched.hasExpired(1000) && areThere() && isOutdated(); }
    [[nodiscard]] bool areThere() const {
        return std::ranges::all_of(m_files, qOverload<const QString&>(&QFileInfo::exists));
    }
    [[nodiscard]] bool isOutdated() const { return now() != m_state; }

private:
    using State = QList<std::pair<qint64, QDateTime>>;
    [[nodiscard]] State now() const {
        State state;
        for (const QString& name : m_files) {
            const QFileInfo file(name);
            state.append({file.size(), file.lastModified()});
        }
        return state;
    }

    QStringList m_files;
    State m_state;
    QElapsedTimer m_watched;
};

}  // namespace

/// What both threads know; it goes with the last of them.
struct Reading::Work {
    std::mutex lock;
    std::condition_variable news;
    std::deque<std::function<void(Document&)>> tasks;
    Reading* owner = nullptr;  ///< null once nobody listens
    std::shared_ptr<Stop> drawing;
    Stop stop;
    bool ended = false;
    Written written;  ///< doesn't change once the file is open

    /// Has something done in the owner's thread, if the owner is still there.
    template <class Done>
    void tell(Done done) {
        const std::lock_guard held(lock);
        if (!owner) return;
        const auto deliver = [to = owner, last = ended, done = std::move(done)] {
            if (last || !to->m_work->stop.asked()) done(*to);
        };
        QMetaObject::invokeMethod(owner, deliver, Qt::QueuedConnection);
    }
};

namespace {

/// Runs a step of a reader. What it could not do is the answer, as people understand it.
template <class Step>
QString failureOf(const Step& step) {
    try {
        step();
        return {};
    } catch (const Failure& failure) {
        return failure.description();
    } catch (const std::bad_alloc&) {
        return QStringLiteral("There is not enough memory to show it.");
    } catch (const std::exception& error) {
        return QString::fromLocal8Bit(error.what());
    }
}

std::unique_ptr<Document> open(const QString& file, const QString& extension, const Stop& stop) {
    const QFileInfo there(file);
    if (!there.exists()) throw Failure("The file is not there.", failures::fileNotFound);
    if (there.size() == 0) throw Failure("The file is empty.");
    const Format* format = formatOf(file, extension);
    if (!format) throw Failure(QStringLiteral("There is no viewer for %1 files.").arg(extension.toUpper()));
    return format->open(file, stop);
}

std::unique_ptr<Document> open(const QList<ComparedFile>& files, const Stop& stop) {
    std::vector<ComparedDocument> documents;
    for (const ComparedFile& one : files) {
        const QString failure = failureOf([&] {
            documents.push_back({open(one.file, one.extension, stop), one.turned});
        });
        if (!failure.isEmpty()) throw Failure(QFileInfo(one.file).fileName() + ": " + failure);
    }
    return comparisonOf(std::move(documents));
}

}  // namespace

Reading::Reading(const QString& file, const QString& extension, const QList<ComparedFile>& compared)
    : m_work(std::make_shared<Work>()) {
    m_work->owner = this;
    m_thread =
        QThread::create([work = m_work, file, extension, compared] { run(work, file, extension, compared); });
    connect(m_thread, &QThread::finished, m_thread, &QObject::deleteLater);
    m_thread->start();
}

Reading::~Reading() {
    close();
    bool ended = false;
    {
        const std::lock_guard held(m_work->lock);
        m_work->owner = nullptr;
        ended = m_work->ended;
    }
    if (ended && m_thread) m_thread->wait();
}

void Reading::run(const std::shared_ptr<Work>& work, const QString& file, const QString& extension,
                  const QList<ComparedFile>& compared) {
    std::unique_ptr<Document> document;
    int pages = 0;
    QStringList files;
    for (const ComparedFile& one : compared) files += one.file;
    work->written.watch(compared.isEmpty() ? QStringList(file) : files);
    const QString failure = failureOf([&] {
        document = compared.isEmpty() ? open(file, extension, work->stop) : open(compared, work->stop);
        pages = document->pages();
    });
    if (failure.isEmpty())
        work->tell([pages](Reading& reading) { Q_EMIT reading.opened(pages); });
    else
        work->tell([failure](Reading& reading) { Q_EMIT reading.failed(failure); });

    while (document && failure.isEmpty()) {
        std::function<void(Document&)> task;
        {
            std::unique_lock held(work->lock);
            work->news.wait(held, [&] { return work->stop.asked() || !work->tasks.empty(); });
            if (work->stop.asked()) break;
            task = std::move(work->tasks.front());
            work->tasks.pop_front();
        }
        task(*document);
    }
    document.reset();
    {
        const std::lock_guard held(work->lock);
        work->tasks.clear();
        work->ended = true;
    }
    work->news.notify_all();
    work->tell([](Reading& reading) { Q_EMIT reading.closed(); });
}

void Reading::add(std::function<void(Document&)> task) {
    {
        const std::lock_guard held(m_work->lock);
        if (m_work->ended) return;
        m_work->tasks.push_back(std::move(task));
    }
    m_work->news.notify_all();
}

void Reading::measure(int page) {
    add([work = m_work.get(), page](Document& document) {
        Page found;
        const QString failure = failureOf([&] { found = document.page(page); });
        work->tell([=](Reading& reading) { Q_EMIT reading.measured(page, found, failure); });
    });
}

void Reading::draw(int page, const QRectF& part, const QSize& pixels, const Look& look) {
    const auto stop = std::make_shared<Stop>();
    {
        const std::lock_guard held(m_work->lock);
        m_work->drawing = stop;
    }
    add([=, work = m_work.get()](Document& document) {
        if (work->written.since()) return work->tell([](Reading& reading) { Q_EMIT reading.changed(); });
        QImage picture;
        QString failure = stop->asked() ? QString() : failureOf([&] {
            picture = QImage(pixels, QImage::Format_RGB32);
            if (picture.isNull()) throw std::bad_alloc();
            picture.fill(look.background);
            document.draw(page, part, look, picture, *stop);
        });
        if (stop->asked()) failure.clear();
        if (stop->asked() || !failure.isEmpty()) picture = QImage();
        work->tell([=](Reading& reading) { Q_EMIT reading.drawn(picture, failure); });
    });
}

void Reading::lookAgain() {
    const auto look = [](Work& work) {
        const bool areThere = work.written.areThere();
        work.tell([areThere](Reading& reading) { Q_EMIT reading.soughtAgain(areThere); });
        if (areThere && work.written.since()) work.tell([](Reading& reading) { Q_EMIT reading.changed(); });
    };
    add([=, work = m_work.get()](Document&) { look(*work); });
    // What was only half written may be complete now. On a share, the answer may take long.
    const std::lock_guard held(m_work->lock);
    if (m_work->ended) QThreadPool::globalInstance()->start([=, work = m_work] { look(*work); });
}

bool Reading::isOutdated() const {
    return m_work->written.isOutdated();
}

void Reading::ask(std::function<void(Document&)> step, std::function<void(const QString&)> answer) {
    add([=, work = m_work.get()](Document& document) {
        const QString failure = failureOf([&] { step(document); });
        work->tell([=](Reading&) { answer(failure); });
    });
}

void Reading::giveUp() {
    const std::lock_guard held(m_work->lock);
    if (m_work->drawing) m_work->drawing->ask();
}

void Reading::close() {
    giveUp();
    {
        const std::lock_guard held(m_work->lock);
        m_work->stop.ask();
    }
    m_work->news.notify_all();
}

bool Reading::waitForClosed(std::chrono::milliseconds patience) {
    std::unique_lock held(m_work->lock);
    return m_work->news.wait_for(held, patience, [this] { return m_work->ended; });
}
