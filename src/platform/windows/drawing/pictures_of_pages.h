#pragma once

#include <QImage>
#include <QRegion>
#include <vector>

#include "platform/drawing/document.h"

class QPainter;

namespace drawing {

/// A part of a page as it was drawn, or is to be drawn: at its scale the page is so many pixels wide and
/// high, and the place is a rectangle of them.
struct Picture {
    int page = 0;
    Look look;
    double scale = 1;  ///< pixels for each unit of the page
    QRect place;
    bool whole = false;  ///< all of the page
    QImage image{};
    quint64 used = 0;

    [[nodiscard]] bool fits(const Picture& other) const {
        return page == other.page && scale == other.scale && look == other.look;
    }
};

/// What has been drawn of a file's pages. What was not shown for longest goes first, so that memory follows
/// what is looked at and not the size of the file.
class PicturesOfPages {
public:
    void add(const Picture& picture);
    [[nodiscard]] bool has(int page) const;
    [[nodiscard]] bool hasWhole(int page, const Look& look) const;
    /// What is not there yet of a picture.
    [[nodiscard]] QRegion missing(const Picture& wanted) const;

    /// Paints what is visible as well as it can be by now. The painter's units are pixels of the page at the
    /// scale on the screen, which may be larger than that of the best picture.
    void paint(QPainter& painter, const Picture& visible, double scale);
    /// Gives up pictures until no more than so many bytes are left. One of the page stays, whole.
    void trim(qint64 bytes, int page);

private:
    std::vector<Picture> m_pictures;
    quint64 m_uses = 0;
};

}  // namespace drawing
