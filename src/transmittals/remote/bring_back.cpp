#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/files/file_set.h"
#include "register/document_files.h"
#include "register/document_marks.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/save.h"
#include "startup/operations.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/remote/run.h"
#include "transmittals/remote/went_out.h"

using namespace remote;

namespace {

/// A document that was archived while it was out is still that document.
std::optional<DocRecord> hostRecordOf(const DocKey& key) {
    const auto host = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    return host || registerKey(key.DBSOURCE) != u"MAIN" ? host : findDocument(key.DWGNO, key.SHEETNO, "ARCH");
}

/// Approval gives a document another number, and leaves it its file's name.
std::optional<DocRecord> renumberedWhileOut(const DocRecord& copy) {
    if (!isInRegister(copy, u"MAIN") || fnSafeTrim(copy.DRGNO).isEmpty()) return {};
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read("SELECT * FROM " + documents.quoted() +
                                   " WHERE [DRGNO] = ? AND [SHEETNO] = ? AND [ONLINE] = 'REMOTE'",
                               {fnSafeTrim(copy.DRGNO), fnSafeTrim(copy.SHEETNO)});
    if (!row.next()) return {};
    const DocRecord host = documentOf(row, "MAIN");
    return host.DATE == copy.DATE && host.REV == copy.REV ? std::optional(host) : std::nullopt;
}

DocRecord withoutMarks(DocRecord document) {
    if (!document.ONLINE.contains("REMOTE", Qt::CaseInsensitive)) return document;
    document.ONLINE = document.LOCATION = "ONLINE";
    document.LOCATIONNOTE = "n/a";
    return document;
}

class CopyIn {
public:
    CopyIn(Portable& portable, const CopyInOptions& options, Delivery& delivery, Run& run)
        : m_portable(portable),
          m_options(options),
          m_delivery(delivery),
          m_run(run),
          m_wentOut(options.session) {}

    void fnRW_CopyInDocument(const DocKey& key) {
        const auto copy = readCopy(key);
        if (!copy)
            throw NotTransferred{key.DWGNO + " Sht. " + key.SHEETNO + " is not on the portable data set"};
        require(objectionToLeaving(*copy));
        const QString heldBack = fnRW_ReturnDocument(*copy);
        takeFolderEntries(key);
        require(heldBack);
        release(key);
    }

    /// Once nothing of the session is left on the portable data set.
    void forgetIfOver() {
        quietly([&] {
            if (!m_portable.sessions().contains(m_options.session, Qt::CaseInsensitive)) m_wentOut.forget();
        });
    }

private:
    /// With its file's name made safe.
    std::optional<DocRecord> readCopy(const DocKey& key) {
        auto copy = m_portable.read(key);
        if (!copy) return copy;
        if (const QString extension = fnSafeTrim(copy->EXT); !extension.isEmpty())
            copy->EXT = '.' + files::cleanName(extension);
        setFileBase(*copy, m_portable.checkedPath(copy->FILEDESC));
        return copy;
    }

    /// What is being edited there hasn't been checked in, and would be left behind.
    static QString objectionToLeaving(const DocRecord& copy) {
        return isInUse(copy) ? inUseText(copy) + " on the portable data set" : QString();
    }

    /// Gives the reason when a newer file has had to stay on the portable data set; the marks then stay, too.
    QString fnRW_ReturnDocument(const DocRecord& copy) {
        auto host = hostRecordOf(GetDocKey(copy));
        if (!host) host = renumberedWhileOut(copy);
        require(objectionTo(Operation::MoveFiles, host ? *host : copy));
        if (!host) {
            registerAgain(copy);
            return {};
        }
        if (isOffline(*host)) throw NotTransferred{sheetName(*host) + " is not online"};
        InUseMark mark(*host, {"ISSUE", "ONLINE", "EXT"});
        const Work work = compare(copy, *host);
        keepRivals(work, *host);
        copyFiles(copy, fnSafeTrim(host->FILEDESC),
                  {.only = [&](const QString& file, const QString&) { return work.comes.contains(file); }});
        if (!work.heldBack.isEmpty()) return work.heldBack;
        m_portable.requireReachable();
        mark.store([&](DocRecord& record) {
            if (!isOutElsewhere(record)) record = withoutMarks(record);
        });
        return {};
    }

