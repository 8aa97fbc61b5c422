#include "docfiles/packages.h"

#include <QDir>
#include <QRegularExpression>
#include <QScopeGuard>
#include <future>

#include "docfiles/applications.h"
#include "docfiles/incoming_files.h"
#include "docfiles/names/unpacked_names.h"
#include "docfiles/numbers.h"
#include "docfiles/title_file.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/settings/installation.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/background.h"
#include "platform/zip/zip.h"
#include "register/document_marks.h"

namespace {

MadeFile packWithUtility(const QString& source, const QString& name, const QString& utility) {
    const auto found = readUtility(utility);
    if (!found) return MadeFile::withoutUtility(utility);
    const qsizetype in = found->RUNLINE.indexOf("<INFILE>"), out = found->RUNLINE.indexOf("<OUTFILE>");
    if (in < 0 || out < 0) return {{}, "Compression incorrectly configured"};
    auto command = programs::Command::of(found->RUNLINE);
    if (out < in && !found->WorkDir.isEmpty() && !command.program.contains('\\'))
        command.program.prepend(fnAddBackslash(found->WorkDir));
    return runOnFile(command, found->WorkDir, source, outputPath(name, found->outputtype));
}

MadeFile pack(const QString& source, const QString& name, const QString& utility, Packing packing,
              const QString& password) {
    if (utility == u"VM-PDF") return MadeFile::at({});
    const bool asZip = utility == u"INTERNAL" || utility == u"[INTERNAL]";
    if (!asZip && utility != u"VMPACKAGE" && utility != u"VZP2")
        return packWithUtility(source, name, utility);

    if (name.trimmed().isEmpty()) throw Failure("The package has no name", failures::invalidArgument);
    const QString archive = outputPath(name, asZip ? ".ZIP" : ".VZP");
    if (utility == u"VZP2") return MadeFile::at(archive);
    // The side files alone would look like a document that was sent.
    if (!files::exists(source)) throw Failure("File not found: " + source, failures::fileNotFound);
    QStringList paths =
        packing == Packing::WholeSet ? files::set(RemoveExtension(source)) : QStringList(source);
    if (!values::same(source, archive))
        paths.removeIf([&](const QString& path) { return values::same(path, archive); });
    const QStringList twins = files::spareTwins(paths, source);
    paths.removeIf([&](const QString& path) {
        return twins.contains(path) || (!values::same(path, source) && staysAtHome(path));
    });
    waits::inBackground([&] { zips::pack(paths, archive, password); });
    return MadeFile::at(archive);
}

QString tempFolder() {
    return glb_strLocalPath.trimmed() + "\\TEMP";
}

/// Packages whose import was given up, or never came to its end. A window may still hold a newer one.
void removeForgotten() {
    constexpr int days = 7;
    const QFileInfoList folders =
        QDir(files::native(tempFolder())).entryInfoList(QDir::Dirs | QDir::NoSymLinks);
    for (const QFileInfo& folder : folders)
        if (folder.lastModified().daysTo(clocks::now()) > days)
            removeIfImported(tempFolder() + '\\' + folder.fileName());
}

/// Making the folder is what claims it, so that packages of one second, or of two programs, stay apart.
QString newUnpackFolder() {
    const QString temp = tempFolder();
    files::createFolder(temp);
    quietly(removeForgotten);
    const QString stamped = temp + '\\' + values::format(clocks::now(), u"ddmmyy-hhnnss");
    for (int number = 1;; ++number) {
        const QString folder = number == 1 ? stamped : stamped + '-' + QString::number(number);
        if (QDir().mkdir(files::native(folder))) return folder;
        if (!files::folderExists(folder)) throw Failure("Unable to create " + folder, failures::pathNotFound);
    }
}

/// The file that a side file describes; empty when it doesn't say, or the package lacks that file.
QString documentOf(const QString& sideFile, const QStringList& candidates) {
    const QStringList lines = sideFileLines(sideFile);
    // Keys stand on the odd lines: a title that reads "EXT" is no key.
    for (qsizetype at = 1; at + 1 < lines.size(); at += 2) {
        if (lines[at] != u"EXT") continue;
        const QString extension = lines[at + 1].trimmed();
        const auto named = [&](const QString& path) { return path.endsWith(extension, Qt::CaseInsensitive); };
        const auto found = std::ranges::find_if(candidates, named);
        return extension.isEmpty() || found == candidates.end() ? QString() : *found;
    }
    return {};
}

/// The documents of the side files among the paths, in the order of their names; none once it is stopped.
QStringList documentsIn(const QStringList& paths, const QString& package, const std::atomic<bool>& stop) {
    QStringList sideFiles;
    QHash<QString, QStringList> sets;
    for (const QString& path : paths) {
        if (path.endsWith(".V_I", Qt::CaseInsensitive)) sideFiles.append(path);
        sets[RemoveExtension(path).toUpper()].append(path);
    }
    if (sideFiles.isEmpty()) throw Failure(package + " holds no .V_I file", failures::fileNotFound);
    QStringList documents;
    for (const QString& sideFile : std::as_const(sideFiles)) {
        if (stop) return {};
        // Some senders name the only side file of a package as they like.
        const QStringList beside = sets[RemoveExtension(sideFile).toUpper()];
        documents += documentOf(sideFile, sideFiles.size() == 1 ? beside + paths : beside);
    }
    return documents;
}

/// Of an archive that holds one document, perhaps with its markups; empty for any other.
QString onlyDocumentIn(QStringList names) {
    names.removeIf(isSystemsOwn);
    const QString base = names.isEmpty() ? QString() : RemoveExtension(names.first());
    for (const QString& name : std::as_const(names))
        if (!values::same(RemoveExtension(name), base)) return {};
    if (names.size() > 1) {
        const QStringList beside = LoadRedlineExts() + QStringList{"V_I", "PLO", "MPL", "MPF", "SPL"};
        names.removeIf([&](const QString& name) {
            return beside.contains(GetExtension(name).mid(1), Qt::CaseInsensitive);
        });
    }
    // Its plot, a preview and the report of the program that has packed it come along with a drawing.
    if (std::ranges::count_if(names, isPlotted) == 1) names.removeIf(std::not_fn(isPlotted));
    const auto isOpened = [](const QString& name) { return !GetAppNameForExt(GetExtension(name)).isEmpty(); };
    // Other offices' people have extensions for their markups that aren't known here.
    const auto mayBeMarkup = [](const QString& name) {
        const QString extension = GetExtension(name).mid(1);
        return redlineExtOf(extension) == extension;
    };
    if (names.size() > 1)
        std::ranges::any_of(names, isOpened) ? names.removeIf(std::not_fn(isOpened))
                                             : names.removeIf(mayBeMarkup);
    return names.size() == 1 ? files::cleanName(names.first()) : QString();
}

QStringList unpack(const QString& package, const QString& password, const QString& folder,
                   zips::Unpacking& watched) {
    auto removing = qScopeGuard([&] { QDir(files::native(folder)).removeRecursively(); });
    QStringList paths = zips::unpack(package, folder, password, watched);
    if (watched.stop) return {};
    paths.sort(Qt::CaseInsensitive);
    const QStringList documents = documentsIn(paths, package, watched.stop);
    if (!documents.isEmpty()) removing.dismiss();
    return documents;
}

}  // namespace

