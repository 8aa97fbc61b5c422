#pragma once

#include <optional>

#include "parts/lists.h"
#include "register/doc_record.h"

/// The parts lists that CAD programs leave beside a document's file. Each reader gives nothing when its file
/// isn't there; one that can't be read to its end is a Failure.

/// What has been read and is still to be merged: one row for each part, in the order of first mention.
using StagedParts = QList<PartsListRow>;

[[nodiscard]] bool isPartsListFile(const QString& path);
/// When some files of a drawing go from one place to another where another state of it stays: those of them
/// that were made from the drawing, its .PDF and its parts lists. There they would pass for that state's.
[[nodiscard]] QStringList madeFromOtherState(const QStringList& files, const QString& drawing,
                                             const QString& there);
/// What a person should know when a drawing gets such a file: nobody has read it. Empty where there are no
/// parts lists.
[[nodiscard]] QString noteOnNewParts(const DocKey& sheet);
/// Whether one came with the document that isn't the earlier one's. Never where parts lists are off.
[[nodiscard]] bool bringsPartsList(const DocRecord& document, const DocRecord& earlier);
[[nodiscard]] bool hasPloFile(const DocRecord& document);
/// Of any CAD program.
[[nodiscard]] bool hasCadList(const DocRecord& document);
/// A drawing's .PLO file, each record with its quantity.
[[nodiscard]] std::optional<StagedParts> ReadPloFile(const DocRecord& document);
/// The same where records without a label give the quantities: labelled ones count only for a part that has
/// no others.
[[nodiscard]] std::optional<StagedParts> ExtractPloPartsList(const DocRecord& document);
/// The .MPL file, or else the .MPF file.
[[nodiscard]] std::optional<StagedParts> ExtractMpfPartsList(const DocRecord& document);
/// An assembly's .SPL file: the parts of those components that are registered.
[[nodiscard]] std::optional<StagedParts> ImportSolidEdgeBom(const DocRecord& document);

[[nodiscard]] bool isAssembly(const DocRecord& document);
