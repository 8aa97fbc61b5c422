#include "platform/zip/zip.h"

#include <zip.h>

#ifdef Q_OS_WIN
#include <io.h>
#else
#include <unistd.h>
#endif

#include <QDateTime>
#include <QFileInfo>
#include <QScopeGuard>
#include <QSet>
#include <QStringDecoder>
#include <QtEndian>
#include <cstring>
#include <numeric>

#include "platform/files/country_letters.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/values/failure.h"

namespace {

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;
using Entry = std::unique_ptr<zip_file_t, decltype(&zip_fclose)>;

[[noreturn]] void fail(const QString& archive, const QString& reason) {
    throw Failure(archive + ": " + reason);
}

/// How long an archive's list of files is, in bytes. That stands at its end or, for a large archive, at the
/// place that is named there.
qint64 listIn(QIODevice& file) {
    constexpr qint64 mostAtEnd = (1 << 16) + 100;
    constexpr quint32 elsewhere = 0xFFFFFFFF;
    file.seek(std::max<qint64>(0, file.size() - mostAtEnd));
    const QByteArray end = file.read(mostAtEnd);
    qint64 longest = 0;
    for (qsizetype at = end.indexOf("PK\5\6"); at >= 0 && at + 16 <= end.size();
         at = end.indexOf("PK\5\6", at + 1))
        if (const auto length = qFromLittleEndian<quint32>(end.constData() + at + 12); length != elsewhere)
            longest = std::max<qint64>(longest, length);
    for (qsizetype at = end.indexOf("PK\6\7"); at >= 0 && at + 16 <= end.size();
         at = end.indexOf("PK\6\7", at + 1))
        if (file.seek(qFromLittleEndian<qint64>(end.constData() + at + 8)))
            if (const QByteArray large = file.read(48); large.size() == 48 && large.startsWith("PK\6\6"))
                longest = std::max(longest, qFromLittleEndian<qint64>(large.constData() + 40));
    file.seek(0);
    return longest;
}

/// The very file that was looked at: whoever may write to a share could put a link to a private one there.
zip_t* openToRead(const QString& archive, int& code) {
    QFile file(files::native(archive));
    if (!ordinary::open(file, QFile::ReadOnly)) disk::fail(file);
    constexpr qint64 longest = 8 << 20;
    if (listIn(file) > longest) fail(archive, "It holds too many files");
    const int handle = ::dup(file.handle());
    zip_t* const opened = zip_fdopen(handle, 0, &code);
    if (!opened) ::close(handle);
    return opened;
}

Archive open(const QString& archive, int flags) {
    int code = 0;
    Archive opened(flags == ZIP_RDONLY ? openToRead(archive, code)
                                       : zip_open(files::native(archive).toUtf8().constData(), flags, &code),
                   zip_discard);
    if (opened) return opened;
    zip_error_t error;
    zip_error_init_with_code(&error, code);
    const QByteArray reason = zip_error_strerror(&error);
    zip_error_fini(&error);
    fail(archive, reason.constData());
}

/// A file that an archive gets when it is written, after all are named. It is looked at again when it is
/// opened then: whoever may write to a share could have put a link to somebody's own file there meanwhile.
struct Packed {
    QString path;
    qint64 time = QFileInfo(path).lastModified().toSecsSinceEpoch();  ///< a password is checked by it
    std::unique_ptr<QFile> file{};

    [[nodiscard]] bool open() {
        file = std::make_unique<QFile>(path);
        return ordinary::open(*file, QFile::ReadOnly);
    }
};

/// The library is written in C, and can't be thrown at.
bool opens(Packed& one) {
    try {
        return one.open();
    } catch (const Failure&) {
        return false;
    }
}

zip_int64_t give(void* state, void* data, zip_uint64_t length, zip_source_cmd_t command) {
    auto* one = static_cast<Packed*>(state);
    switch (command) {
        case ZIP_SOURCE_OPEN:
            return opens(*one) ? 0 : -1;
        case ZIP_SOURCE_READ:
            return one->file->read(static_cast<char*>(data), qint64(length));
        case ZIP_SOURCE_CLOSE:
            one->file.reset();
            return 0;
        case ZIP_SOURCE_STAT: {
            auto* known = static_cast<zip_stat_t*>(data);
            zip_stat_init(known);
            known->size = zip_uint64_t(QFileInfo(one->path).size());
            known->mtime = one->time;
            known->valid = ZIP_STAT_SIZE | ZIP_STAT_MTIME;
            return sizeof(zip_stat_t);
        }
        case ZIP_SOURCE_ERROR: {
            const int reason[] = {ZIP_ER_READ, errno};
            std::memcpy(data, reason, sizeof reason);
            return sizeof reason;
        }
        case ZIP_SOURCE_FREE:
            delete one;
            return 0;
        case ZIP_SOURCE_SUPPORTS:
            return zip_source_make_command_bitmap(ZIP_SOURCE_OPEN, ZIP_SOURCE_READ, ZIP_SOURCE_CLOSE,
                                                  ZIP_SOURCE_STAT, ZIP_SOURCE_ERROR, ZIP_SOURCE_FREE, -1);
        default:
            return -1;
    }
}

QString lastName(const QString& path) {
    return path.mid(std::max(path.lastIndexOf('\\'), path.lastIndexOf('/')) + 1);
}

QString nameAt(zip_t* from, zip_int64_t index) {
    const QByteArray name = zip_get_name(from, zip_uint64_t(index), ZIP_FL_ENC_RAW);
    static const char* const letters = countryLetters().namesInArchives;
    QStringDecoder usual(letters);
    return lastName(name.isValidUtf8() || !usual.isValid()
                        ? QString::fromUtf8(zip_get_name(from, zip_uint64_t(index), 0))
                        : QString(usual(name)));
}

/// What the archive says that it holds, from one entry to the next.
QList<quint64> sizesIn(zip_t* from, const QString& archive) {
    QList<quint64> sizes;
    for (zip_int64_t index = 0; index < zip_get_num_entries(from, 0); ++index) {
        zip_stat_t facts;
        if (zip_stat_index(from, zip_uint64_t(index), 0, &facts) != 0) fail(archive, zip_strerror(from));
        sizes.append(facts.valid & ZIP_STAT_SIZE ? facts.size : 0);
    }
    return sizes;
}

/// One archive on its way into a folder.
class Unpacker {
public:
    Unpacker(const QString& archive, const QString& folder, const QString& password, zips::Unpacking& watched)
        : m_archive(archive),
          m_folder(folder),
          m_home(files::native(folder)),
          m_watched(watched),
          m_from(open(archive, ZIP_RDONLY)),
          m_sizes(sizesIn(m_from.get(), archive)) {
        disk::expectRoomToUnpack(m_home, m_sizes, archive);
        m_all = std::accumulate(m_sizes.begin(), m_sizes.end(), quint64(m_sizes.size()));
        if (!password.isEmpty()) zip_set_default_password(m_from.get(), password.toUtf8().constData());
    }

