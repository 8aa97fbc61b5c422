#include "config/state.h"
#include "docfiles/file_copies.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/away/went_out.h"
#include "parts/side_files.h"
#include "platform/ask/ask.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/change.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/save.h"
#include "startup/operations.h"
#include "transmittals/remote/after_sending.h"
#include "transmittals/remote/run.h"
#include "viewer/file_settings.h"
#include "viewer/markups.h"

using namespace remote;

namespace {

void fillIfEmpty(QString& member, const char* value) {
    if (fnSafeTrim(member).isEmpty()) member = value;
}

class CopyOut {
public:
    CopyOut(Portable& portable, const QString& session, Run& run)
        : m_portable(portable),
          m_run(run),
          m_session(session),
          m_hostName(hostDataSetName()),
          m_wentOut(session) {}

    void fnRW_SyncFilesOut(const DocKey& key) {
        const auto host = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!host) throw NotTransferred{key.DWGNO + " Sht. " + key.SHEETNO + " is no longer in its register"};
        refuseIf(objectionTo(Operation::CopyOut, *host));
        if (const QString session = sessionOfCopy(*host); !session.isEmpty())
            throw NotTransferred{sheetName(*host) + " is itself a copy from another data set (" + session +
                                 "). Log on to that one, and bring it back there"};
        const auto known = m_portable.read(key);
        if (known) refuseIf(objectionToReplacing(*known, *host));
        if (known && isInUse(*known)) refuseIf(inUseText(*known) + " on the portable data set");
        refuseIf(known ? QString() : objectionToBringingBackInForce(*host));
        const QString before = known ? sessionOfCopy(*known) : QString();

        DocRecord copy = known ? *known : newCopy(*host);
        const QString target = m_portable.checkedPath(copy.FILEDESC);
        sendFiles(key, *host, target, known);
        if (known) copy = renewed(*known, *host, target + fnSafeTrim(host->EXT));
        copy.LOCATION = remoteLocation + m_session;
        copy.LOCATIONNOTE = "n/a";
        copy.ONLINE = "REMOTE";
        fillIfEmpty(copy.TITLE, "n/a");
        // That of an earlier journey has come home long ago.
        if (!known && glb_ServerSettings.PartsEnabled) m_portable.deletePartsList(key);
        store(copy, key);
        // Nothing but his markups comes back from whoever may only look at it, so nobody has to wait for him.
        if (objectionTo(Operation::Change, *host).isEmpty()) markHost(*host);
        m_sent.append(*host);
        m_sent.last().ISSUE = "ISSUED";  // who may see no other is known there, too
        if (known && before != m_session) earlier(lastSessionOf(*known)).forget(key);
        if (const QString other = sessionOfHost(*host); !other.isEmpty() && other != before)
            m_run.note(sheetName(*host) + " is out already (" + other + ')');
    }
    [[nodiscard]] const QList<DocRecord>& sent() const { return m_sent; }

private:
    /// Both sides may have given a number to a document of their own, and so may another office. This one may
    /// have given it out again since.
    QString objectionToReplacing(const DocRecord& known, const DocRecord& host) {
        const QString out = sessionOfCopy(known), session = out.isEmpty() ? sessionOfReturned(known) : out;
        const bool isOut = !out.isEmpty() && out == sessionOfHost(host) && !areMarkedApart(known, host);
        if (isOut && isFromHere(host)) return {};
        if (out.isEmpty() && (wereRegisteredTogether(known, host) || isCopyOf(known.DWGFILE, host.DWGFILE)))
            return {};
        const QString isAnother = "On the portable data set " + sheetName(known) + " is another document, " +
                                  fnSafeTrim(known.TITLE);
        if (session.isEmpty())
            return isAnother + ", which was made there. Bring that back with a folder, or delete it";
        const QString advice = out.isEmpty() ? ". Delete it there first" : ". Bring that back first";
        const WentOut& last = earlier(lastSessionOf(known));
        if (isOut || !(out.isEmpty() ? last.has(GetDocKey(known)) : last.isKept()))
            return sheetName(known) + " is on the portable data set from another one (" + session + ')' +
                   advice;
        const bool isSame = wereRegisteredTogether(known, host) || known.DATE == host.DATE;
        return isSame ? QString() : isAnother + advice;
    }

