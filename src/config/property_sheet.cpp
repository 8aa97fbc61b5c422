#include "config/property_sheet.h"

#include "foundation/wrong_entry.h"
#include "platform/values/values.h"

namespace {

template <class Sheet>
auto* rowOf(Sheet& sheet, const QString& key) {
    const auto found = std::find_if(sheet.begin(), sheet.end(),
                                    [&](const Property& row) { return values::same(row.key, key); });
    return found == sheet.end() ? nullptr : &*found;
}

}  // namespace

bool Property::isDate() const {
    return values::same(type.trimmed(), u"DATE");
}

QString Property::objectionTo(const QString& text) const {
    const bool isText = type.trimmed().isEmpty() || values::same(type.trimmed(), u"TEXT");
    if (isText && length > 0 && text.size() > length) return "Entry is too long";
    const bool isNoDate = isDate() && !text.trimmed().isEmpty() && !values::date(text).isValid();
    return isNoDate ? WrongEntry::ofDate(text, label).description() : QString();
}

Property* findProperty(PropertySheet& sheet, const QString& key) {
    return rowOf(sheet, key);
}

const Property* findProperty(const PropertySheet& sheet, const QString& key) {
    return rowOf(sheet, key);
}

QStringList missingProperties(const PropertySheet& sheet) {
    QStringList labels;
    for (const Property& row : sheet)
        if (row.required && !row.locked && row.value.trimmed().isEmpty()) labels.append(row.label);
    return labels;
}

QString stillMissing(const QStringList& labels) {
    return labels.isEmpty() ? QString() : "Still to be filled in: " + labels.join(", ");
}
