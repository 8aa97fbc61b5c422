#include "desktop/windows/site_logo.h"

#include <QFileInfo>
#include <QLabel>

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/windows/banner.h"
#include "platform/windows/drawing/reading.h"

namespace {

constexpr QSize largest(72, 28);  // the banner of the parts list has no more to spare on a small screen

/// The picture of one central folder. It is read in the background, as drawings are: the folder may be far
/// away, and whoever may write there can put anything into it.
class SiteLogo : public QObject {
public:
    SiteLogo(const QString& file, const QWidget& where) : m_reading(file, ".JPG") {
        const double density = where.devicePixelRatio();
        const drawing::Look look{.background = where.palette().color(QPalette::Midlight)};
        const auto picture = std::make_shared<QImage>();
        const auto draw = [=](drawing::Document& document) {
            const QSizeF size = document.page(0).size;
            const QSizeF dots = size.scaled(largest * density, Qt::KeepAspectRatio);
            *picture = QImage(dots.toSize().expandedTo({1, 1}), QImage::Format_RGB32);
            picture->fill(look.background);
            document.draw(0, {{}, size}, look, *picture, {});
        };
        m_reading.ask(draw, [=, this](const QString& failure) {
            m_reading.close();
            if (!failure.isEmpty()) return;
            m_picture = *picture;
            m_picture.setDevicePixelRatio(density);
            for (const QPointer<QLabel>& label : std::as_const(m_labels))
                if (label) showIn(*label);
        });
    }

    /// At once, or when it has been read.
    void showIn(QLabel& label) {
        label.setPixmap(QPixmap::fromImage(m_picture));
        label.setHidden(m_picture.isNull());
        if (m_picture.isNull()) m_labels.append(&label);
    }

private:
    drawing::Reading m_reading;
    QImage m_picture;
    QList<QPointer<QLabel>> m_labels;  ///< that wait for it
};

/// Looked for once a run: every window's banners ask for it. Null when there is none.
SiteLogo* logoFor(const QWidget& where) {
    static QString readFrom;
    static QPointer<SiteLogo> logo;
    const QString folder = glb_strCentralPath.trimmed();
    if (std::exchange(readFrom, folder) == folder) return logo;
    delete logo;
    quietly([&] {
        const QString path = files::native(folder + "\\LOGO.JPG");
        if (!QFileInfo::exists(path)) return;
        logo = new SiteLogo(path, where);
        logo->setParent(qApp);
    });
    return logo;
}

}  // namespace

void addSiteLogo(Banner& banner) {
    SiteLogo* const picture = logoFor(banner);
    if (!picture) return;
    auto* logo = new QLabel;
    logo->setObjectName("imgVellumark");
    logo->setAccessibleName("Logo");
    banner.addControl(logo);
    picture->showIn(*logo);
}