    /// Its successor, which is still to come back, may be in force there.
    QString objectionToBringingBackInForce(const DocRecord& host) {
        if (!isInRegister(host, u"MAIN") || !m_portable.fnRW_ConnectPortable("ARCH")) return {};
        const auto archived = m_portable.read({host.DWGNO, host.SHEETNO, "ARCH"});
        const QString session = archived ? sessionOfCopy(*archived) : QString();
        return session.isEmpty()
                   ? QString()
                   : sheetName(host) + " was archived there, where its next revision may be in force (" +
                         session + "). Bring that back first";
    }

    /// A session before this one, read once.
    WentOut& earlier(const QString& session) { return m_earlier.try_emplace(session, session).first->second; }

    /// By this name it is known what a copy's files were like when they last went out or came back.
    static QString lastSessionOf(const DocRecord& copy) {
        const QString session = sessionOfCopy(copy);
        return session.isEmpty() ? returnedCopies(sessionOfReturned(copy)) : session;
    }

    /// Of a file there that differs from the host's.
    WentOut::Changes changesOf(const DocKey& key, const DocRecord& known, const QString& there,
                               const QString& here) {
        const WentOut& last = earlier(lastSessionOf(known));
        if (!sessionOfCopy(known).isEmpty() || last.has(key)) return last.changes(key, there, here);
        return {.away = true, .here = true};  // nobody knows, so neither may get lost
    }

    /// What has been changed there since stays, unless the host's was changed, too: the return keeps both.
    void sendFiles(const DocKey& key, const DocRecord& host, const QString& target,
                   const std::optional<DocRecord>& known) {
        const QString source = fnSafeTrim(host.FILEDESC);
        requireOfficePlace(source);
        const bool isPlotEarlier = plotOf(host.DWGFILE).isEarlier;
        QStringList sent, common;
        for (const QString& file : filesOf(host)) {
            const QString extension = file.mid(source.size()), there = target + extension;
            // Without the one beside it that tells so, it would pass there for the drawing as it is.
            if (isPlotEarlier && values::same(extension, u".PDF")) continue;
            WentOut::Changes changed{.here = true};
            if (known && wasErasedThere(key, *known, there, file)) {
                common.append(file);
                continue;
            }
            if (files::exists(there)) {
                changed.here = !isCopyOf(there, file);
                if (changed.here && isViewerSettings(there))
                    changed.here = isNewerCopy(file, there);
                else if (changed.here && known)
                    changed = changesOf(key, *known, there, file);
                if (changed.away && changed.here) {
                    if (!sessionOfCopy(*known).isEmpty())
                        throw NotTransferred{sheetName(host) +
                                             " was changed on both sides; bring it back first"};
                    // It has been brought back before, and stayed there.
                    keepRival(there, host, m_run, "portable data set's file");
                }
            }
            if (changed.here) sent.append(file);
            common.append(changed.here || changed.away ? file : there);
        }
        if (known) common += erasedHere(key, *known, source);
        for (const QString& file : madeFromOtherState(sent, host.DWGFILE, target + fnSafeTrim(host.EXT)))
            sent.removeAll(file);
        m_wentOut.add(key, common);
        const auto outdate = [&] {
            if (sent.contains(host.DWGFILE, Qt::CaseInsensitive))
                outdatePlot(target + fnSafeTrim(host.EXT), sent);
        };
        outdate();
        copyFiles(host, target,
                  {.only = [&](const QString& file, const QString&) { return sent.contains(file); }});
        // A colleague may have changed the drawing meanwhile, and its plot is an earlier one by now.
        sent.removeIf([](const QString& file) { return !files::exists(file); });
        outdate();
    }

