#include "docfiles/utilities.h"
#include "docfiles/external_programs.h"

#include <QRegularExpression>
#include <QScopeGuard>
#include <map>

#include "docfiles/app_table.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/session/edit_session.h"
#include "docfiles/session/open_editors.h"
#include "docfiles/state.h"
#include "docfiles/title_file.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/lock.h"
#include "platform/files/own_settings.h"
#include "platform/wait/background.h"
#include "platform/wait/wait.h"

namespace {

const QString inFile = QStringLiteral("<INFILE>"), outFile = QStringLiteral("<OUTFILE>");
const QString nothingMade = QStringLiteral("Failed to create compressed file");

/// In a script, some signs would be commands: documents' names come from outside, and anybody at the office
/// can name a folder.
void refuseCommands(const QString& parameterFile, const QStringList& lines, const QString& placeholder,
                    const QString& name, const QString& signs = R"([$@`"'&|;<>%^!])") {
    static const QRegularExpression scripts(R"(\.(BAT|CMD|SH|PS1|VBS|JS|PL|PY)$)",
                                            QRegularExpression::CaseInsensitiveOption);
    const bool isScript = parameterFile.contains(scripts) || lines.value(0).startsWith(u"#!");
    if (isScript && name.contains(QRegularExpression(signs)) &&
        !lines.filter(placeholder, Qt::CaseInsensitive).isEmpty())
        throw Failure(
            parameterFile + " is a script, which could take a part of this name for a command: " + name,
            failures::invalidArgument);
}

/// "R&D" and "O'Brien" are names of folders, too, and do no harm where the path stands in quotes.
QString commandsInFolders(const QStringList& lines) {
    const auto standsBehind = [&](const QString& sign) {
        const QRegularExpression place(sign + inFile, QRegularExpression::CaseInsensitiveOption);
        return !lines.filter(place).isEmpty();
    };
    if (standsBehind("(^|[^\"'])")) return R"([$`"'&|;<>])";
    return standsBehind("'") ? R"([$`"'])" : R"([$`"])";
}

/// A workstation's own scripts are programs, too. On a share, a link to any other one could lie in their
/// place.
std::unique_ptr<own_settings::Writing> fillingIn(const QString& parameterFile) {
    static const QRegularExpression shared(R"(^([ABD-Z]:|\\\\))", QRegularExpression::CaseInsensitiveOption);
    return parameterFile.contains(shared) ? nullptr : std::make_unique<own_settings::Writing>();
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

/// Keeps the parameter files of one run, and puts them back however the run ends.
class ParameterFiles {
public:
    ParameterFiles() = default;
    ParameterFiles(const ParameterFiles&) = delete;
    ParameterFiles& operator=(const ParameterFiles&) = delete;
    ~ParameterFiles() {
        if (!m_locks.empty()) quietly(putParameterFilesBack);
    }

    void fill(const QStringList& paths, const QString& input, const QString& outputName) {
        for (const QString& left : filledFiles()) keep(left);
        putParameterFilesBack();
        const QStringList stillFilled = filledFiles();
        QStringList filled = stillFilled;
        for (const QString& listed : paths) {
            const QString path = listed.trimmed();
            if (path.isEmpty() || !files::exists(path)) continue;
            if (stillFilled.contains(path))
                throw Failure(path + " still names the document of an earlier run.");
            keep(path);
            files::copy(path, backupOf(filled.size()));
            filled.append(path);
            noteFilled(filled);
            PatchExternalFile(path, input, outputName);
        }
    }

private:
    void keep(const QString& path) {
        if (!m_locks.contains(path) && files::exists(path)) m_locks.emplace(path, onlyUserOf(path));
    }

    std::map<QString, std::unique_ptr<files::Lock>> m_locks;
};

/// The working set, unless somebody's work lies there or an editor may still save there.
QString issueFolder(const DocRecord& document) {
    const QString local = glb_strLocalPath.trimmed();
    const auto isFree = [](const QString& folder) { return files::set(folder + "\\FOLIANT").isEmpty(); };
    if (glb_intEditSessions == 0 && isFree(local) && !leftInEditor(document)) return local;
    for (int number = 1;; ++number)
        if (const QString folder = local + "\\TEMP\\ISSUE" + QString::number(number); isFree(folder)) {
            files::createFolder(folder);
            return folder;
        }
}

/// For a utility that changes the file itself, a stamp for example: whether it has any output is of no
/// concern. False when it hasn't come to a good end; the file may then be half written.
bool changeInPlace(const QString& file, const QString& utility) {
    const auto found = readUtility(utility);
    if (!found) return false;
    ParameterFiles parameters;
    parameters.fill(found->Externalfile, file, {});
    const auto command =
        programs::Command::of(found->RUNLINE).with(outFile, outputPath({}, found->outputtype));
    return bool(runOnFile(command, found->WorkDir, file, file));
}

}  // namespace

std::optional<Utility> readUtility(const QString& name) {
    auto row = desktopDb().read(
        "SELECT [RUNLINE],[WorkDir],[outputtype],[Externalfile] FROM [UTILITY] WHERE [NAME] = ?", {name});
    if (!row.next()) return {};
    return Utility{row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed(),
                   SplitByChar(row.text(3).trimmed(), ';')};
}

MadeFile MadeFile::at(const QString& path) {
    // Many programs don't say that the disk was full.
    const bool isMade = !path.isEmpty() && files::exists(path) && files::size(path) > 0;
    return isMade ? MadeFile{path, {}} : MadeFile{{}, nothingMade};
}

MadeFile MadeFile::withoutUtility(const QString& name) {
    return {{}, "Unable to Implement utility " + name};
}

QString outputPath(const QString& name, const QString& type) {
    const QString folder = glb_strLocalPath.trimmed() + "\\TEMP";
    files::createFolder(folder);
    const bool onlyType = name.trimmed().isEmpty() && !type.isEmpty();
    return files::inside(folder, onlyType ? type : files::cleanName(name.trimmed() + type));
}

MadeFile runOnFile(const programs::Command& command, const QString& folder, const QString& input,
                   const QString& output) {
    const bool inPlace = values::same(input, output);
    try {
        if (!inPlace && files::exists(output)) {
            files::setReadOnly(output, false);
            files::remove(output);
        }
        const auto exitCode = RunMinimisedAndWait(command.with(outFile, output).with(inFile, input), folder);
        // What a program has written so far, or left as it was, is no result.
        if (!exitCode || (inPlace && *exitCode != 0)) return {{}, nothingMade};
    } catch (const Failure& failure) {
        WriteErrorLog("RunUtility", failure, command.program);
        return {{}, nothingMade};
    }
    return MadeFile::at(output);
}

MadeFile RunUtility(const QString& input, const QString& outputName, const QString& utility) {
    const auto found = readUtility(utility);
    if (!found) return MadeFile::withoutUtility(utility);
    ParameterFiles parameters;
    parameters.fill(found->Externalfile, input, outputName);
    return runOnFile(programs::Command::of(found->RUNLINE), found->WorkDir, input,
                     outputPath(outputName, found->outputtype));
}

MadeFile RunPlotUtility(const QString& input, const QString& utility) {
    const auto found = readUtility(utility);
    if (!found) return MadeFile::withoutUtility(utility);
    const auto command = programs::Command::of(found->RUNLINE);
    const QString name = RemoveExtension(GetFileNameOfPath(input));
    ParameterFiles parameters;
    parameters.fill(found->Externalfile, input, name);
    const QString output = command.takes(outFile) ? outputPath(name, found->outputtype) : input;
    const MadeFile plot = runOnFile(command, found->WorkDir, input, output);
    return plot ? plot : MadeFile{{}, "The utility " + utility + " has failed"};
}

bool PatchExternalFile(const QString& path, const QString& input, const QString& outputName) {
    if (!files::exists(path)) return false;
    QStringList lines = files::readLines(path);
    refuseCommands(path, lines, inFile, GetFileNameOfPath(input));
    refuseCommands(path, lines, inFile, SplitPath(input).folder, commandsInFolders(lines));
    refuseCommands(path, lines, outFile, outputName);
    for (QString& line : lines)
        line = ReplaceNoCase(ReplaceNoCase(line, outFile, outputName), inFile, programs::machineForm(input));
    const QString scratch = glb_strLocalPath.trimmed() + "\\TEMP.TXT";
    files::writeLines(scratch, lines);
    const auto own = fillingIn(path);
    files::copy(scratch, path);
    return true;
}

bool RunIssueCommand(const DocRecord& document) {
    const AppRecord application = ReadAppRecord(fnSafeTrim(document.APP));
    const QString command = application.IssueCommand;
    if (command.isEmpty() || !mayRunUtility(application, fnSafeTrim(document.EXT))) return false;

    const QString stored = fnSafeTrim(document.FILEDESC), working = issueFolder(document) + "\\FOLIANT";
    Displaymes("Running External Utility " + command);
    const auto tidy = qScopeGuard([&] {
        quietly([&] { files::removeSet(working); });
        Displaymes({});
    });
    const InUseMark mark(document);
    waits::inBackground([&] { files::copySet(stored, working); });
    const FileStamps copied = stampsOf(working);
    const bool hasData = isOthersData(working + ".DAT");
    if (!values::same(fnSafeTrim(document.EXT), u".DAT"))
        WriteTitleFile(document, TitleForm::Cad, working + ".DAT");
    if (!changeInPlace(working + fnSafeTrim(document.EXT), command))
        throw Failure("The utility " + command + " has failed. The document's file is as it was.");
    // People may have drawn markups meanwhile: what the utility hasn't touched doesn't go back.
    const FileStamps now = stampsOf(working);
    Transfer back{.move = true};
    for (const QString& file : files::set(working)) {
        const QString type = fnGetFileExt(file).toUpper();
        const bool stays = now[type] == copied[type] || (hasData && type == u".DAT");
        if (values::same(type, fnSafeTrim(document.EXT)) || !stays) {
            back.steps.append({file, stored + fnGetFileExt(file)});
        } else {
            files::setReadOnly(file, false);
            files::remove(file);
        }
    }
    transferOrThrow(back);
    return true;
}
