#include "register/doc_fields.h"

#include <QHash>
#include <QRegularExpression>
#include <array>

#include "foundation/text.h"
#include "platform/database/catalogue.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

#define FIELD(name)                 \
    DocField {                      \
        u## #name, &DocRecord::name \
    }

namespace {

constexpr std::array fields = {
    FIELD(UI),
    FIELD(USE),
    FIELD(DWGNO),
    FIELD(TITLE),
    FIELD(DRGNO),
    FIELD(FILEDESC),
    FIELD(EXT),
    FIELD(PARTNO),
    FIELD(ISSUE),
    FIELD(APP),
    FIELD(NOTES),
    FIELD(REV),
    FIELD(REVDESCRIPTION),
    FIELD(DRAWINGREGISTER),
    FIELD(SHEETNO),
    FIELD(DATE),
    FIELD(ISSDATE),
    FIELD(PROJECT),
    FIELD(DRAWNBY),
    FIELD(ISSUEBY),
    FIELD(CUSTOMER),
    FIELD(DRGTYPE),
    FIELD(DSIZE),
    FIELD(MOD1),
    FIELD(NOSHEET),
    FIELD(APPROVED),
    FIELD(IREV),
    FIELD(TMPOS),
    FIELD(ARCHIVE),
    FIELD(SCALE),
    FIELD(LOCATION),
    FIELD(ONLINE),
    FIELD(LOCATIONNOTE),
    FIELD(DBSOURCE),
    FIELD(TIMETAKEN),
    FIELD(SEEDFILE),
    FIELD(VMUSER1),
    FIELD(VMUSER2),
    FIELD(VMUSER3),
    FIELD(VMUSER4),
    FIELD(VMUSER5),
    FIELD(VMUSER6),
    FIELD(VMUSER7),
    FIELD(VMUSER8),
    FIELD(VMUSER9),
    FIELD(VMUSER10),
    FIELD(CHECKED),
    FIELD(VOLUME),
    FIELD(ACTIVEWFID),
};

template <typename T>
void take(T& member, const QVariant& value) {
    if constexpr (std::is_same_v<T, QString>)
        member = values::text(value);
    else if constexpr (std::is_same_v<T, qint16>)
        member = values::toInt16(value.toDouble());
    else
        member = value.value<T>();
}

}  // namespace

QVariant DocField::value(const DocRecord& document) const {
    return std::visit([&](auto one) { return QVariant::fromValue(document.*one); }, member);
}

void DocField::set(DocRecord& document, const QVariant& value) const {
    std::visit([&](auto one) { take(document.*one, value); }, member);
}

std::span<const DocField> docFields() {
    return fields;
}

const DocField* docField(QStringView name) {
    static const auto byName = [] {
        QHash<QString, const DocField*> index;
        for (const DocField& field : fields) index.insert(field.name.toString(), &field);
        return index;
    }();
    return byName.value(name.toString().toUpper());
}

void FillEmptyDocFields(DocRecord& document, const DocRecord& defaults) {
    for (QString DocRecord::*member :
         {&DocRecord::APP,     &DocRecord::CUSTOMER, &DocRecord::DRAWNBY,         &DocRecord::DRGTYPE,
          &DocRecord::VMUSER1, &DocRecord::VMUSER2,  &DocRecord::VMUSER3,         &DocRecord::VMUSER4,
          &DocRecord::VMUSER5, &DocRecord::VMUSER6,  &DocRecord::VMUSER7,         &DocRecord::VMUSER8,
          &DocRecord::VMUSER9, &DocRecord::VMUSER10, &DocRecord::ISSUE,           &DocRecord::ISSUEBY,
          &DocRecord::NOTES,   &DocRecord::PROJECT,  &DocRecord::DRAWINGREGISTER, &DocRecord::SCALE})
        if (values::trimmed(document.*member).isEmpty()) document.*member = defaults.*member;
    if (!values::trimmed(defaults.TITLE).isEmpty()) document.TITLE = defaults.TITLE;
}

bool leadsAway(const QString& type) {
    return std::ranges::any_of(type, [](QChar sign) { return QStringView(u"\\/:").contains(sign); });
}

QString cutText(const database::Column& column, const QString& text) {
    if (text.size() <= column.width) return text;
    if (values::same(column.name, u"SEEDFILE")) return text.right(column.width);
    // A sender's texts are checked whole. "ISSUED" with many blanks and a letter behind it is no such status,
    // and mustn't become one. One line break stays one.
    static const QRegularExpression gaps("(\\s\n?+)\\s+", QRegularExpression::UseUnicodePropertiesOption);
    return QString(text).replace(gaps, "\\1").left(column.width);
}

QString storedText(const database::Column& column, const QString& text) {
    const QString whole = fnSafeTrim(text);
    const bool fits = column.width <= 0 || whole.size() <= column.width;
    // Cut, they would name another file or document.
    static const QStringList names = {"FILEDESC", "EXT", "DWGNO", "SHEETNO", "LOCATION"};
    const bool isStrange = values::same(column.name, u"EXT") && leadsAway(whole);
    if (isStrange || (!fits && names.contains(column.name, Qt::CaseInsensitive)))
        throw Failure("The register can't hold the name " + whole);
    return fits ? whole : fnSafeTrim(cutText(column, whole));
}
