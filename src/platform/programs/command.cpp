#include "platform/programs/command.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QStandardPaths>

#include "platform/files/files.h"
#include "platform/values/failure.h"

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

/// A site may have a shell run several programs, or keep what one writes: sh -c "topdf <INFILE> > <OUTFILE>".
/// Another program may start that shell, such as nice. Only the shell's own switches stand between them.
bool isForShell(const programs::Command& command, qsizetype argument) {
    static const QRegularExpression shell(R"((^|[\\/])(ba|da|k|z)?sh(\.exe)?$)",
                                          QRegularExpression::CaseInsensitiveOption),
        runs("^-[a-z]*c[a-z]*$"), takesNext("^-[a-z]*o$");
    const QStringList words = QStringList(command.program) + command.arguments;
    bool runsText = false;
    qsizetype at = argument;
    for (; at > 0 && (words[at].startsWith('-') || words[at - 1].contains(takesNext)); --at)
        runsText = runsText || words[at].contains(runs);
    return runsText && words[at].contains(shell);
}

/// Many other programs have a shell read what they are given: flock and su after -c, and ssh all of it. They
/// pass no parameters on to it. A shell may start them, too.
void refuseCommands(const programs::Command& command, qsizetype argument, const QString& file) {
    static const QRegularExpression text(R"([\s;|&`$()'])"),
        another(R"((^|[\s;|&(\\/])(ssh|rsh|plink|eval)(\.exe)?\s|\s-[a-z]*c\s*'[^'\s]+\s)"),
        signs(R"([$`"'&|;<>\x00-\x1F])");
    const QString& line = command.arguments[argument];
    const QString whole = command.program + ' ' + command.arguments.first(argument + 1).join(' ');
    const bool isRead = whole.contains(another) || (!isForShell(command, argument) && line.contains(text));
    if (isRead && (file.contains(signs) || (line.contains('(') && file.contains(')'))))
        throw Failure(command.program + " could take a part of this name for a command: " + file,
                      failures::invalidArgument);
}

/// The name of a file comes from outside, and could hold commands. So the script only gets the parameter that
/// holds it, in the quotes in which it stands or in some of its own.
QString filledForShell(const QString& text, const QString& placeholder, const QString& parameter) {
    QString filled;
    QChar quote;
    for (qsizetype at = 0; at < text.size();) {
        if (text.mid(at, placeholder.size()).compare(placeholder, Qt::CaseInsensitive) == 0) {
            filled += quote == '"'     ? parameter
                      : quote.isNull() ? '"' + parameter + '"'
                                       : "'\"" + parameter + "\"'";
            at += placeholder.size();
            continue;
        }
        const QChar sign = text[at++];
        filled += sign;
        if (sign == '\\' && quote != '\'' && at < text.size())
            filled += text[at++];
        else if (sign == quote)
            quote = {};
        else if (quote.isNull() && (sign == '\'' || sign == '"'))
            quote = sign;
    }
    return filled;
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
    for (qsizetype at = 0; at < arguments.size(); ++at) {
        const bool isHere = arguments[at].contains(placeholder, Qt::CaseInsensitive);
        if (isHere) refuseCommands(*this, at, file);
        if (!isForShell(*this, at)) {
            result.arguments[at].replace(placeholder, file, Qt::CaseInsensitive);
        } else if (isHere) {
            // What stands behind the script is its $0, $1 and so on.
            const QString parameter = QString("${%1}").arg(result.arguments.size() - at - 1);
            result.arguments[at] = filledForShell(arguments[at], placeholder, parameter);
            result.arguments += file;
        }
    }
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
