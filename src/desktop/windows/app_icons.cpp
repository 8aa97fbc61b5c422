#include "desktop/windows/app_icons.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include "foundation/paths.h"
#include "foundation/state.h"
#include "platform/drawing/raster/timed_pictures.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

constexpr int mostSizes = 16, largest = 512, largestShown = 64;
constexpr qsizetype mostIcons = 300;  ///< more than there are types; each takes a moment on a share
constexpr qint64 longest = 1 << 20;   ///< twice what an icon has with each size in each depth of colours

/// One size as a file of its own; it may be a PNG.
QByteArray pictureIn(const QByteArray& icon, int size) {
    constexpr qsizetype head = 6, entry = 16;
    const qsizetype at = head + size * entry;
    if (at + entry > icon.size()) return {};
    const auto number = [&](qsizetype field) {
        return qFromLittleEndian<quint32>(icon.constData() + at + field);
    };
    return icon.mid(number(12), number(8));
}

/// All sizes that the file holds; an empty icon when it can't be read.
QIcon iconIn(const QString& path, drawing::TimedPictures& pictures) {
    QIcon icon;
    try {
        QByteArray content = files::read(path, longest);
        QBuffer buffer(&content);
        QImageReader reader(&buffer, "ico");
        for (int size = 0; size < std::clamp(reader.imageCount(), 1, mostSizes); ++size) {
            const QByteArray picture = pictureIn(content, size);
            reader.jumpToImage(size);
            QImage image = picture.startsWith("\x89PNG") ? pictures.read(picture, largest) : reader.read();
            if (std::max(image.width(), image.height()) > largestShown)
                image =
                    image.scaled(largestShown, largestShown, Qt::KeepAspectRatio, Qt::SmoothTransformation);
            if (!image.isNull()) icon.addPixmap(QPixmap::fromImage(image));
        }
    } catch (const Failure&) {
        // One picture less; its documents show the one for unknown programs.
    }
    return icon;
}

}  // namespace

PictureList LoadAppsIconsAll() {
    PictureList icons({"MAINT", "ONLINE", "OFFLINE", "LOCKED", "SECURITY", "NOMAIL", "YESMAIL", "DOCS",
                       "MAINTOVER", "SELECTED", "PARTSLIST", "NOSEL", "SELECT", "DATABANK", "SMALLPERSON",
                       "TIP", "CD", "V_S", "U_K"});
    const QString folder = glb_strCentralPath.trimmed() + "\\ICONS\\";
    drawing::TimedPictures pictures;
    for (const QString& file : files::list(folder, "*.ICO").mid(0, mostIcons))
        if (const QIcon icon = iconIn(folder + file, pictures); !icon.isNull())
            icons.add(RemoveExtension(file).toUpper(), icon);
    return icons;
}
