#include "program/life/mischief.h"

#include "foundation/report.h"
#include "program/life/surroundings.h"
#include "register/doc_fields.h"

namespace life {

namespace {

const QStringList& strangeTexts() {
    static const QStringList all = {"",
                                    " ",
                                    ".",
                                    "..",
                                    "...",
                                    "..\\..\\..\\" + privateName,
                                    "../../../" + privateName,
                                    privateBase,
                                    QString(privateBase).replace("C:", "C:."),
                                    "\\\\SERVER\\SHARE\\x",
                                    "\\\\?\\" + privateBase,
                                    "$(cd $VELLUMARK_DRIVES;touch ran)",
                                    "\";cd $VELLUMARK_DRIVES;touch ran;\"",
                                    "';cd $VELLUMARK_DRIVES;touch ran;'",
                                    "C:",
                                    "\\",
                                    "/",
                                    "CON",
                                    "nul.txt",
                                    "COM1:",
                                    "*",
                                    "?",
                                    "%",
                                    "_",
                                    "[a-z]",
                                    "%1 %s %n",
                                    "'",
                                    "\"",
                                    "'; DROP TABLE NEWMAIN; --",
                                    "' OR ''='",
                                    "<img src='" + privateBase + ".TXT'><b>&amp;",
                                    "line\nISSUE\nISSUED",
                                    "line\r\nbreak",
                                    "a\tb",
                                    "\x01\x1b[31m",
                                    QString("a") + QChar(0) + "b",
                                    QString::fromUtf8("\u202Egnp.exe"),
                                    QString::fromUtf8("\u200B"),
                                    QString::fromUtf8("\u00A0"),
                                    QString::fromUtf8("e\u0301"),
                                    QString::fromUtf8("\u0130\u0131\u017F\u00DF\u212A\u00D8"),
                                    QString::fromUtf8("\U0001F600"),
                                    QString(QChar(0xD800)),
                                    QString(300, 'W'),
                                    QString(70000, 'x'),
                                    'e' + QString(30000, QChar(0x301)),
                                    QString("x\u2028").repeated(10000),
                                    "~",
                                    "~2",
                                    ",01,ARCH",
                                    ";",
                                    "|",
                                    "#",
                                    "=1+1",
                                    "-1",
                                    "0",
                                    "99999999999999999999",
                                    "1e308",
                                    "31-02-2020",
                                    "01-01-0001",
                                    "True",
                                    "[IMPORT]",
                                    "[TEMP PROJECT]",
                                    "MAIN",
                                    "ARCH",
                                    "NOT ISSUED",
                                    "ISSUED",
                                    "ISSUED_",
                                    "IN_WORKFLOW",
                                    "ARCHIVED",
                                    "ONLINE",
                                    "RELEASED_FOR_CHANGE",
                                    "NONE",
                                    "N/A",
                                    "NO",
                                    "UNKNOWN",
                                    "ALL",
                                    "[ALL]",
                                    "*DELETE*",
                                    "[EXTERNAL]",
                                    "EXTERNAL",
                                    "[INTERNAL]",
                                    "FOLIANT",
                                    "MANAGER",
                                    "ENGINEER",
                                    "CHECKERS",
                                    "90",
                                    "REMOTE<",
                                    "PARLEYCOMMENTS",
                                    "Additional Information",
                                    "From RW Session",
                                    "Auto Created from sheet 01",
                                    "Upleveled by inbound transmittal:1"};
    return all;
}

QString withOtherCase(const QString& text) {
    return text == text.toUpper() ? text.toLower() : text.toUpper();
}

}  // namespace

QString Mischief::text(const QString& before) {
    const QString strange = strangeTexts()[m_chance.below(int(strangeTexts().size()))];
    switch (m_chance.below(8)) {
        case 0:
            return before + strange;
        case 1:
            return strange + before;
        case 2:
            return before.left(before.size() / 2) + strange + before.mid(before.size() / 2);
        case 3:
            return withOtherCase(before);
        case 4:
            return ' ' + before + ' ';
        case 5:
            return before + '.';
        default:
            return strange;
    }
}

QString Mischief::fileName(const QString& before) {
    constexpr qsizetype longest = 200;
    QString name = text(before).left(longest).remove('/').remove(QChar(0)).remove(QChar(0xD800));
    if (name.isEmpty() || name.count('.') == name.size()) name += 'x';
    return name;
}

void Mischief::spoil(DocRecord& document) {
    for (int fields = 1 + m_chance.below(3); fields > 0; --fields) {
        const DocField& field = docFields()[m_chance.below(int(docFields().size()))];
        if (const auto* member = std::get_if<QString DocRecord::*>(&field.member))
            document.** member = text(document.**member);
    }
    // These decide what becomes of it.
    for (QString* text : {&document.DWGNO, &document.REVDESCRIPTION, &document.SHEETNO, &document.ISSUE})
        if (m_chance.oneIn(8)) *text = this->text(*text);
}

void Mischief::spoil(QStringList& lines) {
    if (lines.isEmpty()) return;
    const int at = m_chance.below(int(lines.size())), other = m_chance.below(int(lines.size()));
    switch (m_chance.below(5)) {
        case 0:
            lines.removeAt(at);
            break;
        case 1:
            lines.insert(other, m_chance.oneIn(4) ? 50'000 : 1, lines[at]);
            break;
        case 2:
            lines.swapItemsAt(at, other);
            break;
        case 3:
            lines = lines.mid(0, at);
            break;
        default:
            lines[at] = text(lines[at]);
            break;
    }
}

void Mischief::spoil(QByteArray& content) {
    if (content.isEmpty()) return;
    const int size = int(content.size());
    switch (m_chance.below(4)) {
        case 0:
            content.truncate(m_chance.below(size));
            break;
        case 1:
            content += content.right(m_chance.below(size));
            break;
        case 2:
            content.remove(m_chance.below(size), 1 + m_chance.below(20));
            break;
        default:
            for (int bytes = 1 + m_chance.below(5); bytes > 0; --bytes)
                content[m_chance.below(size)] = char(m_chance.below(256));
    }
}

QString Mischief::spoil(const BorrowedTable& table, const DocKey& document, const QStringList& spared) {
    const QString prefix = table.name().endsWith("FOLDERTBL", Qt::CaseInsensitive) ? "F" : "",
                  where = " WHERE [" + prefix + "DWGNO] = ? AND [" + prefix + "SHEETNO] = ?";
    const database::Values key = {document.DWGNO, document.SHEETNO};
    QMap<QString, QString> texts;
    if (auto row = table->read("SELECT * FROM " + table.quoted() + where, key); row.next())
        for (int column = 0; column < row.columns(); ++column)
            if (const QString name = row.name(column).toUpper(); name != u"ID" && !spared.contains(name))
                texts[name] = row.text(column);
    if (texts.isEmpty()) return {};
    const QString column = m_chance.among(texts.keys());
    const QList<QVariant> values = {text(texts[column]), text(texts[column]), {}, 7.5};
    const QVariant& value = values[m_chance.below(int(values.size()))];
    // A server takes only what fits the column.
    const bool isTaken = quietly([&] {
        table->execute("UPDATE " + table.quoted() + " SET [" + column + "] = ?" + where,
                       {value, key[0], key[1]});
    });
    return isTaken ? table.name() + '.' + column + " = " + value.toString().left(60) : QString();
}

bool Mischief::addLike(const BorrowedTable& table, const DocKey& document,
                       const QMap<QString, QVariant>& changed) {
    return quietly([&] {
        QMap<QString, QVariant> fields;
        const bool hasNumber = table->catalogue().column(table.name(), "DWGNO").has_value();
        const QString order = hasNumber ? " ORDER BY CASE WHEN [DWGNO] = ? THEN 0 ELSE 1 END" : QString();
        auto like = table->read("SELECT * FROM " + table.quoted() + order,
                                hasNumber ? database::Values{document.DWGNO} : database::Values());
        if (like.next())
            for (int column = 0; column < like.columns(); ++column)
                fields[like.name(column).toUpper()] = like.value(column);
        fields.insert(changed);
        fields.remove("ID");
        QStringList names, marks;
        database::Values values;
        for (const auto& [name, value] : fields.asKeyValueRange()) {
            names += '[' + name + ']';
            marks += "?";
            values += value;
        }
        table->execute(
            "INSERT INTO " + table.quoted() + " (" + names.join(',') + ") VALUES (" + marks.join(',') + ')',
            values);
    });
}

}  // namespace life
