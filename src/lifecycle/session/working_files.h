#pragma once

#include "docfiles/session/edit_session.h"
#include "parts/cad_lists.h"

/// The way of the working set back to the document's place.

/// Whether files of this type, in capitals, are written for the application, or by a viewer. They are
/// nobody's work, and never go to the document's place.
[[nodiscard]] bool isSessionOnly(const QString& extension);

/// The base name that the files go to. The person decides when the session began with another than the
/// register names now.
[[nodiscard]] QString returnTarget(const EditSession& session, const DocRecord& document);

/// CAD programs name a plot after the layout, too: FOLIANT-Model.pdf. The only one of this session joins the
/// working set as the drawing's .PDF; of several nobody can tell which is meant. True when there was one.
bool takeInPlot(const EditSession& session, const DocRecord& document);

/// Whether the document's file there is no longer what the session took, or has itself stored.
[[nodiscard]] bool storedFileChanged(const EditSession& session, const DocRecord& document,
                                     const QString& target);

/// Whether the document still has the content that the session took. It hasn't when a check-in has stored the
/// files but not the row, or a colleague has changed the file or taken it away.
[[nodiscard]] bool isAsTaken(const EditSession& session, const DocRecord& document);

/// An application that died while saving may have left a part of the document's working copy, or none.
enum class WorkingCopy { Intact, InPart, Missing };
[[nodiscard]] WorkingCopy workingCopy(const EditSession& session, const DocRecord& document,
                                      const QString& target);

/// The files in which such an application may have left the work: those that are no part of the working set
/// and were written after the copy, or at any time of the session when the copy isn't intact.
[[nodiscard]] QStringList unfinishedSaves(const EditSession& session, const DocRecord& document,
                                          WorkingCopy copy);

/// Files of the document's type that a person has saved beside the working set during the session.
[[nodiscard]] QStringList savedUnderOtherNames(const EditSession& session, const DocRecord& document);

/// What the application has done with the parts list beside the drawing. Many write theirs at each save.
[[nodiscard]] ListFile partsListLeft(const EditSession& session, const QString& target);

/// Copies the document and the side files that were written during the session, all or none, and leaves the
/// working set as it is. Reports its failure, and then gives nothing; else what the person must be told at
/// the end, if anything.
[[nodiscard]] std::optional<QString> ReturnWorkingFile(EditSession& session, const DocRecord& document,
                                                       const QString& target);

/// Deletes the working files, but none that has been saved again since it had these stamps.
void clearWorkingSet(const FileStamps& returned);
