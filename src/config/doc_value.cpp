#include "config/doc_value.h"

#include <QHash>
#include <QRegularExpression>
#include <cstdio>

#include "config/field_defs.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/wrong_entry.h"
#include "platform/values/accents.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"

namespace {

QString shown(const QString& text) {
    // A list asks this for every cell, and most texts need no copy.
    const bool clean = !text.startsWith(u' ') && !text.endsWith(u' ') && !text.contains(QChar(0));
    return clean ? text : fnSafeTrim(text);
}
QString shown(qint16 number) {
    return QString::number(number);
}
QString shown(bool value) {
    return values::text(value);
}
QString shown(const QDateTime& when) {
    if (values::isUnset(when)) return {};
    const QDate day = when.date();
    char text[40];  // a list has thousands of dates, and a pattern is slow to read
    return QString::fromLatin1(
        text, std::snprintf(text, sizeof text, "%02d-%02d-%04d", day.day(), day.month(), day.year()));
}
/// Days, as hours, minutes and seconds.
QString shown(double days) {
    const auto seconds = qint64(values::roundHalfEven(days * 24 * 60 * 60));
    const auto two = [](qint64 number) { return QString::number(number).rightJustified(2, '0'); };
    return two(seconds / 3600) + ':' + two(seconds / 60 % 60) + ':' + two(seconds % 60);
}

/// What follows a "~" is not for people.
QString legend(const DocRecord& document) {
    return document.REVDESCRIPTION.left(document.REVDESCRIPTION.indexOf('~')).trimmed();
}

QString shortNumber(const DocRecord& document) {
    const QString number = fnSafeTrim(document.DWGNO), revision = legend(document);
    const bool endsInIt = !revision.isEmpty() && number.endsWith(revision, Qt::CaseInsensitive);
    return endsInIt ? fnStripSuffix(number, revision) : number;
}

double daysOf(const QString& duration) {
    const QStringList parts = duration.split(':');
    if (parts.size() == 1) return values::number(duration);
    const auto part = [&](int at) { return values::number(parts.value(at)); };
    return (part(0) + part(1) / 60 + part(2) / 3600) / 24;
}

QDateTime dateOf(const QString& text) {
    if (text.isEmpty()) return values::unsetDate();
    const QDateTime date = values::date(text);
    if (!date.isValid()) throw Failure("\"" + text + "\" is not a date", failures::typeMismatch);
    return date;
}

QString cleaned(const QString& text, const DocField& field) {
    return field.name == u"NOTES" ? withoutHidden(text).trimmed() : inOneLine(text);
}

/// For what the field can't hold.
WrongEntry wrongEntry(const QString& text, const DocField& field, const QString& label) {
    if (std::holds_alternative<QDateTime DocRecord::*>(field.member)) return WrongEntry::ofDate(text, label);
    if (std::holds_alternative<bool DocRecord::*>(field.member))
        return WrongEntry('"' + text + "\" is no choice for \"" + label + "\".\r\nChoose True or False");
    return WrongEntry('"' + text + "\" is too large a number for \"" + label + '"');
}

QVariant valueOf(const QString& text, const DocField& field) {
    if (std::holds_alternative<QDateTime DocRecord::*>(field.member)) return dateOf(text);
    if (std::holds_alternative<qint16 DocRecord::*>(field.member)) return values::number(text);
    if (std::holds_alternative<double DocRecord::*>(field.member)) return daysOf(text);
    if (std::holds_alternative<bool DocRecord::*>(field.member))
        return !text.isEmpty() && values::boolean(text);
    return text;
}

void put(DocRecord& document, const DocField& field, const QString& text) {
    field.set(document, valueOf(cleaned(text, field), field));
}

template <typename Change>
bool alter(const QString& name, Change change) {
    if (const DocField* field = memberOfField(name)) return attempt("SetDocValue:", [&] { change(*field); });
    ask::message("Document Field : " + name + "\t Not Found or is not alterable", ask::Icon::Exclamation);
    return false;
}

}  // namespace

const DocField* memberOfField(const QString& field) {
    static const QHash<QString, QString> otherNames = {
        {"NAMES", "DRAWNBY"}, {"REGISTER", "DRAWINGREGISTER"}, {"BASEDOC", "DSIZE"},
        {"SEED", "SEEDFILE"}, {"REVD", "REVDESCRIPTION"},      {"REVDESC", "REVDESCRIPTION"}};
    const QString name = field.trimmed().toUpper();
    return docField(otherNames.value(name, name));
}

DocText docText(const QString& field) {
    if (field.trimmed().startsWith("SHORTDWG", Qt::CaseInsensitive)) return shortNumber;
    const DocField* found = memberOfField(field);
    if (!found) return {};
    if (found->name == u"REVDESCRIPTION") return legend;
    return std::visit(
        [](auto member) -> DocText {
            return [member](const DocRecord& document) { return shown(document.*member); };
        },
        found->member);
}

QString withoutHidden(QString text) {
    const QStringView lineEnds = u"\u000B\u000C\u0085\u2028\u2029", hyphens = u"\u2010\u2011";
    for (QChar& sign : text)
        if (sign.category() == QChar::Separator_Space)
            sign = ' ';
        else if (lineEnds.contains(sign))
            sign = '\n';
        else if (hyphens.contains(sign))
            sign = '-';
    const bool fromTheRight = std::any_of(text.begin(), text.end(), [](QChar sign) {
        return sign.isLetter() && (sign.direction() == QChar::DirR || sign.direction() == QChar::DirAL);
    });
    text.removeIf([&](QChar sign) {
        const bool joins = sign >= QChar(0x200C) && sign <= QChar(fromTheRight ? 0x200F : 0x200D);
        const bool breaks = sign == '\r' || sign == '\n' || sign == '\t';
        return (sign.category() == QChar::Other_Control && !breaks) ||
               (sign.category() == QChar::Other_Format && !joins);
    });
    leaveOutPiledAccents(text);  // what stood between them has gone
    return text.normalized(QString::NormalizationForm_C);
}

QString inOneLine(const QString& text) {
    static const QRegularExpression breaks(" *[\\r\\n\\t][\\r\\n\\t ]*");
    return withoutHidden(text).replace(breaks, " ").trimmed();
}

QString GetDocValue(const QString& field, const DocRecord& document) {
    if (fnSafeTrim(document.DWGNO).isEmpty()) return {};
    const DocField* found = memberOfField(field);
    if (const auto* date = found ? std::get_if<QDateTime DocRecord::*>(&found->member) : nullptr)
        return values::format(document.*(*date), u"dd-mm-yyyy");
    if (const DocText text = docText(field)) return text(document);
    ask::message("Couldnt find value for " + field);
    return {};
}

QString GetFieldLabel(const QString& field) {
    const auto definition = GetFieldDefByName(values::same(field, u"REVD") ? "REVDESCRIPTION" : field);
    return definition ? definition->FieldLabel : field;
}

bool SetDocValue(DocRecord& document, const QString& field, const QString& value) {
    return alter(field, [&](const DocField& member) {
        if (!quietly([&] { put(document, member, value); }))
            throw wrongEntry(value, member, GetFieldLabel(field));
    });
}

void putDocValue(DocRecord& document, const QString& field, const QString& value) {
    const DocField* member = memberOfField(field);
    if (!member) throw Failure("No document has a field " + field, failures::invalidArgument);
    put(document, *member, value);
}

void SetDocValue(DocRecord& document, const QString& field, const DocRecord& source) {
    alter(field, [&](const DocField& member) { member.set(document, member.value(source)); });
}
