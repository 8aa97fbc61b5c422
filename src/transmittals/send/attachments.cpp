#include "transmittals/send/attachments.h"

#include <QDir>

#include "docfiles/app_table.h"
#include "docfiles/file_moves.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "docfiles/packages.h"
#include "docfiles/sent_together.h"
#include "docfiles/title_file.h"
#include "docfiles/utilities.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/ask/ask.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/wait/background.h"
#include "platform/zip/zip.h"
#include "register/doc_key_list.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"
#include "transmittals/send/outgoing.h"

namespace {

void orLeaveOut(const QString& document, const std::function<void()>& step) {
    attempt("Document " + document + " is left out:\r\n", step, ask::Icon::Exclamation);
}

bool asItIs(const QString& word) {
    return word.isEmpty() || values::same(word, u"ORIGINAL");
}

/// The packers know the system's own words in capitals only.
QString utilityName(const QString& word) {
    const QString capitals = word.trimmed().toUpper();
    return capitals == u"INTERNAL" || capitals == u"VMPACKAGE" || capitals == u"VZP2" ? capitals
                                                                                      : word.trimmed();
}

QString realName(const DocRecord& document) {
    return nameOfNewFile({}, document.DWGNO, document.SHEETNO, document.REVDESCRIPTION);
}

QString fileToSend(const QString& file) {
    if (!files::exists(file)) throw Failure("File not found: " + file, failures::fileNotFound);
    if (files::size(file) == 0) throw Failure("The file is empty: " + file);
    requireOfficePlace(file);
    return file;
}

/// The .PDF that was plotted from a drawing, for who is to get that and not the drawing. Empty for another
/// format, or where the site has a converter of its own.
QString plotInPlaceOf(const QString& drawing, const QString& format) {
    if (!values::same(format, u"PDF") || readUtility(format)) return {};
    if (values::same(GetExtension(drawing), u".PDF")) return drawing;
    const Plot plot = plotOf(drawing);
    if (plot.isEarlier) throw Failure("Its .PDF is from before the last change");
    if (plot.path.isEmpty()) throw Failure("It has no .PDF beside it");
    return fileToSend(plot.path);
}

/// Whoever can't open a drawing builds from its .DXF or model. People export that before or after they save
/// the drawing, and not again each time.
bool isEarlierExport(const QString& file, const QString& drawing) {
    static const QStringList exports{".DXF", ".DWF", ".DWFX", ".IFC", ".STP", ".STEP"};
    constexpr int atOneSitting = 12 * 3600;
    return exports.contains(GetExtension(file).toUpper()) &&
           files::modified(file).addSecs(atOneSitting) < files::modified(drawing);
}

}  // namespace

Attachments::Attachments(bool wholeSet, const QStringList& keys)
    : m_wholeSet(wholeSet), m_folder(glb_strLocalPath.trimmed() + "\\TEMP\\SEND") {
    if (files::folderExists(m_folder)) QDir(files::native(m_folder)).removeRecursively();
    // What can't be read together is read, and reported, one by one.
    quietly([&] {
        QList<DocKey> documents;
        for (const QString& one : keys) documents += ParseDocList(one).keys().value(0);
        const QList<std::optional<DocRecord>> found = findDocuments(documents);
        for (qsizetype at = 0; at < keys.size(); ++at) m_found[keys[at]] = found[at];
    });
}

std::optional<DocRecord> Attachments::document(const QString& keys) {
    if (m_documents.contains(keys)) return m_documents[keys];
    const DocKey key = ParseDocList(keys).keys().value(0);
    std::optional<DocRecord> allowed;
    orLeaveOut(key.DWGNO.isEmpty() ? '"' + keys + '"' : key.DWGNO + " sht " + key.SHEETNO, [&] {
        const auto found = key.DWGNO.isEmpty()      ? std::nullopt
                           : m_found.contains(keys) ? m_found[keys]
                                                    : findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!found) throw Failure(key.DWGNO + " sht " + key.SHEETNO + ' ' + whatBecameOf(key));
        if (const QString against = objectionTo(Operation::View, *found); !against.isEmpty())
            throw Failure(against);
        allowed = found;
    });
    return m_documents[keys] = allowed;
}

