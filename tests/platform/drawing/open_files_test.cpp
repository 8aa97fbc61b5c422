#include <gtest/gtest.h>

#include <QBuffer>
#include <QDir>

#include "platform/drawing/dxf_file.h"
#include "platform/drawing/raster/tiff_writer.h"
#include "platform/drawing/shown.h"

/// Whoever looks at a file would keep his colleagues from moving it.
TEST(Formats, LeaveAFileClosedBetweenReads) {
    QImage picture(300, 300, QImage::Format_RGB32);
    picture.fill(Qt::red);
    QBuffer png;
    ASSERT_TRUE(picture.save(&png, "PNG"));
    const QTemporaryDir folder;
    writeTiff(folder.filePath("a.tif"), {{.picture = picture}, {.picture = picture}});
    QFile tiff(folder.filePath("a.tif"));
    ASSERT_TRUE(tiff.open(QFile::ReadOnly));
    const QPair<QString, QByteArray> files[] = {
        {".TXT", "a note\n"},
        {".LOG", QByteArray("12:00:00 pump on\n").repeated(200'000)},
        {".DXF", dxf_file::text({{"CIRCLE|40 5"}})},
        {".PNG", png.data()},
        {".TIF", tiff.readAll()},
    };
    for (const auto& [extension, content] : files) {
        SCOPED_TRACE(extension.toStdString());
        const Shown shown(content, extension);
        for (int page = 0; page < std::min(shown.document->pages(), 2); ++page) {
            (void)shown.draw({100, 100}, {}, page);
            for (const QFileInfo& open : QDir("/proc/self/fd").entryInfoList(QDir::Files | QDir::System))
                EXPECT_NE(open.symLinkTarget(), shown.path("file") + extension);
        }
    }
    const Shown moved(files[1].second, ".LOG");
    ASSERT_TRUE(QFile::remove(moved.path("file.LOG")));
    EXPECT_TRUE(said([&] { (void)moved.draw({100, 100}, {}, 7); }).startsWith("The file can't be read"));

    // Nor is another file read that a colleague has let a link lead to meanwhile.
    const QTemporaryDir share;
    ASSERT_TRUE(QFile::setPermissions(share.path(), QFile::Permissions(0x7777)));
    for (const auto& [extension, content] : {files[3], files[4]}) {
        SCOPED_TRACE(extension.toStdString());
        const Shown own(content, extension);
        const QString name = share.filePath("file") + extension;
        ASSERT_TRUE(QFile::copy(own.path("file") + extension, name));
        const auto document = drawing::formatOf(name, extension)->open(name, {});
        const QSizeF size = document->page(0).size;
        ASSERT_TRUE(QFile::remove(name) && QFile::link(own.path("file") + extension, name));
        EXPECT_NE(said([&] { document->draw(0, {{0, 0}, size}, {}, picture, {}); }), "");
    }
}

/// A sender may put two drawings into one file: what is checked here must be what everybody else sees.
TEST(Formats, AreThoseThatOtherProgramsSee) {
    const QByteArray pdf = "%PDF-1.4\n", dxf = "0\nSECTION\n", remark = "999\n" + pdf;
    const struct {
        QString extension;
        QByteArray begins;
        QString shown;
    } cases[] = {
        {".DXF", remark + dxf, "DXF drawing"},
        {".DXF", remark + QByteArray("999\nx\n").repeated(300) + dxf, "DXF drawing"},
        {".TIF", QByteArray("II*\0\x10\0\0\0", 8) + pdf, "TIFF picture"},
        {".PDF", QByteArray("II*\0\x10\0\0\0", 8) + pdf, "PDF document"},
        {".JPG", QByteArray("\xff\xd8\xff\xfe\0\x0b", 6) + pdf, "JPEG picture"},
        {".DWG", QByteArray("AC1015\0\0", 8) + pdf, "none"},
        {".EML", "From: a@b.example\nX-Note: " + pdf, "E-mail"},
        {".PDF", "@PJL\n" + pdf, "PDF document"},
        {".TIF", pdf, "PDF document"},  // a wrong name
        {".PNG", QByteArray("\xff\xd8\xff\xfe\0\x0b", 6) + pdf, "JPEG picture"},
    };
    const QTemporaryDir folder;
    for (const auto& [extension, begins, shown] : cases) {
        QFile file(folder.filePath("file") + extension);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(begins) > 0);
        file.close();
        const drawing::Format* format = drawing::formatOf(file.fileName(), extension);
        EXPECT_EQ(format ? format->name : "none", shown) << extension.toStdString();
    }
}
