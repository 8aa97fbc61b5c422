#include "platform/files/content.h"

#include <QCryptographicHash>
#include <functional>

#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/values/failure.h"
#include "platform/wait/background.h"

namespace {

/// Gives its whole content to a function, piece by piece. It may be large, and far away.
void readPieces(const QString& path, const std::function<void(QByteArrayView)>& take) {
    QFile content(files::native(path));
    bool isRead = ordinary::open(content, QFile::ReadOnly);
    waits::inBackground([&] {
        QByteArray piece(1 << 20, Qt::Uninitialized);
        qint64 length = 0;
        while (isRead && (length = content.read(piece.data(), piece.size())) > 0)
            take(QByteArrayView(piece).first(length));
        isRead = isRead && length == 0;
    });
    if (!isRead) throw Failure("Permission denied: " + path, failures::permissionDenied);
}

}  // namespace

QString files::contentOf(const QString& path) {
    QCryptographicHash hash(QCryptographicHash::Sha256);
    readPieces(path, [&](QByteArrayView piece) { hash.addData(piece); });
    return QString::number(size(path)) + ' ' + QString::fromLatin1(hash.result().toHex());
}

QString files::quickMarkOf(const QString& path) {
    quint64 mark = 0;
    // Any other than 0 hashes differently in each process.
    readPieces(path, [&](QByteArrayView piece) {
        mark = mark * 1099511628211U + qHashBits(piece.data(), piece.size(), 0);
    });
    return QString::number(size(path)) + ' ' + QString::number(mark, 16);
}
