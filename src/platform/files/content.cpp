#include "platform/files/content.h"

#include <QCryptographicHash>

#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/values/failure.h"
#include "platform/wait/background.h"

QString files::contentOf(const QString& path) {
    QFile content(native(path));
    QCryptographicHash hash(QCryptographicHash::Sha256);
    bool isRead = ordinary::open(content, QFile::ReadOnly);
    waits::inBackground([&] { isRead = isRead && hash.addData(&content); });  // it may be large, and far away
    if (!isRead) throw Failure("Permission denied: " + path, failures::permissionDenied);
    return QString::number(size(path)) + ' ' + QString::fromLatin1(hash.result().toHex());
}
