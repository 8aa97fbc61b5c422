#include "platform/files/held.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QHash>
#include <filesystem>

#include "platform/files/files.h"

#ifdef Q_OS_WIN

// There a file that is open can't be opened for writing.
QString files::held(const QStringList& paths) {
    for (const QString& path : paths)
        if (QFile file(native(path)); QFileInfo(file).isWritable() && !file.open(QFile::ReadWrite))
            return path;
    return {};
}

#else

namespace {

/// A desktop, of this person or of a colleague who has the same login, holds files that it shows, and so does
/// its reader. Neither writes to them.
bool onlyShows(qint64 process) {
    const QString program = QFileInfo(QFile::symLinkTarget(QString("/proc/%1/exe").arg(process))).fileName();
    return program == u"vlmarkreader" || program == u"vlmarkdesk";
}

}  // namespace

QString files::held(const QStringList& paths) {
    namespace fs = std::filesystem;
    QHash<QString, QString> wanted;
    for (const QString& path : paths)
        if (const QString real = QFileInfo(native(path)).canonicalFilePath(); !real.isEmpty())
            wanted.insert(real, path);
    if (wanted.isEmpty()) return {};
    for (QDirIterator processes("/proc", QDir::Dirs | QDir::NoDotAndDotDot); processes.hasNext();) {
        processes.next();
        bool number = false;
        const qint64 process = processes.fileName().toLongLong(&number);
        if (!number || process == QCoreApplication::applicationPid()) continue;
        // Only the links are read: asking after the files behind them takes several times as long.
        std::error_code gone;
        for (fs::directory_iterator open("/proc/" + std::to_string(process) + "/fd", gone), end; open != end;
             open.increment(gone)) {
            const QString file = QFile::decodeName(fs::read_symlink(open->path(), gone).c_str());
            if (wanted.contains(file) && !onlyShows(process)) return wanted.value(file);
        }
    }
    return {};
}

#endif
