#pragma once

#include "docfiles/utilities.h"
#include "foundation/status_line.h"

/// Documents on their way to other offices and from them: ZIP archives, and packages (.VZP), which also hold
/// a side file with the document's fields.

/// The password that packages are unpacked with: a setting of the installation. Never show or log it.
[[nodiscard]] QString PackagePassword();

[[nodiscard]] bool isPackage(const QString& path);
/// For whoever chooses one where a single document is wanted.
inline const QString packageHoldsSeveral =
    "A package is no drawing, but may hold several.\r\n"
    "The Inbound Transmittals page of the Communications Center takes them";

enum class Packing { OneFile, WholeSet };
/// Packs a document's file, or every file of its base name, for sending. The utility is "INTERNAL" (a ZIP
/// archive), "VMPACKAGE", "VZP2" (a package that has been made already), or a row of UTILITY. The output lies
/// in the workstation's TEMP folder under the given name.
MadeFile CompressFile(const QString& source, const QString& name, const QString& utility, Packing packing,
                      const QString& password = {});

/// Whether an editor has left a file beside the document: as it was before the last save, or to say that it
/// is open. Nobody else is to get that.
[[nodiscard]] bool isEditorsBackup(const QString& file);
/// Whether a file beside a document is for the office alone: such a backup, the mail with which it came, or
/// the title file and the history that an issue command or an interrupted edit has left. They tell the
/// reasons of all revisions, and what was said at sign-offs.
[[nodiscard]] bool staysAtHome(const QString& file);
/// Whether a system or a word processor keeps a file of that name for itself in folders that people open. In
/// an .AAE a phone notes how its photograph was edited.
[[nodiscard]] bool isSystemsOwn(const QString& name);

/// The document that a ZIP archive holds, perhaps with its markups. Empty for one of several documents, or of
/// a gigabyte, which would take minutes to unpack.
[[nodiscard]] QString onlyDocumentOf(const QString& archive);
/// The file of a document that was sent as a ZIP archive, unpacked into a new folder. It gets the
/// archive's name, unless its own tells more of the drawing. Any other file stays as it is, and so does an
/// archive of several documents or of a gigabyte.
[[nodiscard]] QString unpackedIfSentAsZip(const QString& path);

/// Unpacks into a new folder of its own and gives a path for each side file: that of its document, or an
/// empty one where it doesn't say which file that is. None when the person has stopped it: the line, or else
/// the please-wait window, shows how far it is. One that is missing, damaged, too large for the disk, has
/// another password or has no side file is a Failure. Only a list of documents leaves files behind.
[[nodiscard]] QStringList unpackDocuments(const QString& package, StatusLine* line = nullptr);
/// Takes those of them away again that nobody wants, with all files of their names.
void removeUnpacked(const QStringList& documents);
/// Removes a folder that a package was unpacked into, once no document there waits for its import any more.
/// Any other folder stays.
void removeIfImported(const QString& folder);
/// The first document alone; empty also for a missing package. The user is told when there are more.
[[nodiscard]] QString UnpackPackage(const QString& package);
