#include "platform/programs/holders.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QFileInfo>

#ifdef Q_OS_WIN

// There a file that is open can't be opened for writing.
bool programs::isHeld(const QString& path) {
    QFile file(path);
    return QFileInfo(path).isWritable() && !file.open(QFile::ReadWrite | QFile::ExistingOnly);
}

#else

bool programs::isHeld(const QString& path) {
    const QString file = QFileInfo(path).canonicalFilePath();
    if (file.isEmpty()) return false;
    for (QDirIterator processes("/proc", QDir::Dirs | QDir::NoDotAndDotDot); processes.hasNext();) {
        processes.next();
        bool number = false;
        const qint64 process = processes.fileName().toLongLong(&number);
        if (!number || process == QCoreApplication::applicationPid()) continue;
        QDirIterator open(processes.filePath() + "/fd",
                          QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
        while (open.hasNext()) {
            open.next();
            if (open.fileInfo().symLinkTarget() == file) return true;
        }
    }
    return false;
}

#endif
