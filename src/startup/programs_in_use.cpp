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
        within(R"((?:^|[=:,@]|^[-/@]\w)(?=((?:[A-Z]:)?[/\\].*)))", QRegularExpression::CaseInsensitiveOption),
        gaps("[\\s\"']+");
    QStringList paths, others;
    // A path may have blanks, or stand behind a switch, or in a text for a shell.
    const auto addNamedIn = [&](const QString& line, const QString& folder) {
        const auto command = programs::Command::of(line);
        for (const QString& word : command.arguments + QStringList(command.program) + line.split(gaps)) {
            if (!word.contains(place)) paths += folder + word;
            for (auto found = within.globalMatch(word); found.hasNext();) paths += found.next().captured(1);
        }
    };
    auto& settings = openedConnectionTo(LogicalDb::Desktop);
    quietly([&] {
        auto utility = settings.read("SELECT [RUNLINE],[Externalfile],[WorkDir] FROM [UTILITY]");
        while (utility.next()) {
            addNamedIn(utility.text(0).trimmed(), fnAddBackslash(utility.text(2).trimmed()));
            for (const QString& file : utility.text(1).split(';'))
                if (const QString path = file.trimmed(); !path.isEmpty())
                    (files::isShared(path) ? others : paths) += path;
        }
    });
    quietly([&] {
        auto application = settings.read("SELECT [AppPath],[AppRunfile],[AppSuffix] FROM [AppsTable]");
        while (application.next()) {
            const QString folder = fnAddBackslash(application.text(0).trimmed());
            paths += folder + application.text(1).trimmed();
            addNamedIn(application.text(2).trimmed(), folder);
        }
    });
    paths = paths.filter(place);
    // Each may be named in several ways.
    for (QStringList* some : {&paths, &others})
        std::ranges::transform(*some, some->begin(), files::usualPath);
    const QString local = fnAddBackslash(files::usualPath(glb_strLocalPath.trimmed()));
    QString office = fnAddBackslash(files::usualPath(glb_strCentralPath.trimmed()));
    // Anybody can replace what lies on the office's share, and templates there are its documents.
    if (files::isShared(office)) office = office.section('\\', 0, office.startsWith("\\\\") ? 3 : 0) + '\\';
    others += {office, local + "FOLIANT.", local + "TEMP.", local + "TEMP\\"};
    paths.removeIf([&](const QString& path) {
        const auto begins = [&](const QString& other) { return path.startsWith(other, Qt::CaseInsensitive); };
        return std::ranges::any_of(others, begins);
    });
    return paths;
}
