#include "platform/programs/command.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStandardPaths>

#include "platform/files/files.h"

namespace {

/// Cut at blanks outside double quotes. A backslash is a part of paths, never a sign of its own.
QStringList words(const QString& line) {
    QStringList result;
    QString word;
    bool quoted = false, begun = false;
    for (const QChar c : line) {
        if (c == '"') {
            quoted = !quoted;
            begun = true;
        } else if (quoted || (c != ' ' && c != '\t')) {
            word += c;
            begun = true;
        } else if (begun) {
            result += word;
            word.clear();
            begun = false;
        }
    }
    if (begun) result += word;
    return result;
}

/// With its whole path, whatever a register says: a name such as "-x" alone would be a switch to the program,
/// and "macro:x" an address.
QString fileArgument(const QString& path) {
    if (path.isEmpty()) return path;
    return QDir::toNativeSeparators(QFileInfo(files::native(path)).absoluteFilePath());
}

}  // namespace

QString programs::machineForm(const QString& argument) {
    static const QRegularExpression path(QStringLiteral("^([A-Za-z]:[\\\\/]|\\\\)"));
    return path.match(argument).hasMatch() ? files::native(argument) : argument;
}

programs::Command programs::Command::of(const QString& line) {
    // A program's path may hold blanks without standing in quotes: the shortest part that is a program
    // counts.
    const QString text = line.trimmed();
    if (!text.startsWith('"'))
        for (qsizetype end = text.indexOf(' '); end > 0; end = text.indexOf(' ', end + 1))
            if (const QString program = text.left(end); !find(program).isEmpty())
                return {program, words(text.mid(end))};
    if (!text.startsWith('"') && !find(text).isEmpty()) return {text, {}};
    const QStringList parts = words(text);
    return {parts.value(0), parts.mid(1)};
}

bool programs::Command::takes(const QString& placeholder) const {
    return std::any_of(arguments.begin(), arguments.end(), [&](const QString& argument) {
        return argument.contains(placeholder, Qt::CaseInsensitive);
    });
}

programs::Command programs::Command::with(const QString& placeholder, const QString& path) const {
    Command result = *this;
    const QString file = fileArgument(path);
    for (QString& argument : result.arguments) argument.replace(placeholder, file, Qt::CaseInsensitive);
    return result;
}

programs::Command programs::Command::opening(const QString& path) const {
    if (takes("%1")) return with("%1", path);
    return {program, arguments + QStringList(fileArgument(path))};
}

QString programs::find(const QString& program) {
    QStringList names = {program};
    if (program.endsWith(QLatin1String(".exe"), Qt::CaseInsensitive))
        names += program.chopped(4);  // other systems' programs have no extension
    else
        names += program + ".EXE";
    const bool path = program.contains('\\') || program.contains('/') || program.contains(':');
    for (const QString& name : names) {
        if (path) {
            const QFileInfo file(files::native(name));
            if (file.isFile() && file.isExecutable()) return file.absoluteFilePath();
            continue;
        }
        for (const QString& form : {name, name.toLower()})
            for (const QStringList& places :
                 {QStringList(QCoreApplication::applicationDirPath()), QStringList()})
                if (const QString found = QStandardPaths::findExecutable(form, places); !found.isEmpty())
                    return found;
    }
    return {};
}
