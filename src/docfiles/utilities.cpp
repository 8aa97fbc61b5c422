#include "docfiles/utilities.h"
#include "docfiles/external_programs.h"

#include <QScopeGuard>

#include "docfiles/app_table.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/office_places.h"
#include "docfiles/parameter_files.h"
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
#include "platform/files/disk.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/wait/background.h"

namespace {

const QString nothingMade = QStringLiteral("Failed to create compressed file");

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
    const auto filled = command.with(outFile, output).with(inFile, input);
    try {
        if (!inPlace && files::exists(output)) {
            files::setReadOnly(output, false);
            files::remove(output);
        }
        // It is opened by its path there, wherever links lead.
        if (QFile file(files::native(input)); file.exists() && !ordinary::open(file, QFile::ReadOnly))
            disk::fail(file);
        const auto exitCode = RunMinimisedAndWait(filled, folder);
        // What a program has written so far, or left as it was, is no result. Some that make a file of its
        // own end with an error code although it is good.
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

bool RunIssueCommand(const DocRecord& document) {
    const AppRecord application = ReadAppRecord(fnSafeTrim(document.APP));
    const QString command = application.IssueCommand;
    if (command.isEmpty() || !mayRunUtility(application, fnSafeTrim(document.EXT))) return false;

    requireOfficePlace(fnSafeTrim(document.FILEDESC));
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
    // It may have written FOLIANT.PDF beside the FOLIANT.pdf that it was given.
    removeEarlierTwins(working, copied);
    for (const QString& twin : files::spareTwins(files::set(working))) files::remove(twin);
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
