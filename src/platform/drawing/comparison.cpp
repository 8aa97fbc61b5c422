#include "platform/drawing/comparison.h"

#include <QTransform>
#include <cmath>
#include <future>
#include <map>

using namespace drawing;

namespace {

/// How many of the first page's units one unit of another is.
double scaleTo(const Page& first, const Page& page, const QSizeF& turned, bool byOrigin) {
    const bool measured = first.perInch > 0 && page.perInch > 0;
    const double trueSize = measured ? first.perInch / page.perInch : 1;
    if (byOrigin) return trueSize;
    const double across = first.size.width() / turned.width(), down = first.size.height() / turned.height();
    const auto alike = [](double one, double other, double within) {
        return std::abs(one / other - 1) < within;
    };
    // Two scans of one sheet are never cut alike; that is no reason to stretch one.
    if ((measured || (first.perInch <= 0 && page.perInch <= 0)) && alike(across, trueSize, 0.1))
        return trueSize;
    return measured && !alike(across, down, 0.03) ? trueSize : std::min(across, down);
}

/// Drawings meet at their origins, unless one has been moved far away, to the grid of the site or the survey.
bool meetByOrigin(const Page& first, const Page& page) {
    if (first.origin.isNull() || page.origin.isNull()) return false;
    const double scale = scaleTo(first, page, page.size, true);
    const QRectF place(first.origin - page.origin * scale, page.size * scale),
        both = place | QRectF({}, first.size);
    constexpr double tooSmallToSee = 10;
    return both.width() < tooSmallToSee * std::max(first.size.width(), place.width()) &&
           both.height() < tooSmallToSee * std::max(first.size.height(), place.height());
}

int leastChannel(QRgb dot) {
    return std::min({qRed(dot), qGreen(dot), qBlue(dot)});
}

/// The furthest that two of them are apart in red, green or blue.
int spreadOf(const std::vector<QRgb>& dots) {
    int furthest = 0;
    for (const int channel : {0, 8, 16}) {
        int least = 255, most = 0;
        for (const QRgb dot : dots) {
            const int value = int(dot >> channel & 0xFF);
            least = std::min(least, value);
            most = std::max(most, value);
        }
        furthest = std::max(furthest, most - least);
    }
    return furthest;
}

// Shades of paper are no change; a line that is thinner than a dot is one, and has to catch the eye.
constexpr int noise = 20, stronger = 3;

struct Palette {
    QRgb shared = sharedColour().rgb(), recoloured = recolouredColour().rgb();
    std::vector<QRgb> own;  ///< of each document
};

struct Shared {
    QRgb colour;
    int recoloured = 0;  ///< how much of it shows that the colour is another, from 0 to 255
    int paler = 0;       ///< so much less ink is shown than they share
};

/// How to show what all documents have of a dot. A black letter has as much ink as the yellow ground that it
/// stands on: if it is in one document only, the colours differ, and if it is in all, the ground is paler.
Shared sharedOf(const std::vector<QRgb>& dots, int inksApart, const Palette& palette) {
    if (std::all_of(dots.begin(), dots.end(), [](QRgb dot) { return qIsGray(dot); })) return {palette.shared};
    int paler = 255;
    for (const QRgb dot : dots) paler = std::min(paler, (qGray(dot) - leastChannel(dot)) / 2);
    const int recoloured = std::clamp((spreadOf(dots) - inksApart - 2 * noise) * stronger, 0, 255);
    const auto channel = [&](int (*of)(QRgb)) {
        return (of(palette.shared) * (255 - recoloured) + of(palette.recoloured) * recoloured) / 255;
    };
    return {qRgb(channel(qRed), channel(qGreen), channel(qBlue)), recoloured, paler};
}

/// The colour of a dot that the documents have in these colours, with so much ink, from 0 to 255.
QRgb mixed(const std::vector<QRgb>& dots, const std::vector<int>& inks, const Palette& palette) {
    const auto [least, most] = std::minmax_element(inks.begin(), inks.end());
    // NOLINTNEXTLINE(clang-analyzer-core.CallAndMessage): there is always an ink to compare
    const int apart = *most - *least;
    int changed = std::clamp((apart - noise) * stronger, 0, 255);
    Shared both = sharedOf(dots, apart, palette);
    // Golden and blue would mix to the grey of what hasn't changed.
    (both.recoloured < changed ? both.recoloured : changed) = 0;
    if (both.recoloured == 0) both.colour = palette.shared;
    const auto channel = [&](int (*of)(QRgb)) {
        const int shared = 255 - (255 - of(both.colour)) * (*least - both.paler) / 255;
        if (changed == 0) return shared;
        int sum = 0, weight = 0;
        for (size_t n = 0; n < inks.size(); ++n) {
            sum += of(palette.own[n]) * (inks[n] - *least);
            weight += inks[n] - *least;
        }
        return (shared * (255 - changed) + sum / weight * changed) / 255;
    };
    return qRgb(channel(qRed), channel(qGreen), channel(qBlue));
}

class Comparison : public Document {
public:
    explicit Comparison(std::vector<ComparedDocument> documents) : m_documents(std::move(documents)) {}

