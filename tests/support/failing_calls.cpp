#include "support/failing_calls.h"

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <string>

// What is defined here takes the place of the system's own functions, also for the libraries.

namespace {

using failing::Calls;
using failing::Trouble;

std::atomic<bool> isActive = false;
std::atomic<int> made = 0;
std::string below, told;
thread_local std::string reachedHere;
failing::Plan plan;
bool hitsShare = false;
std::array<std::atomic<bool>, 4096> isBelow{};  ///< by the number of the open file

/// The system's function of that name.
template <typename Function>
Function* next(Function* /*ours*/, const char* name) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}
#define SYSTEMS(name) static auto* const system_##name = next(&::name, #name)

bool concerns(int file) {
    return isActive && file >= 0 && size_t(file) < isBelow.size() && isBelow[size_t(file)];
}

void note(int file, bool concerned) {
    if (file >= 0 && size_t(file) < isBelow.size()) isBelow[size_t(file)] = concerned;
}

std::string nameOf(int file) {
    std::array<char, 4096> path{};
    const auto size = readlink(("/proc/self/fd/" + std::to_string(file)).c_str(), path.data(), path.size());
    return {path.data(), size_t(std::max<ssize_t>(size, 0))};
}

/// Databases are opened through their folder's handle.
std::string withoutHandle(const std::string& path) {
    constexpr std::string_view handles = "/proc/self/fd/";
    const size_t name = path.find('/', handles.size());
    return path.starts_with(handles) && name != path.npos
               ? nameOf(std::atoi(path.c_str() + handles.size())) + path.substr(name)
               : path;
}

bool concerns(const char* path) {
    return isActive && path && withoutHandle(path).starts_with(below);
}

std::string nameIn(int folder, const char* name) {
    return folder == AT_FDCWD ? name : nameOf(folder) + '/' + name;
}

/// One that can't be removed counts for half a minute more, and then no longer.
bool isLock(std::string_view path) {
    return path.ends_with(".lock");
}

bool isOf(std::string_view path, std::initializer_list<std::string_view> kinds) {
    return std::ranges::any_of(kinds, [&](std::string_view kind) { return path.find(kind) != path.npos; });
}

int errorOf(Calls calls, int call, std::initializer_list<int> reasons) {
    const bool fits = calls == plan.calls;
    switch (plan.trouble) {
        case Trouble::Once:
            return fits && (call == plan.call || call == plan.again)
                       ? reasons.begin()[size_t(plan.reason) % reasons.size()]
                       : 0;
        case Trouble::DiskFull:
            return std::ranges::find(reasons, ENOSPC) == reasons.end() ? 0 : ENOSPC;
        case Trouble::DiskGone:
            return ESTALE;
        default:
            return 0;
    }
}

int reachNext() {
    if (failing::beforeEach) failing::beforeEach();
    return ++made;
}

/// Whether this call fails, and why it says so.
bool fails(Calls calls, const char* name, const std::string& path, std::initializer_list<int> reasons) {
    const std::string what = withoutHandle(path);
    if (calls == plan.calls) reachedHere = what;
    const int call = calls == plan.calls ? reachNext() : int(made);
    if (plan.call == 0 || call < plan.call) return false;
    const int error = errorOf(calls, call, reasons);
    const bool isOnShare = isOf(what, {"/Central/"});
    if (error == 0 || (!told.empty() && isOnShare != hitsShare)) return false;
    if (told.empty()) told = std::string(name) + ' ' + what + ": " + std::strerror(error);
    hitsShare = isOnShare;
    errno = error;
    return true;
}

/// Somebody else is quicker.
void meddle(const char* path) {
    SYSTEMS(rename);
    if (plan.trouble == Trouble::MovedAway && plan.calls == Calls::Writing && made + 1 == plan.call &&
        system_rename(path, (std::string(path) + " moved").c_str()) == 0)
        told = std::string("somebody has moved ") + path;
}

/// Nobody looks for a virus in databases and notes.
void quarantine(const char* path) {
    SYSTEMS(rename);
    if (plan.trouble == Trouble::Quarantined && made == plan.call &&
        !isOf(path, {".MDB", ".JSN", ".INI", ".part", "/Outside/"}) &&
        system_rename(path, (std::string(path) + " quarantined").c_str()) == 0)
        told = std::string("a scanner has taken away ") + path;
}

