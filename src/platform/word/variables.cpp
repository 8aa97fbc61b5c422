#include "platform/word/variables.h"

#include <QRegularExpression>

#include "platform/values/failure.h"

QByteArray word::fill(const QByteArray& document, const Values& valueOf) {
    // A value may be a list of hundreds of documents, and a template name it any number of times.
    constexpr qsizetype aroundLine = 100;
    qsizetype room = 20'000'000;
    const auto printable = [&](const QString& name) {
        static const QRegularExpression controls("[\\x00-\\x08\\x0B-\\x1F\\x{FFFE}\\x{FFFF}]");
        const QString value = valueOf(name).replace("\r\n", "\n").replace('\r', '\n').remove(controls);
        room -= value.size() + aroundLine * (value.count('\n') + 1);
        if (room < 0) throw Failure("The template is too long.");
        return value;
    };
    if (document.startsWith("PK")) return fillDocx(document, printable);
    if (document.startsWith("{\\rtf")) return fillRtf(document, printable);
    if (document.startsWith("\xD0\xCF\x11\xE0"))
        throw Failure("The template is in the old binary Word format. Save it as DOCX or RTF.");
    throw Failure("The template is neither a DOCX nor an RTF document.");
}

std::optional<QString> word::fnDocVariableName(const QString& code) {
    static const QRegularExpression form(R"re(^\s*DOCVARIABLE\s+"?([^"\\]+))re",
                                         QRegularExpression::CaseInsensitiveOption);
    const auto found = form.match(code);
    return found.hasMatch() ? std::optional(found.captured(1).trimmed()) : std::nullopt;
}
