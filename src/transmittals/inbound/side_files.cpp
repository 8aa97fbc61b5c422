#include "transmittals/inbound/side_files.h"

#include "foundation/paths.h"
#include "platform/files/files.h"
#include "platform/values/values.h"

bool SideFiles::existFor(const QString& path) {
    const auto [folder, name] = SplitPath(path);
    if (!m_names.contains(folder)) {
        const QStringList all = files::list(folder);
        // A share that fails for a moment lists nothing, not even the file that has come.
        if (!all.contains(name, Qt::CaseInsensitive)) return files::exists(RemoveExtension(path) + ".V_I");
        QSet<QString>& names = m_names[folder];
        for (const QString& file : all)
            if (values::same(GetExtension(file), u".V_I")) names.insert(RemoveExtension(file).toUpper());
    }
    return m_names[folder].contains(RemoveExtension(name).toUpper());
}
