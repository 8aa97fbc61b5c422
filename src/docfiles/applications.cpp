#include "docfiles/applications.h"

#include "foundation/db_access.h"
#include "foundation/text.h"

QString GetAppNameForExt(const QString& extension) {
    for (const char* use : {"EDIT", "VIEW"}) {
        const QString name = fnSafeTrim(
            desktopDb()
                .value("SELECT [APPNAME] FROM [AppsTable] WHERE [EXT] = ? AND [TYPE] = ?", {extension, use})
                .toString());
        if (!name.isEmpty()) return name;
    }
    return {};
}
