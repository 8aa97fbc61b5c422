#include "platform/drawing/raster/tiff_file.h"

#include <QSet>
#include <QtEndian>
#include <algorithm>

#include "platform/drawing/shared_file.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

/// The numbers of a file, in its own order of bytes and width of offsets.
class Numbers {
public:
    explicit Numbers(QIODevice& file) : m_file(file) {
        const QByteArray start = at(0, 4);
        m_little = start.startsWith("II");
        m_wide = number(start, 2, 2) == 43;
    }

    [[nodiscard]] bool wide() const { return m_wide; }
    /// Fewer bytes, or none, where the file ends.
    [[nodiscard]] QByteArray at(quint64 offset, qint64 size) {
        return offset < quint64(m_file.size()) && m_file.seek(qint64(offset)) ? m_file.read(size)
                                                                              : QByteArray();
    }
    /// 0 where the bytes end.
    [[nodiscard]] quint64 number(const QByteArray& bytes, qsizetype from, int size) const {
        if (from + size > bytes.size()) return 0;
        quint64 value = 0;
        for (int n = 0; n < size; ++n)
            value = value << 8 | uchar(bytes[from + (m_little ? size - 1 - n : n)]);
        return value;
    }

private:
    QIODevice& m_file;
    bool m_little = true, m_wide = false;
};

enum class Kind { Page, Preview, Mask };

Kind kindOf(const Numbers& numbers, const QByteArray& entries, int entry) {
    constexpr quint64 kindTag = 254, preview = 1, mask = 4;
    for (qsizetype from = 0; from < entries.size(); from += entry) {
        if (numbers.number(entries, from, 2) != kindTag) continue;
        const quint64 kind = numbers.number(entries, from + (numbers.wide() ? 12 : 8), 4);
        return kind & mask ? Kind::Mask : kind & preview ? Kind::Preview : Kind::Page;
    }
    return Kind::Page;
}

}  // namespace

QList<quint64> drawing::tiffPages(QIODevice& file, const Stop& stop) {
    constexpr int mostPages = 10'000, mostEntries = 4096;
    Numbers numbers(file);
    const int offset = numbers.wide() ? 8 : 4, count = numbers.wide() ? 8 : 2,
              entry = numbers.wide() ? 20 : 12;
    QList<quint64> pages, others;
    QSet<quint64> seen;
    quint64 next = numbers.number(numbers.at(numbers.wide() ? 8 : 4, offset), 0, offset);
    while (next && !seen.contains(next) && seen.size() < mostPages && !stop.asked()) {
        seen.insert(next);
        const quint64 entries = numbers.number(numbers.at(next, count), 0, count);
        if (entries == 0 || entries > mostEntries) break;
        const QByteArray content = numbers.at(next + quint64(count), qint64(entries) * entry + offset);
        if (content.size() < qsizetype(entries) * entry) break;
        const Kind kind = kindOf(numbers, content.first(qsizetype(entries) * entry), entry);
        (kind == Kind::Page ? pages : others).append(next);
        next = numbers.number(content, qsizetype(entries) * entry, offset);
    }
    return pages.isEmpty() ? others : pages;
}

TiffFile::TiffFile(const QString& file, quint64 page) : m_input(std::make_unique<Input>()) {
    m_input->name = file;
    m_input->file.setFileName(file);
    openShared(m_input->file, QFile::Unbuffered);

    constexpr tmsize_t mostAtOnce = 512 << 20;
    const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions*)> options(TIFFOpenOptionsAlloc(),
                                                                               TIFFOpenOptionsFree);
    TIFFOpenOptionsSetErrorHandlerExtR(options.get(), complain, m_input.get());
    TIFFOpenOptionsSetWarningHandlerExtR(options.get(), complain, m_input.get());
    TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), mostAtOnce);
    const auto write = [](thandle_t, void*, tmsize_t) -> tmsize_t { return -1; };
    const auto close = [](thandle_t) { return 0; };
    const auto size = [](thandle_t input) { return toff_t(static_cast<Input*>(input)->file.size()); };
    const auto map = [](thandle_t, void**, toff_t*) { return 0; };
    const auto unmap = [](thandle_t, void*, toff_t) {};
    // "h": the first page isn't read before the one that is wanted; "m": nothing is mapped.
    m_tiff.reset(TIFFClientOpenExt("", "rhm", m_input.get(), read, write, seek, close, size, map, unmap,
                                   options.get()));
    if (!m_tiff || !TIFFSetSubDirectory(get(), page))
        throw Failure("The file is damaged: it has no such page.");
}

bool TiffFile::cutOff() const {
    const uint32_t last = (TIFFIsTiled(get()) ? TIFFNumberOfTiles(get()) : TIFFNumberOfStrips(get())) - 1;
    return TIFFGetStrileOffset(get(), last) + TIFFGetStrileByteCount(get(), last) >
           quint64(m_input->file.size());
}

bool TiffFile::Input::open() {
    if (file.isOpen()) return true;
    try {
        file.setFileName(name);
        openShared(file, QFile::Unbuffered);
    } catch (const Failure&) {  // the library, which is written in C, can't pass it on
        file.close();
    }
    return file.isOpen();
}

int TiffFile::complain(TIFF*, void* handle, const char*, const char*, va_list) {
    // What it says before pixels are read is about their description.
    auto& input = *static_cast<Input*>(handle);
    if (input.stop && !input.stop->asked()) input.complained = true;
    return 1;  // nothing is written to the error output
}

tmsize_t TiffFile::read(thandle_t handle, void* to, tmsize_t size) {
    // In pieces, because somebody may stop waiting for a slow server.
    constexpr qint64 piece = 1 << 20;
    // The library takes what it gets for a count of bytes, also -1.
    auto& input = *static_cast<Input*>(handle);
    if (!input.open()) return 0;
    qint64 done = 0;
    while (done < size) {
        if (input.stop && input.stop->asked()) break;
        const qint64 got = input.file.read(static_cast<char*>(to) + done, std::min(piece, size - done));
        if (got <= 0) break;
        done += got;
    }
    return done;
}

toff_t TiffFile::seek(thandle_t handle, toff_t to, int from) {
    auto& input = *static_cast<Input*>(handle);
    if (!input.open()) return toff_t(-1);
    QFile& file = input.file;
    const qint64 start = from == SEEK_CUR ? file.pos() : from == SEEK_END ? file.size() : 0;
    const qint64 at = start + qint64(to);
    return at >= 0 && at <= file.size() && file.seek(at) ? toff_t(at) : toff_t(-1);
}
