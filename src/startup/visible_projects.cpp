#include "startup/visible_projects.h"

#include "config/state.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "startup/access_rights.h"

QStringList LoadProjectList(Entries entries) {
    const QStringList projects = projectNames(entries);
    if (!glb_ServerSettings.ProjectSecurity) return projects;
    QStringList visible;
    attempt("Error Loading Projects ", [&] {
        const auto rights = GetProjectRights(projects, glb_strUserName.trimmed());
        for (qsizetype i = 0; i < projects.size(); ++i)
            if (rights[i].Exist) visible.append(projects[i]);
    });
    return visible;
}
