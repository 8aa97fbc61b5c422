#include "docfiles/session/edit_session.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/session/session_data_set.h"
#include "foundation/doc_key.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "platform/settings/registry.h"
#include "platform/values/day_begin.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/read.h"
#include "startup/state.h"

namespace {

constexpr double secondsOfDay = 24 * 60 * 60;
const QString recordName = QStringLiteral("DBREC.BIN"), stateName = QStringLiteral("SESSION.JSN");
const QString statusKey = QStringLiteral("HKEY_CURRENT_USER\\Software\\Vellumark\\Status");

/// The record has one line for each value. What has been brought in by a tool may hold line breaks.
QString quoted(QString value) {
    std::ranges::replace_if(
        value, [](QChar sign) { return sign == '\r' || sign == '\n'; }, u' ');
    return '"' + value + '"';
}

/// Values are not escaped: only the outer quotes of a line are no part of it.
QString unquoted(const QString& line) {
    const QString text = line.trimmed();
    const bool quotes = text.size() >= 2 && text.startsWith('"') && text.endsWith('"');
    return quotes ? text.mid(1, text.size() - 2).trimmed() : text;
}

QDateTime startOf(const QString& date, const QString& timeOfDay) {
    if (const QDateTime start = values::date(date); start.isValid()) return start;
    const QDateTime now = clocks::now();
    if (timeOfDay.isEmpty()) return now;
    const auto seconds = int(qRound64(values::number(timeOfDay) * secondsOfDay));
    const QDateTime today = values::at(now.date(), QTime(0, 0).addSecs(seconds));
    return today <= now ? today : today.addDays(-1);
}

QJsonObject toJson(const FileStamps& stamps) {
    QJsonObject object;
    for (const auto& [extension, stamp] : stamps.asKeyValueRange())
        object.insert(extension, QJsonArray{stamp.size, stamp.modified});
    return object;
}

FileStamps fromJson(const QJsonObject& object) {
    FileStamps stamps;
    for (const QString& extension : object.keys())
        stamps.insert(extension, {object[extension][0].toInteger(), object[extension][1].toInteger()});
    return stamps;
}

/// Whether the record shows both alike: it can't hold every letter that a name may have.
bool sameInRecord(const QString& one, const QString& other) {
    const auto held = [](const QString& text) { return files::toWindows1252(unquoted(quoted(text))); };
    return held(one) == held(other);
}

/// Whether both name one session.
bool sameSession(const EditSession& record, const EditSession& state) {
    return sameInRecord(record.document.DWGNO, state.document.DWGNO) &&
           sameInRecord(record.document.SHEETNO, state.document.SHEETNO) &&
           sameInRecord(record.user, state.user) && record.edits == state.edits;
}

QJsonObject storedState() {
    if (!files::exists(localFile(stateName))) return {};
    return QJsonDocument::fromJson(files::read(localFile(stateName))).object();
}

}  // namespace

QString placeOfDataSet() {
    return QStringList{glb_strDbKind, fnAddBackslash(glb_strCentralPath.trimmed()),
                       fnAddBackslash(glb_strDataPath.trimmed())}
        .join('|');
}

std::optional<QString> otherDataSetOfSession() {
    const QJsonObject state = storedState();
    const QString place = state["dataSetPlace"].toString(), name = state["dataSet"].toString();
    if (place.isEmpty() || values::same(place, placeOfDataSet())) return {};
    return name.isEmpty() ? place.section('|', 1, 1) : name;
}

void moveSession(const QString& from, const QString& to) {
    const auto isBelow = [&](const QString& path) {
        return path.startsWith(from + '\\', Qt::CaseInsensitive);
    };
    const auto moved = [&](const QString& path) { return isBelow(path) ? to + path.mid(from.size()) : path; };
    QJsonObject state = storedState();
    QStringList place = state["dataSetPlace"].toString().split('|');
    if (!isBelow(place.value(1))) return;
    if (QStringList record =
            files::exists(localFile(recordName)) ? files::readLines(localFile(recordName)) : QStringList();
        record.size() >= 10) {
        record[9] = quoted(moved(unquoted(record[9])));
        files::writeLines(localFile(recordName), record);
    }
    std::ranges::transform(place, place.begin(), moved);
    state["dataSetPlace"] = place.join('|');
    state["file"] = moved(state["file"].toString());
    files::write(localFile(stateName), QJsonDocument(state).toJson());
}

FileStamps stampsOf(const QString& base) {
    return stampsOfFiles(files::set(base, files::Look::AsKnown));
}

FileStamps stampsOfFiles(const QStringList& paths) {
    FileStamps stamps;
    QStringList sorted = paths;
    std::ranges::sort(sorted, std::greater{});  // of X.PDF and X.pdf, X.PDF counts every time
    for (const QString& file : std::as_const(sorted))
        stamps.insert(fnGetFileExt(file).toUpper(),
                      {files::size(file), files::modified(file).toMSecsSinceEpoch()});
    return stamps;
}

void removeEarlierTwins(const QString& base, const FileStamps& before) {
    const auto isAsBefore = [&](const QString& file) {
        const QString type = fnGetFileExt(file).toUpper();
        return stampsOfFiles({file}).value(type) == before.value(type);
    };
    const QStringList all = files::set(base);
    for (const QString& file : all) {
        const auto isLater = [&](const QString& other) {
            return other != file && values::same(other, file) && !isAsBefore(other);
        };
        if (!isAsBefore(file) || std::ranges::none_of(all, isLater)) continue;
        files::setReadOnly(file, false);
        files::remove(file);
    }
}

