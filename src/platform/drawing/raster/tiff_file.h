#pragma once

#include <tiffio.h>

#include <QFile>
#include <QList>
#include <memory>

#include "platform/drawing/document.h"

namespace drawing {

/// Where the pages of a TIFF file are described. Previews and masks are no pages, unless there is nothing
/// else. What is damaged or leads back to itself ends the list.
[[nodiscard]] QList<quint64> tiffPages(QIODevice& file, const Stop& stop);

/// A page of a TIFF file as the library reads it. The library says nothing on the error output, and the file
/// is read and not mapped into memory: it may lie on a server that goes away.
class TiffFile {
public:
    TiffFile(const QString& file, quint64 page);

    [[nodiscard]] TIFF* get() const { return m_tiff.get(); }
    /// Whether the file ends before the last strip or tile of the page does.
    [[nodiscard]] bool cutOff() const;
    /// Closes the file until more of it is read: others may have to move it while somebody looks at it.
    void letGo() { m_input->file.close(); }
    /// Reading fails once this asks for it. It must live as long as anything is read.
    void heed(const Stop* stop) { m_input->stop = stop; }
    /// Whether the library has found fault with the pixels. It goes on with much that is damaged.
    [[nodiscard]] bool complained() const { return m_input->complained; }

    template <typename Value>
    [[nodiscard]] Value tag(uint32_t name, Value otherwise) const {
        Value value = otherwise;
        return TIFFGetFieldDefaulted(get(), name, &value) ? value : otherwise;
    }

private:
    struct Input {
        QString name;
        QFile file;
        bool open();
        const Stop* stop = nullptr;
        bool complained = false;
    };
    struct Close {
        void operator()(TIFF* tiff) const { TIFFClose(tiff); }
    };

    static int complain(TIFF* tiff, void* input, const char* module, const char* text, va_list values);
    static tmsize_t read(thandle_t input, void* to, tmsize_t size);
    static toff_t seek(thandle_t input, toff_t to, int from);

    std::unique_ptr<Input> m_input;
    std::unique_ptr<TIFF, Close> m_tiff;
};

}  // namespace drawing