    QStringList run() {
        const auto removing = qScopeGuard([this] {
            for (const QString& path : std::as_const(m_written)) QFile::remove(path);
        });
        QStringList unpacked;
        for (qsizetype index = 0; index < m_sizes.size(); ++index) {
            const QString name = nameAt(m_from.get(), index);
            if (name.isEmpty()) continue;  // a folder
            unpacked.append(m_folder + '\\' + extract(index, files::cleanName(name)));
            if (m_watched.stop) return {};
        }
        m_written.clear();
        return unpacked;
    }

private:
    QString extract(qsizetype index, const QString& name) {
        // In the system's eyes X.DWG and x.dwg are one file.
        if (m_names.contains(name.toUpper())) fail(m_archive, "Two files in it are named " + name);
        m_names.insert(name.toUpper());
        QFile to(m_home + '/' + name);
        if (!to.open(QIODevice::WriteOnly | QIODevice::NewOnly)) disk::fail(to);
        m_written.append(to.fileName());
        ++m_done;
        showDone();
        copy(index, to);
        if (!to.flush()) disk::fail(to);
        if (zip_stat_t facts;
            zip_stat_index(m_from.get(), index, 0, &facts) == 0 && (facts.valid & ZIP_STAT_MTIME))
            to.setFileTime(QDateTime::fromSecsSinceEpoch(facts.mtime), QFile::FileModificationTime);
        return name;
    }

    /// The checksum is compared when the end of the entry is read.
    void copy(qsizetype index, QFile& to) {
        const Entry entry(zip_fopen_index(m_from.get(), index, 0), zip_fclose);
        if (!entry) fail(m_archive, zip_strerror(m_from.get()));
        QByteArray block(1 << 16, Qt::Uninitialized);
        quint64 left = m_sizes.at(index);
        while (!m_watched.stop) {
            const zip_int64_t length = zip_fread(entry.get(), block.data(), block.size());
            if (length < 0) fail(m_archive, zip_file_strerror(entry.get()));
            if (length == 0) return;
            if (quint64(length) > left) fail(m_archive, to.fileName() + " is larger than the archive says");
            if (to.write(block.constData(), length) != length) disk::fail(to);
            left -= length;
            m_done += length;
            showDone();
        }
    }

    void showDone() { m_watched.percent = int(100 * (double(m_done) / double(m_all))); }

    QString m_archive, m_folder, m_home;
    zips::Unpacking& m_watched;
    Archive m_from;
    QList<quint64> m_sizes;
    quint64 m_all = 0, m_done = 0;  ///< in bytes, and one for each file
    QSet<QString> m_names;
    QStringList m_written;  ///< that go again unless all arrive
};

}  // namespace

void zips::pack(const QStringList& paths, const QString& archive, const QString& password) {
    if (paths.isEmpty()) throw Failure("There is no file to pack into " + archive, failures::fileNotFound);
    Archive to = open(archive, ZIP_CREATE | ZIP_TRUNCATE);
    for (const QString& path : paths) {
        auto one = std::make_unique<Packed>(files::native(path));
        if (!one->open()) disk::fail(*one->file);
        one->file.reset();  // there may be more than can be open at once
        zip_source_t* source = zip_source_function(to.get(), give, one.get());
        if (!source) fail(path, zip_strerror(to.get()));
        (void)one.release();  // it goes with the source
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

qint64 zips::lengthOfList(const QString& archive) {
    QFile file(files::native(archive));
    if (!ordinary::open(file, QFile::ReadOnly)) disk::fail(file);
    return listIn(file);
}

qint64 zips::lengthOfList(QIODevice& archive) {
    return listIn(archive);
}

zips::Contents zips::contentsOf(const QString& archive) {
    const Archive from = open(archive, ZIP_RDONLY);
    const QList<quint64> sizes = sizesIn(from.get(), archive);
    Contents contents{.size = std::accumulate(sizes.begin(), sizes.end(), quint64(0))};
    for (qsizetype index = 0; index < sizes.size(); ++index) contents.names.append(nameAt(from.get(), index));
    contents.names.removeAll(QString());  // folders
    return contents;
}

QStringList zips::unpack(const QString& archive, const QString& folder, const QString& password,
                         Unpacking& watched) {
    return Unpacker(archive, folder, password, watched).run();
}
