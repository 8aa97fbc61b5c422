#pragma once

#include <QHash>
#include <vector>

#include "platform/windows/drawing/reading.h"

namespace drawing {

/// What a canvas shows of a page: the part, and how many pixels each unit takes.
struct Wish {
    int page = 0;
    QRectF part;
    double scale = 1;
    QSize canvas;  ///< in pixels
};

/// An open file with what has been drawn of it. It draws what is wished for, the most needed first.
class Sheet : public QObject {
    Q_OBJECT

public:
    struct Picture {
        Piece piece;
        QImage image;
    };

    Sheet(const QString& file, const QString& extension);

    [[nodiscard]] int pages() const { return m_pages; }
    /// Null until it is known: known() tells.
    [[nodiscard]] const Page* page(int number);

    void setLook(const Look& look);
    void want(const Wish& wish);
    /// What there is of a page, the coarse ones first.
    [[nodiscard]] std::vector<const Picture*> pictures(int page) const;

    [[nodiscard]] Reading& reading() { return m_reading; }

Q_SIGNALS:
    void opened();
    void known(int page);
    void pictured(int page);
    void failed(const QString& why);

private:
    void drawNext();
    void take(const Piece& piece, const QImage& picture, const QString& failure);

    Reading m_reading;
    int m_pages = 0;
    QHash<int, Page> m_known;
    Look m_look;
    Wish m_wish;
    bool m_busy = false;
    Piece m_drawing;
    std::vector<Picture> m_pictures;
};

}  // namespace drawing
