#include "docfiles/arrival.h"

#include <QHash>
#include <QRegularExpression>
#include <algorithm>
#include <chrono>
#include <future>

#include "docfiles/list_of_parts.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "platform/drawing/apart/formats.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/values/values.h"

namespace {

/// Whether a PDF document ends before what stands at its end. Some programs leave more behind that, and some
/// leave the mark out. One that was made for the web or changed since has such marks before its end, too, and
/// goes on with the next object there.
bool isCutOff(const QString& path) {
    static const QRegularExpression mark("%%EOF|startxref"), object(R"(\d \d+ obj)");
    QFile file(files::native(path));
    if (!ordinary::open(file, QFile::ReadOnly) || !file.read(1 << 10).contains("%PDF-")) return false;
    for (const qint64 size : {1 << 10, 1 << 20}) {
        if (!file.seek(std::max<qint64>(0, file.size() - size))) return false;
        const QString end = QString::fromLatin1(file.read(size));
        if (const qsizetype last = end.lastIndexOf(mark); last >= 0) return end.indexOf(object, last) >= 0;
    }
    return file.error() == QFile::NoError;
}

/// Whether the last bytes of a file hold a mark.
bool endsWith(const QString& path, const QByteArray& mark, qint64 within) {
    QFile file(files::native(path));
    return !ordinary::open(file, QFile::ReadOnly) || !file.seek(std::max<qint64>(0, file.size() - within)) ||
           file.read(within).contains(mark) || file.error() != QFile::NoError;
}

/// The same for other drawings, and for Office documents: newer ones are archives.
bool lacksEnd(const QString& path) {
    constexpr qint64 longestRemark = 1 << 16;  // that an archive may have there
    const QByteArray start = ordinary::beginning(files::native(path), 1 << 10);
    if (values::same(GetExtension(path), u".DXF") && start.contains("SECTION") && !start.contains('\0'))
        return !endsWith(path, "EOF", 1 << 10);
    if (start.startsWith("PK\3\4")) return !endsWith(path, "PK\5\6", longestRemark + 22);
    return lacksListOfParts(path);
}

struct Look {
    bool opens = false, hasRemarks = false;
};

/// What can't be told quickly opens: somebody may have made a file that takes long.
Look lookInto(const QString& path) {
    using namespace std::chrono_literals;
    // A list asks this of each file again and again.
    static QHash<QString, Look> looks;
    const QString mark =
        QString("%1|%2|%3").arg(path).arg(files::size(path)).arg(files::modified(path).toMSecsSinceEpoch());
    if (looks.contains(mark)) return looks[mark];
    drawing::Stop stop;
    Look look;
    auto looked = std::async(std::launch::async, [&] {
        return quietly([&] {
            const auto document = drawing::pdfFormat().open(files::native(path), stop);
            look.opens = true;
            const drawing::Page page = document->page(0);
            look.hasRemarks = page.hasRemarks && !page.isOnlyStamped;
        });
    });
    if (looked.wait_for(1s) != std::future_status::ready) stop.ask();
    looked.get();
    look.opens |= stop.asked();
    return looks[mark] = look;
}

/// Many documents are encrypted only to keep them from being changed, and open like any other.
bool needsPassword(const QString& path) {
    static const QRegularExpression place(R"(startxref\s+(\d+))");
    QFile file(files::native(path));
    if (!ordinary::open(file, QFile::ReadOnly)) return false;
    file.seek(std::max<qint64>(0, file.size() - (1 << 10)));
    QByteArray trailer = file.read(1 << 10);
    // The trailer stands there or, in newer documents, at the place that is named there.
    const QRegularExpressionMatch named = place.match(QString::fromLatin1(trailer));
    if (named.hasMatch() && file.seek(named.captured(1).toLongLong())) trailer += file.read(1 << 16);
    return trailer.contains("/Encrypt") && !lookInto(path).opens;
}

/// What a portal or a stick has stored under a drawing's name instead of it. These types never begin so.
QString whatCameInstead(const QString& path) {
    static const QStringList types = {".PDF", ".DWG", ".DGN",  ".TIF", ".TIFF",
                                      ".PNG", ".JPG", ".JPEG", ".ZIP"};
    if (!types.contains(GetExtension(path), Qt::CaseInsensitive)) return {};
    const QByteArray start = ordinary::beginning(files::native(path), 1 << 10);
    const QByteArray text = start.trimmed().left(16).toLower();
    if (text.startsWith("<!doctype html") || text.startsWith("<html"))
        return "The file is a web page, perhaps the one on which you log on. Download the document again";
    // Storage services answer so when a link has expired. A PDF may have anything before its first line.
    static const QRegularExpression message(R"(^(<\?xml[^>]*>\s*)?<(\w+:)?error\b|^\{\s*")",
                                            QRegularExpression::CaseInsensitiveOption);
    if (QString::fromUtf8(start).trimmed().contains(message) && !start.contains("%PDF-"))
        return "The file is a message, perhaps that the link has expired. Download the document again";
    if (!start.isEmpty() && start.count('\0') == start.size())
        return "The file holds nothing but zeros: it was cut off when it was copied";
    return {};
}

bool isInPart(const QString& path) {
    return files::size(path) == 0 || !whatCameInstead(path).isEmpty() ||
           (values::same(GetExtension(path), u".PDF") && isCutOff(path)) || lacksEnd(path);
}

}  // namespace

QString whyNotArrived(const QString& path) {
    // Browsers name a file so until they have all of it, and sync tools one that they leave on their server.
    static const QRegularExpression elsewhere(
        R"(\.(part|partial|filepart|crdownload|opdownload|icloud|nextcloud|owncloud)$)",
        QRegularExpression::CaseInsensitiveOption);
    if (path.contains(elsewhere)) return "The file hasn't been downloaded yet, or not all of it";
    if (!files::exists(path)) return {};
    if (files::size(path) == 0)
        return "The file is empty: it hasn't arrived yet, or something went wrong when it was sent";
    if (const QString other = whatCameInstead(path); !other.isEmpty()) return other;
    if (values::same(GetExtension(path), u".PDF") && isCutOff(path))
        return "The PDF file ends in the middle: not all of it has arrived";
    if (values::same(GetExtension(path), u".PDF") && needsPassword(path))
        return "The PDF file only opens with its password. Save a copy without one, and take in that";
    if (!values::same(GetExtension(path), u".ZIP"))
        return lacksEnd(path) ? "The file ends in the middle: not all of it has arrived" : QString();
    // Any other archive of one document has been unpacked by now.
    QString packed;
    if (quietly([&] { packed = onlyDocumentOf(path); }) && packed.isEmpty()) return {};
    return "The ZIP file has a password, is damaged, or hasn't arrived completely. "
           "Unpack it, and take in what it holds";
}

bool isMissingPlot(const QString& path) {
    return values::same(GetExtension(path), u".PDF") && !whyNotArrived(path).isEmpty();
}

bool isSavedInPart(const QString& file, const QString& before) {
    if (!files::exists(file) || !isInPart(file) || !files::exists(before)) return false;
    return files::size(file) == 0 ? files::size(before) > 0 : !isInPart(before);
}

bool isWrittenInto(const QString& path) {
    return values::same(GetExtension(path), u".PDF") && files::exists(path) && lookInto(path).hasRemarks;
}