QString PackagePassword() {
    return settings::installed("PackagePassword");
}

bool isPackage(const QString& path) {
    return values::same(fnGetFileExt(path), u".VZP");
}

MadeFile CompressFile(const QString& source, const QString& name, const QString& utility, Packing packing,
                      const QString& password) {
    MadeFile made = MadeFile::at({});
    attempt("CompressFile:", [&] { made = pack(source, name, utility, packing, password); });
    return made;
}

bool staysAtHome(const QString& file) {
    const QString type = GetExtension(file);
    const bool mayBeTitles = values::same(type, u".DAT") && files::exists(file);
    const bool isMail = values::same(type, u".EML") || values::same(type, u".MSG");
    return isEditorsBackup(file) || isMail || values::same(type, u".DHF") ||
           (mayBeTitles && !isOthersData(file));
}

bool isEditorsBackup(const QString& file) {
    static const QRegularExpression left(R"((~|\.(BAK|DWL2?|SV\$|AC\$|SKB|BPN|ASD))$)",
                                         QRegularExpression::CaseInsensitiveOption);
    return file.contains(left);
}

bool isSystemsOwn(const QString& name) {
    static const QRegularExpression own(
        R"(^(Thumbs\.db|desktop\.ini|\.DS_Store|\._.*|~\$.*|\.~lock\..*#|.*\.AAE|.*Zone\.Identifier)$)",
        QRegularExpression::CaseInsensitiveOption);
    return name.contains(own);
}

