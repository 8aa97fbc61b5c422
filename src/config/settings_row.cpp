#include "config/settings_row.h"

#include "platform/values/values.h"

QColor colourOf(qint64 stored, const QColor& otherwise) {
    if (stored < 0 || stored > 0xFFFFFF) return otherwise;
    return {int(stored & 0xFF), int(stored >> 8 & 0xFF), int(stored >> 16)};
}

qint32 storedColour(const QColor& colour) {
    return colour.red() | colour.green() << 8 | colour.blue() << 16;
}

/// Some switches stand in text columns, as words.
void takeSetting(const QVariant& stored, bool& value) {
    try {
        const QString text = values::text(stored).trimmed();
        value = !text.isEmpty() && values::boolean(text);
    } catch (const Failure&) {
        value = false;
    }
}

void takeSetting(const QVariant& stored, int& value) {
    value = stored.toInt();
}

void takeSetting(const QVariant& stored, QString& value) {
    value = values::text(stored).trimmed();
}

void takeSetting(const QVariant& stored, QColor& value) {
    value = colourOf(stored.toLongLong(), value);
}
