#include "lifecycle/create/untold_revisions.h"

#include <QRegularExpression>

#include "config/condition.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/values/values.h"

namespace {

/// Whether a revision of the drawing in the archive came under the file's name.
bool hasComeBefore(const DocRecord& incoming, const QString& drawing) {
    const QString name = GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE));
    const Condition isRevision =
        columnBeginsWith("DWGNO", drawing) && columnIsOneOf("SHEETNO", formsOfSheet(incoming.SHEETNO));
    const BorrowedTable archived("NEWMAIN", "ARCH");
    auto row = archived->read("SELECT [SEEDFILE] FROM " + archived.quoted() + " WHERE " + isRevision.text,
                              isRevision.values);
    while (row.next())
        if (values::same(GetFileNameOfPath(row.text(0).trimmed()), name)) return true;
    return false;
}

}  // namespace

bool tellsNoRevision(const DocRecord& incoming) {
    const QString file = GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE)),
                  legend = drawingNamed(file).revision;
    return nameWithoutRevision(file) == file &&
           values::same(fnSafeTrim(incoming.REVDESCRIPTION), legend.isEmpty() ? "1" : legend);
}

/// What got its revision from us has none for its sender. "A-101-B.pdf" has, and keeps its name in the
/// revisions that we make of it. So has one whose side file tells it.
bool isNameOfEachRevision(const DocRecord& incoming, const DocRecord& ours) {
    const auto nameOf = [](const DocRecord& document) {
        static const QRegularExpression again(R"(\s*\(\d+\)$)");
        return RemoveExtension(GetFileNameOfPath(fnSafeTrim(document.SEEDFILE))).remove(again);
    };
    const QString name = nameOf(incoming);
    return !name.isEmpty() && values::same(name, nameOf(ours)) && tellsNoRevision(incoming);
}

bool mayShowRevision(const DocRecord& incoming, const DocRecord& ours) {
    return values::same(fnSafeTrim(incoming.REVDESCRIPTION), fnSafeTrim(ours.REVDESCRIPTION)) ||
           isNameOfEachRevision(incoming, ours);
}

bool isNewToItsDrawing(const DocRecord& incoming) {
    const QString name = GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE)),
                  drawing = withoutLegend(fnSafeTrim(incoming.DWGNO), fnSafeTrim(incoming.REVDESCRIPTION));
    const ParsedFileName told = drawingNamed(name);
    const QString its = told.number.isEmpty() ? nameBeforeDots(nameBeforeCopying(name))
                                              : withoutLegend(told.number, told.revision);
    const bool hasSideFile = files::exists(RemoveExtension(fnSafeTrim(incoming.SEEDFILE)) + ".V_I");
    return tellsNoRevision(incoming) && !hasSideFile && !values::same(its, drawing) &&
           !hasComeBefore(incoming, drawing);
}