    /// Somebody else may have taken it along, too; its marks tell of the last.
    [[nodiscard]] bool isOutElsewhere(const DocRecord& host) const {
        const QString session = sessionOfHost(host);
        return !session.isEmpty() && session != m_options.session && WentOut(session).has(GetDocKey(host));
    }

    /// What has been done to a document's files on the portable data set.
    struct Work {
        QStringList comes;   ///< files for the host
        QStringList rivals;  ///< of files that were changed on both sides, the earlier ones
        QString heldBack;    ///< the reason when a file has to stay there
    };
    [[nodiscard]] Work compare(const DocRecord& copy, const DocRecord& host) const {
        Work work;
        for (const QString& file : filesOf(copy)) {
            const QString extension = file.mid(copy.FILEDESC.size()),
                          own = fnSafeTrim(host.FILEDESC) + extension;
            if (!files::exists(own)) {
                work.comes.append(file);
                continue;
            }
            const WentOut::Changes changed = m_wentOut.changes(keyOnDeparture(copy, host), file, own);
            if (!changed.away || isCopyOf(file, own)) continue;
            if (changed.here && !isNewerCopy(file, own)) {
                work.rivals.append(file);
            } else if (isReadOnly(host) && !m_redlineExts.contains(extension.mid(1), Qt::CaseInsensitive)) {
                work.heldBack = sheetName(host) + " is " + fnSafeTrim(host.ISSUE) +
                                ", so its newer file stays at " + file;
            } else if (isNewerCopy(own, file)) {
                work.heldBack = sheetName(host) +
                                " was changed, but its file has an earlier date than the "
                                "host's. Save it again, or fetch it from " +
                                file;
            } else {
                work.comes.append(file);
                if (changed.here) work.rivals.append(own);
            }
        }
        if (!work.heldBack.isEmpty())  // then the copy stays with all its files
            work.rivals.removeIf([&](const QString& file) { return file.startsWith(copy.FILEDESC); });
        return work;
    }

    /// It may have been archived or renumbered since, on either side.
    [[nodiscard]] DocKey keyOnDeparture(const DocRecord& copy, const DocRecord& host) const {
        for (DocKey key : {GetDocKey(copy), GetDocKey(host)}) {
            if (m_wentOut.has(key)) return key;
            if (registerKey(key.DBSOURCE) == u"ARCH") key.DBSOURCE = "MAIN";
            if (m_wentOut.has(key)) return key;
        }
        return GetDocKey(copy);
    }

    /// Of a file that was changed on both sides the later one wins, and the user learns where the other is.
    void keepRivals(const Work& work, const DocRecord& host) {
        const QString folder = glb_strCentralPath.trimmed() + "\\Recycle\\";
        for (const QString& rival : work.rivals) {
            const QString kept = freeBase(folder + baseNameOf(host)) + fnGetFileExt(rival);
            files::createFolder(folder);
            files::copy(rival, kept);
            m_run.note(sheetName(host) + " was changed on both sides; the earlier file is at " + kept);
        }
    }

