#include "platform/drawing/apart/apart.h"

#include <QCoreApplication>
#include <QPainter>
#include <QPicture>

#include "platform/drawing/apart/messages.h"
#include "platform/drawing/apart/process.h"
#include "platform/drawing/shared_file.h"
#include "platform/values/failure.h"

namespace {

using namespace drawing;

class ApartDocument : public Document {
public:
    ApartDocument(QString format, QString file, const Stop& stop)
        : m_format(std::move(format)), m_file(std::move(file)) {
        open(stop);
    }

    [[nodiscard]] int pages() const override { return m_pages; }

    [[nodiscard]] Page page(int number) override {
        if (number == 0 && !m_drawn) return m_first;
        revive({});
        return apart::read<Page>(m_process->ask(apart::written(apart::Request::Page, number), {}));
    }

    void draw(int page, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) override {
        revive(stop);
        if (stop.asked()) return;
        m_drawn = true;
        const uchar* dots = m_process->canvas(qint64(4) * picture.width() * picture.height());
        (void)m_process->ask(
            apart::written(apart::Request::Draw, page, part, look, picture.size(), m_process->canvasName()),
            stop);
        if (stop.asked()) return;
        QPainter painter(&picture);
        painter.setCompositionMode(QPainter::CompositionMode_Source);
        painter.drawImage(0, 0, QImage(dots, picture.width(), picture.height(), QImage::Format_RGB32));
    }

    [[nodiscard]] bool record(int page, const QRectF& part, const Look& look, QPicture& picture) override {
        revive({});
        QDataStream answer(m_process->ask(
            apart::written(apart::Request::Record, page, part, look, picture.boundingRect()), {}));
        bool recorded = false;
        answer >> recorded;
        if (recorded) answer >> picture;
        return recorded;
    }

private:
    void open(const Stop& stop) {
        m_process = apart::Process::take();
        const QByteArray answer =
            m_process->ask(apart::written(apart::Request::Open, m_format, lookedAt()), stop);
        if (stop.asked()) return m_process.reset();
        QDataStream stream(answer);
        stream >> m_pages >> m_first;
    }

    /// The process opens the file several times, also later on. A colleague could have put a link to
    /// somebody's own file in its place by then, so it gets the very one that was looked at.
    [[nodiscard]] QString lookedAt() {
#ifdef Q_OS_WIN
        return m_file;  // while it is open there, nobody could replace it
#else
        m_opened.close();
        m_opened.setFileName(m_file);
        openShared(m_opened);
        return QString("/proc/%1/fd/%2").arg(QCoreApplication::applicationPid()).arg(m_opened.handle());
#endif
    }

    /// The process may have ended over the request before: it was stopped, or a page was too much for it.
    void revive(const Stop& stop) {
        if (!m_process || !m_process->ready()) open(stop);
    }

    QString m_format, m_file;
    QFile m_opened;
    apart::Process::Lent m_process;
    int m_pages = 0;
    Page m_first;
    bool m_drawn = false;  ///< the reader may know more of the pages since
};

}  // namespace

std::unique_ptr<drawing::Document> drawing::openApart(const QString& format, const QString& file,
                                                      const Stop& stop) {
    return std::make_unique<ApartDocument>(format, file, stop);
}
