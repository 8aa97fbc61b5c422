#include "platform/settings/folder.h"

#include <QStandardPaths>

#include "platform/files/files.h"

QString settings::folder() {
    const QString folder =
        files::system(QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/Vellumark");
    files::createFolder(folder);
    return folder;
}
