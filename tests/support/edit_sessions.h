#pragma once

#include "foundation/paths.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/own_settings.h"
#include "register/read.h"
#include "support/data_set.h"

/// Makes a few lines of shell the application of text documents; its file is "$1". It saves that at its end,
/// which spares the wait for programs that pass their file on to another.
inline void editTextsWith(const QByteArray& script) {
    const QString program = "C:\\My Programs\\editor";
    files::createFolder(SplitPath(program).folder);
    const own_settings::Writing byHand;
    files::write(program, "#!/bin/sh\n" + script + "\ntouch -c \"$1\"\n");
    QFile::setPermissions(files::native(program), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    desktopDb().execute("UPDATE [AppsTable] SET [AppPath] = ?, [AppRunfile] = 'editor' WHERE [EXT] = '.TXT'",
                        {"C:\\My Programs"});
}

/// The text document of the tests' data set, as it is now.
inline DocRecord minutes() {
    return findDocument("BR-300-A", "01", "MAIN").value_or(DocRecord());
}

inline void changeMinutes(const QString& assignments) {
    const BorrowedTable documents("NEWMAIN");
    documents->execute("UPDATE " + documents.quoted() + " SET " + assignments +
                       " WHERE [DWGNO] = 'BR-300-A'");
}

/// The extensions of a set of files: ".DAT .TXT"
inline QString extensionsOf(const QString& base) {
    QStringList extensions;
    for (const QString& file : files::set(base)) extensions += fnGetFileExt(file);
    return extensions.join(' ');
}
