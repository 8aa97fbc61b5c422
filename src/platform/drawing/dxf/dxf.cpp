#include "platform/drawing/dxf/dxf.h"

#include <QFileInfo>
#include <QPicture>

#include "platform/drawing/dxf/artist.h"
#include "platform/drawing/dxf/line_ends.h"
#include "platform/drawing/dxf/reading.h"
#include "platform/values/failure.h"

namespace drawing::dxf {

namespace {

constexpr double millimetresPerInch = 25.4;

/// The model, and then the sheets of paper. Where there is no model, there are only these.
class File : public Document {
public:
    explicit File(std::unique_ptr<Drawing> drawing) : m_drawing(std::move(drawing)) {
        if (!m_drawing->model.shapes.empty()) m_pages.push_back(&m_drawing->model);
        for (const Sheet& paper : m_drawing->papers) m_pages.push_back(&paper);
    }

    [[nodiscard]] int pages() const override { return int(m_pages.size()); }

    [[nodiscard]] Page page(int number) override {
        const Sheet& sheet = *m_pages.at(std::size_t(number));
        Omissions omissions = sheet.omissions;
        omissions.add(m_drawing->omissions);
        if (sheet.strays) omissions.add(Omission::Strays);
        return {.size = sheet.size,
                .perInch = sheet.perInch,
                .origin = {-sheet.corner.x(), sheet.corner.y()},
                .leftOut = omissions.line()};
    }

    void draw(int number, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) override {
        if (part.isEmpty() || picture.isNull()) return;
        const QImage::Format format = picture.format();
        const bool direct = format == QImage::Format_RGB32 || format == QImage::Format_ARGB32_Premultiplied;
        if (!direct) picture.convertTo(QImage::Format_ARGB32_Premultiplied);
        drawSheet(*m_pages.at(std::size_t(number)), part, look, picture, stop);
        if (!direct) picture.convertTo(format);
    }

    [[nodiscard]] bool record(int number, const QRectF& part, const Look& look, QPicture& picture) override {
        try {
            drawSheet(*m_pages.at(std::size_t(number)), part, look, picture, {});
            return true;
        } catch (const Artist::TooManyLines&) {
            picture = QPicture();
            return false;
        }
    }

    [[nodiscard]] std::optional<QList<QPointF>> lineEnds(int number, const QRectF& part) override {
        return lineEndsOn(*m_pages.at(std::size_t(number)), m_drawing->model, m_drawing->looks, part);
    }

private:
    void drawSheet(const Sheet& sheet, const QRectF& part, const Look& look, QPaintDevice& picture,
                   const Stop& stop) {
        Artist artist(m_drawing->shared, m_drawing->looks, look, picture, stop);
        const double x = picture.width() / part.width(), y = picture.height() / part.height();
        const Affine place = Affine::scaled(x, y).after(Affine::moved(-part.topLeft()));
        Artist::Window window{place, QRect(0, 0, picture.width(), picture.height()),
                              millimetre(sheet, place.scale(), picture)};
        for (const Viewport& viewport : sheet.viewports) drawModel(artist, sheet, viewport, window);
        artist.draw(sheet, window);
    }

    /// How many dots a millimetre of a line's weight is. On paper that is what it is; the model has no
    /// size on paper, and so it is drawn as on a large sheet, but never thicker than on paper.
    [[nodiscard]] double millimetre(const Sheet& sheet, double scale, const QPaintDevice& picture) const {
        if (&sheet != &m_drawing->model && sheet.perInch > 0)
            return scale * sheet.perInch / millimetresPerInch;
        constexpr double largeSheet = 841;
        return qMin(picture.logicalDpiX() / millimetresPerInch,
                    qMax(sheet.size.width(), sheet.size.height()) * scale / largeSheet);
    }

    void drawModel(Artist& artist, const Sheet& paper, const Viewport& viewport,
                   const Artist::Window& window) {
        const Sheet& model = m_drawing->model;
        // Pages count downwards from their corners, the drawing upwards from its origin.
        const auto ofPage = [](const Sheet& sheet) {
            return Affine{1, 0, 0, -1, sheet.corner.x(), sheet.corner.y()};
        };
        const Affine toPage = window.place.after(ofPage(paper).inverted());
        Box frame;
        frame.add(toPage({viewport.frame.left, viewport.frame.top}));
        frame.add(toPage({viewport.frame.right, viewport.frame.bottom}));
        const QRectF seen = QRectF(QPointF(frame.left, frame.top), QPointF(frame.right, frame.bottom))
                                .intersected(QRectF(window.clip));
        if (seen.isEmpty()) return;
        std::vector<QPointF> outline = viewport.outline;
        for (QPointF& point : outline) point = toPage(point);
        artist.draw(model, {.place = toPage.after(viewport.place).after(ofPage(model)),
                            .clip = seen.toAlignedRect(),
                            .millimetre = window.millimetre,
                            .dashes = m_drawing->shared.dashesOnPaper ? toPage.scale() : 0,
                            .hiddenLayers = &viewport.hiddenLayers,
                            .outline = std::move(outline)});
    }

    const std::unique_ptr<Drawing> m_drawing;
    std::vector<const Sheet*> m_pages;
};

/// Text begins with a section, maybe after remarks.
bool fits(QByteArrayView start) {
    if (start.size() > 18 && start.sliced(7).startsWith(" Binary DXF")) return true;
    const QList<QByteArray> lines = start.toByteArray().split('\n');
    for (qsizetype line = 0; line + 1 < lines.size(); line += 2) {
        const QByteArray code = lines[line].trimmed();
        if (code == "0") return lines[line + 1].trimmed() == "SECTION";
        if (code != "999") return false;
    }
    return false;
}

std::unique_ptr<Document> open(const QString& file, const Stop& stop) {
    // Small entities take six times the room in memory, which would end all programs.
    constexpr qint64 most = 1 << 30;
    if (QFileInfo(file).size() > most) throw Failure("The drawing is too large to be shown.");
    try {
        return std::make_unique<File>(Reading(file, stop).read());
    } catch (const std::bad_alloc&) {
        throw Failure(QStringLiteral("The drawing is too large for the memory of this computer."));
    }
}

}  // namespace

}  // namespace drawing::dxf

drawing::Format drawing::dxfFormat() {
    return {QStringLiteral("DXF drawing"), {QStringLiteral(".DXF")}, dxf::fits, dxf::open};
}
