#include <QtGlobal>

#ifdef Q_OS_LINUX
#include <sys/mman.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstring>

/// In place of the system's, for the library that reads PDF documents: it gives some memory back after nearly
/// every line it draws, and at once takes it again. Drawings of many lines took ten times as long. What it
/// relies on is that the memory is empty then.
extern "C" int madvise(void* memory, size_t length, int advice) noexcept {
    constexpr size_t little = 1 << 20;
    if (advice == MADV_DONTNEED && length <= little) {
        std::memset(memory, 0, length);
        return 0;
    }
    return int(syscall(SYS_madvise, memory, length, advice));
}
#endif
