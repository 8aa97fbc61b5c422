#pragma once

#include "transmittals/send/run.h"

/// The To line of a transmittal whose distribution has been edited: whom the rows name now in the place of
/// its recipients, as far as nothing has gone to those. Their order is that of the transmittal documents.
[[nodiscard]] QString toLineAfter(const Distribution& distribution, const QList<DistributionRow>& rows,
                                  const QList<SentMessage>& deliveries, const QStringList& servedBefore);
