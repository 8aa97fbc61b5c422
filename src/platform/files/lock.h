#pragma once

#include <QLockFile>

namespace files {

/// Keeps the other programs of this system, on every machine, from changing a file for as long as this lives:
/// for what is read, changed and written back. A program that died gives its lock free. A Failure
/// (permissionDenied) when somebody else keeps the file too long. Don't ask for the same file twice.
class Lock {
public:
    explicit Lock(const QString& path);

private:
    QLockFile m_file;
};

}  // namespace files