    [[nodiscard]] int pages() const override {
        int most = 0;
        for (const ComparedDocument& one : m_documents) most = std::max(most, one.document->pages());
        return most;
    }

    [[nodiscard]] Page page(int number) override {
        Page all = layout(number).page;
        QStringList leftOut;
        for (size_t n = 0; n < m_documents.size(); ++n) {
            if (number >= m_documents[n].document->pages()) continue;
            const QString own = m_documents[n].document->page(number).leftOut;
            if (!own.isEmpty()) leftOut.append(QString("File %1. %2").arg(n + 1).arg(own));
        }
        all.leftOut = leftOut.join(' ');
        return all;
    }

    void draw(int number, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) override {
        const Layout& laid = layout(number);
        const Look plain{.rasterScale = look.rasterScale};
        std::vector<std::future<QImage>> drawn;
        for (size_t n = 0; n < m_documents.size(); ++n) {
            const auto& member = laid.members[n];
            // Scans are unpacked side by side. Other readers may be tied to this thread.
            const auto how =
                member && member->raster ? std::launch::async | std::launch::deferred : std::launch::deferred;
            drawn.push_back(
                std::async(how, [&, n] { return alone(n, laid, number, part, plain, picture, stop); }));
        }
        std::vector<QImage> pictures;
        for (auto& one : drawn) pictures.push_back(one.get());
        if (!stop.asked()) combine(pictures, picture);
    }

    [[nodiscard]] std::optional<QList<QPointF>> lineEnds(int number, const QRectF& part) override {
        QList<QPointF> all;
        for (size_t n = 0; n < m_documents.size(); ++n) {
            const auto& member = layout(number).members[n];
            if (!member) continue;
            const auto ends =
                m_documents[n].document->lineEnds(number, member->place.inverted().mapRect(part));
            if (!ends) return {};
            for (const QPointF& end : *ends) all.append(member->place.map(end));
        }
        return all;
    }

private:
    struct Member {
        QTransform place;  ///< from its own page to the common one
        bool raster;
    };
    struct Layout {
        Page page;
        std::vector<std::optional<Member>> members;  ///< nothing for a document that has no such page
    };

