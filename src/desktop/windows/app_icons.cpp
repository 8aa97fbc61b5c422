#include "desktop/windows/app_icons.h"

#include <QBuffer>
#include <QImageReader>

#include "foundation/paths.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

/// All sizes that the file holds; an empty icon when it can't be read.
QIcon iconIn(const QString& path) {
    QIcon icon;
    try {
        QByteArray content = files::read(path);
        QBuffer buffer(&content);
        QImageReader reader(&buffer, "ico");
        for (int size = 0; size < std::max(reader.imageCount(), 1); ++size) {
            reader.jumpToImage(size);
            if (const QImage image = reader.read(); !image.isNull())
                icon.addPixmap(QPixmap::fromImage(image));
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
    for (const QString& file : files::list(folder, "*.ICO"))
        if (const QIcon icon = iconIn(folder + file); !icon.isNull())
            icons.add(RemoveExtension(file).toUpper(), icon);
    return icons;
}
