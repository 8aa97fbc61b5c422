#pragma once

#ifndef Q_OS_WIN

#include <fcntl.h>
#include <unistd.h>
#include <QFile>
#include <QFileInfo>

#include "platform/files/disk.h"
#include "platform/files/own_places.h"

/// A file's folder, held open: between two whole paths, whoever may write to a share could turn a link on the
/// way, and so lead the file among a person's settings, or have one of his own taken for it.
class FolderOf {
public:
    explicit FolderOf(const QString& file)
        : m_handle(::open(QFile::encodeName(QFileInfo(file).path()).constData(),
                          O_PATH | O_DIRECTORY | O_CLOEXEC)) {}
    ~FolderOf() {
        if (m_handle >= 0) ::close(m_handle);
    }
    FolderOf(const FolderOf&) = delete;
    FolderOf& operator=(const FolderOf&) = delete;

    [[nodiscard]] int handle() const { return m_handle; }
    void refuseDetour(const QString& file) const {
        if (m_handle >= 0)
            own_places::refuseDetour(file, m_handle,
                                     disk::placeOf(m_handle) + '/' + QFileInfo(file).fileName());
    }

private:
    int m_handle;
};

#endif
