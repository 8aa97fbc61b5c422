#include <QRegularExpression>
#include <QStringDecoder>

#include "config/doc_value.h"
#include "config/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "transmittals/send/sheets.h"

namespace {

/// In ASCII alone, which is right whatever encoding the template has.
QString escaped(const QString& value) {
    QString html;
    for (const char32_t sign : value.toHtmlEscaped().replace("\r\n", "\n").replace('\r', '\n').toUcs4()) {
        if (sign == '\n')
            html += "<BR>";
        else if (sign > '~' || sign == '\'')
            html += QString("&#%1;").arg(uint(sign));
        else
            html += QChar(sign);
    }
    return html;
}

/// Anybody on the share can write the template. With hundreds of documents, a small one could become
/// gigabytes.
void expectUsual(const QString& html) {
    constexpr qsizetype most = 10'000'000;
    if (html.size() > most) throw Failure("The template is too long.");
}

/// What the placeholders of one region of the template stand for.
struct Region {
    const Outgoing& transmittal;
    QString recipient{}, company{};
    DocRecord document{};
    bool headings = false;

    [[nodiscard]] std::optional<QString> headerValue(const QString& name) const {
        if (name == u"MAINTRANSID") return transmittal.id;
        if (name == u"MAINTO") return company;
        if (name == u"MAINFAO") return recipient;
        if (name == u"MAINDATE") return values::format(transmittal.date, u"dd/mm/yyyy");
        if (name == u"MAINTITLE") return transmittal.subject;
        if (name == u"MAINCOMMENT") return transmittal.message;
        if (name == u"MAINFROM")
            return transmittal.createdBy.trimmed().isEmpty() ? glb_strUserName : transmittal.createdBy;
        if (name == u"MAINCOMPANY") return glb_strCompany;
        return std::nullopt;
    }

    [[nodiscard]] QString ReturnValue(const QString& name) const {
        static const QHash<QString, QString> columns = {{"METHOD", "<b>Method"},
                                                        {"FORMAT", "<b>Format"},
                                                        {"COMMENT", "<b>Comment"},
                                                        {"NOFF", "<b>No."},
                                                        {"TYPE", "<b>F.Type"}};
        const QString key = name.toUpper();
        if (const auto value = headerValue(key)) return escaped(value->trimmed());
        if (columns.contains(key)) return headings ? columns[key] : QString();
        if (fnSafeTrim(document.DWGNO).isEmpty()) return "<B>" + escaped(GetFieldLabel(name));
        return escaped(GetDocValue(name, document));
    }

    [[nodiscard]] QString filled(const QString& text) const {
        static const QRegularExpression placeholder(R"(\[[Dd][\^_]:([^\]]*)\])");
        QString result;
        qsizetype at = 0;
        for (const auto& found : placeholder.globalMatch(text)) {
            const QString value = ReturnValue(found.captured(1));
            result += text.mid(at, found.capturedStart() - at) + (value.isEmpty() ? "...." : value);
            at = found.capturedEnd();
            expectUsual(result);
        }
        return result + text.mid(at);
    }
};

/// Where the row of the documents begins, behind its tag; -1 without one. A table may hold the address, too.
qsizetype rowOfDocuments(const QString& text) {
    static const QRegularExpression tag(R"(<TR(\s[^<>]*)?>)", QRegularExpression::CaseInsensitiveOption),
        field(R"(\[D[\^_]:(?!MAIN))", QRegularExpression::CaseInsensitiveOption);
    QRegularExpressionMatch row = tag.match(text);
    if (!row.hasMatch()) return -1;
    if (const auto first = field.match(text, row.capturedEnd()); first.hasMatch())
        (void)text.lastIndexOf(tag, first.capturedStart(), &row);
    return row.capturedEnd();
}

QString filledIn(const QString& text, const Outgoing& transmittal, const XmtHeader& header,
                 const QList<DocRecord>& documents) {
    const Region head{transmittal, header.To, header.Customer};
    const qsizetype from = rowOfDocuments(text);
    const qsizetype to = from < 0 ? -1 : text.indexOf("</TR>", from, Qt::CaseInsensitive);
    if (to < 0) return head.filled(text) + "\r\n";

    const QString block = text.mid(from, to - from);
    QString html = head.filled(text.left(from));
    Region row{.transmittal = transmittal, .headings = true};
    html += row.filled(block);
    for (const DocRecord& document : documents) {
        row.headings = false;
        row.document = document;
        html += " </TR> \r\n <TR> " + row.filled(block);
        expectUsual(html);
    }
    return html + row.filled(text.mid(to)) + "\r\n";
}

}  // namespace

QByteArray fillHtmlTemplate(const QByteArray& pattern, const Outgoing& transmittal, const XmtHeader& header,
                            const QList<DocRecord>& documents) {
    QStringDecoder decoder(QStringConverter::encodingForData(pattern).value_or(QStringConverter::Utf8),
                           QStringDecoder::Flag::Stateless);
    const QString text = decoder(pattern);
    // Latin-1 gives every byte back as it was.
    if (decoder.hasError())
        return filledIn(QString::fromLatin1(pattern), transmittal, header, documents).toLatin1();
    // Editors save in another encoding than the page says that it has. This mark counts more.
    const QByteArray mark = text.toUtf8().size() > text.size() ? "\xEF\xBB\xBF" : "";
    return mark + filledIn(text, transmittal, header, documents).toUtf8();
}

std::optional<QString> ReturnFieldType(const QString& text) {
    static const QRegularExpression marker(R"(\[Field:([^\]]*)\])",
                                           QRegularExpression::CaseInsensitiveOption);
    const auto found = marker.match(text);
    return found.hasMatch() ? std::optional(found.captured(1)) : std::nullopt;
}
