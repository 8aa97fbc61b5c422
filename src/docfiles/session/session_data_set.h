#pragma once

#include <QString>
#include <optional>

/// The working set serves all data sets of the workstation, and a portable one has the host's numbers.
/// Gives the name of the data set that the session in it was begun on, if that is not the one in use. Nothing
/// of such a session may be stored in the data set in use.
[[nodiscard]] std::optional<QString> otherDataSetOfSession();

/// What tells the data set in use from others; their names can be changed.
[[nodiscard]] QString placeOfDataSet();

/// A data set has another central folder now. An edit that was begun on it goes on there.
void moveSession(const QString& from, const QString& to);
