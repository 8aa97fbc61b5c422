#include "lifecycle/create/arriving_files.h"

#include <QRegularExpression>
#include <utility>

#include "docfiles/arrival.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/incoming_files.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/namesakes.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/untold_revisions.h"
#include "platform/ask/ask.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/like_text.h"
#include "register/read.h"
#include "register/references.h"
#include "viewer/file_settings.h"

namespace {

constexpr std::array registers = {"MAIN", "ARCH", "SCAN"};

QStringList chosenFiles, keptApart;

/// Somebody has chosen a file. What comes with it is its sender's choice, and may not be another file of this
/// computer. The office's own base documents may be links.
void refuseLinkAway(const QString& file) {
    const QString office = fnAddBackslash(glb_strCentralPath.trimmed());
    if (!file.startsWith(office, Qt::CaseInsensitive) && !files::leadsInto(SplitPath(file).folder, file))
        throw Failure(file + " is a link to another folder. Put the file itself there, or delete it.");
}

/// As the copy will have it. No name ends in a blank there.
QString extensionOf(const QString& path) {
    return fnSafeTrim(GetExtension(path));
}

/// Clients and offices give their people the same extensions for markups. What one of them sends joins what
/// another one, or a colleague, has drawn here, and may still be drawing. Nothing unless both are markups
/// that can be read; False when one that was here has changed.
std::optional<bool> joinMarkups(const ArrivingFile& arriving, const DocRecord& document) {
    if (!drawing::isMarkupFile(arriving.source)) return {};
    try {
        drawing::MarkupFile sent(arriving.source, GetExtension(arriving.source).mid(1));
        sent.read();
        return drawing::MarkupFile(fnSafeTrim(document.DWGFILE), arriving.extension.mid(1))
            .join(sent.markups());
    } catch (const Failure&) {
        return {};
    }
}

/// How a drawing is measured here, and to which of our documents it refers. Nobody would see what a sender
/// says of that, and those documents could be sent to him.
bool isForUsToSay(const QString& file) {
    return isViewerSettings(file) || isReferenceList(file);
}

/// The .PDF of a drawing, or the drawing of a .PDF.
bool isOtherForm(const DocRecord& document, const DocRecord& incoming) {
    const QString type = GetExtension(incoming.SEEDFILE), ours = fnSafeTrim(document.EXT), plot = ".PDF";
    const bool showsTheSame =
        values::same(type, plot) ? isPlotted(ours) : values::same(ours, plot) && isPlotted(type);
    return showsTheSame && mayShowRevision(incoming, document);
}

/// Remarks are never lost because somebody has tidied up a list.
bool isKeptApart(const QString& file) {
    return keptApart.contains(file, Qt::CaseInsensitive) && !drawing::isMarkupFile(file);
}

/// What lies beside one is the office's own, such as the notes to which each drawing refers.
bool isBlankSheet(const QString& path) {
    return path.startsWith(fnAddBackslash(glb_strCentralPath.trimmed()) + "BORDERS\\", Qt::CaseInsensitive);
}

/// A person's own, perhaps, which nobody else is to read.
bool isOnlyNamedAlike(const QString& path, const QString& beside) {
    return !comesUnchosen(path, beside) && !isAmongChosen(beside) && !isBlankSheet(path) &&
           !isFileOfOurs(RemoveExtension(path));
}

/// What people read by itself.
bool isPaper(const QString& path) {
    static const QRegularExpression others(R"(\.(PDF|TXT|CSV|JPE?G|PNG|GIF|BMP|TIFF?|HEIC|EML|MSG)$)",
                                           QRegularExpression::CaseInsensitiveOption);
    return isOfficeText(path) || path.contains(others);
}

}  // namespace

ChosenFiles::ChosenFiles(const QStringList& files, const QStringList& apart)
    : m_chosenBefore(std::exchange(chosenFiles, files)), m_apartBefore(std::exchange(keptApart, apart)) {}

ChosenFiles::~ChosenFiles() {
    chosenFiles = m_chosenBefore;
    keptApart = m_apartBefore;
}

bool isAmongChosen(const QString& file) {
    return chosenFiles.contains(file, Qt::CaseInsensitive);
}

bool comesUnchosen(const QString& chosen, const QString& beside) {
    const bool isUnpacked =
        chosen.startsWith(fnAddBackslash(glb_strLocalPath.trimmed()) + "TEMP\\", Qt::CaseInsensitive);
    const bool isItsPlot = isPlotted(chosen) && values::same(GetExtension(beside), u".PDF");
    return isUnpacked || isItsPlot || !isPaper(chosen) || !isPaper(beside);
}

