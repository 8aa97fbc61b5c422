#include "desktop/windows/site_logo.h"

#include <QImageReader>
#include <QLabel>

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/windows/banner.h"

void addSiteLogo(Banner& banner) {
    constexpr QSize largest(72, 28);  // the banner of the parts list has no more to spare on a small screen
    const double density = banner.devicePixelRatio();
    QImage picture;
    quietly([&] {
        QImageReader file(files::native(glb_strCentralPath.trimmed() + "\\LOGO.JPG"));
        file.setDecideFormatFromContent(true);
        file.setScaledSize(file.size().scaled(largest * density, Qt::KeepAspectRatio));
        picture = file.read();
    });
    if (picture.isNull()) return;
    picture.setDevicePixelRatio(density);

    auto* logo = new QLabel;
    logo->setObjectName("imgVellumark");
    logo->setAccessibleName("Logo");
    logo->setPixmap(QPixmap::fromImage(picture));
    banner.addControl(logo);
}