    /// His own markups, which aren't to come again. Without its drawing the whole folder may have gone.
    bool wasErasedThere(const DocKey& key, const DocRecord& known, const QString& there,
                        const QString& here) {
        return isOwnMarkup(fnGetFileExt(here)) && !files::exists(there) && files::exists(known.DWGFILE) &&
               earlier(lastSessionOf(known)).isAsSent(key, here);
    }

    /// Files there that the host has erased since, such as somebody's markups: they aren't to come back.
    QStringList erasedHere(const DocKey& key, const DocRecord& known, const QString& source) {
        QStringList files = filesOf(known);
        files.removeIf([&](const QString& file) {
            return files::exists(source + fnGetFileExt(file)) ||
                   !earlier(lastSessionOf(known)).isAsSent(key, file);
        });
        return files;
    }

    /// One that stayed there after its return says again what the host says, unless it is being revised
    /// there. Nobody goes on with a draft that the host has issued since, unless it has been changed
    /// there: that isn't what was issued.
    DocRecord renewed(const DocRecord& known, const DocRecord& host, const QString& file) {
        const bool isRevised = isUnderChange(known) || statusOf(known) == Status::IssuedUnderChange,
                   hasSettled = isIssued(host) && !isIssued(known);
        if (hasSettled && files::exists(file) && !isCopyOf(file, host.DWGFILE)) {
            m_run.note(sheetName(host) +
                       " was changed there, and stays a draft there. The office has issued it meanwhile");
            return known;
        }
        if (!hasSettled && (!sessionOfCopy(known).isEmpty() || isRevised)) return known;
        // Beside a drawing of another type, nobody would look for what has been drawn there.
        const bool isOtherType = !values::same(fnSafeTrim(known.EXT), fnSafeTrim(host.EXT));
        if (isOtherType && files::exists(known.DWGFILE) &&
            !earlier(lastSessionOf(known)).isAsSent(GetDocKey(known), known.DWGFILE))
            return known;
        DocRecord copy = host;
        copy.PROJECT = known.PROJECT;
        copy.DRGNO = known.DRGNO;
        setFileBase(copy, known.FILEDESC);
        return copy;
    }

    DocRecord newCopy(const DocRecord& host) {
        DocRecord copy = host;
        fillIfEmpty(copy.PROJECT, "SCANS");
        fillIfEmpty(copy.ISSUE, "SCAN");
        fillIfEmpty(copy.ISSUEBY, "N/A");
        fillIfEmpty(copy.DSIZE, "N/A");
        const QString folder = projectFolder(fnSafeTrim(copy.PROJECT));
        if (fnSafeTrim(host.FILEDESC).isEmpty()) return copy;
        setFileBase(copy, firstFree(fnAddBackslash(folder) + baseNameOf(host),
                                    [&](const QString& base) { return isFreeFor(host, base); }));
        copy.DRGNO = GetFileNameOfPath(copy.FILEDESC);
        return copy;
    }

    QString projectFolder(const QString& project) {
        if (const auto path = fnRW_GetProjectPath(project, m_portable["MAIN"]); path && !path->isEmpty())
            return m_portable.checkedPath(*path);
        if (m_portable.centralFolder().isEmpty())
            throw Failure("The portable data set has no central folder");
        const bool declined = m_declined.contains(project, Qt::CaseInsensitive);
        if (declined) throw NotTransferred();
        if (!ask::confirmed("The project " + project +
                            " doesn't exist on the portable data set\r\nCreate a project with this name ?")) {
            m_declined.append(project);
            throw NotTransferred();
        }
        const QString path =
            fnAddBackslash(m_portable.centralFolder()) + "Projects\\" + files::cleanName(project);
        (void)fnRW_CopyProjectInfo(project, path, m_portable["MAIN"]);
        return path;
    }

