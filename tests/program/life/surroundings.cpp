#include "program/life/surroundings.h"

#include <QDirIterator>

#include "platform/files/files.h"

namespace life {

void putPrivateFiles() {
    files::createFolder("C:\\Private");
    // Also where a path ends that climbs out of a folder of the office.
    for (const QString& base : {privateBase, "C:\\" + privateName, "C:\\Vellumark\\" + privateName})
        for (const char* extension : {".TXT", ".001", ".XCM", ".V_I", ".PDF", ".DWG"})
            files::write(base + extension, privateText);
}

bool isPrivate(const QString& path) {
    const QString place = QFileInfo(files::native(path)).absoluteFilePath();
    return place.mid(files::driveFolder('C').size()).contains("/private", Qt::CaseInsensitive);
}

Surroundings surroundingsOf(const QStringList& folders) {
    const QString drives = QFileInfo(files::driveFolder('C')).path();
    QStringList within = {drives + "/home/"};  // people's settings
    for (const QString& folder : folders) within += files::native(folder) + '/';
    Surroundings found;
    QDirIterator all(drives, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
    while (all.hasNext()) {
        const QString path = all.next();
        if (std::ranges::any_of(within, [&](const QString& folder) { return path.startsWith(folder); }))
            continue;
        const QFileInfo file = all.fileInfo();
        QFile opened(path);
        if (file.isSymLink())
            found[path] = "Leads to " + QFile::encodeName(file.symLinkTarget());
        else if (opened.open(QIODevice::ReadOnly))
            found[path] = opened.readAll();
    }
    return found;
}

}  // namespace life
