#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "platform/word/variables.h"

namespace {

struct Token {
    enum Kind { Open, Close, Control, Text } kind;
    QByteArray source;
    QByteArray text{};  ///< the characters of a Text, the word of a Control
};
using Tokens = QList<Token>;

bool isLetter(char sign) {
    return (sign >= 'a' && sign <= 'z') || (sign >= 'A' && sign <= 'Z');
}

/// What begins with the backslash at this place.
Token controlAt(const QByteArray& rtf, qsizetype from) {
    const auto sign = [&](qsizetype at) { return at < rtf.size() ? rtf[at] : '\0'; };
    const char first = sign(from + 1);
    if (first == '\'') return {Token::Text, rtf.mid(from, 4), QByteArray::fromHex(rtf.mid(from + 2, 2))};
    if (!isLetter(first)) {
        const bool escaped = first == '\\' || first == '{' || first == '}';
        return {escaped ? Token::Text : Token::Control, rtf.mid(from, 2), QByteArray(1, first)};
    }
    qsizetype end = from + 1;
    while (isLetter(sign(end))) ++end;
    const qsizetype digits = end;
    if (sign(end) == '-') ++end;
    while (sign(end) >= '0' && sign(end) <= '9') ++end;
    const QByteArray name = rtf.mid(from + 1, digits - from - 1);
    const int binary = name == "bin" ? std::max(0, rtf.mid(digits, end - digits).toInt()) : 0;
    if (sign(end) == ' ') ++end;
    return {Token::Control, rtf.mid(from, end - from + binary), name};
}

Tokens tokensOf(const QByteArray& rtf) {
    constexpr qsizetype most = 1'000'000;  // templates have thousands, and a picture is a single one
    Tokens tokens;
    for (qsizetype at = 0; at < rtf.size(); at += tokens.last().source.size()) {
        if (tokens.size() == most) throw Failure("The template is too long.");
        if (rtf[at] == '{' || rtf[at] == '}') {
            tokens += Token{rtf[at] == '{' ? Token::Open : Token::Close, rtf.mid(at, 1)};
        } else if (rtf[at] == '\\') {
            tokens += controlAt(rtf, at);
        } else {
            qsizetype end = at;
            while (end < rtf.size() && rtf[end] != '{' && rtf[end] != '}' && rtf[end] != '\\') ++end;
            const QByteArray source = rtf.mid(at, end - at);
            tokens += Token{Token::Text, source, QByteArray(source).replace('\r', "").replace('\n', "")};
        }
    }
    return tokens;
}

bool isControl(const Token& token, const char* name) {
    return token.kind == Token::Control && token.text == name;
}

/// The brace that closes the group in which this token stands.
qsizetype groupEnd(const Tokens& tokens, qsizetype at) {
    for (int depth = 0; at < tokens.size(); ++at) {
        if (tokens[at].kind == Token::Open) ++depth;
        if (tokens[at].kind == Token::Close && depth-- == 0) return at;
    }
    throw Failure("The template is damaged: a group is not closed");
}

/// From this token to the end of its group; nothing when that takes more tokens than these.
Tokens restOfGroup(const Tokens& tokens, qsizetype from, qsizetype most) {
    qsizetype at = from;
    for (int depth = 0; at < tokens.size() && at - from <= most; ++at) {
        if (tokens[at].kind == Token::Open) ++depth;
        if (tokens[at].kind == Token::Close && depth-- == 0) return tokens.mid(from, at - from);
    }
    return {};
}

/// The text of a field's code or result, and the control words in front of it.
struct Content {
    QByteArray format, text;
};

Content contentOf(const Tokens& field, const char* destination) {
    Content content;
    const auto found =
        std::ranges::find_if(field, [&](const Token& one) { return isControl(one, destination); });
    if (found == field.end()) return content;
    const qsizetype from = found - field.begin() + 1, end = groupEnd(field, from);
    for (qsizetype at = from; at < end; ++at) {
        const Token& token = field[at];
        if (isControl(token, "*"))
            at = groupEnd(field, at);
        else if (token.kind == Token::Text)
            content.text += token.text;
        else if (isControl(token, "u"))
            content.text += '?';
        else if (token.kind == Token::Control && content.text.isEmpty())
            content.format += token.source.trimmed();
    }
    return content;
}

QByteArray escaped(const QString& value) {
    QByteArray rtf;
    for (const QChar sign : value) {
        if (sign == '\n')
            rtf += "\\par ";
        else if (sign == '\t')
            rtf += "\\tab ";
        else if (sign.unicode() > '~')
            rtf += "\\u" + QByteArray::number(qint16(sign.unicode())) + "\\'3f";
        else if (sign == '\\' || sign == '{' || sign == '}')
            rtf.append('\\').append(sign.toLatin1());
        else
            rtf += sign.toLatin1();
    }
    return rtf;
}

}  // namespace

QByteArray word::fillRtf(const QByteArray& document, const Values& valueOf) {
    constexpr qsizetype longest = 1000;  // tokens of a field that names a variable; others may hold chapters
    const Tokens tokens = tokensOf(document);
    std::ignore = groupEnd(tokens, 1);  // a template that was cut short is refused
    QByteArray filled;
    for (qsizetype at = 0; at < tokens.size(); ++at) {
        if (isControl(tokens[at], "field")) {
            const Tokens field = restOfGroup(tokens, at, longest);
            const Content code = contentOf(field, "fldinst"), result = contentOf(field, "fldrslt");
            if (const auto name = fnDocVariableName(files::fromWindows1252(code.text))) {
                filled += (result.text.isEmpty() ? code : result).format + "\\uc1 " + escaped(valueOf(*name));
                at += field.size();
            }
        }
        filled += tokens[at].source;
    }
    return filled;
}
