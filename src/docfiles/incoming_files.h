#pragma once

#include "platform/files/lines.h"
#include "register/doc_record.h"

/// What a file from outside says about itself: by its side file (.V_I), or else by its name.

/// The record of a file or a package that arrives at the desktop. SEEDFILE is the document's file; a package
/// that holds none gives a record with nothing but its own path there.
[[nodiscard]] DocRecord PrepareImportRec(const QString& path);
/// The record of one file. The name is what number, sheet and revision are taken from when no side file gives
/// a number. A caller who knows that there is no side file saves the search for one. One who reads many files
/// tells at the end what couldn't be read.
[[nodiscard]] DocRecord FillImportRec(const QString& path, const QString& fileName,
                                      bool mayHaveSideFile = true, QStringList* unread = nullptr);

/// A file's name as a title or a number may hold it: some machines allow line breaks in names.
[[nodiscard]] QString legibleName(const QString& fileName);
/// That of the file at a path, for messages: lines that its sender has put into it would stand there as ours.
[[nodiscard]] QString nameToShow(const QString& path);

/// Whether it is a letter, a table or the like, which people read by itself.
[[nodiscard]] bool isOfficeText(const QString& path);

/// Whether people go on with a file of this type, and a .PDF or report of its name only shows it.
[[nodiscard]] bool isPlotted(const QString& path);

/// A path without its extension, by which files that arrive belong together. A CAD program calls the plot of
/// "A-101_B.dwg" "A-101_B-Layout1.pdf" or "A-101_B-Model.pdf".
[[nodiscard]] QString baseOnArrival(const QString& path);
/// The first sheets of a drawing, as such names call them.
inline const QStringList firstSheets = {"-Layout1", "-Model"};

/// Of several files with one number the first becomes the document, and the markups on it come along: copies
/// and data sheets that lie beside a drawing come after it. Whoever chooses all files of a folder doesn't
/// mean what editors and systems keep there for themselves.
void putDocumentsFirst(QStringList& paths);

/// Who has chosen several files may not know that some are links, and lead to files of his own. He is asked.
[[nodiscard]] bool mayTakeLinks(const QStringList& links);

/// The lines of a side file. One that is far too long for what it has to say is a Failure.
[[nodiscard]] QStringList sideFileLines(const QString& path,
                                        files::Letters letters = files::Letters::Western);
/// Leaves out the part that a sender names, unless he has sent that one of our drawings: somebody may have
/// given his another number.
void leaveOthersPart(DocRecord& received);
/// Sets the fields that a side file names: a header line, then pairs of lines with a field and its value.
/// Values that make no sense are told, or else added to the list.
void ReadDiFile(const QString& path, DocRecord& record, QStringList* unread = nullptr);
void tellUnread(const QStringList& unread);
