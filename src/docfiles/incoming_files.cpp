#include "docfiles/incoming_files.h"

#include "config/doc_value.h"
#include "docfiles/applications.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "register/made_from.h"

namespace {

QString revisionSeparator() {
    const QString path = glb_strCentralPath.trimmed() + "\\SEPARATOR.TXT";
    if (!files::exists(path)) return "/";
    files::ValueReader reader(path);
    const QString separator = reader.atEnd() ? QString() : reader.next();
    return separator.isEmpty() ? "/" : separator;
}

/// Drawings such as E-02, 1234-E-02 and 1234-A1, the data sheet of "Valve V-12", and minutes of 2026-12-08:
/// others that are named alike are no revisions of them.
bool endsInItsNumber(const QString& name) {
    static const QRegularExpression discipline("((^|[-_] *)(?!REV)\\p{L}+| \\p{L}{1,2}) *[-_] *\\d+$"),
        sheet("^(\\p{L}+|\\d+)[-_](?![PCT])[A-Z]\\d$"),
        day("20[1-4]\\d-[01]\\d-[0-3]\\d$| 20[1-4]\\d-[01]\\d$");
    return discipline.match(name).hasMatch() || sheet.match(name).hasMatch() || day.match(name).hasMatch();
}

/// Senders number in their own ways, and no two drawings may get one number: what is too long for a sheet or
/// a revision belongs to it.
ParsedFileName drawingNamed(const QString& fileName) {
    static const QRegularExpression spelt("[-_ ]+REV(ISION)?[-_ ]*([A-Z]{1,2}|[A-Z]?\\d{1,2})$"),
        purpose("^(.+[-_].*\\d{3})[-_][ABDS]\\d(?=[-_][PCT]\\d\\d$)"), breaks(" *[-_] *"),
        stage("^[PCT]\\d\\d$"), sentByUs("_\\d\\d?_[A-Z]\\d\\d$");
    QString name = fileName.toUpper();
    const bool isPlain = endsInItsNumber(name);
    // What a revision may be used for, S2 for example, changes with it.
    name.replace(spelt, "_\\2").replace(purpose, "\\1");
    const QStringList parts = name.split(breaks);
    const QString legend = parts.last();
    // P01 and C02 are revisions; A01 and S02 are an architect's and an engineer's drawings.
    const bool isStaged = stage.match(legend).hasMatch() || sentByUs.match(name).hasMatch();
    if (parts.size() > 1 && (isPlain || (legend.size() > 2 && !isStaged)))
        return {name + revisionSeparator() + 'A', "01", "A"};

    const bool hasSheet = parts.size() > 2 && parts[parts.size() - 2].size() <= 2;
    if (parts.size() < 2 || (!isStaged && (hasSheet || parts.size() == 2))) return ParseDocFileName(name);
    const QString sheet = hasSheet ? parts[parts.size() - 2] : "01";
    const qsizetype end = name.lastIndexOf(breaks),
                    before = hasSheet ? name.lastIndexOf(breaks, end - 1) : end;
    return {name.left(before) + revisionSeparator() + legend, sheet, legend};
}

void takeFromName(DocRecord& record, const QString& fileName) {
    if (fileName.isEmpty()) ask::message("Short filename missing");
    // What browsers and file managers add to a name that is there already would be taken for a revision.
    static const QRegularExpression copied(R"((\s+(\(\d+\)|- copy))+$)",
                                           QRegularExpression::CaseInsensitiveOption);
    const ParsedFileName parsed = drawingNamed(nameBeforeDots(fileName).remove(copied).trimmed());
    record.DWGNO = parsed.number;
    record.SHEETNO = parsed.sheet.isEmpty() ? "01" : parsed.sheet;
    record.REVDESCRIPTION = parsed.revision.isEmpty() ? "1" : parsed.revision;
}

/// What a sender may say of a document: the fields that a plain title file has. The rest is ours to decide.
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
    return member && members.contains(member->name);
}