bool waits(const char* path, int flags) {
    struct stat found {};
    return !(flags & (O_NONBLOCK | O_PATH)) && ::lstat(path, &found) == 0 && S_ISFIFO(found.st_mode);
}

int openWith(int (*open)(const char*, int, ...), const char* path, int flags, mode_t mode) {
    // A workstation's own database stays read-only where this file fails, until the program is started again.
    const bool concerned = concerns(path) && !isOf(path, {"-shm"});
    if (concerned && ((flags & (O_CREAT | O_TRUNC)) || (flags & O_TMPFILE) == O_TMPFILE)) {
        if (fails(Calls::Writing, "open", path, {EACCES, ENOSPC, ESTALE, ENOENT, EIO})) return -1;
    } else if (concerned && fails(Calls::Reading, "open", path, {EACCES, ESTALE, EIO, ENOENT, EBUSY})) {
        return -1;
    }
    if (concerned && !isLock(path) && waits(path, flags)) {
        failing::waitedFor = path;
        errno = ENXIO;
        return -1;
    }
    const int file = open(path, flags, mode);
    note(file, concerned);
    return file;
}

bool failsToMove(const char* name, const char* from, const char* to) {
    if (!concerns(from)) return false;
    meddle(from);
    return fails(Calls::Writing, name, std::string(from) + " -> " + to,
                 {EACCES, ENOENT, EBUSY, ESTALE, ENOSPC});
}

bool failsToRemove(const char* path) {
    if (!concerns(path) || isLock(path)) return false;
    meddle(path);
    return fails(Calls::Writing, "unlink", path, {EACCES, EBUSY, ENOENT, ESTALE, EIO});
}

bool failsToFlush(int file) {
    return concerns(file) && fails(Calls::Writing, "fsync", nameOf(file), {EIO, ENOSPC, EDQUOT});
}

/// Asked after it was found: what isn't there is no failure. What comes from outside may as well be missing.
bool failsToLook(const char* path) {
    return concerns(path) && !isOf(path, {"/Outside/"}) &&
           fails(Calls::Looking, "stat", path, {ESTALE, EACCES, EIO});
}

mode_t modeOf(int flags, va_list arguments) {
    return (flags & O_CREAT) ? va_arg(arguments, mode_t) : 0;
}

}  // namespace

void failing::begin(const QByteArray& folder, const Plan& wanted) {
    below = folder.toStdString();
    plan = wanted;
    made = 0;
    told.clear();
    isActive = true;
}

int failing::end() {
    isActive = false;
    return made;
}

bool failing::count(bool counts) {
    return isActive.exchange(counts);
}

std::optional<int> failing::reach(Calls calls, const char* name, const std::string& what) {
    if (!isActive || calls != plan.calls) return {};
    const int call = reachNext();
    const bool lasts = plan.trouble == Trouble::DiskGone;
    if (plan.call == 0 || call < plan.call || (call > plan.call && call != plan.again && !lasts)) return {};
    if (told.empty()) told = std::string(name) + ", " + std::to_string(plan.reason) + ": " + what;
    return plan.reason % reasonsOfServers;
}

std::string failing::reached() {
    return reachedHere;
}

QByteArray failing::struck() {
    return QByteArray::fromStdString(told);
}

