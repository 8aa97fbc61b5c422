#include "platform/cabinet/cabinet.h"

#include <mspack.h>

#include <QDeadlineTimer>
#include <QFile>
#include <QSaveFile>
#include <QScopeGuard>
#include <cstdlib>
#include <cstring>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/values/failure.h"

namespace {

/// libmspack's input and output, through Qt: paths in any script work, and reading stops at the deadline.
/// What the library takes for a file is a Stream.
struct Io : mspack_system {
    Io(const QString& cabinet, std::chrono::milliseconds limit);

    QString source;
    QDeadlineTimer deadline;
    QFileDevice* target = nullptr;  ///< of the file that is being extracted
};

struct Stream : mspack_file {
    explicit Stream(const Io& owner) : io(owner), source(owner.source) {}

    const Io& io;
    QFile source;
};

Stream& streamOf(mspack_file* file) {
    return *static_cast<Stream*>(file);
}

void ignoreWarning(mspack_file*, const char*, ...) {}

Io::Io(const QString& cabinet, std::chrono::milliseconds limit)
    : mspack_system{}, source(files::native(cabinet)), deadline(limit) {
    open = [](mspack_system* self, const char*, int mode) -> mspack_file* {
        auto stream = std::make_unique<Stream>(*static_cast<Io*>(self));
        const bool opened = mode != MSPACK_SYS_OPEN_READ || ordinary::open(stream->source, QFile::ReadOnly);
        return opened ? stream.release() : nullptr;
    };
    close = [](mspack_file* file) { delete &streamOf(file); };
    read = [](mspack_file* file, void* buffer, int bytes) {
        Stream& stream = streamOf(file);
        return stream.io.deadline.hasExpired() ? -1
                                               : int(stream.source.read(static_cast<char*>(buffer), bytes));
    };
    write = [](mspack_file* file, void* buffer, int bytes) {
        return int(streamOf(file).io.target->write(static_cast<char*>(buffer), bytes));
    };
    seek = [](mspack_file* file, off_t offset, int mode) {
        QFile& from = streamOf(file).source;
        const qint64 base = mode == MSPACK_SYS_SEEK_START ? 0
                            : mode == MSPACK_SYS_SEEK_CUR ? from.pos()
                                                          : from.size();
        return from.seek(base + offset) ? 0 : -1;
    };
    tell = [](mspack_file* file) { return off_t(streamOf(file).source.pos()); };
    message = ignoreWarning;
    alloc = [](mspack_system*, size_t bytes) { return std::malloc(bytes); };
    free = [](void* memory) { std::free(memory); };
    copy = [](void* from, void* to, size_t bytes) { std::memcpy(to, from, bytes); };
}

QString nameOf(const mscabd_file& file) {
    QString path = file.attribs & MSCAB_ATTRIB_UTF_NAME ? QString::fromUtf8(file.filename)
                                                        : QString::fromLatin1(file.filename);
    return files::cleanName(path.replace('/', '\\').section('\\', -1));
}

}  // namespace

QStringList cabinets::unpack(const QString& cabinet, const QString& folder, std::chrono::milliseconds limit) {
    Io io(cabinet, limit);
    const std::unique_ptr<mscab_decompressor, decltype(&mspack_destroy_cab_decompressor)> reader(
        mspack_create_cab_decompressor(&io), mspack_destroy_cab_decompressor);
    mscabd_cabinet* contents = reader ? reader->open(reader.get(), "cabinet") : nullptr;
    if (!contents) throw Failure("The file can't be read as a cabinet: " + cabinet);
    const auto closing = qScopeGuard([&] { reader->close(reader.get(), contents); });

    // A few bytes may unpack to more than any disk holds. What is written of a file is never longer than
    // this.
    QList<quint64> sizes;
    for (const mscabd_file* file = contents->files; file; file = file->next) sizes.append(file->length);
    disk::expectRoomToUnpack(files::native(folder), sizes, cabinet);

    QStringList written;
    for (mscabd_file* file = contents->files; file; file = file->next) {
        const QString path = files::inside(folder, nameOf(*file));
        QSaveFile target(files::native(path));
        io.target = &target;
        if (io.deadline.hasExpired() || !target.open(QIODevice::WriteOnly) ||
            reader->extract(reader.get(), file, "target") != MSPACK_ERR_OK || !target.commit())
            throw Failure("The file " + path + " can't be extracted from " + cabinet);
        written.append(path);
    }
    return written;
}
