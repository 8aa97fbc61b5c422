#pragma once

#include <linux/capability.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>
#include <QFile>
#include <array>

#include "platform/files/files.h"

/// The disk is full for a file of more than this size.
inline constexpr int roomOnDisk = 4 << 20;

inline void withFullDisk(const std::function<void()>& work, int room = roomOnDisk) {
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{rlim_t(room), usual.rlim_max};
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    work();
    setrlimit(RLIMIT_FSIZE, &usual);
    signal(SIGXFSZ, handler);
}

/// Also for an administrator, who may be running the tests.
inline void withReadOnlyFolder(const QString& folder, const std::function<void()>& work) {
    const QString place = files::native(folder);
    const auto permissions = QFile::permissions(place);
    QFile::setPermissions(place, QFile::ReadOwner | QFile::ExeOwner);
    __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
    std::array<__user_cap_data_struct, 2> usual{};
    syscall(SYS_capget, &header, usual.data());
    auto none = usual;
    none[0].effective = 0;
    syscall(SYS_capset, &header, none.data());
    work();
    syscall(SYS_capset, &header, usual.data());
    QFile::setPermissions(place, permissions);
}