QString Attachments::file(const DocRecord& document, const QString& format, const QString& compression) {
    const QStringList variant{document.DWGNO, document.SHEETNO, document.DBSOURCE, format, compression};
    if (m_files.contains(variant)) return m_files[variant];
    QString path;
    orLeaveOut(document.DWGNO + " sht " + document.SHEETNO,
               [&] { path = make(document, utilityName(format), utilityName(compression)); });
    return m_files[variant] = path;
}

QString Attachments::packageMember(const DocRecord& document) {
    const QStringList variant{document.DWGNO, document.SHEETNO, document.DBSOURCE};
    if (m_files.contains(variant)) return m_files[variant];
    QString member;
    orLeaveOut(document.DWGNO + " sht " + document.SHEETNO, [&] {
        (void)fileToSend(fnSafeTrim(document.DWGFILE));
        // A package has no folders, and two numbers may make one name.
        QString name = realName(document);
        for (int number = 2; m_memberNames.contains(name.toUpper()); ++number)
            name = realName(document) + '_' + QString::number(number);
        m_memberNames += name.toUpper();
        const QString base = copyForPackage(document, name), own = base + fnSafeTrim(document.EXT);
        // A virus scanner may take a new copy away, now or until it is packed.
        if (!files::exists(own)) throw Failure("File not found: " + own, failures::fileNotFound);
        m_members[base] = files::set(base);
        member = base;
    });
    return m_files[variant] = member;
}

QString Attachments::copyForPackage(const DocRecord& document, const QString& name) {
    const QString own = fnSafeTrim(document.FILEDESC), base = newPlace(name);
    waits::inBackground([&] { files::copySet(own, base); });
    const QString extension = fnSafeTrim(document.EXT);
    if (!m_wholeSet && !DeleteMarkupFiles(base, extension))
        throw Failure("Its markups could not be kept out of the package");
    // The extensions of people who have left the office are on no list.
    const bool isPlotEarlier = plotOf(base + extension).isEarlier;
    const auto isLeftOut = [&](const QString& file) {
        return staysAtHome(file) || (!m_wholeSet && drawing::isMarkupFile(file)) ||
               (values::same(GetExtension(file), u".PDF") && (isPlotEarlier || !mayGo(document, file)));
    };
    const QStringList copies = files::set(base), twins = files::spareTwins(copies, base + extension);
    for (const QString& file : copies)
        if (twins.contains(file) || (!values::same(GetExtension(file), extension) && isLeftOut(file)))
            files::remove(file);
    leaveOutOthersBeside(base + extension);
    writeSideFile(document, base);
    return base;
}

void Attachments::leaveOutOthersBeside(const QString& copy) {
    const auto mayGoToo = [](std::optional<bool>& answer, const QString& what, const QString& file) {
        if (!answer)
            answer = ask::confirmed("Some of these documents have " + what + " beside them, such as " +
                                        GetFileNameOfPath(file) + ".\r\n\r\nSend those, too ?",
                                    ask::Icon::Question, ask::productName, 2);
        return *answer;
    };
    for (const QString& file : files::set(RemoveExtension(copy))) {
        if (values::same(file, copy)) continue;
        const bool isLeftOut = isEarlierExport(file, copy)
                                   ? !mayGoToo(m_withEarlier, "outdated exports", file)
                                   : isOfficeText(file) && !mayGoToo(m_withPapers, "other papers", file);
        if (isLeftOut) files::remove(file);
    }
}

bool Attachments::mayGo(const DocRecord& document, const QString& plot) {
    if (m_wholeSet || m_withRemarks == true || !hasRemarks(plot, Stamps::DontCount)) return true;
    if (!m_withRemarks) m_withRemarks = remarksMayGo(document);
    return *m_withRemarks;
}

