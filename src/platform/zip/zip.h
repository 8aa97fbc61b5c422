#pragma once

#include <QStringList>

/// ZIP archives without folders, as any ZIP tool reads and writes them. Paths are system paths.
namespace zips {

/// Packs files under their own names. An archive that was there is replaced; on a Failure it stays as it was.
/// An empty password encrypts nothing.
void pack(const QStringList& paths, const QString& archive, const QString& password);

/// Puts every file of the archive directly into the folder, whatever path it was packed with, and gives their
/// paths. No file is replaced. A damaged archive and a wrong password are a Failure that leaves nothing
/// behind.
QStringList unpack(const QString& archive, const QString& folder, const QString& password);

}  // namespace zips
