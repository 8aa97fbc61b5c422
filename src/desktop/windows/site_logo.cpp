#include "desktop/windows/site_logo.h"

#include <QFile>
#include <QImageReader>
#include <QLabel>

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/windows/banner.h"

namespace {

constexpr QSize largest(72, 28);  // the banner of the parts list has no more to spare on a small screen

/// Read once a run, also when there is none: every window's banners ask for it, and the folder may be far
/// away.
const QImage& logoFor(double density) {
    static QString readFrom;
    static QImage picture;
    const QString folder = glb_strCentralPath.trimmed();
    if (std::exchange(readFrom, folder) == folder) return picture;
    picture = {};
    quietly([&] {
        QFile content(files::native(folder + "\\LOGO.JPG"));
        if (!ordinary::open(content, QFile::ReadOnly)) return;
        QImageReader file(&content);
        file.setDecideFormatFromContent(true);
        file.setScaledSize(file.size().scaled(largest * density, Qt::KeepAspectRatio));
        picture = file.read();
        picture.setDevicePixelRatio(density);
    });
    return picture;
}

}  // namespace

void addSiteLogo(Banner& banner) {
    const QImage& picture = logoFor(banner.devicePixelRatio());
    if (picture.isNull()) return;
    auto* logo = new QLabel;
    logo->setObjectName("imgVellumark");
    logo->setAccessibleName("Logo");
    logo->setPixmap(QPixmap::fromImage(picture));
    banner.addControl(logo);
}
