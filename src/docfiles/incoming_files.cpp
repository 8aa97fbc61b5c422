#include "docfiles/incoming_files.h"

#include "config/condition.h"
#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/applications.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/drawing/formats.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "register/document_marks.h"
#include "register/made_from.h"
#include "register/read.h"
#include "startup/access_rights.h"

namespace {

void takeFromName(DocRecord& record, const QString& fileName) {
    if (fileName.isEmpty()) ask::message("Short filename missing");
    const ParsedFileName parsed = drawingNamed(fileName);
    record.DWGNO = parsed.number;
    record.SHEETNO = parsed.sheet.isEmpty() ? "01" : parsed.sheet;
    record.REVDESCRIPTION = parsed.revision.isEmpty() ? "1" : parsed.revision;
}

/// Of files of one name the drawing is the document, the one that it was drawn as before its exports, and
/// then its model: a letter says what has changed there.
const QStringList drawingTypes{".RVT", ".PLN", ".VWX", ".VSD", ".VSDX", ".IDW", ".SLDDRW", ".DGN",   ".DWG",
                               ".DXF", ".IFC", ".SKP", ".3DM", ".IPT",  ".IAM", ".SLDPRT", ".SLDASM"};

qsizetype rankOfDrawing(const QString& path) {
    return drawingTypes.indexOf(GetExtension(path).toUpper());
}

/// How far a file is from being the document, among those of its name: people go on with "Costs.xlsx", which
/// "Costs.pdf" only shows. "Map.tfw" has six figures, which say where "Map.tif" lies.
qsizetype distance(const QString& path) {
    // One that no program here opens is nobody's to go on with.
    const qsizetype types = drawingTypes.size();
    if (const qsizetype rank = rankOfDrawing(path); rank >= 0)
        return rank - 1 - 2 * types + (GetAppNameForExt(GetExtension(path)).isEmpty() ? types : 0);
    // Made for plotters, packed, mailed, filmed with a photograph, or lists, whatever programs there are.
    static const QRegularExpression others(R"(\.(PLT|PRN|ZIP|7Z|RAR|EML|MSG|XML|RFA|MOV|MP4)$)",
                                           QRegularExpression::CaseInsensitiveOption);
    const QList<drawing::Format>& formats = drawing::formats();
    const QString extension = GetExtension(path);
    const auto reader = std::ranges::find_if(formats, [&](const drawing::Format& one) {
        return one.extensions.contains(extension, Qt::CaseInsensitive);
    });
    const bool isWorkedOn = isPlotted(path) || (reader == formats.end() && !path.contains(others) &&
                                                !GetAppNameForExt(extension).isEmpty());
    return isWorkedOn                                 ? -1
           : reader == formats.end() || reader->vague ? formats.size()
                                                      : reader - formats.begin();
}

/// Where the register has this drawing as a file of that type, its next revision is one, too.
bool hasTypeOfOurs(const QString& path) {
    const ParsedFileName named = drawingNamed(GetFileNameOfPath(path));
    const QString drawing = withoutLegend(named.number, named.revision);
    if (drawing.isEmpty()) return false;
    const BorrowedTable documents("NEWMAIN", "MAIN");
    const Condition ours = columnBeginsWith("DWGNO", drawing) && columnIs("EXT", GetExtension(path));
    auto row = documents->read(
        "SELECT [DWGNO],[REVDESCRIPTION] FROM " + documents.quoted() + " WHERE " + ours.text, ours.values);
    while (row.next())  // longer numbers begin alike
        if (values::same(withoutLegend(row.text(0).trimmed(), row.text(1).trimmed()), drawing)) return true;
    return false;
}

/// Files of one name change places with each other only.
void putCompanionsBehind(QStringList& paths) {
    QHash<QString, QList<qsizetype>> places;
    for (qsizetype at = 0; at < paths.size(); ++at) places[RemoveExtension(paths.at(at)).toUpper()] += at;
    for (const QList<qsizetype>& own : std::as_const(places)) {
        if (own.size() == 1) continue;
        QList<std::pair<qsizetype, QString>> files;
        for (const qsizetype at : own) files.append({distance(paths.at(at)), paths.at(at)});
        // Ours may be the .PDF of a drawing that hasn't come itself before.
        const bool isDrawn =
            std::ranges::any_of(files, [](const auto& one) { return rankOfDrawing(one.second) >= 0; });
        const auto mayBeIt = [&](const auto& one) { return !isDrawn || isPlotted(one.second); };
        constexpr qsizetype ahead = 100;
        if (std::ranges::count_if(files, mayBeIt) > 1)
            for (auto& one : files)
                quietly([&] { one.first -= mayBeIt(one) && hasTypeOfOurs(one.second) ? ahead : 0; });
        std::ranges::stable_sort(files, {}, [](const auto& one) { return one.first; });
        for (qsizetype i = 0; i < own.size(); ++i) paths[own[i]] = files[i].second;
    }
}

/// Whether a file is named as one of these, with something added, and has no other number: "A-101_B (1).pdf",
/// "A-101_B-Layout1.pdf" and "A-101_B Datasheet.pdf" beside "A-101_B.dwg".
bool isNamedAfter(const QSet<QString>& drawings, const QString& path) {
    static const QRegularExpression sign("[-_ (]");
    const auto [folder, name] = SplitPath(path);
    const auto isThere = [&](const QString& base) { return drawings.contains((folder + base).toUpper()); };
    if (const QString original = nameBeforeCopying(name); original != name)
        if (isThere(RemoveExtension(original))) return true;
    const auto isAlsoOf = [&](const QString& start) {
        const QString number = drawingNamed(name).number;
        return !number.isEmpty() && drawingNamed(start + ".PDF").number == number;
    };
    const QString base = RemoveExtension(name);
    for (qsizetype at = base.indexOf(sign, 1); at > 0; at = base.indexOf(sign, at + 1))
        if (const QString start = base.first(at); isThere(start) && isAlsoOf(start)) return true;
    return false;
}

/// What a sender may say of a document: the fields that a plain title file has. The rest is ours to decide,
/// and so is whose application it belongs to.
bool isSendersToSay(const QString& key) {
    static const QSet<QStringView> members = {
        u"TITLE",    u"PROJECT", u"DRGTYPE", u"DSIZE",           u"REV",
        u"APP",      u"EXT",     u"DATE",    u"ISSUEBY",         u"TIMETAKEN",
        u"NOTES",    u"VMUSER1", u"VMUSER2", u"VMUSER3",         u"VMUSER4",
        u"VMUSER5",  u"VMUSER6", u"VMUSER7", u"VMUSER8",         u"VMUSER9",
        u"VMUSER10", u"PARTNO",  u"SCALE",   u"DRGNO",           u"IREV",
        u"CUSTOMER", u"SHEETNO", u"DWGNO",   u"DRAWINGREGISTER", u"REVDESCRIPTION",
        u"DRAWNBY",  u"ISSUE",   u"ISSDATE"};
    const DocField* member = memberOfField(key);
    return member && members.contains(member->name) && member != memberOfField(glb_strSubIDField.trimmed()) &&
           member != memberOfField(glb_strBcIDField.trimmed());
}

/// Each office numbers its parts itself: this would become the drawing of another one here, which may have
/// none yet, or be numbered later.
bool mayBeOtherPart(const DocRecord& incoming) {
    const QString part = fnSafeTrim(incoming.PARTNO);
    if (part.isEmpty()) return false;
    const DocKey key = FindDocByPartNo(part);
    if (const auto ours =
            key.DWGNO.isEmpty() ? std::nullopt : findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE))
        return !formsOfSheet(ours->SHEETNO.trimmed()).contains(fnSafeTrim(incoming.SHEETNO)) ||
               !values::same(withoutLegend(ours->DWGNO, ours->REVDESCRIPTION),
                             withoutLegend(incoming.DWGNO, incoming.REVDESCRIPTION));
    bool isOther = false;
    if (glb_ServerSettings.PartsEnabled)
        quietly([&] {
            const BorrowedTable parts("PARTS", "PARTSDB");
            auto row = parts->read("SELECT [DESC] FROM " + parts.quoted() + " WHERE [PARTNO] = ?", {part});
            isOther = !row.next() || !values::same(row.text(0).trimmed(), fnSafeTrim(incoming.TITLE));
        });
    return isOther;
}

}  // namespace