bool isFileOfOurs(const QString& base) {
    return std::ranges::any_of(registers, [&](const char* source) {
        return !errLoadExistNewMainValues("DWGNO", source, "[FILEDESC] = ?", {base.trimmed()}).isEmpty();
    });
}

bool isReachedAsOurs(const QString& path) {
    const QString base = RemoveExtension(files::usualPath(path));
    const auto isThere = [&](const QString& place) { return values::same(files::usualPath(place), base); };
    return files::exists(path) && std::ranges::any_of(registers, [&](const char* source) {
               return std::ranges::any_of(
                   errLoadExistNewMainValues("FILEDESC", source, "[FILEDESC] LIKE ?",
                                             {'%' + likeText(GetFileNameOfPath(base))}),
                   isThere);
           });
}

QList<ArrivingFile> filesArrivingWith(const QString& path, const QString& otherwise) {
    const QString own = extensionOf(path), sideFile = ".V_I", base = RemoveExtension(path);
    if (GetExtension(path).isEmpty()) return {{path, otherwise}};
    // Nothing is found by it, and the document would have no file.
    if (GetFileNameOfPath(base).isEmpty())
        throw Failure("This file has a type, but no name before it. Rename it, and take it in then: " + path);
    // It would stay behind, or be replaced, wherever the document goes.
    if (values::same(own, sideFile))
        throw Failure("A " + sideFile + " file describes a document and can't be one: " + path);
    QList<ArrivingFile> arriving;
    // Some machines have several files of one name in other letters: only one can have its place. Of the
    // document's own type that is the chosen one.
    QSet<QString> taken = {sideFile};
    const QStringList members = files::set(base);
    if (members.size() > mostBeside)
        throw Failure("There are too many files of the name " + base +
                      ". Put the document alone into another folder, and take it in from there.");
    for (const QString& member : members) {
        const QString extension = extensionOf(member);
        const bool isChosen = values::same(extension, own);
        if (taken.contains(extension.toUpper()) || (!isChosen && extension.size() < 2)) continue;
        if (!isChosen && isPackage(member)) continue;  // what it holds is documents of their own
        if (!isChosen && (isMissingPlot(member) || isKeptApart(member) || isOnlyNamedAlike(path, member)))
            continue;
        if (!isChosen && isForUsToSay(member) && !isBlankSheet(path) && !isFileOfOurs(base)) continue;
        taken += extension.toUpper();
        if (!isChosen) refuseLinkAway(member);
        arriving.append({isChosen ? path : member, extension});
    }
    const auto numberOf = [](const QString& file) { return drawingNamed(GetFileNameOfPath(file)).number; };
    for (const QString& sheet : firstSheets)
        if (const QString plot = base + sheet + ".pdf"; !taken.contains(".PDF") && files::exists(plot) &&
                                                        !isMissingPlot(plot) && !isKeptApart(plot) &&
                                                        numberOf(plot) == numberOf(path)) {
            taken += ".PDF";
            refuseLinkAway(plot);
            arriving.append({plot, ".pdf"});
        }
    return arriving;
}

QList<ArrivingFile> filesToBeginWith(const QString& path, const QString& otherwise) {
    QList<ArrivingFile> arriving = filesArrivingWith(path, otherwise);
    const QString base = RemoveExtension(path), own = extensionOf(path);
    const QStringList markups = markupExtsBeside(base, own);
    const auto stays = [&](const ArrivingFile& one) {
        return !values::same(one.extension, own) &&
               (markups.contains(one.extension.mid(1), Qt::CaseInsensitive) ||
                one.extension.startsWith(".PDF", Qt::CaseInsensitive));
    };
    if (std::ranges::any_of(arriving, stays) && isFileOfOurs(base)) arriving.removeIf(stays);
    return arriving;
}