/// Some names have the revision twice ("X100-B_01_B", "X100B-01-B"); "X101" and "DELTA" only look like it.
bool endsInRevision(const QString& number, const QString& revision) {
    if (revision.isEmpty() || !number.endsWith(revision) || number == revision) return false;
    const QChar before = number[number.size() - revision.size() - 1];
    return !before.isLetterOrNumber() || before.isDigit() != revision.front().isDigit();
}

}  // namespace

DocRecord PrepareImportRec(const QString& path) {
    const QString file = isPackage(path) ? UnpackPackage(path) : unpackedIfSentAsZip(path);
    if (file.isEmpty()) return {.SEEDFILE = path};
    DocRecord record = FillImportRec(file, SplitPathUpper(file).file);
    if (record.TITLE == file) record.TITLE = legibleName(RemoveExtension(GetFileNameOfPath(file)));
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

ParsedFileName ParseDocFileName(const QString& name) {
    static const QRegularExpression breaks("[-_]");
    const QString text = fnSafeTrim(name).toUpper();
    const qsizetype last = text.lastIndexOf(breaks);
    if (last < 0) return {};
    const qsizetype before = text.left(last).lastIndexOf(breaks);

    QString number = before < 0 ? text.left(last + 1) : text.left(before);
    QString sheet = before < 0 ? "1" : text.mid(before + 1, last - before - 1);
    QString revision = text.mid(last + 1);
    if (revision.size() > 2)
        revision = "A";
    else if (endsInRevision(number, revision))
        number.chop(revision.size());
    if (sheet.size() > 2) sheet = "01";
    if (number.endsWith('-') || number.endsWith('_')) number.chop(1);
    return {number + revisionSeparator() + revision, sheet, revision};
}

QString nameBeforeDots(const QString& fileName) {
    static const QRegularExpression listNumber(R"(^(\d+\.)*[^.]*)");
    return listNumber.match(RemoveExtension(fileName)).captured();
}

QString legibleName(const QString& fileName) {
    static const QRegularExpression breaks("[\\r\\n\\t]+");
    return withoutHidden(fileName).replace(breaks, " ");
}

bool mayTakeLinks(const QStringList& links) {
    QStringList names;
    for (const QString& link : links) names.append(legibleName(GetFileNameOfPath(link)));
    return !links.isEmpty() && ask::confirmed("These are links to other folders:\r\n" + names.join("\r\n") +
                                                  "\r\nTake in the files that they lead to ?",
                                              ask::Icon::Question, ask::productName, 2);
}

QStringList sideFileLines(const QString& path) {
    constexpr qint64 most = 4 << 20;
    if (files::size(path) > most) throw Failure("The file is too large to describe a document: " + path);
    return files::readLines(path);
}

void ReadDiFile(const QString& path, DocRecord& record, QStringList* unread) {
    if (!files::exists(path)) return;
    constexpr qsizetype longestValue = 50'000;  // a field would take minutes to show millions
    QStringList lines, strange;
    const QString name = GetFileNameOfPath(path);
    if (!quietly([&] { lines = sideFileLines(path); })) strange.append(name);
    for (qsizetype at = 1; at < lines.size(); at += 2) {
        const QString key = lines[at].trimmed(), value = lines.value(at + 1);
        if (!isSendersToSay(key)) continue;
        if (at + 1 == lines.size() || value.size() > longestValue ||
            !quietly([&] { putDocValue(record, key, value); }))
            strange.append(name + ": " + key + ' ' + withoutHidden(value.left(60)));
    }
    if (unread)
        *unread += strange;
    else
        tellUnread(strange);
}

void tellUnread(const QStringList& unread) {
    if (!unread.isEmpty())
        ask::message("Import file has an unexpected value\r\n" + unread.join("\r\n"), ask::Icon::Exclamation);
}
