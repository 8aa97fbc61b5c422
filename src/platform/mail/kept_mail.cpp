#include "platform/mail/kept_mail.h"

#include <QHash>
#include <QRegularExpression>
#include <QStringDecoder>
#include <QTextDocumentFragment>
#include <array>

#include "platform/files/lines.h"
#include "platform/values/greek.h"

namespace {

// Nobody reads more, whatever a file holds. Pages may have pictures in them.
constexpr qsizetype mostText = 1 << 20, mostBytes = 8 << 20, mostHeader = 1 << 16, mostParts = 1000,
                    deepestPart = 50;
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

/// From there on. That of "d < 5 mm" is none.
qsizetype nextTag(const QString& page, qsizetype at) {
    const auto begins = [&](qsizetype sign) {
        const char16_t next = sign < page.size() ? page[sign].unicode() : u' ';
        return (next < 0x80 && QChar(next).isLetter()) || QStringView(u"/!?").contains(next);
    };
    do at = page.indexOf('<', at);
    while (at >= 0 && !begins(++at));
    return at < 0 ? at : at - 1;
}

/// The width that somebody has crossed out must not stand beside the new one as if both counted.
constexpr QLatin1StringView struckOut("[struck out: ");

bool strikesOut(const QString& name, const QString& tag) {
    // Without ":" in between, no part of a long tag is looked through twice.
    static const QRegularExpression style(R"(text-decoration(?:-line)?\s*+:[^:;"']*line-through)",
                                          QRegularExpression::CaseInsensitiveOption);
    return QStringList{"s", "strike", "del"}.contains(name) || style.match(tag).hasMatch();
}

/// Whether an element of this name has an end. A hidden column of a table from a spreadsheet has none.
bool holdsText(const QString& name) {
    static const QSet<QString> empty{"",      "area", "base", "br",    "col",    "embed", "hr", "img",
                                     "input", "link", "meta", "param", "source", "track", "wbr"};
    return !empty.contains(name);
}

/// Mail programs show nothing of what is in such an element.
bool hides(const QString& tag) {
    static const QRegularExpression style(R"(display\s*+:\s*+none|visibility\s*+:\s*+hidden)",
                                          QRegularExpression::CaseInsensitiveOption);
    return style.match(tag).hasMatch();
}

/// Of "10<sup>3</sup> kN" and "600<sup>1</sup> mm" neither 103 nor 6001 may be left.
bool isRaisedFigure(const QString& name, const QString& text, const QString& behind) {
    static const QRegularExpression figure(R"(^(\s*<[^>]*>)*\s*[-+]?\d)");
    return name == u"sup" && !text.isEmpty() && text.back().isDigit() && behind.contains(figure);
}

/// Whether letters that follow a tag stand for signs, if it says so. Word writes the first letter of "μm" so.
std::optional<bool> isOfSigns(const QString& tag) {
    static const QRegularExpression face(
        R"((?<![\w-])(?:font-family\s*+:|face\s*+=|font\s*+:)\s*+["']?(Symbol\b)?)",
        QRegularExpression::CaseInsensitiveOption);
    const QRegularExpressionMatch match = face.match(tag);
    return match.hasMatch() ? std::optional(match.hasCaptured(1)) : std::nullopt;
}

/// Of a page's text, but for letters such as &nbsp;.
QString signsFor(QString letters) {
    static const QRegularExpression named("&#?[A-Za-z0-9]{1,30};");
    qsizetype at = 0;
    const auto change = [&](qsizetype end) {
        for (; at < end; ++at) letters[at] = greek(letters[at]);
    };
    for (const QRegularExpressionMatch& one : named.globalMatch(QString(letters))) {
        change(one.capturedStart());
        at = one.capturedEnd();
    }
    change(letters.size());
    return letters;
}

constexpr QLatin1StringView tooLong("\n[the rest is too long to be shown]\n");

QString shortened(const QString& text) {
    return text.size() > mostText ? text.left(mostText) + tooLong : text;
}

/// What is written on a page, without its layout.
QString writtenOn(const QString& page) {
    QString text, striking;     // the outermost element that strikes out what it holds, or hides it
    int depth = 0;              // of elements of its name, from there on
    qsizetype hiddenFrom = -1;  // where that begins, if it is hidden
    bool ofSigns = false;
    for (qsizetype at = 0; at < page.size() && text.size() <= mostText;) {
        static const QRegularExpression blanks("\\s+"), word("[a-z0-9]*");
        const qsizetype tag = nextTag(page, at);
        QString words = page.mid(at, tag < 0 ? -1 : tag - at).replace(blanks, " ").replace('<', "&lt;");
        if (ofSigns) words = signsFor(words);
        text += text.endsWith('\n') && words.startsWith(' ') ? words.mid(1) : words;
        if (hiddenFrom >= 0) text.truncate(hiddenFrom);
        if (tag < 0) break;
        const bool closes = page.mid(tag + 1, 1) == u"/";
        const QString name = word.match(page.mid(tag + (closes ? 2 : 1), 10).toLower()).captured();
        const bool isCell = name == u"td" || name == u"th",
                   isLine = QStringList{"br", "p",  "div", "tr", "li", "dt",
                                        "dd", "h1", "h2",  "h3", "h4", "blockquote"}
                                .contains(name);
        const bool isUnseen = !closes && QStringList{"style", "script", "title"}.contains(name);
        const QString end = page.mid(tag, 4) == u"<!--" ? "-->" : isUnseen ? "</" + name : ">";
        const qsizetype last = page.indexOf(end, tag, Qt::CaseInsensitive);
        // A paragraph holds no other one. Of what is hidden, rather too much is shown than too little.
        const bool ends =
            closes || name == u"p" || (hiddenFrom >= 0 && (isCell || name == u"tr" || name == u"li"));
        if (depth > 0 && name == striking) depth += ends ? -1 : 1;
        if (depth == 0 && !striking.isEmpty()) {
            if (hiddenFrom < 0) text += ']';
            hiddenFrom = -1;
            striking.clear();
        }
        // Many programs leave out the end of a cell or a paragraph.
        const bool follows = !text.isEmpty() && !text.back().isSpace();
        if (isLine && (closes || name == u"br" || follows)) text += '\n';
        if (isCell && (closes || follows)) text += ' ';
        if (last < 0) break;
        ofSigns = !closes && isOfSigns(page.mid(tag, last - tag)).value_or(ofSigns);
        constexpr int near = 300;
        if (!closes && isRaisedFigure(name, text, page.mid(last + 1, near))) text += '^';
        if (depth == 0 && !closes && !isUnseen && holdsText(name)) {
            const QString whole = page.mid(tag, last - tag);
            const bool isHidden = hides(whole), isStruck = !isHidden && strikesOut(name, whole);
            if (isHidden) hiddenFrom = text.size();
            if (isStruck) text += struckOut;
            if (isHidden || isStruck) striking = name, depth = 1;
        }
        at = last + (isUnseen ? 0 : end.size());
    }
    // Letters such as &uuml;.
    return QTextDocumentFragment::fromHtml("<pre>" + shortened(text) + "</pre>").toPlainText();
}

QString lettersOf(QString text) {
    static const QRegularExpression others("[^\\p{L}\\p{N}]+");
    return text.remove(others).toCaseFolded();
}

/// Whether a page has the words of a plain text. That may also say where links lead, and what pictures are
/// called, and has the numbers of lists.
bool isSameText(const QString& plain, const QString& page) {
    static const QRegularExpression added(R"(<[^<>]*>|\[[^\][]*\]|^[ \t>]*+\d+[.)]\s)",
                                          QRegularExpression::MultilineOption);
    const QString all = lettersOf(page);
    QStringView left = all;
    const auto goesOn = [&](const QString& text) {
        const QString letters = lettersOf(text);
        const bool does = left.startsWith(letters);
        if (does) left = left.sliced(letters.size());
        return does;
    };
    qsizetype at = 0;
    for (const QRegularExpressionMatch& one : added.globalMatch(plain)) {
        if (!goesOn(plain.mid(at, one.capturedStart() - at))) return false;
        (void)goesOn(one.captured());
        at = one.capturedEnd();
    }
    return goesOn(plain.mid(at)) && left.isEmpty();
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
