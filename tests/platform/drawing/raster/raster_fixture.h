#pragma once

#include <gtest/gtest.h>

#include <QPainter>
#include <QTemporaryDir>

#include "platform/drawing/formats.h"
#include "platform/drawing/raster/tiff_writer.h"
#include "platform/values/failure.h"

/// A picture with an upper left corner, pure colours, and sides that fill neither bytes, strips nor tiles.
inline QImage coloured() {
    QImage picture(101, 67, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.fillRect(0, 0, 30, 20, Qt::black);
    painter.fillRect(40, 10, 37, 41, Qt::red);
    painter.fillRect(90, 0, 11, 67, Qt::blue);
    painter.fillRect(3, 60, 95, 1, Qt::black);
    return picture;
}

/// Files of pictures, written and drawn.
class RasterTest : public testing::Test {
protected:
    [[nodiscard]] QString path(const QString& name) const { return folder.filePath(name); }

    static std::unique_ptr<drawing::Document> open(const QString& name) {
        const drawing::Format* format = drawing::formatOf(name, {});
        if (!format) throw Failure("No reader takes it.");
        return format->open(name, drawing::Stop());
    }

    static QImage drawn(drawing::Document& document, int page, const QRectF& part, QSize dots,
                        const drawing::Look& look = {}) {
        QImage picture(dots, QImage::Format_RGB32);
        picture.fill(look.background);
        document.draw(page, part, look, picture, drawing::Stop());
        return picture;
    }

    /// A page, dot for pixel.
    static QImage drawn(drawing::Document& document, int page = 0) {
        const drawing::Page whole = document.page(page);
        return drawn(document, page, QRectF({}, whole.size), whole.pixels);
    }

    [[nodiscard]] QString written(const QString& name, const QByteArray& content) const {
        QFile file(path(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        return path(name);
    }

    static QByteArray contentOf(const QString& name) {
        QFile file(name);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }

    QTemporaryDir folder;
};
