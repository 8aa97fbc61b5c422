#include "platform/mail/page_text.h"

#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <QTextDocumentFragment>

#include "platform/values/greek.h"

namespace {

constexpr qsizetype mostText = 1 << 20;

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

/// Mail programs show nothing of what is in such an element. "backface-visibility" hides nothing there.
bool hides(const QString& tag) {
    static const QRegularExpression style(R"((?<![\w-])(?:display\s*+:\s*+none|visibility\s*+:\s*+hidden))",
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

struct Tag {
    QString name, whole;
    bool closes = false;    ///< an element
    qsizetype behind = -1;  ///< where the page goes on, if it does

    [[nodiscard]] bool isCell() const { return name == u"td" || name == u"th"; }
    [[nodiscard]] bool isLine() const {
        static const QSet<QString> lines{"br", "p",  "div", "tr", "li", "dt",
                                         "dd", "h1", "h2",  "h3", "h4", "blockquote"};
        return lines.contains(name);
    }
    /// Its text is for programs.
    [[nodiscard]] bool isUnseen() const {
        return !closes && (name == u"style" || name == u"script" || name == u"title");
    }
};

Tag tagAt(const QString& page, qsizetype at) {
    static const QRegularExpression word("[a-z0-9]*");
    Tag tag{.closes = page.mid(at + 1, 1) == u"/"};
    tag.name = word.match(page.mid(at + (tag.closes ? 2 : 1), 10).toLower()).captured();
    const QString end = page.mid(at, 4) == u"<!--" ? "-->" : tag.isUnseen() ? "</" + tag.name : ">";
    const qsizetype last = page.indexOf(end, at, Qt::CaseInsensitive);
    tag.whole = page.mid(at, last < 0 ? -1 : last - at);
    if (last >= 0) tag.behind = last + (tag.isUnseen() ? 0 : end.size());
    return tag;
}

/// Goes through a page, and writes down what people see of it.
class Writing {
public:
    explicit Writing(const QString& page) {
        for (qsizetype at = 0; at >= 0 && at < page.size() && m_text.size() <= mostText;) {
            const qsizetype next = nextTag(page, at);
            add(page.mid(at, next < 0 ? -1 : next - at));
            if (next < 0) break;
            const Tag tag = tagAt(page, next);
            endMarked(tag);
            addGap(tag);
            at = tag.behind;
            if (at < 0 || tag.closes) {
                m_ofSigns = false;
                continue;
            }
            constexpr int near = 300;
            if (isRaisedFigure(tag.name, m_text, page.mid(at, near))) m_text += '^';
            m_ofSigns = isOfSigns(tag.whole).value_or(m_ofSigns);
            if (m_marked.isEmpty() && !tag.isUnseen() && holdsText(tag.name)) beginMarked(tag);
        }
    }
    [[nodiscard]] const QString& text() const { return m_text; }

private:
    void add(QString words) {
        static const QRegularExpression blanks("\\s+");
        words.replace(blanks, " ").replace('<', "&lt;");
        if (m_ofSigns) words = signsFor(words);
        m_text += m_text.endsWith('\n') && words.startsWith(' ') ? words.mid(1) : words;
        if (m_hiddenFrom >= 0) m_text.truncate(m_hiddenFrom);
    }
    /// Many programs leave out the end of a cell or a paragraph.
    void addGap(const Tag& tag) {
        const bool follows = !m_text.isEmpty() && !m_text.back().isSpace();
        if (tag.isLine() && (tag.closes || tag.name == u"br" || follows)) m_text += '\n';
        if (tag.isCell() && (tag.closes || follows)) m_text += ' ';
    }
    void beginMarked(const Tag& tag) {
        const bool isHidden = hides(tag.whole), isStruck = !isHidden && strikesOut(tag.name, tag.whole);
        if (isHidden) m_hiddenFrom = m_text.size();
        if (isStruck) m_text += mail::struckOut;
        if (isHidden || isStruck) m_marked = tag.name, m_open = {{tag.name, 1}};
    }
    /// Of what is hidden, rather too much is shown than too little.
    void endMarked(const Tag& tag) {
        if (m_marked.isEmpty()) return;
        const bool isHidden = m_hiddenFrom >= 0, isSame = tag.name == m_marked;
        // A paragraph holds no other one.
        const bool isNext =
            isSame &&
            (tag.name == u"p" || (isHidden && (tag.isCell() || tag.name == u"tr" || tag.name == u"li")));
        const int open = m_open[tag.name] += tag.closes || isNext ? -1 : 1;
        // With an element that has begun before it, it ends, too.
        if (isSame ? open > 0 : !isHidden || open >= 0) return;
        if (!isHidden) m_text += ']';
        m_hiddenFrom = -1;
        m_marked.clear();
    }

    QString m_text;
    QString m_marked;             ///< the outermost element that strikes out what it holds, or hides it
    QHash<QString, int> m_open;   ///< elements that have begun since then, by their names
    qsizetype m_hiddenFrom = -1;  ///< where that begins, if it is hidden
    bool m_ofSigns = false;       ///< letters stand for them
};

QString lettersOf(QString text) {
    static const QRegularExpression others("[^\\p{L}\\p{N}]+");
    return text.remove(others).toCaseFolded();
}

}  // namespace

QString mail::shortened(const QString& text) {
    return text.size() > mostText ? text.left(mostText) + tooLong : text;
}

QString mail::writtenOn(const QString& page) {
    // Letters such as &uuml;.
    return QTextDocumentFragment::fromHtml("<pre>" + shortened(Writing(page).text()) + "</pre>")
        .toPlainText();
}

bool mail::isSameText(const QString& plain, const QString& page) {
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
