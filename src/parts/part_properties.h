#pragma once

#include "config/property_sheet.h"
#include "parts/part.h"

/// Showing, editing and creating a part.

/// How the site shows a field of its parts: an enabled row of PARTDEF.
struct PartFieldDef {
    QString PField, Label, Type, Table;
    bool SEARCH = false, Required = false;
    int ORDER = 0;
};
/// In their order.
[[nodiscard]] QList<PartFieldDef> partFieldDefs();

/// The rows of a property grid, with their pick lists; the number is locked. Take each edit over with
/// enterPartValue().
[[nodiscard]] PropertySheet partProperties(const PartRec& part);

/// Sets a field to what somebody has typed. False when it is too long, or no number in a field that parts
/// lists show as money; the user has been told.
[[nodiscard]] bool enterPartValue(PartRec& part, const QString& name, const QString& typed);

/// Saves what the user has entered and puts the part on the parts desk. A new part needs the right to create
/// parts, one that exists the right to edit them. When it isn't saved, the user has been told why. With the
/// part as he saw it at first, what others have changed since then stays.
[[nodiscard]] bool subSavePartProperties(PartRec& part, const PartRec* read = nullptr);

/// Shows a part in the properties window and waits. One that the catalogue lacks is shown as a new part with
/// this description.
void ShowPartProperties(const QString& partNo, const QString& description = {});

/// Has the user fill in a new part of this number. True when the catalogue has it afterwards.
[[nodiscard]] bool createPartNumbered(const QString& partNo, const QString& description = {});
/// The same with a number that is asked for first. Gives that number; empty when no part was saved.
QString CreateNewPart();