void markEarlierFiles(QList<ArrivingFile>& arriving, const QString& type, const DocRecord& before) {
    // One that comes as a type that the document hasn't had yet may be the same revision, which its sender
    // has sent once more with that. What lies where ours was taken from has only stayed there.
    const QString ours = fnSafeTrim(before.FILEDESC) + type,
                  place = SplitPath(fnSafeTrim(before.SEEDFILE)).folder;
    const auto hasStayed = [&](const ArrivingFile& one) {  // of a long path, the register has the end
        return !place.isEmpty() && SplitPath(one.source).folder.endsWith(place, Qt::CaseInsensitive);
    };
    if (!files::exists(ours) && !files::exists(ours + '~') && std::ranges::none_of(arriving, hasStayed))
        return;
    const auto isOwn = [&](const ArrivingFile& one) { return values::same(one.extension, type); };
    const auto isEarlier = [&](const ArrivingFile& one) { return hasBeside(before, one.source); };
    // "Tender.xlsx" beside "Tender.docx" may be as it was.
    const auto isPlot = [](const QString& extension) { return values::same(extension, u".PDF"); };
    const auto showsTheSame = [&](const ArrivingFile& one) {
        return isPlot(type) ? isPlotted(one.extension) : isPlot(one.extension);
    };
    if (std::ranges::any_of(arriving, [&](const auto& one) { return isOwn(one) && isEarlier(one); })) return;
    arriving.removeIf([](const ArrivingFile& one) { return one.extension.endsWith('~'); });
    for (ArrivingFile& one : arriving)
        if (showsTheSame(one) && isEarlier(one)) one.extension += '~';
}

bool mayBeOtherTypeOf(const DocRecord& document, const DocRecord& incoming) {
    return isOtherForm(document, incoming) &&
           !files::exists(fnSafeTrim(document.FILEDESC) + GetExtension(incoming.SEEDFILE));
}

bool isOtherTypeOf(const DocRecord& document, const DocRecord& incoming) {
    // "PS-200_A Datasheet.pdf" is no plot of PS-200_A.dwg.
    const auto nameOf = [](const DocRecord& one) {
        return GetFileNameOfPath(baseOnArrival(fnSafeTrim(one.SEEDFILE)));
    };
    return values::same(nameOf(document), nameOf(incoming)) && mayBeOtherTypeOf(document, incoming);
}

bool staysBeside(const DocRecord& document, const DocRecord& incoming) {
    const QString there = fnSafeTrim(document.FILEDESC) + GetExtension(incoming.SEEDFILE);
    // What was sent for comment may have been corrected before it was issued.
    const bool isSameState = isIssued(document) == isIssued(incoming) && !tellsNoRevision(incoming);
    // No plot shows what was drawn on a later day. Everybody would see it in the corrected drawing's place.
    const auto dayOf = [](const QString& file) { return files::modified(file).date(); };
    const bool isEarlierPlot = values::same(fnSafeTrim(document.EXT), u".PDF") &&
                               dayOf(fnSafeTrim(document.DWGFILE)) < dayOf(incoming.SEEDFILE);
    return isOtherForm(document, incoming) &&
           (isCopyOf(incoming.SEEDFILE, there) ||
            (isSameState && !isEarlierPlot && isOtherTypeOf(document, incoming)));
}

bool mayBeOursReturned(const QString& file, const DocRecord& document) {
    // Whoever prints one of ours, or scans it, names it by its title block.
    const QString name = nameOnArrival(file);
    const auto isNamed = [&](const QString& sentAs) {
        return !sentAs.isEmpty() && name.startsWith(sentAs, Qt::CaseInsensitive);
    };
    const bool isOurs =
        fnSafeTrim(document.DSIZE) != importedBase || isNamed(fnSafeTrim(document.DRGNO)) ||
        isNamed(MakeRealFileName({}, document.DWGNO, document.SHEETNO, document.REVDESCRIPTION));
    return isOurs &&
           std::ranges::any_of(LoadDistributionList(GetDocKey(document)), &DistributionItem::Actioned);
}

bool isWorthTelling(const QString& beside) {
    return !values::same(GetExtension(beside), u".V_I") && !isForUsToSay(beside) && !isPackage(beside);
}

QString noteOnWrapping(const QString& file) {
    static const QStringList archives = {".ZIP", ".ZIPX", ".7Z", ".RAR"}, mails = {".EML", ".MSG"};
    const QString type = GetExtension(file);
    if (archives.contains(type, Qt::CaseInsensitive))
        return "It stays packed. If it holds drawings, unpack it, and select them instead";
    if (mails.contains(type, Qt::CaseInsensitive))
        return "It is a whole mail. If drawings are attached, save them, and select them instead";
    return {};
}

