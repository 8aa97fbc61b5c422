#pragma once

#include "maintenance/equipment.h"

/// An item's properties, as the item window and the information panel show them.

/// A property that the site has put on the window's first page: a row of EQUIPMAP.
struct ItemField {
    enum class Editor { Text, Select, Check };

    QString name;  ///< of the record's member, in capitals; an unknown one stays empty and isn't saved
    QString label;
    Editor editor = Editor::Text;
    QString table;  ///< of a pick list's options
    QString value;  ///< of a check box: True or False

    /// The most characters that the member holds; 0 when it is no text.
    [[nodiscard]] int width() const;
};
/// In the table's order, without values.
[[nodiscard]] QList<ItemField> itemFields();

/// What stands in the window's fields.
struct ItemPage {
    QString number, description, blma, notes;
    QList<ItemField> fields;
};
[[nodiscard]] ItemPage pageOf(const EquipmentRecord& item, QList<ItemField> fields);

/// Stores what the person has changed in the item that was read, and puts it on the item desk. Without such
/// an item, or under another number, the page makes a new one, whose number must be free. Gives the item's
/// number; nothing when the person has been told why it wasn't saved.
[[nodiscard]] std::optional<QString> SaveItemProperties(const std::optional<EquipmentRecord>& read,
                                                        const ItemPage& page);

/// Labels and values for the information panel. Without an item the values are empty.
[[nodiscard]] QList<QStringList> itemDetails(const EquipmentRecord& item);