extern "C" {

int open64(const char* path, int flags, ...) {
    SYSTEMS(open64);
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = modeOf(flags, arguments);
    va_end(arguments);
    return openWith(system_open64, path, flags, mode);
}

int open(const char* path, int flags, ...) {
    SYSTEMS(open);
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = modeOf(flags, arguments);
    va_end(arguments);
    return openWith(system_open, path, flags, mode);
}

int close(int file) {
    SYSTEMS(close);
    note(file, false);
    return system_close(file);
}

ssize_t write(int file, const void* content, size_t size) {
    SYSTEMS(write);
    if (!concerns(file) || !fails(Calls::Writing, "write", nameOf(file), {ENOSPC, EIO, EDQUOT, ESTALE}))
        return system_write(file, content, size);
    // Half of it may still have had room.
    return errno == ENOSPC && size > 1 && plan.reason % 2 == 0 ? system_write(file, content, size / 2) : -1;
}

ssize_t pwrite64(int file, const void* content, size_t size, off64_t at) {
    SYSTEMS(pwrite64);
    if (concerns(file) && fails(Calls::Writing, "write", nameOf(file), {ENOSPC, EIO, EDQUOT, ESTALE}))
        return -1;
    return system_pwrite64(file, content, size, at);
}

int fsync(int file) {
    SYSTEMS(fsync);
    return failsToFlush(file) ? -1 : system_fsync(file);
}

int fdatasync(int file) {
    SYSTEMS(fdatasync);
    return failsToFlush(file) ? -1 : system_fdatasync(file);
}

ssize_t read(int file, void* content, size_t size) {
    SYSTEMS(read);
    if (concerns(file) && fails(Calls::Reading, "read", nameOf(file), {EIO, ESTALE})) return -1;
    return system_read(file, content, size);
}

ssize_t pread64(int file, void* content, size_t size, off64_t at) {
    SYSTEMS(pread64);
    if (concerns(file) && fails(Calls::Reading, "read", nameOf(file), {EIO, ESTALE})) return -1;
    return system_pread64(file, content, size, at);
}

int renameat(int folder, const char* from, int newFolder, const char* to) noexcept {
    SYSTEMS(renameat);
    if (failing::beforeRename) failing::beforeRename();
    const std::string after = nameIn(newFolder, to);
    if (failsToMove("rename", nameIn(folder, from).c_str(), after.c_str())) return -1;
    const int result = system_renameat(folder, from, newFolder, to);
    if (result == 0 && concerns(after.c_str())) quarantine(after.c_str());
    return result;
}

int rename(const char* from, const char* to) noexcept {
    return renameat(AT_FDCWD, from, AT_FDCWD, to);
}

int renameat2(int folder, const char* from, int newFolder, const char* to, unsigned flags) noexcept {
    SYSTEMS(renameat2);
    return failsToMove("rename", from, to) ? -1 : system_renameat2(folder, from, newFolder, to, flags);
}

int linkat(int folder, const char* from, int newFolder, const char* to, int flags) noexcept {
    SYSTEMS(linkat);
    return failsToMove("link", nameIn(folder, from).c_str(), nameIn(newFolder, to).c_str())
               ? -1
               : system_linkat(folder, from, newFolder, to, flags);
}

int link(const char* from, const char* to) noexcept {
    return linkat(AT_FDCWD, from, AT_FDCWD, to, 0);
}

int unlink(const char* path) noexcept {
    SYSTEMS(unlink);
    return failsToRemove(path) ? -1 : system_unlink(path);
}

int unlinkat(int folder, const char* name, int flags) noexcept {
    SYSTEMS(unlinkat);
    return flags == 0 && failsToRemove(nameIn(folder, name).c_str()) ? -1
                                                                     : system_unlinkat(folder, name, flags);
}

int remove(const char* path) noexcept {
    SYSTEMS(remove);
    return failsToRemove(path) ? -1 : system_remove(path);
}

int mkdir(const char* path, mode_t mode) noexcept {
    SYSTEMS(mkdir);
    if (concerns(path) && fails(Calls::Writing, "mkdir", path, {EACCES, ENOSPC, ESTALE, EEXIST})) return -1;
    return system_mkdir(path, mode);
}

DIR* opendir(const char* path) {
    SYSTEMS(opendir);
    if (concerns(path) && fails(Calls::Reading, "opendir", path, {EACCES, ESTALE, EIO})) return nullptr;
    return system_opendir(path);
}

int statx(int folder, const char* path, int flags, unsigned mask, struct statx* found) noexcept {
    SYSTEMS(statx);
    const int result = system_statx(folder, path, flags, mask, found);
    return result == 0 && failsToLook(path) ? -1 : result;
}

int stat64(const char* path, struct stat64* found) noexcept {
    SYSTEMS(stat64);
    const int result = system_stat64(path, found);
    return result == 0 && failsToLook(path) ? -1 : result;
}

int stat(const char* path, struct stat* found) noexcept {
    SYSTEMS(stat);
    const int result = system_stat(path, found);
    return result == 0 && failsToLook(path) ? -1 : result;
}
}