QStringList companionsOf(const QString& file) {
    QStringList names;
    // Why some can't come is told when they are to.
    quietly([&] {
        for (const ArrivingFile& one : filesArrivingWith(file))
            if (one.source != file && isWorthTelling(one.source)) names += nameToShow(one.source);
    });
    constexpr qsizetype mostNames = 10;  // a window has room for
    if (const qsizetype more = names.size() - mostNames; more > 0)
        names = names.first(mostNames) << QString("%1 more").arg(more);
    return names;
}

namespace {

void copy(const QList<ArrivingFile>& arriving, const QString& base) {
    QList<files::Step> steps;
    for (const ArrivingFile& one : arriving) steps.append({one.source, base + one.extension});
    transferOrThrow({.steps = steps, .isFromOutside = true});
}

/// Why its .PDF stays away from a drawing, or from remarks. Nobody else would know that it has come with one,
/// which may go with its package.
QStringList notesOnMissingPlots(const QList<ArrivingFile>& arriving) {
    const QString first = arriving.isEmpty() ? QString() : arriving.first().source,
                  from = RemoveExtension(first);
    const auto comes = [&](const QString& plot) {
        return std::ranges::any_of(arriving, [&](const ArrivingFile& one) { return one.source == plot; });
    };
    QStringList notes;
    for (const QString& plot : first.isEmpty() ? QStringList() : files::set(from))
        if (!comes(plot) && isMissingPlot(plot))
            notes += nameToShow(first) + " comes without " + nameToShow(plot) + ". " + whyNotArrived(plot);
    return notes.isEmpty() || isFileOfOurs(from) ? QStringList() : notes;
}

/// Copies them as one step. Gives what the person must be told of those that were there.
QStringList replace(const QList<ArrivingFile>& arriving, const DocRecord& document) {
    const QString base = fnSafeTrim(document.FILEDESC);
    QList<ArrivingFile> toCopy;
    QStringList kept;
    for (const ArrivingFile& one : arriving) {
        toCopy.append(one);
        const QString there = base + one.extension;
        const bool isEarlier = there.endsWith('~');  // nobody looks for the one before that
        if (isEarlier || !files::exists(there) || isCopyOf(one.source, there)) continue;
        QStringList owners = markupOwners(one.extension);
        // The document's own file is what the user wants to replace. Others may be markups by outsiders.
        if (owners.isEmpty() && values::same(one.extension, fnSafeTrim(document.EXT))) continue;
        owners.removeIf([](const QString& name) { return values::same(name, glb_strUserName.trimmed()); });
        const QString place = keepInRecycle(there, document);
        const std::optional<bool> joined = joinMarkups(one, document);
        if (joined) toCopy.removeLast();
        if (joined == true) continue;
        kept += owners.isEmpty()
                    ? "The earlier " + nameToShow(there) + " of " + sheetName(document) + " is at " + place
                    : "The markups of " + owners.join(", ") + " on " + sheetName(document) +
                          " were replaced. The earlier ones are at " + place;
    }
    // If the share goes away between two of them, the next try would take a new plot for that of the old
    // drawing.
    std::ranges::stable_partition(toCopy, [&](const ArrivingFile& one) {
        return values::same(one.extension, fnSafeTrim(document.EXT));
    });
    copy(toCopy, base);
    return kept;
}

}  // namespace

void copyArriving(const QList<ArrivingFile>& arriving, const QString& base,
                  const std::optional<DocRecord>& before) {
    const QString namesakes = noteOnNamesakes(arriving, before ? fnSafeTrim(before->FILEDESC) : base);
    copy(arriving, base);
    for (const QString& note : notesOnMissingPlots(arriving)) ask::message(note, ask::Icon::Exclamation);
    if (!namesakes.isEmpty()) ask::message(namesakes, ask::Icon::Information);
}

QString copyOver(QList<ArrivingFile> arriving, const DocRecord& document) {
    const QStringList missing = notesOnMissingPlots(arriving);
    // Colleagues go on drawing while a large file is copied, so markups come last, each by itself. Where
    // there is nothing to draw on, all come as one step: after a failure, those that lack would pass for
    // erased.
    const bool isHere = files::exists(document.DWGFILE);
    QList<ArrivingFile> markups;
    arriving.removeIf([&](const ArrivingFile& one) {
        const bool isMarkup = isHere && drawing::isMarkupFile(one.source);
        if (isMarkup) markups.append(one);
        return isMarkup;
    });
    QStringList told = replace(arriving, document);
    for (const ArrivingFile& one : std::as_const(markups)) told += replace({one}, document);
    return (told + missing).join("\r\n");
}
