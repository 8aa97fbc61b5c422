#pragma once

#include <QLockFile>
#include <memory>

namespace files {

/// Keeps the other programs of this system, on every machine, from changing a file for as long as this lives:
/// for what is read, changed and written back. A program that died gives its lock free. A Failure
/// (permissionDenied) when somebody else keeps the file too long, with a text of the caller's if he gives
/// one. Don't ask for the same file twice.
class Lock {
public:
    explicit Lock(const QString& path, const QString& whenKept = {});
    /// Doesn't wait: nothing while somebody else keeps the file.
    [[nodiscard]] static std::unique_ptr<Lock> ifFree(const QString& path);

private:
    struct Open {};
    Lock(const QString& path, Open);

    std::shared_ptr<QLockFile> m_file;
};

}  // namespace files
