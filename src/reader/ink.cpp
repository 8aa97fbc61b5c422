#include "reader/ink.h"

#include <array>

void makeMonochrome(QImage& picture, const QColor& background) {
    const int ink = qGray(background.rgb()) < 128 ? 255 : 0;
    // How far a dot is from white says how much of it ink covers: yellow lacks all blue. Pale lines get twice
    // as much.
    std::array<QRgb, 256> mixed{};
    for (int lightest = 0; lightest < 256; ++lightest) {
        const int covered = qMin(255, (255 - lightest) * 2);
        const auto mix = [&](int paper) { return (ink * covered + paper * (255 - covered)) / 255; };
        mixed[size_t(lightest)] =
            qRgb(mix(background.red()), mix(background.green()), mix(background.blue()));
    }
    for (int y = 0; y < picture.height(); ++y) {
        auto* dot = reinterpret_cast<QRgb*>(picture.scanLine(y));
        for (auto* const end = dot + picture.width(); dot != end; ++dot)
            *dot = mixed[size_t(qMin(qRed(*dot), qMin(qGreen(*dot), qBlue(*dot))))];
    }
}
