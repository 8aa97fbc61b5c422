#include "platform/zip/entries.h"

#include <zip.h>

#include <QBuffer>
#include <memory>

#include "platform/values/failure.h"
#include "platform/zip/zip.h"

namespace {

using Archive = std::unique_ptr<zip_t, decltype(&zip_discard)>;
using Source = std::unique_ptr<zip_source_t, decltype(&zip_source_free)>;

constexpr zip_uint64_t mostUnpacked = 256 << 20;

void require(bool done) {
    if (!done) throw Failure("The ZIP archive is damaged or too large");
}

Source sourceOf(const QByteArray& bytes) {
    Source source(zip_source_buffer_create(bytes.constData(), zip_uint64_t(bytes.size()), 0, nullptr),
                  zip_source_free);
    require(source != nullptr);
    return source;
}

Archive openOn(const Source& source, int flags) {
    Archive archive(zip_open_from_source(source.get(), flags, nullptr), zip_discard);
    require(archive != nullptr);
    zip_source_keep(source.get());  // the archive releases it too
    return archive;
}

}  // namespace

QList<zips::Member> zips::membersOf(const QByteArray& archive) {
    constexpr qint64 longestList = 256 << 10;  // of some thousand members
    QBuffer whole;
    whole.setData(archive);
    require(whole.open(QBuffer::ReadOnly) && lengthOfList(whole) <= longestList);
    const Source source = sourceOf(archive);
    const Archive opened = openOn(source, ZIP_RDONLY);
    QList<Member> members;
    zip_uint64_t left = mostUnpacked;
    for (zip_uint64_t index = 0; zip_int64_t(index) < zip_get_num_entries(opened.get(), 0); ++index) {
        zip_stat_t facts;
        require(zip_stat_index(opened.get(), index, 0, &facts) == 0 && facts.size <= left);
        left -= facts.size;
        const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(zip_fopen_index(opened.get(), index, 0),
                                                                      zip_fclose);
        // Reading past the end is what compares the checksum.
        QByteArray content(qsizetype(facts.size) + 1, Qt::Uninitialized);
        require(file && zip_fread(file.get(), content.data(), facts.size) == zip_int64_t(facts.size) &&
                zip_fread(file.get(), &content.back(), 1) == 0);
        content.chop(1);
        members += {QString::fromUtf8(facts.name), content};
    }
    return members;
}

QByteArray zips::archiveOf(const QList<Member>& members) {
    const Source target = sourceOf({});
    Archive archive = openOn(target, ZIP_TRUNCATE);
    for (const Member& member : members) {
        const Source source = sourceOf(member.content);
        require(zip_file_add(archive.get(), member.name.toUtf8().constData(), source.get(),
                             ZIP_FL_ENC_UTF_8) >= 0);
        zip_source_keep(source.get());
    }
    require(zip_close(archive.get()) == 0);
    std::ignore = archive.release();

    zip_stat_t facts;
    require(zip_source_stat(target.get(), &facts) == 0 && zip_source_open(target.get()) == 0);
    QByteArray bytes(qsizetype(facts.size), Qt::Uninitialized);
    require(zip_source_read(target.get(), bytes.data(), facts.size) == zip_int64_t(facts.size));
    return bytes;
}