    /// The host has lost the document, or never had it.
    void registerAgain(const DocRecord& copy) {
        // A scan may have the number of another document.
        require(isInRegister(copy, u"SCAN") ? objectionToKey(copy.DWGNO, copy.SHEETNO)
                                            : objectionToNumber(copy.DWGNO, copy.SHEETNO));
        DocRecord host = withoutMarks(copy);
        const QString folder = projectFolder(fnSafeTrim(copy.PROJECT));
        if (!copy.FILEDESC.isEmpty()) {
            setFileBase(host, firstFree(fnAddBackslash(folder) + baseNameOf(copy), [&](const QString& base) {
                            return !isNamedByAnother(host, base) && holdsOnlyCopies(base, copy.FILEDESC);
                        }));
            host.DRGNO = GetFileNameOfPath(host.FILEDESC);
        }
        copyFiles(copy, host.FILEDESC, {.only = isNewerCopy});
        if (const SaveResult saved = fnSaveDoc(host, SaveMode::New); !saved) throw Failure(saved.error);
    }

    static QString projectFolder(const QString& project) {
        if (const auto path = fnGetProjectPath(project); path && !path->isEmpty()) return *path;
        if (!ask::confirmed("The project " + project +
                            " doesn't exist on the host\r\nCreate a project with this name ?"))
            throw NotTransferred();
        return fnAddBackslash(glb_strCentralPath.trimmed()) + files::cleanName(project);
    }

    void takeFolderEntries(const DocKey& key) {
        auto onHost = hostRecordOf(key);
        if (const auto copy = onHost ? std::nullopt : m_portable.read(key))
            onHost = renumberedWhileOut(*copy);
        const DocKey folder = onHost ? GetDocKey(*onHost) : key;
        const QList<ImportFileRecord> waiting = stagedFiles({});
        QString transmittal;  // in which an earlier run has left some of them
        QList<DocRecord> made;
        for (const DocKey& entry : ReturnRWFolderSubEntries(key, m_portable[key.DBSOURCE])) {
            const auto copy = readCopy(entry);
            if (!copy) continue;
            const auto before = std::ranges::find_if(waiting, [&](const ImportFileRecord& one) {
                return one.folder == folder && values::same(one.file(), copy->DWGFILE);
            });
            if (before != waiting.end()) transmittal = before->TRANSID;
            const auto host = hostRecordOf(entry);
            if (host && before == waiting.end() && !onlySharesNumber(*copy, *host, folder)) {
                takeRedlines(*copy, *host);
            } else if (!isInRegister(*copy, u"ARCH")) {
                require(objectionToLeaving(*copy));
                made.append(*copy);
            }
        }
        if (!made.isEmpty()) receive(made, folder, transmittal);
    }

    /// Each data set gives out numbers by itself, so a new document often gets one that the host has used. It
    /// is staged all the same, and the clash is solved on the inbound page.
    static bool onlySharesNumber(const DocRecord& copy, const DocRecord& host, const DocKey& folder) {
        if (copy.ONLINE.contains("REMOTE", Qt::CaseInsensitive) || haveSameFile(copy, host)) return false;
        return !values::same(fnSafeTrim(copy.TITLE), fnSafeTrim(host.TITLE)) ||
               !ReturnFolderSubEntries(folder).contains(GetDocKey(host));
    }

    static bool haveSameFile(const DocRecord& copy, const DocRecord& host) {
        return files::exists(copy.DWGFILE) && files::exists(host.DWGFILE) &&
               !isNewerCopy(copy.DWGFILE, host.DWGFILE) && !isNewerCopy(host.DWGFILE, copy.DWGFILE);
    }

    /// Markups fit only the file that they were drawn on.
    void takeRedlines(const DocRecord& copy, const DocRecord& host) {
        if (!haveSameFile(copy, host) || !objectionTo(Operation::MoveFiles, host).isEmpty()) return;
        const Work work = compare(copy, host);
        keepRivals(work, host);
        if (!fnMoveFile(
                copy.FILEDESC, host.FILEDESC,
                {.onlyRedlines = true,
                 .redlineExts = m_redlineExts,
                 .only = [&](const QString& file, const QString&) { return work.comes.contains(file); }}))
            throw NotTransferred();
    }

