#pragma once

#include "maintenance/equipment.h"
#include "platform/report/document.h"

/// The form that an inspector takes to an item, for one of its schedules or, with 0, for none. The
/// instructions of the schedule's code begin on a page of their own.
[[nodiscard]] report::Document inspectionNote(const EquipmentRecord& item, int schedule,
                                              bool withInstructions);