void leaveOthersPart(DocRecord& received) {
    if (mayBeOtherPart(received)) received.PARTNO.clear();
}

DocRecord PrepareImportRec(const QString& path) {
    const QString file = isPackage(path) ? UnpackPackage(path) : unpackedIfSentAsZip(path);
    if (file.isEmpty()) return {.SEEDFILE = path};
    DocRecord record = FillImportRec(file, GetFileNameOfPath(file));
    if (record.TITLE == file)
        record.TITLE = RemoveExtension(nameWithoutRevision(legibleName(GetFileNameOfPath(file))));
    return record;
}

DocRecord FillImportRec(const QString& path, const QString& fileName, bool mayHaveSideFile,
                        QStringList* unread) {
    DocRecord record;
    if (path.isEmpty()) return record;
    if (mayHaveSideFile) {
        ReadDiFile(RemoveExtension(path) + ".V_I", record, unread);
        record = madeFrom(record, MadeAs::Received);
    }
    // Which file is taken in is not for the sender to say.
    record.SEEDFILE = path;
    for (QDateTime* date : {&record.DATE, &record.ISSDATE})
        if (values::isUnset(*date)) *date = files::modified(path);
    constexpr qint16 highestCount = 9999;  // which leaves room for the revisions that follow
    record.REV = std::clamp<qint16>(record.REV, 1, highestCount);
    record.IREV = std::clamp<qint16>(record.IREV, 0, highestCount);
    record.ONLINE = "[ONLINE]";
    record.USE = "NO";
    if (fnSafeTrim(record.DWGNO).isEmpty()) takeFromName(record, legibleName(fileName));

    const QString extension = GetExtension(path);
    record.EXT = extension.isEmpty() ? ".UKN" : extension;
    record.APP = extension.isEmpty() ? QString() : GetAppNameForExt(extension);
    if (record.APP.isEmpty()) record.APP = "[INTERNAL]";
    if (fnSafeTrim(record.TITLE).isEmpty()) record.TITLE = path;
    return record;
}

