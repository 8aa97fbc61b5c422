#pragma once

#include "register/history.h"

/// The rows of the History tab. A table that can't be read is a Failure.

/// From, To, By, Date, WFid, Reason. A document without any first takes over its old history file.
[[nodiscard]] QList<QStringList> LoadIssueHistory(const DocRecord& document);
/// Rev, By, Date, Time, Reason.
[[nodiscard]] QList<QStringList> LoadDevHistory(const DocKey& document);

/// Adds the entries of the .HST file beside a document's file to the main register's history. A missing or
/// unreadable file is passed over. True when an entry was stored.
bool ImportHistoryFile(const DocRecord& document);

/// Asks the built-in manager whether to write rows of the issue history back, and does so.
void saveIssueHistory(const DocKey& document, const QList<QStringList>& rows);
