#pragma once

#include <QMap>

#include "docfiles/known_drawings.h"
#include "register/doc_record.h"

/// Which of our drawings have names like that of a received file.

/// With what its name and its number begin. Empty when somebody has given it another number, because it is
/// another drawing.
[[nodiscard]] QString codeOf(const DocRecord& incoming);

/// Ours on the same sheet whose numbers begin with the same code, each by its title.
[[nodiscard]] QMap<QString, KnownDrawing> drawingsWithCode(const DocRecord& incoming,
                                                           const QStringList& registers);

/// Ours that a received file is a revision of under another name: once something came as "A-101_B_Roof", so
/// are "A-101_Roof", "A-101 Roof Rev C" and "A-101_D". "A-101_Cover letter" is a document of its own.
[[nodiscard]] std::optional<KnownDrawing> drawingNamedAlike(const DocRecord& incoming);

/// Ours in force whose name is so like that of a received file that only a person can tell whether that is
/// its next revision. No word counts for more than another here, whatever its language: of two names with as
/// many parts one may differ, at the end or by its day; else one of them is the other with something added.
[[nodiscard]] std::optional<KnownDrawing> drawingLike(const DocRecord& incoming);
