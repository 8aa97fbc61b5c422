#pragma once

#include <optional>

#include "newdataset/data_set.h"

/// A Failure when no data set lies there, of whatever version.
void requireDataSet(Databases& databases, const DataSet& set);
/// Files and tables that its version had, and that aren't there any more.
[[nodiscard]] QStringList lostTables(Databases& databases, const DataSet& set);

/// Whether this workstation offers any data set yet.
[[nodiscard]] bool offersAny(Databases& databases);

/// The data set that this workstation offers under a name.
struct Offered {
    QString central, data, server;
};
/// Nothing when the name is free. A Failure when it stands for another data set, which is still there.
[[nodiscard]] std::optional<Offered> offeredBefore(const DataSet& set);
/// Whether the one that has had the name here is known to be another one, wherever that lies.
[[nodiscard]] bool isAnother(Databases& databases, const DataSet& set);
/// Each office's instructions may call it "Office", and the one that has the name here can't be reached from
/// another one. Asks before the trays of one, and the deliveries that wait here for it, become another one's.
void agreeToReplace(const DataSet& set, const Offered& before);
/// Whether the next start opens it.
[[nodiscard]] bool isChosen(const DataSet& set, const Offered& offered);
/// Offers a data set that is there at this workstation's log-on, with a first layout in which lists and
/// drawings can be read on a small screen. When it had another place before, what waits here for its import
/// goes along, and it stays chosen.
void joinDataSet(Databases& databases, const DataSet& set, const std::optional<Offered>& before);
