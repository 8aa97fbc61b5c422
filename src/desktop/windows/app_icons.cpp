#include "desktop/windows/app_icons.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include "foundation/paths.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

constexpr int mostSizes = 16, largest = 512, largestShown = 64;
constexpr qsizetype mostIcons = 300;  ///< more than there are types; each takes a moment on a share

/// Whether a picture in it would take far more room than an icon does: anybody can put one into the folder,
/// and all desktops read it when they start.
bool holdsLargePicture(const QByteArray& icon) {
    for (qsizetype at = icon.indexOf("IHDR"); at >= 0 && at + 12 <= icon.size();
         at = icon.indexOf("IHDR", at + 4))
        for (const int side : {4, 8})
            if (qFromBigEndian<quint32>(icon.constData() + at + side) > largest) return true;
    return false;
}

/// All sizes that the file holds; an empty icon when it can't be read.
QIcon iconIn(const QString& path) {
    QIcon icon;
    try {
        QByteArray content = files::read(path, files::longestText);
        if (holdsLargePicture(content)) return icon;
        QBuffer buffer(&content);
        QImageReader reader(&buffer, "ico");
        for (int size = 0; size < std::clamp(reader.imageCount(), 1, mostSizes); ++size) {
            reader.jumpToImage(size);
            QImage image = reader.read();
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
    for (const QString& file : files::list(folder, "*.ICO").mid(0, mostIcons))
        if (const QIcon icon = iconIn(folder + file); !icon.isNull())
            icons.add(RemoveExtension(file).toUpper(), icon);
    return icons;
}