QString onlyDocumentOf(const QString& archive) {
    // A few bytes may unpack to more, or to any number of files, and nobody can stop it.
    constexpr quint64 quicklyUnpacked = 1 << 30;
    constexpr qsizetype most = 1000, longestName = 1000;
    if (zips::lengthOfList(archive) > most * longestName) return {};
    zips::Contents packed;
    waits::inBackground([&] { packed = zips::contentsOf(archive); });  // it may list millions
    const bool isLarge = packed.size > quicklyUnpacked || packed.names.size() > most;
    return isLarge ? QString() : onlyDocumentIn(packed.names);
}

QString unpackedIfSentAsZip(const QString& path) {
    if (!values::same(GetExtension(path), u".ZIP")) return path;
    QString unpacked = path;
    // One that is damaged or has a password stays as it is.
    quietly([&] {
        const QString document = onlyDocumentOf(path);
        if (document.isEmpty()) return;
        const QString folder = newUnpackFolder();
        auto removing = qScopeGuard([&] { QDir(files::native(folder)).removeRecursively(); });
        waits::inBackground([&] {
            zips::Unpacking watched;
            (void)zips::unpack(path, folder, {}, watched);
        });
        const QString archive = GetFileNameOfPath(path);
        const bool isNamedAlike = values::same(RemoveExtension(archive), document);  // "A-1_01_B.DWG.ZIP"
        const QString inside = folder + '\\' + RemoveExtension(document),
                      sent = isNamedAlike ? inside : folder + '\\' + nameOfUnpacked(archive, document);
        if (inside != sent) files::moveSet(inside, sent);
        const QString told = RemoveExtension(path) + ".V_I";  // it may also lie beside the archive
        if (files::exists(told) && !files::exists(sent + ".V_I")) files::copy(told, sent + ".V_I");
        unpacked = sent + GetExtension(document);
        removing.dismiss();
    });
    return unpacked;
}

QStringList unpackDocuments(const QString& package, StatusLine* given) {
    using namespace std::chrono_literals;
    WaitingLine window;
    StatusLine& line = given ? *given : window;
    zips::Unpacking watched;
    // In the background: a package may hold gigabytes, or many thousand documents.
    auto documents = std::async(std::launch::async, unpack, package, PackagePassword(), newUnpackFolder(),
                                std::ref(watched));
    const auto over = qScopeGuard([&] { watched.stop = true; });
    if (documents.wait_for(200ms) == std::future_status::ready) return documents.get();
    line.show("Unpacking " + GetFileNameOfPath(package));
    while (documents.wait_for(20ms) != std::future_status::ready) {
        line.progress(watched.percent, QString("%1%").arg(watched.percent));
        if (line.stopWanted()) watched.stop = true;
    }
    line.progress(0, {});
    line.show({});
    return documents.get();
}

void removeUnpacked(const QStringList& documents) {
    if (documents.isEmpty()) return;
    // The folder may hold many thousand files, so it is listed once.
    const QString folder = fnAddBackslash(SplitPath(documents.first()).folder);
    QSet<QString> bases;
    for (const QString& document : documents) bases.insert(RemoveExtension(document).toUpper());
    for (const QString& name : files::list(folder))
        if (bases.contains(RemoveExtension(folder + name).toUpper()))
            QFile::remove(files::native(folder + name));
    QDir().rmdir(files::native(folder));  // stays unless it is empty
}

void removeIfImported(const QString& folder) {
    static const QRegularExpression made(R"(^\d{6}-\d{6}(-\d+)?$)");
    const QString path = folder.endsWith('\\') ? folder.chopped(1) : folder;
    const auto [home, name] = SplitPath(path);
    if (!values::same(home, tempFolder() + '\\') || !made.match(name).hasMatch()) return;
    // By its own name: the folders above it may have had another letter when the documents were listed.
    const auto waiting =
        desktopDb().value("SELECT [UI] FROM [ImportFile] WHERE [PATH] LIKE ? OR [PATH] LIKE ?",
                          {"%\\" + name, "%\\" + name + "\\%"});
    const QFileInfo there(files::native(path));
    if (!waiting.isValid() && there.isDir() && !there.isSymLink()) QDir(there.filePath()).removeRecursively();
}

QString UnpackPackage(const QString& package) {
    if (!files::exists(package)) return {};
    const QStringList documents = unpackDocuments(package);
    if (documents.size() > 1)
        ask::message(QString("%1 holds %2 documents, and only the first is taken here.\r\n"
                             "The Inbound Transmittals page of the Communications Center takes them all.")
                         .arg(package, QString::number(documents.size())),
                     ask::Icon::Information);
    return documents.value(0);
}
