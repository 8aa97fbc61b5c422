#include "startup/programs_in_use.h"

#include <QRegularExpression>

#include "foundation/connections.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "platform/files/files.h"
#include "platform/programs/command.h"
#include "startup/state.h"

QStringList programsInUse() {
    static const QRegularExpression place(R"(^([A-Z]:|/|\\))", QRegularExpression::CaseInsensitiveOption),
        gaps(R"([\s"'=]+|(?<=\w\w):(?=[A-Z]:|[/\\]))", QRegularExpression::CaseInsensitiveOption);
    QStringList paths, others;
    auto& settings = openedConnectionTo(LogicalDb::Desktop);
    quietly([&] {
        auto utility = settings.read("SELECT [RUNLINE],[Externalfile],[WorkDir] FROM [UTILITY]");
        while (utility.next()) {
            // A path may have blanks, or stand behind a switch, or in a text for a shell.
            const QString line = utility.text(0).trimmed(),
                          folder = fnAddBackslash(utility.text(2).trimmed());
            const auto command = programs::Command::of(line);
            for (const QString& word : command.arguments + QStringList(command.program) + line.split(gaps))
                paths += word.contains(place) ? word : folder + word;
            for (const QString& file : utility.text(1).split(';'))
                if (const QString path = file.trimmed(); !path.isEmpty())
                    (files::isShared(path) ? others : paths) += path;
        }
    });
    quietly([&] {
        auto application = settings.read("SELECT [AppPath],[AppRunfile] FROM [AppsTable]");
        while (application.next())
            paths += fnAddBackslash(application.text(0).trimmed()) + application.text(1).trimmed();
    });
    paths = paths.filter(place);
    // Each may be named in several ways.
    for (QStringList* some : {&paths, &others})
        std::ranges::transform(*some, some->begin(), files::usualPath);
    const QString local = fnAddBackslash(files::usualPath(glb_strLocalPath.trimmed()));
    others += {fnAddBackslash(files::usualPath(glb_strCentralPath.trimmed())), local + "FOLIANT.",
               local + "TEMP.", local + "TEMP\\"};
    paths.removeIf([&](const QString& path) {
        const auto begins = [&](const QString& other) { return path.startsWith(other, Qt::CaseInsensitive); };
        return std::ranges::any_of(others, begins);
    });
    return paths;
}
