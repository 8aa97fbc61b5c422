#pragma once

#include "foundation/doc_key.h"

/// The periods that the Activity tab offers, in order.
[[nodiscard]] QStringList activityPeriods();

/// What was done with a sheet in a period, oldest first: A.No., Dwg No., Sht., Part No., User, Time & Date,
/// Reason, Operation, Duration. "My Activity" is all that the user did; an unknown period sets no limit.
[[nodiscard]] QList<QStringList> LoadActivityTab(const DocKey& document, const QString& user,
                                                 const QString& period);