EditSession EditSession::of(const DocRecord& document, bool edits) {
    return {.document = GetDocKey(document),
            .user = fnSafeTrim(glb_strUserName),
            .edits = edits,
            .partNo = fnSafeTrim(document.PARTNO),
            .title = fnSanitiseText(document.TITLE, false, true).trimmed(),
            .fileDesc = edits ? fnSafeTrim(document.FILEDESC) : QString(),
            .started = clocks::now()};
}

bool EditSession::holds(const DocRecord& now) const {
    return marked && values::same(fnSafeTrim(now.USE), mark());
}

double EditSession::duration() const {
    return double(std::max<qint64>(0, started.secsTo(ended.isValid() ? ended : clocks::now()))) /
           secondsOfDay;
}

QString EditSession::durationText() const {
    const qint64 seconds = qRound64(duration() * secondsOfDay);
    return QString::asprintf("%02lld:%02lld:%02lld", seconds / 3600, seconds / 60 % 60, seconds % 60);
}

void WriteSessionRecord(const EditSession& session) {
    const double timeOfDay = QTime(0, 0).secsTo(session.started.time()) / secondsOfDay;
    writeSessionState(session);
    files::writeLines(
        localFile(recordName),
        {quoted(session.document.DWGNO), quoted(session.document.SHEETNO), quoted(session.user),
         quoted(session.mode()), quoted(session.document.DBSOURCE), quoted(session.partNo),
         quoted(session.title), quoted(values::format(session.started, u"dd/mm/yyyy hh:nn:ss")),
         quoted(QString::number(timeOfDay, 'f', 10)), session.edits ? quoted(session.fileDesc) : QString()});
}

std::optional<EditSession> ReadSessionRecord() {
    if (!files::exists(localFile(recordName))) return {};
    const QStringList lines = files::readLines(localFile(recordName));
    const auto line = [&](int number) { return unquoted(lines.value(number - 1)); };
    const QString source = line(5).toUpper();
    const bool edits = !values::same(line(4), u"VIEW");
    EditSession session{.document = {line(1), line(2),
                                     source.startsWith("ARCH") ? "ARCH"
                                     : source == "SCAN"        ? "SCAN"
                                                               : "MAIN"},
                        .user = line(3),
                        .edits = edits,
                        .partNo = line(6),
                        .title = line(7),
                        .fileDesc = line(10),
                        .started = startOf(line(8), line(9)),
                        .marked = edits,
                        .ready = true};
    if (const auto state = readSessionState(); state && sameSession(session, *state)) {
        session.document = state->document;
        session.user = state->user;
        if (sameInRecord(state->fileDesc, session.fileDesc)) session.fileDesc = state->fileDesc;
        // The record's has no time zone, and travellers come to another one.
        if (state->started.isValid()) session.started = state->started;
        session.marked = state->marked;
        session.finished = state->finished;
        session.stored = state->stored;
        session.working = state->working;
        session.content = state->content;
    }
    return session;
}

void writeSessionState(const EditSession& session) {
    const QJsonObject state{{"number", session.document.DWGNO},
                            {"sheet", session.document.SHEETNO},
                            {"register", session.document.DBSOURCE},
                            {"dataSet", glb_strDataSetName.trimmed()},
                            {"dataSetPlace", placeOfDataSet()},
                            {"user", session.user},
                            {"file", session.fileDesc},
                            {"started", session.started.toSecsSinceEpoch()},
                            {"edits", session.edits},
                            {"marked", session.marked},
                            {"ready", session.ready},
                            {"finished", session.finished},
                            {"stored", toJson(session.stored)},
                            {"working", toJson(session.working)},
                            {"content", session.content}};
    files::write(localFile(stateName), QJsonDocument(state).toJson());
}

std::optional<EditSession> readSessionState() {
    const QJsonObject state = storedState();
    if (state.isEmpty()) return {};
    return EditSession{
        .document = {state["number"].toString(), state["sheet"].toString(), state["register"].toString()},
        .user = state["user"].toString(),
        .edits = state["edits"].toBool(),
        .fileDesc = state["file"].toString(),
        .started = state.contains("started") ? QDateTime::fromSecsSinceEpoch(state["started"].toInteger())
                                             : QDateTime(),
        .marked = state["marked"].toBool(),
        .ready = state["ready"].toBool(),
        .finished = state["finished"].toBool(),
        .stored = fromJson(state["stored"].toObject()),
        .working = fromJson(state["working"].toObject()),
        .content = state["content"].toString()};
}

void forgetSession() {
    for (const QString& name : {recordName, QStringLiteral("RECOVER.BIN"), stateName})
        if (files::exists(localFile(name))) files::remove(localFile(name));
}

std::optional<DocRecord> releaseMark(const EditSession& session) {
    if (!session.marked || otherDataSetOfSession()) return {};
    const auto now =
        findDocument(session.document.DWGNO, session.document.SHEETNO, session.document.DBSOURCE);
    if (!now || !session.holds(*now)) return now;
    DocRecord freed = *now;
    freed.USE = "NO";
    const ChangeResult result = changeDocument(*now, freed);
    if (result.outcome == ChangeResult::Failed) throw Failure(result.error);
    return result ? result.document : now;
}

bool newSessionSignalled() {
    return values::number(settings::value(statusKey, "NEWDWGNO").toString()) > 0;
}

void signalNewSession(bool waiting) {
    settings::setValue(statusKey, "NEWDWGNO", QString(waiting ? "1" : "0"));
}
