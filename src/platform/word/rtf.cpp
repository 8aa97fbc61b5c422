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

/// The variable that a field names, and the text that takes its place.
struct Variable {
    QString name;
    QByteArray format;
    qsizetype length = 0;  ///< in tokens
};

std::optional<Variable> variableAt(const Tokens& tokens, qsizetype at) {
    constexpr qsizetype longest = 1000;  // tokens of a field that names a variable; others may hold chapters
    if (!isControl(tokens[at], "field")) return {};
    const Tokens field = restOfGroup(tokens, at, longest);
    const Content code = contentOf(field, "fldinst"), result = contentOf(field, "fldrslt");
    const auto name = word::fnDocVariableName(files::fromWindows1252(code.text));
    if (!name) return {};
    return Variable{*name, (result.text.isEmpty() ? code : result).format, field.size()};
}

QByteArray withValues(const Tokens& tokens, const word::Values& valueOf) {
    QByteArray filled;
    for (qsizetype at = 0; at < tokens.size(); ++at) {
        if (const auto variable = variableAt(tokens, at)) {
            filled += variable->format + "\\uc1 " + escaped(valueOf(variable->name));
            at += variable->length;
        }
        filled += tokens[at].source;
    }
    return filled;
}

bool hasTextBesideVariables(const Tokens& tokens) {
    for (qsizetype at = 0; at < tokens.size(); ++at)
        if (const auto variable = variableAt(tokens, at))
            at += variable->length;
        else if (tokens[at].kind == Token::Text && !tokens[at].text.trimmed().isEmpty())
            return true;
    return false;
}

/// Lists beside each other get a row for each of their lines, as in the other format.
QByteArray rowWithValues(const Tokens& row, const word::Values& valueOf, qsizetype& room) {
    QList<qsizetype> lists;
    const QByteArray single = withValues(row, [&](const QString& name) {
        const QString value = valueOf(name);
        if (value.contains('\n')) lists += value.count('\n') + 1;
        return value;
    });
    if (lists.size() < 2 || lists.count(lists[0]) < lists.size() || lists[0] * single.size() > room ||
        hasTextBesideVariables(row))
        return single;
    room -= lists[0] * single.size();
    Tokens lineRow = row;
    lineRow.removeIf(
        [](const Token& one) { return isControl(one, "trrh"); });  // the height of the whole list
    QByteArray rows;
    for (qsizetype line = 0; line < lists[0]; ++line)
        rows += withValues(lineRow, [&](const QString& name) {
            const QString value = valueOf(name);
            return value.contains('\n') ? value.section('\n', line, line) : value;
        });
    return rows;
}

/// Where a table's row ends that begins here, with the groups that it has opened.
struct RowEnd {
    qsizetype at;
    bool found;  ///< otherwise no row ends before that place
};

RowEnd rowEnd(const Tokens& tokens, qsizetype from) {
    bool found = false;
    for (qsizetype at = from, depth = 0; at < tokens.size(); ++at) {
        if (tokens[at].kind == Token::Open) ++depth;
        if (tokens[at].kind == Token::Close && depth-- == 0) return {at, false};
        found = found || isControl(tokens[at], "row");
        if (found && depth == 0) return {at + 1, true};
    }
    return {tokens.size(), false};
}

}  // namespace

QByteArray word::fillRtf(const QByteArray& document, const Values& valueOf) {
    const Tokens tokens = tokensOf(document);
    std::ignore = groupEnd(tokens, 1);  // a template that was cut short is refused
    QByteArray filled;
    qsizetype done = 0, start = 0, room = 10'000'000;
    bool hasCells = false;  // since the last row: the next one may have its properties behind them
    for (qsizetype at = 0; at < tokens.size(); ++at) {
        hasCells = hasCells || (done > 0 && isControl(tokens[at], "cell"));
        if (!isControl(tokens[at], "trowd")) continue;
        qsizetype from = std::exchange(hasCells, false) ? start : at;
        RowEnd end = rowEnd(tokens, from);
        // The last row may have stood in a group that has ended since, such as the page's header.
        while (!end.found && end.at < at) end = rowEnd(tokens, from = start = end.at + 1);
        if (end.found) {
            filled += withValues(tokens.mid(done, from - done), valueOf);
            filled += rowWithValues(tokens.mid(from, end.at - from), valueOf, room);
            done = start = end.at;
        }
        at = end.at - 1;
    }
    return filled + withValues(tokens.mid(done), valueOf);
}
