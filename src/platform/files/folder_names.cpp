#include "platform/files/folder_names.h"

#include <QDateTime>
#include <QFileInfo>
#include <QHash>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

/// Of names that differ in case alone, or in how their accents are written, the same one counts every time.
void keepFirst(QString& known, const QString& name) {
    if (known.isEmpty() || name < known) known = name;
}

class Names {
public:
    /// As the folder is now.
    void refresh(const QString& folder) {
        const qint64 changed = QFileInfo(folder).lastModified().toMSecsSinceEpoch();
        const qint64 now = QDateTime::currentMSecsSinceEpoch();
        if (m_changed == changed && holds(now)) {
            // Only a folder that keeps still is worth an index.
            for (const QString& one : std::exchange(m_all, {}))
                keepFirst(m_byFolded[disk::composed(one).toCaseFolded()], one);
            return;
        }
        bool whole = false;
        m_byFolded.clear();
        m_all = disk::namesIn(folder, whole);
        // Once a share or a right has come back, the folder hasn't changed by that.
        m_changed = whole ? changed : unknown;
        m_read = now;
    }
    [[nodiscard]] bool isWhole() const { return m_changed != unknown; }
    [[nodiscard]] QString find(const QString& name) const {
        const QString wanted = disk::composed(name);
        QString found = m_byFolded.value(wanted.toCaseFolded());
        for (const QString& one : m_all)
            if (disk::composed(one).compare(wanted, Qt::CaseInsensitive) == 0) keepFirst(found, one);
        return found;
    }
    [[nodiscard]] QStringList beginningWith(const QString& start) const {
        const QString wanted = disk::composed(start);
        QStringList found;
        const auto consider = [&](const QString& one) {
            if (disk::composed(one).startsWith(wanted, Qt::CaseInsensitive)) found += one;
        };
        std::ranges::for_each(m_all, consider);
        std::ranges::for_each(m_byFolded, consider);
        return found;
    }

private:
    /// Two changes within one tick of a file system's clock look like one. Ticks are short on this machine
    /// and may last seconds on others.
    [[nodiscard]] bool holds(qint64 now) const {
        const qint64 quiet = m_read - m_changed;
        return quiet > 3000 || (quiet > 20 && now - m_read < 1000);
    }

    static constexpr qint64 unknown = -1;
    qint64 m_changed = unknown, m_read = 0;
    QStringList m_all;  ///< until they go into the index
    QHash<QString, QString> m_byFolded;
};

QHash<QString, Names>& known() {
    thread_local QHash<QString, Names> folders;
    return folders;
}

QString withoutSlash(const QString& folder) {
    return folder.size() > 1 && folder.endsWith('/') ? folder.chopped(1) : folder;
}

const Names& namesOf(const QString& path) {
    constexpr qsizetype most = 64;
    QHash<QString, Names>& folders = known();
    const QString folder = withoutSlash(path);
    if (folders.size() > most && !folders.contains(folder)) folders.clear();
    Names& names = folders[folder];
    names.refresh(folder);
    return names;
}

}  // namespace

QString folder_names::find(const QString& folder, const QString& name) {
    return namesOf(folder).find(name);
}

QStringList folder_names::beginningWith(const QString& folder, const QString& start) {
    return namesOf(folder).beginningWith(start);
}

QStringList folder_names::allBeginningWith(const QString& folder, const QString& start) {
    const Names& names = namesOf(folder);
    if (!names.isWhole())
        throw Failure("The folder can't be read: " + files::system(folder), failures::permissionDenied);
    return names.beginningWith(start);
}

void folder_names::forget(const QString& folder) {
    known().remove(withoutSlash(folder));
}
