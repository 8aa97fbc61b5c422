#include "platform/report/save.h"

#include "platform/files/files.h"
#include "platform/report/pages.h"
#include "platform/values/values.h"

namespace report {

std::optional<Format> formatNamed(QStringView word) {
    word = word.trimmed();
    if (values::same(word, u"HTML") || values::same(word, u"HTM")) return Format::Html;
    if (values::same(word, u"RTF")) return Format::Rtf;
    if (values::same(word, u"PDF")) return Format::Pdf;
    return std::nullopt;
}

QByteArray written(const Document& document, Format format) {
    switch (format) {
        case Format::Html:
            return toHtml(document);
        case Format::Rtf:
            return toRtf(document);
        case Format::Pdf:
            break;
    }
    return toPdf(Pages(document));
}

void save(const Document& document, const QString& path, Format format) {
    files::write(path, written(document, format));
}

}  // namespace report
