#include "docfiles/office_places.h"

#include <QHash>
#include <QRegularExpression>

#include "config/doc_value.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/own_places.h"
#include "platform/values/failure.h"

QString objectionToPlace(const QString& path) {
    static QHash<QString, bool> answers;
    // Of the folder alone: what lies in it changes all the time, and would have to be listed again.
    const auto isOnlyHere = [](const QString& folder) {
        return own_places::isOnlyHere(files::native(fnAddBackslash(folder)) + '/');
    };
    // Rows may have either slash. Nothing else is taken off than when the file is opened: behind a tab, the
    // rest would lead from wherever the program was started.
    const QString place = fnSafeTrim(path).replace('/', '\\'), named = SplitPath(place).folder,
                  there = files::native(named);
    if (place.isEmpty()) return {};  // a document without a file
    if (!isWholePath(named) || there.isEmpty()) return place + " has no folder, and is no document's file.";
    if (own_places::isOfPrograms(there)) return named + " holds no documents.";
    if (const QString against = own_places::objectionToDetour(there); !against.isEmpty()) return against;
    // Only if its drive is here, too, is the office: anybody could put a link on the share.
    const QString office = glb_strCentralPath.trimmed(), drive = SplitPathRoot(office).root;
    const auto isOfficeOnlyHere = [&] {
        return isOnlyHere(office) && isOnlyHere(drive) &&
               own_places::objectionToDetour(files::native(drive)).isEmpty();
    };
    if (!isOnlyHere(named) || isOfficeOnlyHere()) return {};
    const QString folder = SplitPath(files::usualPath(named + 'x')).folder,
                  key = own_places::folderWithoutLinks(there);
    if (!answers.contains(key))
        answers[key] =
            ask::confirmed("This folder is on this computer alone:\r\n" + placeToShow(folder) +
                               "\r\n\r\nNobody else can open what lies there, and no backup of the "
                               "office has it.\r\n\r\nDo you keep documents of the office there ?",
                           ask::Icon::Exclamation, ask::productName, 2);
    return answers[key]
               ? QString()
               : placeToShow(folder) +
                     " is on this computer alone, and you have said that the office has no documents "
                     "there.\r\nTo change that, start Vellumark again, and answer Yes.";
}

void requireOfficePlace(const QString& path) {
    if (const QString against = objectionToPlace(path); !against.isEmpty())
        throw Failure(against, failures::permissionDenied);
}

QString pathToShow(const QString& path) {
    const QString shown = withoutHidden(files::system(files::native(path))).simplified();
    constexpr qsizetype most = 160, half = most / 2;
    return shown.size() > most ? shown.first(half) + "..." + shown.last(half) : shown;
}

QString placeToShow(const QString& folder) {
    return pathToShow(files::system(own_places::folderWithoutLinks(files::native(folder))));
}

QString inBorders(const QString& name) {
    // Some systems pass over blanks and dots at the end.
    static const QRegularExpression up(R"((^|[\\/])\.\.[. ]*([\\/]|$))");
    if (name.contains(up))
        throw Failure("The name leads out of the folder BORDERS: " + name, failures::invalidArgument);
    const QString file = glb_strCentralPath.trimmed() + "\\BORDERS\\" + name;
    requireOfficePlace(file);
    return file;
}
