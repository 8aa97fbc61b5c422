#pragma once

#include <QString>

#include "platform/values/failure.h"

/// The two logs that all workstations of a data set share, in the central folder.

/// Adds a line to ErrorLog.txt: when, computer, routine, text, the failure's number and description. Never
/// fails; without a central folder nothing is written.
void WriteErrorLog(const QString& routine, const Failure& failure, const QString& text = {});
/// The same for something worth keeping that is no failure.
void WriteErrorLog(const QString& routine, const QString& text);

/// Adds a statement to SQL-Log.txt.
void WriteSQLLog(const QString& source, const QString& statement, const QString& alias);
