#pragma once

#include <QStringList>
#include <memory>

#include "platform/drawing/document.h"

namespace drawing {

/// What a reader can do.
struct Format {
    QString name;            ///< as people call it: "PDF document"
    QStringList extensions;  ///< ".PDF"
    /// Whether a file begins like one of this format: names can be wrong.
    bool (*fits)(QByteArrayView start);
    /// Opens a file by its path on this machine.
    std::unique_ptr<Document> (*open)(const QString& file, const Stop& stop);
    bool vague = false;  ///< files of other formats begin like this one too, so extensions count more
};

[[nodiscard]] const QList<Format>& formats();
/// Another reader, asked before the others. Before any file is opened.
void addFormat(const Format& format);
/// The format of a file by its first bytes, else by its extension; nothing where there is no reader for it.
[[nodiscard]] const Format* formatOf(const QString& file, const QString& extension);

}  // namespace drawing
