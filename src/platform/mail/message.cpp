#include "platform/mail/message.h"

#include <QMimeDatabase>
#include <QRegularExpression>
#include <QUrl>
#include <QUuid>
#include <cstring>

#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

constexpr qsizetype lineWidth = 76;

QString oneLine(QString text) {
    static const QRegularExpression controls("[\\x00-\\x1F\\x7F\\x{85}\\x{2028}\\x{2029}]+");
    return text.replace(controls, " ").trimmed();
}

bool isPlain(const QString& text) {
    return text.size() <= 200 && !text.contains("=?") &&
           std::ranges::all_of(text, [](QChar sign) { return sign.unicode() < 0x7F; });
}

/// RFC 2047. A word may not end inside a character.
QByteArray encodedWords(const QString& text) {
    const QByteArray bytes = text.toUtf8();
    QByteArrayList words;
    for (qsizetype at = 0; at < bytes.size();) {
        qsizetype end = std::min(at + 39, bytes.size());
        while (end < bytes.size() && (bytes[end] & 0xC0) == 0x80) --end;
        words += "=?UTF-8?B?" + bytes.mid(at, end - at).toBase64() + "?=";
        at = end;
    }
    return words.join("\r\n ");
}

QByteArray quoted(QString text) {
    return '"' + text.replace('\\', "\\\\").replace('"', "\\\"").toLatin1() + '"';
}

QByteArray mailbox(const mail::Mailbox& box) {
    const QByteArray address = '<' + mail::bareAddress(box.address) + '>';
    const QString name = oneLine(box.name);
    if (name.isEmpty()) return address;
    return (isPlain(name) ? quoted(name) : encodedWords(name)) + ' ' + address;
}

QByteArray quotedPrintable(QString text) {
    QByteArray result;
    for (const QByteArray& line : text.replace("\r\n", "\n").replace('\r', '\n').toUtf8().split('\n')) {
        qsizetype width = 0;
        for (qsizetype at = 0; at < line.size(); ++at) {
            const char sign = line[at];
            const bool literal =
                (sign > ' ' && sign <= '~' && sign != '=') || (sign == ' ' && at + 1 < line.size());
            const QByteArray piece =
                literal ? QByteArray(1, sign) : '=' + QByteArray(1, sign).toHex().toUpper();
            if (width + piece.size() >= lineWidth) {
                result += "=\r\n";
                width = 0;
            }
            result += piece;
            width += piece.size();
        }
        result += "\r\n";
    }
    return result;
}

/// Most of a message's bytes pass through here.
void appendWrapped(QByteArray& mime, const QByteArray& encoded) {
    const qsizetype start = mime.size(), lines = (encoded.size() + lineWidth - 1) / lineWidth;
    mime.resize(start + encoded.size() + 2 * lines);
    char* to = mime.data() + start;
    for (const char *from = encoded.cbegin(), *end = encoded.cend(); from < end;) {
        const qsizetype length = end - from < lineWidth ? end - from : lineWidth;
        std::memcpy(to, from, size_t(length));
        from += length;
        to += length;
        *to++ = '\r';
        *to++ = '\n';
    }
}

/// No mail server takes as much, and a message of several gigabytes would fill the memory.
void expectMailable(const QList<mail::Attachment>& attachments) {
    constexpr qint64 most = 1 << 30;
    qint64 all = 0;
    for (const mail::Attachment& file : attachments) {
        all += files::size(file.path);
        if (all > most)
            throw Failure("The attachments are too large for an e-mail: " + file.name,
                          failures::invalidArgument);
    }
}

void appendFile(QByteArray& mime, const mail::Attachment& file) {
    const QByteArray encoded = files::read(file.path).toBase64();
    const QString name = oneLine(file.name);
    QByteArray type = QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension).name().toLatin1();
    // These types may not be encoded.
    if (type.startsWith("message/") || type.startsWith("multipart/")) type = "application/octet-stream";
    mime += "Content-Type: " + type + "\r\nContent-Transfer-Encoding: base64\r\n";
    mime += "Content-Disposition: attachment;\r\n ";
    mime += isPlain(name) ? "filename=" + quoted(name) : "filename*=UTF-8''" + QUrl::toPercentEncoding(name);
    mime += "\r\n\r\n";
    appendWrapped(mime, encoded);
}

}  // namespace

QByteArray mail::bareAddress(const QString& address) {
    QString bare = address.trimmed();
    if (bare.startsWith("SMTP:", Qt::CaseInsensitive)) bare = bare.mid(5).trimmed();
    static const QRegularExpression form(
        QRegularExpression::anchoredPattern(R"(([A-Za-z0-9.!#$%&'*+/=?^_`{|}~-]+)@([^\s@<>,;"]+))"));
    const auto parts = form.match(bare);
    const QByteArray domain = QUrl::toAce(parts.captured(2));
    if (domain.isEmpty())
        throw Failure('"' + oneLine(bare) + "\" is not an e-mail address", failures::invalidArgument);
    return parts.captured(1).toLatin1() + '@' + domain;
}

QStringList mail::addressesIn(const QString& text) {
    static const QRegularExpression next(
        R"(\G[\s,]*+(?:'?([^\s,<>"]+@[^\s,<>"]+?)'?(?=[\s,]|$)(?![^\S\n]*<))"  // jo@x.example, or in quotes
        R"(|[^<>@]*(?:@[^<>@,\n]*)?<([^\s@<>]+@[^\s@<>]+)>)[\s,]*)",           // the same behind a name
        QRegularExpression::UseUnicodePropertiesOption);
    QStringList addresses;
    qsizetype end = 0;
    for (auto each = next.globalMatch(text); each.hasNext();) {
        const QRegularExpressionMatch found = each.next();
        addresses += found.captured(found.lastCapturedIndex());
        end = found.capturedEnd();
    }
    return !addresses.isEmpty() && end == text.size() ? addresses : QStringList(text);
}

QByteArray mail::compose(const Message& message) {
    expectMailable(message.attachments);
    const QByteArray unique = QUuid::createUuid().toByteArray(QUuid::Id128),
                     sender = bareAddress(message.from.address);
    const QString subject = oneLine(message.subject);
    const QDateTime now = clocks::now();

    QByteArray mime =
        "Date: " + now.toOffsetFromUtc(now.offsetFromUtc()).toString(Qt::RFC2822Date).toLatin1();
    mime += "\r\nMessage-ID: <" + unique + sender.mid(sender.indexOf('@')) + '>';
    mime += "\r\nFrom: " + mailbox(message.from) + "\r\nTo: " + mailbox(message.to);
    QByteArrayList copies;
    for (const Mailbox& copy : message.copies) copies += mailbox(copy);
    if (!copies.isEmpty()) mime += "\r\nCc: " + copies.join(",\r\n ");
    mime += "\r\nSubject: " + (isPlain(subject) ? subject.toLatin1() : encodedWords(subject));
    mime += "\r\nMIME-Version: 1.0\r\n";

    const QByteArray text =
        "Content-Type: text/plain; charset=UTF-8\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\n" +
        quotedPrintable(message.text);
    if (message.attachments.isEmpty()) return mime + text;

    // Neither encoding can produce "=_".
    const QByteArray boundary = "=_" + unique;
    mime += "Content-Type: multipart/mixed;\r\n boundary=\"" + boundary + "\"\r\n\r\n--" + boundary + "\r\n" +
            text;
    for (const Attachment& file : message.attachments) {
        mime += "\r\n--" + boundary + "\r\n";
        appendFile(mime, file);
    }
    mime += "\r\n--" + boundary + "--\r\n";
    return mime;
}