void Attachments::writeSideFile(DocRecord document, const QString& base) const {
    if (!m_wholeSet) document.NOTES.clear();  // what colleagues remark stays at home, like markups
    WriteTitleFile(document, TitleForm::Plain, base + ".V_I");
}

QString Attachments::copyOf(const QString& path) {
    const QString copy = newPlace(GetFileNameOfPath(path));
    files::copy(path, copy);
    return copy;
}

QString Attachments::package(const QString& name, const QStringList& members) {
    QStringList paths;
    for (const QString& member : members) paths += m_members[member];
    const QString archive = newPlace(name + ".VZP");
    waits::inBackground([&] { zips::pack(paths, archive, {}); });
    return archive;
}

QString Attachments::make(const DocRecord& document, const QString& format, const QString& compression) {
    const QString original = fileToSend(fnSafeTrim(document.DWGFILE)),
                  sideFile = fnSafeTrim(document.FILEDESC) + ".V_I";
    const QString name = realName(document), plot = plotInPlaceOf(original, format);
    const bool isPackage = compression == u"VMPACKAGE";
    if (compression == u"VZP2") throw Failure("VZP Not supported in this version");
    if (isPackage && asItIs(format))
        return through(compression, copyForPackage(document, name) + fnSafeTrim(document.EXT), name, true);

    // The side file of an earlier package would be packed with the whole set.
    if (!values::same(sideFile, original) && files::exists(sideFile))
        quietly([&] { files::remove(sideFile); });
    const auto copied = [&](const QString& file, const QString& extension) {
        const QString copy = newPlace(name + extension);
        transferOrThrow({.steps = {{file, copy}}});
        return copy;
    };
    const auto copiedSet = [&] {
        const QString base = newPlace(name);
        waits::inBackground([&] { files::copySet(fnSafeTrim(document.FILEDESC), base); });
        return base + fnSafeTrim(document.EXT);
    };
    // Inside an archive, too, it has the number that it has now, under which it comes back.
    const auto renamed = [&] {
        if (!m_wholeSet) return copied(original, fnSafeTrim(document.EXT));
        const QString copy = copiedSet();
        leaveOutOthersBeside(copy);
        return copy;
    };
    QString source = original;
    if (asItIs(format)) {
        if (!asItIs(compression)) source = renamed();
    } else if (!plot.isEmpty()) {
        source = copied(plot, ".PDF");
        if (plot != original && !mayGo(document, source)) throw Failure("Somebody has written into its .PDF");
    } else {
        // A converter follows links, which a colleague may put in the document's place meanwhile. It may need
        // what lies beside the document, such as the place of a scanned map.
        source = through(format, copiedSet(), name, false);
    }
    if (isPackage) {  // with nothing else of the drawing, which he isn't to have
        DocRecord sent = document;
        sent.EXT = GetExtension(source);
        writeSideFile(sent, RemoveExtension(source));
    }
    if (!asItIs(compression)) return through(compression, source, name, m_wholeSet || isPackage);
    return asItIs(format) ? copied(original, fnSafeTrim(document.EXT)) : source;
}

QString Attachments::through(const QString& utility, const QString& source, const QString& name,
                             bool wholeSet) {
    // A recipient's preferences name it, which anybody at the office can write.
    if (readUtility(utility) && !mayConvert(utility, GetExtension(source)))
        throw Failure("It was not given to " + utility);
    const MadeFile made =
        CompressFile(source, name, utility, wholeSet ? Packing::WholeSet : Packing::OneFile);
    if (!made) throw Failure(made.error);
    const QString place = newPlace(GetFileNameOfPath(made.file));
    transferOrThrow({.steps = {{made.file, place}}, .move = true});
    return place;
}

QString Attachments::newPlace(const QString& fileName) {
    // One that an earlier run couldn't clear is passed over.
    QString folder;
    do folder = m_folder + '\\' + QString::number(++m_places);
    while (files::folderExists(folder));
    files::createFolder(folder);
    return folder + '\\' + files::cleanName(fileName);
}
