#pragma once

#include "platform/database/connection.h"

/// The trays, and the lists of parts and equipment items, lie in the workstation's own database, which all
/// its data sets share. Puts away what lies in them for another data set, and brings back what was put away
/// for this one: what the present data set doesn't have would otherwise be taken off the desk for good. A
/// data set is known by the folder of its databases.
void bringTraysOf(const QString& dataSet);

/// A data set has another folder now.
void moveTrays(database::Connection& desktop, const QString& from, const QString& to);
