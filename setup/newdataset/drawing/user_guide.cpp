#include "newdataset/drawing/user_guide.h"

#include <QBuffer>
#include <QDir>
#include <QFile>
#include <QImage>
#include <QPdfWriter>
#include <QTextBlock>
#include <QTextCursor>
#include <QTextDocument>

#include "platform/values/failure.h"

namespace {

const QString title = QStringLiteral("Vellumark User Guide");
const QString folder = QStringLiteral(":/docs/guide/");

/// Pictures of all windows shrink alike, and none is wider than the text.
void placePicture(QTextDocument& guide, const QTextFragment& fragment) {
    constexpr double scale = 0.55, widest = 620;
    QTextImageFormat format = fragment.charFormat().toImageFormat();
    const QImage picture(QDir::cleanPath(folder + format.name()));
    if (picture.isNull()) throw Failure("The user guide lacks its picture " + format.name());
    guide.addResource(QTextDocument::ImageResource, QUrl(format.name()), picture);
    format.setWidth(std::min(widest, picture.width() * scale));
    format.setHeight(format.width() * picture.height() / picture.width());
    QTextCursor cursor(&guide);
    cursor.setPosition(fragment.position());
    cursor.setPosition(fragment.position() + fragment.length(), QTextCursor::KeepAnchor);
    cursor.setCharFormat(format);
}

/// Each chapter after the first begins a page.
void layOut(QTextDocument& guide) {
    int chapters = 0;
    QList<QTextFragment> pictures;
    for (QTextBlock block = guide.begin(); block.isValid(); block = block.next()) {
        QTextBlockFormat format = block.blockFormat();
        format.setTopMargin(format.headingLevel() > 0 ? 12 : 0);
        format.setBottomMargin(6);
        if (format.headingLevel() == 2 && ++chapters > 1)
            format.setPageBreakPolicy(QTextFormat::PageBreak_AlwaysBefore);
        QTextCursor(block).setBlockFormat(format);
        for (auto one = block.begin(); !one.atEnd(); ++one)
            if (one.fragment().charFormat().isImageFormat()) pictures.append(one.fragment());
    }
    for (const QTextFragment& picture : pictures) placePicture(guide, picture);
}

}  // namespace

QByteArray userGuide() {
    QFile text(folder + "README.md");
    if (!text.open(QIODevice::ReadOnly)) throw Failure("The user guide's text is missing");
    QTextDocument guide;
    guide.setDefaultFont(QFont("Liberation Sans", 10));
    guide.setMarkdown(QString::fromUtf8(text.readAll()));
    layOut(guide);

    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QPdfWriter pdf(&file);
    pdf.setTitle(title);
    pdf.setPageLayout({QPageSize(QPageSize::A4), QPageLayout::Portrait, {}});
    guide.print(&pdf);
    return file.data();
}

bool isUserGuide(const QByteArray& file) {
    QByteArray stored;
    for (const QChar letter : title)
        stored.append(char(letter.unicode() >> 8)).append(char(letter.unicode()));
    return file.contains(stored);
}
