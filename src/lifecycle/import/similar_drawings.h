#pragma once

#include <QMap>

#include "docfiles/known_drawings.h"
#include "register/doc_record.h"

/// Which of our drawings have names like that of a received file.

/// Ours on the same sheet whose numbers begin with the same code, each by its title.
[[nodiscard]] QMap<QString, KnownDrawing> drawingsWithCode(const QString& code, const DocRecord& incoming,
                                                           const QStringList& registers);

/// Ours in force whose name is so like that of a received file that only a person can tell whether that is
/// its next revision. No word counts for more than another here, whatever its language: of two names with as
/// many parts one may differ, at the end or by its day; else one of them is the other with something added.
[[nodiscard]] std::optional<KnownDrawing> drawingLike(const DocRecord& incoming);
