#pragma once

#include <QString>
#include <span>

/// One entry of the parts catalogue. The members carry the names of the catalogue's columns.
struct PartRec {
    QString PartNo, DESC, SupplierID, Material, Colour, Unitcode, Notes, Group;
    QString User1, User2, User3, User4, User5, User6, User7, User8, User9, User10;

    bool operator==(const PartRec&) const = default;
};

extern PartRec glb_CurrentPart;  ///< the part that the desktop shows

/// Stands for a supplier, material or colour that was not given.
inline const QString notSpecified = QStringLiteral("N/S");

struct PartField {
    QString column;  ///< also its name in PARTDEF
    QString key;     ///< of its row in a property grid
    int width;       ///< longer values are cut
    QString PartRec::*member;
};
/// In the order of the record.
[[nodiscard]] std::span<const PartField> partFields();
/// By column or by key, in capitals; nothing for any other name.
[[nodiscard]] const PartField* partField(const QString& name);

/// A text as the field holds it, whose width it may exceed. Only the notes have several lines.
[[nodiscard]] QString partText(const PartField& field, const QString& text);
/// A part number as the catalogue keeps it: trimmed, and cut to its width.
[[nodiscard]] QString storedPartNo(const QString& partNo);

/// Sets a field that is named by column or key, or takes it from another part. An unknown name is told and
/// changes nothing.
void SetPartFieldValue(PartRec& part, const QString& name, const QString& value);
void SetPartFieldValue(PartRec& part, const QString& name, const PartRec& source);

/// Takes over the part that the numbering program has left in the workstation's folder, and deletes its file.
/// An empty part when there is none.
[[nodiscard]] PartRec ReadNewPartRec();