QString legibleName(const QString& fileName) {
    static const QRegularExpression breaks("[\\r\\n\\t]+|%20");
    return withoutHidden(fileName).replace(breaks, " ");
}

QString nameToShow(const QString& path) {
    return legibleName(GetFileNameOfPath(path));
}

bool isOfficeText(const QString& path) {
    static const QRegularExpression texts(R"(\.(DOC[XM]?|XLS[XMB]?|PPT[XM]?|RTF|OD[TSPG]|MPP|PUB)$)",
                                          QRegularExpression::CaseInsensitiveOption);
    return path.contains(texts);
}

bool isPlotted(const QString& path) {
    return rankOfDrawing(path) >= 0 || isOfficeText(path);
}

QString baseOnArrival(const QString& path) {
    const QString base = RemoveExtension(path);
    if (values::same(GetExtension(path), u".PDF"))
        for (const QString& sheet : firstSheets)
            if (base.endsWith(sheet, Qt::CaseInsensitive)) return base.chopped(sheet.size());
    return base;
}

void putDocumentsFirst(QStringList& paths) {
    const auto baseName = [](const QString& path) { return RemoveExtension(path).toUpper(); };
    QSet<QString> drawings;
    for (const QString& path : std::as_const(paths))
        if (!isEditorsBackup(path)) drawings.insert(baseName(path));
    paths.removeIf([&](const QString& path) {
        return isEditorsBackup(path) ? drawings.contains(baseName(path))
                                     : isSystemsOwn(GetFileNameOfPath(path));
    });
    putCompanionsBehind(paths);
    std::ranges::stable_partition(paths, [&](const QString& path) { return !isNamedAfter(drawings, path); });
    const QStringList markups = LoadRedlineExts();
    std::ranges::stable_partition(paths, [&](const QString& path) {
        // Other offices' people have extensions that aren't known here.
        return !markups.contains(GetExtension(path).mid(1), Qt::CaseInsensitive) &&
               !drawing::isMarkupFile(path);
    });
}

bool mayTakeLinks(const QStringList& links) {
    QStringList names;
    for (const QString& link : links) names.append(legibleName(GetFileNameOfPath(link)));
    return !links.isEmpty() && ask::confirmed("These are links to other folders:\r\n" + names.join("\r\n") +
                                                  "\r\nTake in the files that they lead to ?",
                                              ask::Icon::Question, ask::productName, 2);
}

QStringList sideFileLines(const QString& path, files::Letters letters) {
    constexpr qint64 most = 4 << 20;
    if (files::size(path) > most) throw Failure("The file is too large to describe a document: " + path);
    return files::readLines(path, letters);
}

void ReadDiFile(const QString& path, DocRecord& record, QStringList* unread) {
    if (!files::exists(path)) return;
    constexpr qsizetype longestValue = 50'000;  // a field would take minutes to show millions
    constexpr qsizetype mostStrange = 100;      // no description has as many fields
    QStringList lines, strange;
    const QString name = GetFileNameOfPath(path);
    // An unpacked archive may hold links to the person's own files.
    const bool isSenders = files::leadsInto(SplitPath(path).folder, path);
    if (!isSenders || !quietly([&] { lines = sideFileLines(path); })) strange.append(name);
    for (qsizetype at = 1; at < lines.size() && strange.size() < mostStrange; at += 2) {
        const QString key = lines[at].trimmed(), value = lines.value(at + 1);
        if (!isSendersToSay(key)) continue;
        if (at + 1 == lines.size() || value.size() > longestValue ||
            !quietly([&] { putDocValue(record, key, value); }))
            strange.append(name + ": " + key + ' ' + withoutHidden(value.left(60)));
    }
    // A project of ours may be called like his, and be kept from whoever would never find the file there
    // again.
    if (glb_ServerSettings.ProjectSecurity && !fnSafeTrim(record.PROJECT).isEmpty() &&
        !GetDocRights({}, {}, fnSafeTrim(record.PROJECT), glb_strUserName.trimmed()).Exist)
        record.PROJECT.clear();
    leaveOthersPart(record);
    if (unread)
        *unread += strange;
    else
        tellUnread(strange);
}

void tellUnread(const QStringList& unread) {
    if (!unread.isEmpty())
        ask::message("Import file has an unexpected value\r\n" + unread.join("\r\n"), ask::Icon::Exclamation);
}
