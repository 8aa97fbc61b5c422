#pragma once

#include "lifecycle/import/plans.h"
#include "program/life/deeds.h"
#include "transmittals/inbound/delivery.h"

namespace life {

/// The sender has drawings of the same numbers, and may be ahead of this office or behind it.
[[nodiscard]] DocRecord incoming(Step& step);
/// Whatever it may meet here, by the number that it has got on its way.
void isAboutReceived(Step& step, const DocRecord& received);
/// The person looks through the list, solves what clashes, and imports it.
[[nodiscard]] Outcome importReceived(Step& step, Delivery& delivery);
/// What the conflict window does. What is replaced, the person has seen there.
[[nodiscard]] QString chooseFrom(const ImportStatus& status, Step& step, const DocRecord& incoming);
[[nodiscard]] Outcome carryOut(Step& step, const ImportPlan& plan);

}  // namespace life
