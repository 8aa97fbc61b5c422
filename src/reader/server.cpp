#include "reader/server.h"

#include <QFileInfo>
#include <QPicture>
#include <QtEndian>
#include <cstdio>
#include <optional>

#include "platform/drawing/apart/messages.h"
#include "platform/values/failure.h"
#include "reader/bounds.h"
#include "reader/ink.h"
#include "reader/pdf_document.h"
#include "reader/svg_document.h"

#ifdef Q_OS_WIN
#include <fcntl.h>
#include <io.h>
#endif

using namespace drawing;
using apart::Outcome;
using apart::Request;

namespace {

/// Seconds of work that a file is worth. Well packed scans and maps full of hatches are small and take some;
/// what is small and takes much longer is made to take long.
int patience(const QString& file) {
    constexpr qint64 least = 10, most = 20, megabyte = 1 << 20;
    return int(qMin(least + QFileInfo(file).size() / megabyte, most));
}

std::unique_ptr<Document> open(const QString& format, const QString& file) {
    if (format == "PDF") return std::make_unique<PdfDocument>(file);
    if (format == "SVG") return std::make_unique<SvgDocument>(file);
    throw Failure("Nothing reads files of the format " + format);
}

/// The next message; none when nobody is there any more.
std::optional<QByteArray> received() {
    quint32 length = 0;
    if (std::fread(&length, sizeof length, 1, stdin) != 1) return {};
    QByteArray message(qFromLittleEndian(length), Qt::Uninitialized);
    if (std::fread(message.data(), 1, size_t(message.size()), stdin) != size_t(message.size())) return {};
    return message;
}

void send(Outcome outcome, const QByteArray& reply) {
    const quint32 head[] = {qToLittleEndian(quint32(reply.size() + sizeof outcome)),
                            qToLittleEndian(quint32(outcome))};
    std::fwrite(head, sizeof head, 1, stdout);
    std::fwrite(reply.constData(), 1, size_t(reply.size()), stdout);
    std::fflush(stdout);
}

}  // namespace

int Server::run() {
#ifdef Q_OS_WIN
    _setmode(_fileno(stdin), _O_BINARY);
    _setmode(_fileno(stdout), _O_BINARY);
#endif
    while (const auto message = received()) try {
            send(Outcome::Done, answer(*message));
        } catch (const Failure& failure) {
            send(Outcome::Failed, failure.description().toUtf8());
        } catch (const std::bad_alloc&) {
            send(Outcome::Failed, "There is not enough memory to show the file.");
        }
    return 0;
}

QByteArray Server::answer(const QByteArray& message) {
    QDataStream request(message);
    Request kind{};
    request >> kind;
    if (kind == Request::Open) {
        QString format, file;
        request >> format >> file;
        m_patience = patience(file);
        bounds::limitWork(m_patience);
        m_document = open(format, file);
        return apart::written(m_document->pages(), measured(0));
    }
    if (kind == Request::Close) {
        m_document.reset();
        return {};
    }
    if (!m_document) throw Failure("No file is open.");
    bounds::limitWork(m_patience);
    if (kind == Request::Draw) {
        draw(request);
        return {};
    }
    if (kind == Request::Record) return record(request);
    int number = 0;
    request >> number;
    return apart::written(measured(number));
}

Page Server::measured(int number) {
    const Page page = m_document->page(number);
    constexpr double largest = 1e7;  // more than a hundred metres, in points
    const auto sound = [](double length) { return length > 0 && length < largest; };
    if (!sound(page.size.width()) || !sound(page.size.height()))
        throw Failure(QString("Page %1 has no size in which it can be shown.").arg(number + 1));
    return page;
}

void Server::draw(QDataStream& request) {
    int page = 0;
    QRectF part;
    Look look;
    QSize size;
    QString canvas;
    request >> page >> part >> look >> size >> canvas;
    QImage picture(map(canvas, qint64(4) * size.width() * size.height()), size.width(), size.height(),
                   QImage::Format_RGB32);
    // A print has twenty times the dots of a screen.
    constexpr qint64 dotsInASecond = 2'000'000, most = 25;
    bounds::limitWork(int(qMin(m_patience + qint64(size.width()) * size.height() / dotsInASecond, most)));
    const QColor background = look.background;
    if (look.monochrome) look.background = Qt::white;
    picture.fill(look.background);
    m_document->draw(page, part, look, picture, {});
    if (look.monochrome) makeMonochrome(picture, background);
}

QByteArray Server::record(QDataStream& request) {
    int page = 0;
    QRectF part;
    Look look;
    QRect bounds;
    request >> page >> part >> look >> bounds;
    QPicture picture;
    picture.setBoundingRect(bounds);
    // Only dots can be made black and white here.
    const bool recorded = !look.monochrome && m_document->record(page, part, look, picture);
    return apart::written(recorded, picture);
}

uchar* Server::map(const QString& canvas, qint64 bytes) {
    if (canvas != m_canvas.fileName()) {
        m_canvas.close();  // which lets go of what was mapped
        m_canvas.setFileName(canvas);
        m_dots = m_canvas.open(QFile::ReadWrite) ? m_canvas.map(0, m_canvas.size()) : nullptr;
#ifdef Q_OS_UNIX
        QFile::remove(canvas);  // so that nothing is left of it, however the two programs end
#endif
    }
    if (!m_dots || bytes > m_canvas.size()) throw std::bad_alloc();
    return m_dots;
}
