#pragma once

#include <optional>

#include "config/condition.h"
#include "parts/part.h"

class BorrowedTable;

/// The parts catalogue, and the archive's copy of it. Nothing here shows a box, so all of it may be called
/// inside a transaction; a database that fails is a Failure.

/// Parts that are numbered like their drawings go to the archive with them.
[[nodiscard]] bool archiveHasParts();
/// Where that is so, one that has been archived is found too.
[[nodiscard]] std::optional<PartRec> ReadPartRec(const QString& partNo);
/// Makes a part of the catalogue the current one. An empty number clears it; an unknown one leaves it.
bool ReadCurrentPart(const QString& partNo);
/// In the catalogue itself, whatever the archive has.
[[nodiscard]] bool fnDoesPartExist(const QString& partNo);
/// Those of these numbers that it lacks, each once and in this order.
[[nodiscard]] QStringList missingParts(const QStringList& partNos);
/// Those that fit, in the order of their numbers.
[[nodiscard]] QList<PartRec> findParts(const Condition& wanted, const QString& source = "MAIN");
/// The same from a table at hand, which may be another data set's.
[[nodiscard]] QList<PartRec> findParts(const BorrowedTable& table, const Condition& wanted);
/// What the filled fields of a pattern ask for: number, description and notes hold the text anywhere, the
/// site's own fields fit it with its wildcards, and the others equal it.
[[nodiscard]] Condition partsLike(const PartRec& pattern);

/// Adds the part, or rewrites the one of its number, as it is.
void WritePartRec(const PartRec& part, const QString& source = "MAIN");
/// The same with checks: a missing supplier, material or colour becomes "N/S", in the record too, and a new
/// group is added. False, and nothing is written, without number, description or group.
/// With the part as it was read, only what differs from that is written.
[[nodiscard]] bool fnSavePart(PartRec& part, const QString& source = "MAIN", const PartRec* read = nullptr);

enum class NewPart { Added, Exists, NoNumber, NotAllowed };
/// Adds a part as it is for a user who may create parts. One that has its number stays untouched.
[[nodiscard]] NewPart addNewPart(const PartRec& part);

/// Gives the next revision of a drawing a copy of its part. Nothing happens for an unknown part.
void PartDupe(const QString& partNo, const QString& newPartNo);
/// Moves a part to the archive; it leaves the catalogue only once it is there. False when it wasn't moved.
[[nodiscard]] bool ArchivePart(const QString& partNo);

void AddPartGroup(const QString& name, const QString& description, const QString& prefix, bool overwrite);
/// "0" for an unknown code.
[[nodiscard]] QString GetPartUnit(const QString& code);

/// The database that holds the parts and parts lists of a register's documents.
[[nodiscard]] QString partsAlias(const QString& source);
