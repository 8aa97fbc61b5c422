#include "viewer/windows/view_export.h"

#include <QApplication>
#include <QBuffer>
#include <QClipboard>
#include <QFileInfo>
#include <QMimeData>

#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "platform/drawing/raster/tiff_writing.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/background.h"
#include "platform/wait/busy.h"
#include "platform/windows/drawing/excerpt.h"
#include "viewer/windows/document_view.h"

using drawing::Excerpt;

namespace {

struct Purpose {
    const char* failed;
    double mostDots;
};
/// A file holds an A1 scan of 300 dots an inch as it is; the clipboard has to be quick.
constexpr Purpose saving{"The view could not be saved.\r\n", 72e6},
    copying{"The view could not be copied.\r\n", 12e6};

Excerpt excerptOf(DocumentView& view, const QString& caption, Excerpt::As as, const Purpose& purpose) {
    const QList<drawing::Markup> markups = view.markups();
    std::optional<Excerpt> excerpt = Excerpt::of(view.canvas(), as, purpose.mostDots);
    if (!excerpt) throw Failure("The drawing is no longer open.");
    excerpt->markups = markups;
    excerpt->caption = caption;
    return *excerpt;
}

/// Hands what is in sight to a step, which says what it has done with it.
QString withExcerpt(DocumentView& view, const QString& caption, Excerpt::As as, const Purpose& purpose,
                    const std::function<QString(const Excerpt&)>& step) {
    QString done;
    attempt(
        purpose.failed,
        [&] {
            const waits::Busy busy;
            done = step(excerptOf(view, caption, as, purpose));
        },
        ask::Icon::Exclamation);
    return done;
}

/// A map may have millions of lines.
template <class Make>
auto madeInBackground(const Make& make) {
    decltype(make()) made;
    waits::inBackground([&] { made = make(); });
    return made;
}

QByteArray asPng(const QImage& picture) {
    QBuffer buffer;
    if (!picture.save(&buffer, "PNG")) throw Failure("The PNG file could not be made.");
    return buffer.data();
}

struct Kind {
    QString title, filter;
    QStringList extensions;  ///< the usual one first
    Excerpt::As as;
};

QString save(DocumentView& view, const QString& caption, const Kind& kind) {
    const QString shown = view.currentFile();
    const QString name =
        shown == DrawingView::comparison ? "Comparison" : RemoveExtension(GetFileNameOfPath(shown)) + " view";
    // The name has no extension: it gets that of the filter that is chosen.
    const QStringList chosen = ask::files({.kind = ask::FileChoice::Kind::Save,
                                           .title = kind.title,
                                           .folder = fnGetSpecialFolder("My Documents"),
                                           .file = name,
                                           .filter = kind.filter,
                                           .extension = kind.extensions.first()});
    if (chosen.isEmpty()) return {};
    const QString path = chosen.first(), extension = GetExtension(path).toLower();
    const auto refuse = [](const QString& why) {
        return ask::message("Nothing was saved.\r\n" + why, ask::Icon::Exclamation), QString();
    };
    if (!kind.extensions.contains(extension))
        return refuse("The name has to end in one of " + kind.extensions.join(", "));
    for (const QString& open : view.files())
        if (QFileInfo(files::native(open)) == QFileInfo(files::native(path)))
            return refuse("That is the file of a document that is shown.");

    return withExcerpt(view, caption, kind.as, saving, [&](const Excerpt& excerpt) {
        files::write(path, madeInBackground([&] {
                         return extension == ".svg"   ? excerpt.svg()
                                : extension == ".pdf" ? excerpt.pdf()
                                : extension == ".png" ? asPng(excerpt.image())
                                                      : drawing::asTiff(excerpt.image());
                     }));
        const bool onlyDots = kind.as == Excerpt::As::Lines && !excerpt.hasLines();
        return "Saved " + GetFileNameOfPath(path) + (onlyDots ? ", as a picture without lines" : "");
    });
}

}  // namespace

QString SaveToVectorFile(DocumentView& view, const QString& caption) {
    return save(view, caption,
                {"Save To Vector File",
                 "PDF document|*.pdf|SVG drawing|*.svg",
                 {".pdf", ".svg"},
                 Excerpt::As::Lines});
}

QString SaveToImageFile(DocumentView& view, const QString& caption) {
    return save(view, caption,
                {"Save To Image File",
                 "PNG picture|*.png|TIFF picture|*.tif;*.tiff",
                 {".png", ".tif", ".tiff"},
                 Excerpt::As::Dots});
}

QString copyMetafile(DocumentView& view, const QString& caption) {
    return withExcerpt(view, caption, Excerpt::As::Lines, copying, [&](const Excerpt& excerpt) {
        auto content = std::make_unique<QMimeData>();
        content->setData("image/svg+xml", madeInBackground([&] { return excerpt.svg(); }));
        // For programs that take no drawings. The reader makes the dots, so that no window waits for them.
        const Excerpt dots = excerptOf(view, caption, Excerpt::As::Dots, copying);
        content->setImageData(madeInBackground([&] { return dots.image(); }));
        QApplication::clipboard()->setMimeData(content.release());
        return QString("Copied");
    });
}

QString copyBitMap(DocumentView& view, const QString& caption) {
    return withExcerpt(view, caption, Excerpt::As::Dots, copying, [](const Excerpt& excerpt) {
        QApplication::clipboard()->setImage(madeInBackground([&] { return excerpt.image(); }));
        return QString("Copied");
    });
}
