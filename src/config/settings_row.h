#pragma once

#include <QColor>
#include <span>
#include <variant>

#include "platform/database/connection.h"

/// Settings are kept in rows with a column for each.

/// Databases keep a colour as one number, red in its lowest byte. One that is no such number is the other.
[[nodiscard]] QColor colourOf(qint64 stored, const QColor& otherwise = {});
[[nodiscard]] qint32 storedColour(const QColor& colour);

/// A member of a record of settings, and its column.
template <typename Record>
struct Setting {
    QStringView column;
    std::variant<bool Record::*, int Record::*, QString Record::*, QColor Record::*> member;
};

void takeSetting(const QVariant& stored, bool& value);
void takeSetting(const QVariant& stored, int& value);
void takeSetting(const QVariant& stored, QString& value);
void takeSetting(const QVariant& stored, QColor& value);

/// Members whose column is missing or Null keep their value.
template <typename Record>
void takeSettings(const database::Reader& row, std::span<const Setting<Record>> settings, Record& record) {
    for (const Setting<Record>& setting : settings)
        if (row.has(setting.column) && !row.null(setting.column))
            std::visit([&](auto member) { takeSetting(row.value(setting.column), record.*member); },
                       setting.member);
}