    void receive(const QList<DocRecord>& made, const DocKey& folder, const QString& transmittal) {
        if (const auto begun = transmittal.isEmpty() ? std::nullopt : ReadTransmittalInRec(transmittal)) {
            m_delivery.LoadGridXmitIn(*begun);
        } else {
            if (!m_delivery.fnCreateInboundTransmittal(glb_strUserName)) throw NotTransferred();
            m_delivery.SetTransInValue("COMMENTS", "From RW Session");
            m_delivery.SetTransInValue("PROJECT", fnSafeTrim(made.first().PROJECT));
            m_delivery.SaveGridXmitIn();
        }
        if (!fnHasDwgGotChildren(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE))
            (void)Createfold(folder.DWGNO, folder.SHEETNO, {}, folder.DBSOURCE);
        const auto staged =
            std::ranges::count_if(made, [&](const DocRecord& one) { return stage(one, folder); });
        m_delivery.CheckInXmitDocList();
        const int added = m_delivery.RunImport(Delivery::Stopping::Never).imported;
        // Also those that didn't pass the check.
        const qsizetype failed = made.size() - added;
        m_run.note(QString("%1 Documents added").arg(added) +
                   (failed > 0 ? QString(",%1 Documents failed").arg(failed) : QString()) +
                   " in inbound Transmittal-" + m_delivery.header().TransID);
        if (added < staged) m_run.note("Those that failed are waiting on the Inbound Transmittals page");
        // Only their folder leads to those that weren't staged.
        if (staged < made.size()) throw NotTransferred();
    }

    /// The import files it in the folder.
    bool stage(const DocRecord& made, const DocKey& folder) {
        const auto isIts = [&](const ImportFileRecord& one) {
            return values::same(one.file(), made.DWGFILE);
        };
        if (std::ranges::any_of(m_delivery.rows(), isIts)) return true;
        try {
            m_delivery.stage(withoutMarks(made), made.DWGFILE, {.folder = folder});
        } catch (const Failure& failure) {
            ask::message(
                "There was a problem getting an inbound document ID (INTRANS)\r\n"
                "Please investigate this situation before continuing\r\n" +
                    failure.description(),
                ask::Icon::Exclamation);
            return false;
        }
        errAddTransInEntry({.TransID = m_delivery.header().TransID,
                            .Dwgno = fnSafeTrim(made.DWGNO),
                            .Sheetno = fnSafeTrim(made.SHEETNO),
                            .Revd = fnSafeTrim(made.REVDESCRIPTION),
                            .origfile = GetFileNameOfPath(made.DWGFILE),
                            .Doctype = made.EXT});
        return true;
    }

    void release(const DocKey& key) {
        auto copy = m_portable.read(key);
        if (!copy) return;
        copy->LOCATION = "ONLINE";
        // Nothing is deleted from an archive, but it must leave its session.
        const bool deletes = m_options.deleteRemote && !isInRegister(*copy, u"ARCH");
        database::Connection& there = m_portable[key.DBSOURCE];
        database::Transaction whole(there);
        const SaveResult saved = fnRW_WriteToMain(*copy, deletes ? SaveMode::Delete : SaveMode::Old, there);
        if (!saved) throw Failure(saved.error);
        whole.commit();
    }

    Portable& m_portable;
    const CopyInOptions& m_options;
    Delivery& m_delivery;
    Run& m_run;
    WentOut m_wentOut;
    const QStringList m_redlineExts = LoadRedlineExts();
};

}  // namespace

void subRW_CopyIn(QList<TransferRow>& rows, Portable& portable, const CopyInOptions& options,
                  Delivery& delivery, StatusLine& status) {
    Run run(portable, status);
    if (options.session.isEmpty() || !run.begin("Starting Transfer")) return;
    CopyIn copyIn(portable, options, delivery, run);
    run.transfer(rows, [&](const DocKey& key) { copyIn.fnRW_CopyInDocument(key); });
    copyIn.forgetIfOver();
    run.end("Completed Transfer", "During the import the following were noted");
}
