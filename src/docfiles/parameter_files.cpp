#include "docfiles/parameter_files.h"

#include <QRegularExpression>

#include "docfiles/file_moves.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/programs/command.h"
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

/// It lies beside the file, where everybody who uses that finds it: the computer whose run was cut short may
/// be off. On a workstation's own disk no document gets such a name, which could become a script there.
QString originalOf(const QString& parameterFile) {
    const auto& [folder, name] = SplitPath(parameterFile);
    return folder + (files::isShared(parameterFile) ? QString() : ".~") + name + ".unfilled";
}

bool hasPlaceholder(const QString& parameterFile) {
    const QString text = files::readLines(parameterFile).join('\n');
    return text.contains(inFile, Qt::CaseInsensitive) || text.contains(outFile, Qt::CaseInsensitive);
}

/// Left filled in, a file would have every later run work on the same document, also those of colleagues.
void putBack(const QString& parameterFile) {
    const QString original = originalOf(parameterFile);
    if (!files::exists(original)) return;
    const auto own = fillingIn(parameterFile);
    if (hasPlaceholder(parameterFile))
        files::remove(original);  // somebody has put it right by hand
    else
        files::move(original, parameterFile);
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
    // As the disk has it: a row may have a letter that stands for a backtick or a semicolon there.
    const QString source = programs::machineForm(input);
    refuseCommands(path, lines, inFile, GetFileNameOfPath(source));
    refuseCommands(path, lines, inFile, SplitPath(source).folder, commandsInFolders(lines));
    refuseCommands(path, lines, outFile, outputName);
    for (QString& line : lines)
        line = ReplaceNoCase(ReplaceNoCase(line, outFile, outputName), inFile, source);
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
    for (const auto& [path, lock] : m_locks) quietly([&] { putBack(path); });
}

void ParameterFiles::fill(const QStringList& paths, const QString& input, const QString& outputName) {
    for (const QString& listed : paths) {
        const QString path = listed.trimmed();
        if (path.isEmpty() || !files::exists(path)) continue;
        if (!m_locks.contains(path)) m_locks.emplace(path, onlyUserOf(path));
        putBack(path);  // a run may have been cut short, here or at a colleague's
        {
            const auto own = fillingIn(path);
            files::copy(path, originalOf(path));
        }
        PatchExternalFile(path, input, outputName);
    }
}
