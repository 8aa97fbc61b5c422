#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// Files that have lost their document. They are kept in the workstation's folder Orphans.

/// Moves files that begin with a base name, all or none, to the first free name in that folder. Where they
/// lie now; empty when they have stayed, which has been told.
[[nodiscard]] QString moveToOrphans(const QString& name, const QString& base, const QStringList& paths);

/// Whether a new document's files may have a base name at which others lie. Those that no document of any
/// register has were left by somebody who was cut off: the person is told where they lie, and may move them
/// to that folder. The taker may have the name already, at another place. The caller holds the lock of the
/// name.
[[nodiscard]] bool mayTakeOverName(const QString& base, const DocRecord& taker = {});