    /// Files stay behind when their record is deleted. They are taken up again only if all of them are
    /// earlier states of the host's: anything else would come back as this document's newer file. Where both
    /// keep a project in one folder, they may be the host's own.
    bool isFreeFor(const DocRecord& host, const QString& base) {
        const QStringList there = files::set(base);
        return !isNamedOn(m_portable, base) && (there.isEmpty() || !isNamedByAnother({}, base)) &&
               std::ranges::none_of(there, [&](const QString& file) {
                   const QString original = fnSafeTrim(host.FILEDESC) + file.mid(base.size());
                   return !isViewerSettings(file) && (isNewerCopy(file, original) ||
                                                      (hasFixedStatus(host) && isNewerCopy(original, file)));
               });
    }

    void store(DocRecord& copy, const DocKey& key) {
        const bool isFolder = fnIsFolder(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        database::Connection& there = m_portable[key.DBSOURCE];
        database::Transaction whole(there);
        if (const SaveResult saved = fnRW_WriteToMain(copy, SaveMode::Old, there); !saved)
            throw Failure(saved.error);
        // New documents are filed in the folders of their project, away as here.
        if (isFolder && !fnRW_Createfold(key, copy.PROJECT, there))
            throw Failure("Its folder could not be copied");
        whole.commit();
        m_portable.requireReachable();
    }

    void markHost(const DocRecord& host) const {
        DocRecord marked = host;
        marked.ONLINE = "REMOTE";
        marked.LOCATION = fnComputerName();
        marked.LOCATIONNOTE =
            "Copied FROM>" + m_hostName + " TO>" + fnComputerName() + sessionMark + m_session;
        if (const ChangeResult result = changeDocument(host, marked, {"USE", "FILEDESC"}); !result)
            throw Failure(result.error);
    }

    Portable& m_portable;
    Run& m_run;
    const QString m_session, m_hostName;
    WentOut m_wentOut;
    std::map<QString, WentOut> m_earlier;
    QStringList m_declined;  ///< projects; a run asks once for each
    QList<DocRecord> m_sent;
};

/// Whoever is still logged on to the laptop's data set would write what he made there into the registers of
/// the office, past all that a return looks at.
QString objectionToDirection(Portable& portable) {
    const BorrowedTable documents("NEWMAIN", "MAIN"),
        sent = portableTable("REMOTEFILES", "MAIN", portable["MAIN"]);
    if (!sent->catalogue().table(sent.name())) return {};
    auto row = documents->read("SELECT DISTINCT [LOCATION],[LOCATIONNOTE] FROM " + documents.quoted() +
                                   " WHERE [LOCATION] LIKE ? OR [LOCATIONNOTE] LIKE ?",
                               {remoteLocation + '%', broughtBack + '%'});
    while (row.next()) {
        const DocRecord copy{.LOCATION = row.text(0), .LOCATIONNOTE = row.text(1)};
        const QString out = sessionOfCopy(copy), session = out.isEmpty() ? sessionOfReturned(copy) : out;
        if (!session.isEmpty() && beganThere(session, sent))
            return "The documents of the session " + session +
                   " came from that data set. Log on to it, and bring them back there: choose To, not From";
    }
    return {};
}

}  // namespace

bool subRW_CopyOut(QList<TransferRow>& rows, Portable& portable, const QString& session, StatusLine& status) {
    Run run(portable, status);
    if (!run.begin("Starting copy out process")) return false;
    if (refused(objectionToDirection(portable))) return false;
    const QString name = session.isEmpty() ? newSessionName(portable.sessions()) : session;
    CopyOut copyOut(portable, name, run);
    const bool reached = run.transfer(rows, [&](const DocKey& key) { copyOut.fnRW_SyncFilesOut(key); });
    quietly([&] { fillFolders(portable, name); });
    quietly([&] { archiveWhatIsArchivedHere(portable); });
    quietly([&] { noteWhoSeesMore(portable, copyOut.sent(), run); });
    // A session of which nothing has gone out leaves no trace.
    if (session.isEmpty() && std::ranges::none_of(rows, &TransferRow::actioned))
        quietly([&] {
            if (!portable.sessions().contains(name)) WentOut(name).forget();
        });
    run.end("Transfer Complete", "During the transfer the following were noted");
    return reached;
}
