#include "platform/mail/kept_mail.h"

#include <QHash>
#include <QRegularExpression>
#include <QStringDecoder>
#include <array>

#include "platform/files/lines.h"
#include "platform/mail/page_text.h"

using namespace mail;

namespace {

// Nobody reads more, whatever a file holds. Pages may have pictures in them.
constexpr qsizetype mostBytes = 8 << 20, mostHeader = 1 << 16, mostParts = 1000, deepestPart = 50;
constexpr int mostLines = 10'000;  // of headers

using Headers = QHash<QByteArray, QByteArray>;

QString decoded(const QByteArray& bytes, const QByteArray& letters) {
    // Many programs say ISO-8859-1 and write signs that only Windows has there, such as the euro. So do those
    // of other countries with their letters.
    static const QHash<QByteArray, QByteArray> meant = {{"gb2312", "GBK"}, {"iso-8859-9", "windows-1254"}};
    const bool isLatin = QStringConverter::encodingForName(letters.constData()) == QStringConverter::Latin1;
    QStringDecoder decoder(meant.value(letters.toLower(), letters).constData());
    if (isLatin) return files::fromUnknown(bytes);
    return decoder.isValid() ? QString(decoder(bytes)) : files::fromUnknown(bytes, files::Letters::OfCountry);
}

/// Signs written as "=C3=BC". A line may end in "=" to go on below.
QByteArray fromQuotedPrintable(QByteArray text) {
    return QByteArray::fromPercentEncoding(text.replace("=\r\n", "").replace("=\n", ""), '=');
}

/// "=?utf-8?Q?Gr=C3=BC=C3=9Fe?=" is "Grüße". Blanks between two such words don't count.
QString headerText(const QByteArray& value) {
    // "++" and "*+" keep it from dividing a long text in each possible way.
    static const QRegularExpression encoded(R"(=\?([^?*]++)[^?]*+\?([BbQq])\?([^?]*)\?=(?:\s+(?==\?))?)");
    const QString all = files::fromUnknown(value, files::Letters::OfCountry);
    QString text;
    QByteArray bytes, letters;  // of words that follow each other: some programs divide a letter among two
    qsizetype at = 0;
    for (const QRegularExpressionMatch& word : encoded.globalMatch(all)) {
        if (word.capturedStart() > at || word.captured(1).toLatin1() != letters)
            text += decoded(std::exchange(bytes, {}), letters);
        text += all.mid(at, word.capturedStart() - at);
        letters = word.captured(1).toLatin1();
        const QByteArray packed = word.captured(3).toLatin1();
        bytes += word.captured(2).toUpper() == u"B"
                     ? QByteArray::fromBase64(packed)
                     : fromQuotedPrintable(QByteArray(packed).replace('_', ' '));
        at = word.capturedEnd();
    }
    text += decoded(bytes, letters);
    return (text + all.mid(at)).simplified();
}

/// What a header says behind its value: name="Plan.pdf". Long ones come in pieces: name*0*=utf-8''Gr%C3%BC.
QString parameter(const QByteArray& header, const QString& name) {
    const QRegularExpression pieces(";\\s*" + name + R"~((?:\*\d+)?(\*)?\s*=\s*(?:"([^"]*)"|([^;"]*)))~",
                                    QRegularExpression::CaseInsensitiveOption);
    QByteArray value, letters;
    for (const QRegularExpressionMatch& piece : pieces.globalMatch(QString::fromLatin1(header))) {
        QByteArray text = (piece.captured(2) + piece.captured(3)).trimmed().toLatin1();
        if (piece.hasCaptured(1)) {
            if (letters.isEmpty() && text.count('\'') >= 2) {
                letters = text.left(text.indexOf('\''));
                text = text.mid(text.indexOf('\'', letters.size() + 1) + 1);
            }
            text = QByteArray::fromPercentEncoding(text);
        }
        value += text;
    }
    return letters.isEmpty() ? headerText(value) : decoded(value, letters).simplified();
}

/// The device's own way of giving a line makes room for the longest one each time.
QByteArray nextLine(QIODevice& file) {
    std::array<char, mostHeader> line;
    return {line.data(), std::max<qsizetype>(file.readLine(line.data(), line.size()), 0)};
}

/// Up to the empty line below them. Of several of one name the first counts.
Headers readHeaders(QIODevice& file) {
    Headers headers;
    QByteArray name;
    for (int lines = 0; lines < mostLines && !file.atEnd(); ++lines) {
        const QByteArray line = nextLine(file);
        if (line == "\r\n" || line == "\n") break;
        const bool goesOn = line.startsWith(' ') || line.startsWith('\t');
        const qsizetype colon = goesOn ? -1 : line.indexOf(':');
        if (!goesOn) name = line.left(std::max<qsizetype>(colon, 0)).trimmed().toLower();
        if (!goesOn && headers.contains(name)) name.clear();
        if (name.isEmpty() || headers[name].size() > mostHeader) continue;
        headers[name] += ' ' + line.mid(colon + 1).trimmed();
    }
    return headers;
}

/// Goes through the parts of a message. Attachments are passed over, whatever their size.
class Parts {
public:
    explicit Parts(QIODevice& file, const Headers& message) {
        begin(message);
        while (!file.atEnd() && m_parts < mostParts) {
            const QByteArray line = nextLine(file);
            const qsizetype open = line.startsWith("--") ? openPart(line.trimmed().mid(2)) : -1;
            if (open < 0) {
                if (m_isText && (m_taken += line.size()) < mostBytes) m_body += line;
                continue;
            }
            finish();
            const bool isLast = line.trimmed().mid(2) != m_open[open];
            m_open.resize(isLast ? open : open + 1);
            if (m_open.size() <= m_choice) choose();
            if (!isLast) begin(readHeaders(file));
        }
        finish();
        choose();
        if (m_taken >= mostBytes || m_parts >= mostParts) m_text += tooLong;
    }
    [[nodiscard]] QString text() const { return m_text; }
    [[nodiscard]] QString attachments() const { return m_attached.join(", "); }

private:
    /// The place of the part that such a line divides or ends.
    [[nodiscard]] qsizetype openPart(const QByteArray& line) const {
        qsizetype at = m_open.size() - 1;
        while (at >= 0 && line != m_open[at] && line != m_open[at] + "--") --at;
        return at;
    }
    void begin(const Headers& headers) {
        ++m_parts;
        const QByteArray kind = headers.value("content-type", "text/plain"),
                         place = headers.value("content-disposition");
        const QByteArray type = kind.split(';').first().trimmed().toLower();
        if (type.startsWith("multipart/")) {
            if (type == "multipart/alternative" && m_choice == none) m_choice = m_open.size();
            constexpr qsizetype longest = 200;  // of what each line is compared with; 70 are allowed
            if (m_open.size() < deepestPart) m_open += parameter(kind, "boundary").toUtf8().left(longest);
            return;
        }
        QString name = parameter(place, "filename");
        if (name.isEmpty()) name = parameter(kind, "name");
        m_isPage = type == "text/html";
        m_isText = name.isEmpty() && (m_isPage || type == "text/plain");
        m_letters = parameter(kind, "charset").toLatin1();
        m_encoding = headers.value("content-transfer-encoding").trimmed().toLower();
        if (!m_isText) m_attached += name.isEmpty() ? QString::fromLatin1(type) : name;
    }
    void finish() {
        if (m_isText) {
            if (m_encoding == "base64") m_body = QByteArray::fromBase64(m_body);
            if (m_encoding == "quoted-printable") m_body = fromQuotedPrintable(m_body);
            const QString text = decoded(m_body, m_letters);
            if (m_isPage) {
                (m_isSaid ? m_pages : m_text) += writtenOn(text) + '\n';
            } else {
                if (!m_isSaid) m_plainFrom = m_text.size();
                m_text += shortened(text) + '\n';
                m_isSaid = m_isSaid || (m_choice != none && !text.trimmed().isEmpty());
                if (m_pages.isEmpty()) m_plainTo = m_text.size();
            }
        }
        m_isText = false;
        m_body.clear();
    }
    /// Plain text shows nothing as struck out: then the page counts, if all of it has been read. Mail
    /// programs show the page alone, and some senders write into the text only that there is one, or
    /// something else.
    void choose() {
        const qsizetype size = m_plainTo - m_plainFrom;
        if (m_pages.contains(struckOut) && m_taken < mostBytes)
            m_text.replace(m_plainFrom, size, m_pages);
        else if (!m_pages.trimmed().isEmpty() && !isSameText(m_text.mid(m_plainFrom, size), m_pages))
            m_text.insert(m_plainTo, "\n[mail programs show:]\n" + m_pages);
        m_pages.clear();
        m_choice = none, m_isSaid = false;
    }

    QByteArrayList m_open;  ///< what divides the parts that hold this one, from outside
    static constexpr qsizetype none = -1;
    qsizetype m_choice = none;  ///< which of them divides forms of one text: first plain, then as a page
    bool m_isSaid = false;      ///< there, as plain text
    qsizetype m_plainFrom = 0, m_plainTo = 0;  ///< where that is
    QString m_pages;                           ///< the same as a page
    int m_parts = 0;
    qsizetype m_taken = 0;
    bool m_isText = false, m_isPage = false;
    QByteArray m_letters, m_encoding, m_body;
    QString m_text;
    QStringList m_attached;
};

}  // namespace

QString mail::readable(QIODevice& file) {
    const Headers message = readHeaders(file);
    if (!message.contains("from") && !message.contains("subject")) return {};
    QStringList shown;
    for (const char* name : {"From", "To", "Cc", "Date", "Subject"})
        if (const QString text = headerText(message.value(QByteArray(name).toLower())); !text.isEmpty())
            shown += QString(name) + ": " + text;
    const Parts parts(file, message);
    if (!parts.attachments().isEmpty()) shown += "Attachments: " + parts.attachments();
    return shown.join('\n') + "\n\n" + parts.text();
}
