#pragma once

#include "transmittals/send/run.h"

/// Who has got nothing can still stand in the To line, until the transmittal is closed.
enum class NotServed { Stay, Leave };

/// The To line of a transmittal whose distribution has been edited: whom the rows name now in the place of
/// its recipients, as far as nothing has gone to those. Their order is that of the transmittal documents.
[[nodiscard]] QString toLineAfter(const Distribution& distribution, const QList<DistributionRow>& rows,
                                  const QList<SentMessage>& deliveries, const QStringList& servedBefore,
                                  NotServed notServed);