    const Layout& layout(int number) {
        if (const auto found = m_layouts.find(number); found != m_layouts.end()) return found->second;
        Layout laid;
        std::optional<Page> first;
        QRectF room;
        double pixelsPerUnit = 0;
        bool allRaster = true;
        for (const ComparedDocument& one : m_documents) {
            auto& member = laid.members.emplace_back();
            if (number >= one.document->pages()) continue;
            const Page own = one.document->page(number);
            QTransform place = QTransform().rotate(one.turned);
            const QRectF turned = place.mapRect(QRectF({}, own.size));
            if (!first)
                first = Page{.size = turned.size(),
                             .perInch = own.perInch,
                             .origin = place.map(own.origin) - turned.topLeft()};
            const bool byOrigin = one.turned == 0 && meetByOrigin(*first, own);
            const QPointF from = byOrigin ? own.origin : turned.topLeft(),
                          to = byOrigin ? first->origin : QPointF();
            const double scale = scaleTo(*first, own, turned.size(), byOrigin);
            place *= QTransform::fromTranslate(-from.x(), -from.y()) * QTransform::fromScale(scale, scale) *
                     QTransform::fromTranslate(to.x(), to.y());
            member = Member{place, !own.pixels.isEmpty()};
            room |= place.mapRect(QRectF({}, own.size));
            allRaster = allRaster && member->raster;
            pixelsPerUnit = std::max(pixelsPerUnit, own.pixels.width() / own.size.width() / scale);
        }
        for (auto& member : laid.members)
            if (member) member->place *= QTransform::fromTranslate(-room.left(), -room.top());
        laid.page = {.size = room.size(),
                     .perInch = first ? first->perInch : 0,
                     .pixels = allRaster ? (room.size() * pixelsPerUnit).toSize() : QSize()};
        return m_layouts[number] = laid;
    }

    /// A part of the common page as one document has it, on white.
    QImage alone(size_t n, const Layout& laid, int number, const QRectF& part, const Look& look,
                 const QImage& whole, const Stop& stop) const {
        const QSize size = whole.size();
        const ComparedDocument& one = m_documents[n];
        QImage picture(one.turned % 180 ? size.transposed() : size, QImage::Format_RGB32);
        if (picture.isNull()) throw std::bad_alloc();
        picture.fill(Qt::white);
        picture.setDotsPerMeterX(whole.dotsPerMeterX());
        if (const auto& member = laid.members[n])
            one.document->draw(number, member->place.inverted().mapRect(part), look, picture, stop);
        return one.turned == 0 ? picture : picture.transformed(QTransform().rotate(one.turned));
    }

    static void combine(const std::vector<QImage>& pictures, QImage& result) {
        const size_t count = pictures.size();
        Palette palette;
        for (size_t n = 0; n < count; ++n) palette.own.push_back(comparedColour(int(n)).rgb());
        const QRgb white = qRgb(255, 255, 255);
        std::vector<const QRgb*> lines(count);
        std::vector<QRgb> dots(count);
        std::vector<int> inks(count);
        for (int y = 0; y < result.height(); ++y) {
            for (size_t n = 0; n < count; ++n)
                lines[n] = reinterpret_cast<const QRgb*>(pictures[n].constScanLine(y));
            auto* line = reinterpret_cast<QRgb*>(result.scanLine(y));
            for (int x = 0, width = result.width(); x < width; ++x) {
                line[x] = white;
                for (const QRgb* one : lines) line[x] &= one[x];
                if (line[x] == white) continue;
                for (size_t n = 0; n < count; ++n) {
                    dots[n] = lines[n][x];
                    inks[n] = 255 - leastChannel(dots[n]);
                }
                line[x] = mixed(dots, inks, palette);
            }
        }
    }

    std::vector<ComparedDocument> m_documents;
    std::map<int, Layout> m_layouts;
};

}  // namespace

std::unique_ptr<Document> drawing::comparisonOf(std::vector<ComparedDocument> documents) {
    return std::make_unique<Comparison>(std::move(documents));
}

QColor drawing::sharedColour() {
    return {150, 150, 150};
}

QColor drawing::recolouredColour() {
    return {200, 150, 0};
}

QColor drawing::comparedColour(int document) {
    // Red and blue first: nearly everybody can tell them apart.
    constexpr QRgb first[] = {0xE00000, 0x0050FF, 0x009A30, 0xC000C0, 0xF08000, 0x00A8B8};
    constexpr int goldenAngle = 137;
    return document < int(std::size(first)) ? QColor(first[document])
                                            : QColor::fromHsv(document * goldenAngle % 360, 255, 150);
}
