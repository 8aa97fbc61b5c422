#include <QtGlobal>

#ifdef Q_OS_LINUX
#include <dlfcn.h>
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cstring>

namespace {

/// Whether a place in the program belongs to the library that reads PDF documents.
bool readsPdf(const void* place) {
    static constinit std::atomic<const void*> known = nullptr;  // it asks from hardly more than one place
    if (place == known) return true;
    Dl_info library{};
    if (!dladdr(place, &library) || !std::strstr(library.dli_fname, "libQt6Pdf")) return false;
    known = place;
    return true;
}

}  // namespace

/// Stands in for the system's. The library that reads PDF documents gives a little memory back after nearly
/// every line it draws, and takes it again at once: drawings of many lines took ten times as long. All it
/// relies on is that the memory is empty then, and so it is emptied and kept. That is right only for memory
/// which can be written and is no file's, as that library's is: everybody else gets what he asks for.
extern "C" int madvise(void* memory, size_t length, int advice) noexcept {
    constexpr size_t little = 1 << 20;
    if (advice == MADV_DONTNEED && length <= little && readsPdf(__builtin_return_address(0))) {
        std::memset(memory, 0, length);
        return 0;
    }
    return int(syscall(SYS_madvise, memory, length, advice));
}
#endif
