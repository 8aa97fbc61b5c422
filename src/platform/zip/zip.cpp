#include "platform/zip/zip.h"

#include <zip.h>

#include <QFile>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;
using Entry = std::unique_ptr<zip_file_t, decltype(&zip_fclose)>;

[[noreturn]] void fail(const QString& archive, const char* reason) {
    throw Failure(archive + ": " + QString::fromUtf8(reason));
}

Archive open(const QString& archive, int flags) {
    int code = 0;
    Archive opened(zip_open(files::native(archive).toUtf8().constData(), flags, &code), zip_discard);
    if (opened) return opened;
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    const QByteArray reason = zip_error_strerror(&error);
    zip_error_fini(&error);
    fail(archive, reason.constData());
}

QString lastName(const QString& path) {
    return path.mid(std::max(path.lastIndexOf('\\'), path.lastIndexOf('/')) + 1);
}

/// The checksum is compared when the end of the entry is read.
void extract(zip_t* from, zip_uint64_t index, QFile& to, const QString& archive) {
    const Entry entry(zip_fopen_index(from, index, 0), zip_fclose);
    if (!entry) fail(archive, zip_strerror(from));
    QByteArray block(1 << 16, Qt::Uninitialized);
    while (const zip_int64_t length = zip_fread(entry.get(), block.data(), zip_uint64_t(block.size()))) {
        if (length < 0) fail(archive, zip_file_strerror(entry.get()));
        if (to.write(block.constData(), length) != length) disk::fail(to);
    }
    if (!to.flush()) disk::fail(to);
    if (zip_stat_t facts; zip_stat_index(from, index, 0, &facts) == 0 && (facts.valid & ZIP_STAT_MTIME))
        to.setFileTime(QDateTime::fromSecsSinceEpoch(facts.mtime), QFile::FileModificationTime);
}

}  // namespace

void zips::pack(const QStringList& paths, const QString& archive, const QString& password) {
    if (paths.isEmpty()) throw Failure("There is no file to pack into " + archive, failures::fileNotFound);
    Archive to = open(archive, ZIP_CREATE | ZIP_TRUNCATE);
    for (const QString& path : paths) {
        zip_source_t* source = zip_source_file(to.get(), files::native(path).toUtf8().constData(), 0, -1);
        if (!source) fail(path, zip_strerror(to.get()));
        const zip_int64_t index =
            zip_file_add(to.get(), lastName(path).toUtf8().constData(), source, ZIP_FL_ENC_UTF_8);
        if (index < 0) {
            zip_source_free(source);
            fail(path, zip_strerror(to.get()));
        }
        // The traditional cipher is weak, but it is the only one that every recipient's tool knows.
        if (!password.isEmpty() && zip_file_set_encryption(to.get(), zip_uint64_t(index), ZIP_EM_TRAD_PKWARE,
                                                           password.toUtf8().constData()) != 0)
            fail(archive, zip_strerror(to.get()));
    }
    if (zip_close(to.get()) != 0) fail(archive, zip_strerror(to.get()));
    (void)to.release();  // closing has freed it
}

QStringList zips::unpack(const QString& archive, const QString& folder, const QString& password) {
    const Archive from = open(archive, ZIP_RDONLY);
    if (!password.isEmpty()) zip_set_default_password(from.get(), password.toUtf8().constData());
    QStringList unpacked;
    try {
        const auto count = zip_uint64_t(zip_get_num_entries(from.get(), 0));
        for (zip_uint64_t index = 0; index < count; ++index) {
            const QString name = lastName(QString::fromUtf8(zip_get_name(from.get(), index, 0)));
            if (name.isEmpty()) continue;  // a folder
            const QString path = files::inside(folder, files::cleanName(name));
            QFile to(files::native(path));
            if (!to.open(QIODevice::WriteOnly | QIODevice::NewOnly))
                throw Failure(archive + ": " + name + ": " + to.errorString());
            unpacked.append(path);
            extract(from.get(), index, to, archive);
        }
    } catch (const Failure&) {
        for (const QString& path : unpacked) QFile::remove(files::native(path));
        throw;
    }
    return unpacked;
}
