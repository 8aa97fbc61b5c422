#include "docfiles/parameter_files.h"

#include <QRegularExpression>

#include "docfiles/file_moves.h"
#include "docfiles/utilities.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/wait/wait.h"

namespace {

/// Whether a name that is put there stands in brackets without quotes, as in $(basename <INFILE>).
bool standsInBrackets(const QStringList& lines, const QString& placeholder) {
    const QRegularExpression place(R"-(\((?:[^()"']|\([^()]*\)|"[^"]*"|'[^']*')*)-" + placeholder,
                                   QRegularExpression::CaseInsensitiveOption);
    return lines.join('\n').contains(place);
}

/// In a script, some signs would be commands: documents' names come from outside, and anybody at the office
/// can name a folder. A script may also read any other file as a part of its own text: there, few names that
/// people give would do harm. A line break would begin another line in any file.
void refuseCommands(const QString& parameterFile, const QStringList& lines, const QString& placeholder,
                    const QString& name, const QString& signs = R"($@`"'&|;<>%^!)") {
    static const QRegularExpression scripts(R"(\.(BAT|CMD|SH|PS1|VBS|JS|PL|PY)$)",
                                            QRegularExpression::CaseInsensitiveOption);
    const bool isScript = parameterFile.contains(scripts) || lines.value(0).startsWith(u"#!");
    QString refused = R"(\x00-\x1F`)" + (isScript ? signs : QString());
    if (isScript && standsInBrackets(lines, placeholder)) refused += ')';
    for (const QString quote : {"\"", "'"})
        if (!lines.filter(quote + placeholder, Qt::CaseInsensitive).isEmpty()) refused += quote;
    if (name.contains(QRegularExpression('[' + refused + R"(]|\$\()")) &&
        !lines.filter(placeholder, Qt::CaseInsensitive).isEmpty())
        throw Failure(parameterFile + (isScript ? " is a script, which" : "") +
                          " could take a part of this name for a command: " + name,
                      failures::invalidArgument);
}

/// "R&D" and "O'Brien" are names of folders, too, and do no harm where the path stands in quotes. Quotes
/// within others are for a second shell, and the first one takes the others off.
QString commandsInFolders(const QStringList& lines) {
    const auto standsBehind = [&](const QString& signs) {
        const QRegularExpression place(signs + inFile, QRegularExpression::CaseInsensitiveOption);
        return !lines.filter(place).isEmpty();
    };
    if (standsBehind(R"(^([^"']|"[^"]*"|'[^']*')*)")) return R"($`"'&|;<>)";
    return standsBehind("('|^[^']*'([^']*'[^']*')*[^']*)") ? R"($`"')" : R"($`")";
}

/// A workstation's own scripts are programs, too. On a share, a link to any other one could lie in their
/// place.
std::unique_ptr<own_settings::Writing> fillingIn(const QString& parameterFile) {
    return files::isShared(parameterFile) ? nullptr : std::make_unique<own_settings::Writing>();
}

QString backupOf(qsizetype at) {
    return outputPath(QString("TEMP%1").arg(at + 1), ".BAK");
}

/// Names the files that are filled in, in the order of their backups. It outlasts a program that is killed.
QString filledPath() {
    return localFile("FILLED.LST");
}

/// Those that are filled in: the run of another desktop, or of a program that was killed. Empty for none.
QStringList filledFiles() {
    return files::exists(filledPath()) ? files::readLines(filledPath()) : QStringList();
}

/// Whatever stands there is written again, also among a person's settings. So nobody else may write it.
void noteFilled(const QStringList& paths) {
    const own_settings::Writing own;
    files::writeLines(filledPath(), paths);
}

/// Left filled in, a file would have every later run work on the same document. One on a share that is away
/// keeps its place in the list, and with that its backup.
void putParameterFilesBack() {
    QStringList paths = filledFiles();
    if (paths.isEmpty()) return;
    // A file that is listed twice gets its first backup last.
    for (qsizetype at = paths.size() - 1; at >= 0; --at) try {
            if (!paths[at].isEmpty() && files::exists(backupOf(at))) {
                const auto own = fillingIn(paths[at]);
                files::move(backupOf(at), paths[at]);
            }
            paths[at].clear();
        } catch (const Failure& failure) {
            WriteErrorLog("RunUtility", failure, "Restoring " + paths[at] + " from " + backupOf(at));
        }
    if (paths.join(QString()).isEmpty())
        files::remove(filledPath());
    else
        noteFilled(paths);
}

/// Colleagues may have it on a share, and a run of theirs would work on this one's document.
std::unique_ptr<files::Lock> onlyUserOf(const QString& parameterFile) {
    std::unique_ptr<files::Lock> lock;
    waits::until([&] { return bool(lock = files::Lock::ifFree(parameterFile)); }, std::chrono::minutes(2));
    if (lock) return lock;
    throw Failure("Another run of a utility still uses " + parameterFile + ".\r\nPlease try again later.",
                  failures::permissionDenied);
}

}  // namespace

bool PatchExternalFile(const QString& path, const QString& input, const QString& outputName) {
    if (!files::exists(path)) return false;
    QStringList lines = files::readLines(path);
    refuseCommands(path, lines, inFile, GetFileNameOfPath(input));
    refuseCommands(path, lines, inFile, SplitPath(input).folder, commandsInFolders(lines));
    refuseCommands(path, lines, outFile, outputName);
    for (QString& line : lines)
        line = ReplaceNoCase(ReplaceNoCase(line, outFile, outputName), inFile, programs::machineForm(input));
    const QString scratch = glb_strLocalPath.trimmed() + "\\TEMP.TXT";
    // Such a shell takes any other line end for a part of the last name.
    if (path.endsWith(".SH", Qt::CaseInsensitive) || lines.value(0).startsWith(u"#!"))
        files::write(scratch, (lines.join('\n') + '\n').toUtf8());
    else
        files::writeLines(scratch, lines);
    const auto own = fillingIn(path);
    files::copy(scratch, path);
    return true;
}

ParameterFiles::~ParameterFiles() {
    if (!m_locks.empty()) quietly(putParameterFilesBack);
}

void ParameterFiles::fill(const QStringList& paths, const QString& input, const QString& outputName) {
    for (const QString& left : filledFiles()) keep(left);
    putParameterFilesBack();
    const QStringList stillFilled = filledFiles();
    QStringList filled = stillFilled;
    for (const QString& listed : paths) {
        const QString path = listed.trimmed();
        if (path.isEmpty() || !files::exists(path)) continue;
        if (stillFilled.contains(path)) throw Failure(path + " still names the document of an earlier run.");
        keep(path);
        files::copy(path, backupOf(filled.size()));
        filled.append(path);
        noteFilled(filled);
        PatchExternalFile(path, input, outputName);
    }
}

void ParameterFiles::keep(const QString& path) {
    if (!m_locks.contains(path) && files::exists(path)) m_locks.emplace(path, onlyUserOf(path));
}
