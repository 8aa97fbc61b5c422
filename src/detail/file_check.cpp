#include "detail/file_check.h"

#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/files.h"

FileCheck checkFiles(const DocRecord& document) {
    FileCheck check{.path = glb_blnSecSuper ? document.FILEDESC : "Supervisor rights required"};
    const auto add = [&](const QString& extension, const QString& comment, const QString& file) {
        attempt("FileCheckReport:", [&] {
            if (files::exists(file))
                check.rows.append(
                    {extension, comment, values::format(double(files::size(file)) / 1000, u"#.#") + "Kb;"});
        });
    };
    const QString mainExtension = fnSafeTrim(document.EXT).toUpper();
    add(mainExtension, "Main File", fnSafeTrim(document.DWGFILE));

    const PathParts base = SplitPath(fnSafeTrim(document.FILEDESC));
    if (base.file.isEmpty()) return check;
    attempt("FileCheckReport:", [&] {
        for (const QString& name : files::list(base.folder, base.file + ".*")) {
            const QString extension = fnGetFileExt(name);
            // "A-1.2.PDF" fits the pattern of "A-1" too, but is another document's.
            if (values::same(name, base.file + extension) && !values::same(extension, mainExtension))
                add(extension, {}, base.folder + name);
        }
    });
    return check;
}
