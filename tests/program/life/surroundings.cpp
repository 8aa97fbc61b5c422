#include "program/life/surroundings.h"

#include <QDirIterator>

#include "platform/files/files.h"

namespace life {

void putPrivateFiles() {
    // As those files are written from which the program takes texts into its tables.
    static const QMap<QString, QByteArray> contents = {{".TXT", "%"},
                                                       {".001", "%"},
                                                       {".XCM", "%"},
                                                       {".PDF", "%"},
                                                       {".DWG", "%"},
                                                       {".V_I", "Title File\r\nTITLE\r\n%\r\nNOTES\r\n%\r\n"},
                                                       {".PLO", "1,%,4\r\n"},
                                                       {".MPL", "\r\n\r\n\r\n\r\n1\t4\t%\t\r\n"},
                                                       {".RFA", "%,01,MAIN\r\n"}};
    files::createFolder("C:\\Private");
    // Also where a path ends that climbs out of a folder of the office.
    for (const QString& base : {privateBase, "C:\\" + privateName, "C:\\Vellumark\\" + privateName})
        for (const auto& [type, content] : contents.asKeyValueRange())
            files::write(base + type, QByteArray(content).replace('%', privateText));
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
