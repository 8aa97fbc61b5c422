#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/outdated_files.h"
#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/away/returning_files.h"
#include "lifecycle/gates.h"
#include "parts/side_files.h"
#include "platform/ask/ask.h"
#include "platform/files/file_set.h"
#include "platform/files/links.h"
#include "platform/files/read_only.h"
#include "platform/values/values.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/links.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/save.h"
#include "startup/operations.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/inbound/import_document.h"
#include "transmittals/remote/made_away.h"
#include "transmittals/remote/stayed_copies.h"
#include "viewer/file_settings.h"

using namespace remote;

namespace {

/// Finds what was made in a folder among the files that wait for their import.
auto isIts(const DocRecord& made, const DocKey& folder) {
    return [file = made.DWGFILE, folder](const ImportFileRecord& one) {
        return one.folder == folder && values::same(one.file(), file);
    };
}

using Work = ReturningFiles::Work;

class CopyIn {
public:
    CopyIn(Portable& portable, const CopyInOptions& options, Delivery& delivery, Run& run)
        : m_portable(portable),
          m_options(options),
          m_run(run),
          m_wentOut(options.session),
          m_stayed(portable),
          m_files(m_wentOut, [this](const DocRecord& copy,
                                    const QString& file) { return m_stayed.isAsReturned(copy, file); }),
          m_madeAway(portable, m_wentOut, delivery, run) {}

    void fnRW_CopyInDocument(const DocKey& key) {
        const auto copy = readCopy(m_portable, key);
        if (!copy)
            throw NotTransferred{key.DWGNO + " Sht. " + key.SHEETNO + " is not on the portable data set"};
        refuseIf(objectionToLeaving(*copy));
        const Original original = originalOf(*copy);
        const QString heldBack = fnRW_ReturnDocument(*copy, original);
        takeFolderEntries(*copy, original);
        refuseIf(heldBack);
        if (release(key) && original.host)
            attempt("DeleteFiles:", [&] { deleteFiles(*copy, *original.host); });
    }

    void noteWhatStays() {
        quietly([&] { m_madeAway.noteWhatStays(); });
        quietly([&] {
            m_run.note(
                "Changed on the portable data set since they last came back. To bring that back, copy them "
                "out again first",
                m_stayed.changed());
        });
    }

    /// Those of later revisions have been compared with them.
    void deletePartsLists() {
        quietly([&] {
            for (const DocKey& key : m_gone + m_madeAway.listsAtHome()) m_portable.deletePartsList(key);
        });
    }

    /// Once nothing of the session is left on the portable data set.
    void forgetIfOver() {
        quietly([&] {
            if (!m_portable.sessions().contains(m_options.session, Qt::CaseInsensitive)) m_wentOut.forget();
        });
    }

private:
    /// A document that was archived while it was out, here or there, is still that document.
    [[nodiscard]] std::optional<DocRecord> hostRecordOf(const DocKey& key) const {
        auto host = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (host || registerKey(key.DBSOURCE) == u"SCAN") return host;
        if (registerKey(key.DBSOURCE) == u"MAIN") return findDocument(key.DWGNO, key.SHEETNO, "ARCH");
        host = findDocument(key.DWGNO, key.SHEETNO, "MAIN");
        const bool isThat =
            host && (m_wentOut.has(GetDocKey(*host)) || sessionOfHost(*host) == m_options.session);
        return isThat ? host : std::nullopt;
    }

    /// Approval gives a document another number, and leaves it its file's name. It may have been archived
    /// since. On the portable data set the name may have a count behind it.
    [[nodiscard]] std::optional<DocRecord> renumberedWhileOut(const DocRecord& copy) const {
        static const QRegularExpression count("_\\d+$");
        const QString name = fnSafeTrim(copy.DRGNO);
        if (!isInRegister(copy, u"MAIN") || name.isEmpty()) return {};
        const bool wentOut = m_wentOut.has(GetDocKey(copy));
        for (const char* source : {"MAIN", "ARCH"}) {
            const BorrowedTable documents("NEWMAIN", source);
            auto row = documents->read(
                "SELECT * FROM " + documents.quoted() + " WHERE [DRGNO] IN (?,?) AND [SHEETNO] = ?",
                {name, QString(name).remove(count), fnSafeTrim(copy.SHEETNO)});
            while (row.next())
                if (const DocRecord host = documentOf(row, source); (wentOut || host.ONLINE == u"REMOTE") &&
                                                                    wereRegisteredTogether(copy, host) &&
                                                                    host.REV == copy.REV)
                    return host;
        }
        return {};
    }

    /// Both sides may have given a number to a document of their own.
    [[nodiscard]] bool isAnother(const DocRecord& copy, const DocRecord& host) const {
        const DocKey departed = m_files.keyOnDeparture(copy, host);
        // One from an early version has no mark, and its date may have been corrected here.
        const bool isSame = m_wentOut.has(departed) && objectionToAnother(copy, host).isEmpty();
        // That one may have gone out with this, and have got its number since.
        const bool isOriginal = !areMarkedApart(copy, host) && isOriginalOf(copy, host, departed, m_wentOut);
        return !isSame && !isOriginal && !isCopyOf(copy.DWGFILE, host.DWGFILE);
    }

    /// The document here that a copy was made of. Another one may have its number.
    struct Original {
        std::optional<DocRecord> host;
        bool isTaken = false;
    };
    [[nodiscard]] Original originalOf(const DocRecord& copy) const {
        auto host = hostRecordOf(GetDocKey(copy));
        if (!host || isAnother(copy, *host))
            if (const auto renumbered = renumberedWhileOut(copy)) host = renumbered;
        return host && isAnother(copy, *host) ? Original{{}, true} : Original{host};
    }

    /// Whoever may only look at a document brings back his own markups; ReturningFiles sees to that.
    [[nodiscard]] static QString objectionToReturn(const DocRecord& document, bool hasHost) {
        const bool onlyLooks = hasHost && !objectionTo(Operation::Change, document).isEmpty();
        for (const Objection& one : objectionsTo(Operation::MoveFiles, document))
            if (!onlyLooks || one.kind != Objection::Person) return one.text;
        return onlyLooks ? objectionTo(Operation::View, document) : QString();
    }

    /// Gives the reason when a newer file has had to stay on the portable data set; the marks then stay, too.
    QString fnRW_ReturnDocument(const DocRecord& copy, const Original& original) {
        auto [host, isTaken] = original;
        if (host) host = withoutLeftMark(*host);
        refuseIf(objectionToReturn(host ? *host : copy, host.has_value()));
        if (!host) {
            const bool wentOut = !isTaken && m_wentOut.has(GetDocKey(copy));
            isTaken && !isInRegister(copy, u"SCAN") ? m_madeAway.leaveToBeSolved(copy)
                                                    : m_madeAway.take(copy);
            if (wentOut)
                m_run.note(
                    "Not at the office any more, and registered again from the copies. Recycle them if they "
                    "were withdrawn",
                    {sheetName(copy)});
            return {};
        }
        if (isOffline(*host)) throw NotTransferred{sheetName(*host) + " is not online"};
        InUseMark mark(*host, {"ISSUE", "ONLINE", "EXT"});
        const Work work = compare(copy, *host);
        if (const QString place = fnSafeTrim(host->FILEDESC);
            !place.isEmpty() && !(work.comes + work.rivals).isEmpty())
            makeProjectFolder(SplitPath(place).folder);
        keepRivals(work, *host);
        DocRecord from = copy;
        // Its file may have been replaced by one of another type, and isn't expected then.
        if (!values::same(copy.EXT, host->EXT) && files::exists(host->DWGFILE)) from.EXT.clear();
        if (work.comes.contains(copy.DWGFILE, Qt::CaseInsensitive)) {
            outdatePlot(fnSafeTrim(host->DWGFILE), work.comes);
            if (const QString note = takeBackPublishing(*host); !note.isEmpty()) m_run.note(note);
        }
        copyFiles(from, fnSafeTrim(host->FILEDESC),
                  {.only = [&](const QString& file, const QString&) { return work.comes.contains(file); }});
        m_files.eraseMarkups(copy, *host);
        for (const QString& note : work.told) m_run.note(note);
        if (work.clashes.isEmpty())
            for (const QString& note : work.beside) m_run.note(note);
        if (!work.heldBack.isEmpty()) return work.heldBack.join("\r\n");
        if (!work.clashes.isEmpty()) {
            leaveToBeSolved(copy, *host);
        } else {
            noteOtherState(copy, *host);
            m_madeAway.noteRecipients(copy);
            m_madeAway.addParts(copy, host);
        }
        m_portable.requireReachable();
        mark.store([&](DocRecord& record) {
            if (!isOutElsewhere(record)) record = withoutMarks(record);
        });
        return {};
    }

    /// Whoever has issued it there takes it for issued here, too. Each revision that is made from that lacks
    /// what has been done here meanwhile.
    void noteOtherState(const DocRecord& copy, const DocRecord& host) {
        if (!isIssued(copy) || isIssued(host) || !isInRegister(host, u"MAIN")) return;
        m_run.note(sheetName(host) +
                   (isCopyOf(copy.DWGFILE, host.DWGFILE)
                        ? " was issued there, and waits here to be issued"
                        : " was issued there without the changes made here since. A revision made there "
                          "lacks them, too"));
    }

    /// By the number that it has here now, its successor is found and the solutions are offered.
    void leaveToBeSolved(DocRecord copy, const DocRecord& host) {
        copy.DWGNO = host.DWGNO;
        copy.REVDESCRIPTION = host.REVDESCRIPTION;
        m_madeAway.leaveToBeSolved(copy);
    }

    /// Somebody else may have taken it along, too; its marks tell of the last.
    [[nodiscard]] bool isOutElsewhere(const DocRecord& host) const {
        const QString session = sessionOfHost(host);
        return !session.isEmpty() && session != m_options.session && WentOut(session).has(GetDocKey(host));
    }

    [[nodiscard]] Work compare(const DocRecord& copy, const DocRecord& host) const {
        Work work = m_files.compare(copy, host);
        if (!work.heldBack.isEmpty())  // then the copy stays with all its files
            work.rivals.removeIf([&](const QString& file) { return file.startsWith(copy.FILEDESC); });
        return work;
    }

    /// Of a file that was changed on both sides the later one wins, and the user learns where the other is.
    void keepRivals(const Work& work, const DocRecord& host) {
        for (const QString& rival : work.rivals) keepRival(rival, host, m_run);
    }

    void takeFolderEntries(const DocRecord& away, const Original& original) {
        const DocKey key = GetDocKey(away);
        auto onHost = original.host;
        if (!onHost && !original.isTaken) onHost = hostRecordOf(key);  // it may have been registered just now
        const DocKey folder = onHost ? GetDocKey(*onHost) : key;
        const QList<ImportFileRecord> waiting = stagedFiles({});
        QString transmittal;  // in which an earlier run has left some of them
        QList<DocRecord> made;
        for (const DocKey& entry : ReturnRWFolderSubEntries(key, m_portable[key.DBSOURCE])) {
            const auto copy = readCopy(m_portable, entry);
            if (!copy) continue;
            const auto before = std::ranges::find_if(waiting, isIts(*copy, folder));
            if (before != waiting.end()) transmittal = before->TRANSID;
            auto host = hostRecordOf(entry);
            // It may have got another number here when an earlier clash was solved.
            if (host && onlySharesNumber(*copy, *host, folder)) host = takenBefore(copy->DWGFILE, folder);
            if (host && before == waiting.end()) {
                const bool someCame = takeRedlines(*copy, *host);
                if (sessionOfCopy(*copy).isEmpty() && (someCame || sessionOfReturned(*copy).isEmpty()) &&
                    isCopyOf(copy->DWGFILE, host->DWGFILE))
                    m_stayed.add(entry, m_options.session);
            } else if (!isInRegister(*copy, u"ARCH") && sessionOfCopy(*copy).isEmpty() &&
                       !m_stayed.isAsReturned(*copy, copy->DWGFILE)) {
                refuseIf(objectionToLeaving(*copy));
                made.append(*copy);
                // The office may have moved the folder since to a project that only a few may see.
                if (onHost && values::same(fnSafeTrim(copy->PROJECT), fnSafeTrim(away.PROJECT)) &&
                    !fnSafeTrim(onHost->PROJECT).isEmpty())
                    made.last().PROJECT = onHost->PROJECT;
            }
        }
        if (made.isEmpty()) return;
        if (original.isTaken)
            throw NotTransferred{sheetName(away) +
                                 " is another document here, so what was made in its folder stays there. Put "
                                 "that into another folder there, and bring it back with that"};
        m_madeAway.receive(made, folder, transmittal);
        const QList<ImportFileRecord> left = stagedFiles({});
        for (const DocRecord& one : std::as_const(made))
            if (std::ranges::none_of(left, isIts(one, folder)))
                m_stayed.add(GetDocKey(one), m_options.session);
    }

    /// Each data set gives out numbers by itself, so a new document often gets one that the host has used. It
    /// is staged all the same, and the clash is solved on the inbound page.
    static bool onlySharesNumber(const DocRecord& copy, const DocRecord& host, const DocKey& folder) {
        if (copy.ONLINE.contains("REMOTE", Qt::CaseInsensitive) || haveSameFile(copy, host)) return false;
        return !wereRegisteredTogether(copy, host) ||
               !values::same(fnSafeTrim(copy.TITLE), fnSafeTrim(host.TITLE)) ||
               !ReturnFolderSubEntries(folder).contains(GetDocKey(host));
    }

    /// Times alone don't tell: what came with one e-mail was saved in the same moment.
    static bool haveSameFile(const DocRecord& copy, const DocRecord& host) {
        return files::exists(copy.DWGFILE) && files::exists(host.DWGFILE) &&
               files::size(copy.DWGFILE) == files::size(host.DWGFILE) &&
               !isNewerCopy(copy.DWGFILE, host.DWGFILE) && !isNewerCopy(host.DWGFILE, copy.DWGFILE);
    }

    /// Markups fit only the file that they were drawn on. Answers whether there were any.
    bool takeRedlines(const DocRecord& copy, const DocRecord& host) {
        if (!haveSameFile(copy, host) || !objectionTo(Operation::MoveFiles, host).isEmpty()) return false;
        const Work work = compare(copy, host);
        keepRivals(work, host);
        if (!fnMoveFile(
                copy.FILEDESC, host.FILEDESC,
                {.onlyRedlines = true,
                 .redlineExts = m_files.redlineExts(),
                 .only = [&](const QString& file, const QString&) { return work.comes.contains(file); }}))
            throw NotTransferred();
        return !work.comes.isEmpty() || !work.rivals.isEmpty();
    }

    /// Whether the portable data set has it no more.
    bool release(const DocKey& key) {
        auto copy = m_portable.read(key);
        if (!copy) return false;
        // Nothing is deleted from an archive, but it must leave its session.
        if (!m_options.deleteRemote || isInRegister(*copy, u"ARCH")) {
            m_stayed.add(key, m_options.session);
            return false;
        }
        // Folders that are still away would bring home what gets its number there next.
        if (isInRegister(*copy, u"SCAN"))
            links::deleteMember(portableTable("FOLDERTBL", "MAIN", m_portable["MAIN"]), key);
        database::Connection& there = m_portable[key.DBSOURCE];
        database::Transaction whole(there);
        if (const SaveResult saved = fnRW_WriteToMain(*copy, SaveMode::Delete, there); !saved)
            throw Failure(saved.error);
        // The next document of that number there may be another office's, or the traveller's own.
        links::deleteAllOf(key,
                           [&](const QString& table) { return portableTable(table, key.DBSOURCE, there); });
        whole.commit();
        m_gone.append(key);
        return true;
    }

    /// A laptop may be lost, or lent to somebody who isn't to see the drawing. All files of a copy go, or
    /// none.
    void deleteFiles(const DocRecord& copy, const DocRecord& original) {
        const auto host = findDocument(original.DWGNO, original.SHEETNO, original.DBSOURCE);
        if (!host || !files::exists(host->DWGFILE) || isNamedOn(m_portable, copy.FILEDESC)) return;
        const QStringList files = filesOf(copy);
        const bool mayGo = std::ranges::all_of(files, [&](const QString& file) {
            return liesOnlyThere(file, *host) && isHeldHere(file, copy, *host);
        });
        if (mayGo)
            for (const QString& file : files) files::removeReadOnly(file);
    }

    /// Both may keep a project in one folder, and a copy may have been given the office's own files there.
    [[nodiscard]] bool liesOnlyThere(const QString& file, const DocRecord& host) const {
        return files::leadsInto(m_portable.centralFolder(), file) &&
               !files::leadsInto(glb_strCentralPath.trimmed(), file) &&
               !files::leadsInto(SplitPath(host.DWGFILE).folder, file);
    }

    /// What the office hasn't got may wait to be imported from there. Where it has gone back to an earlier
    /// backup, what it once sent out may be the only later state.
    [[nodiscard]] bool isHeldHere(const QString& file, const DocRecord& copy, const DocRecord& host) const {
        const QString own = fnSafeTrim(host.FILEDESC) + fnGetFileExt(file), earlierPlot = own + '~';
        return isViewerSettings(file) || isCopyOf(file, own) || isCopyOf(file, earlierPlot) ||
               (isNewerCopy(own, file) && m_wentOut.isAsSent(m_files.keyOnDeparture(copy, host), file));
    }

    Portable& m_portable;
    const CopyInOptions& m_options;
    Run& m_run;
    WentOut m_wentOut;
    StayedCopies m_stayed;
    ReturningFiles m_files;
    MadeAway m_madeAway;
    QList<DocKey> m_gone;  ///< what the portable data set has no more
};

}  // namespace

void subRW_CopyIn(QList<TransferRow>& rows, Portable& portable, const CopyInOptions& options,
                  Delivery& delivery, StatusLine& status) {
    Run run(portable, status);
    if (options.session.isEmpty() || !run.begin("Starting Transfer")) return;
    if (!isFromHere(rows, options.session) &&
        !ask::confirmed("The session " + options.session + " didn't go out from " + hostDataSetName() +
                            ", the data set that you are logged on to\r\nRegister its documents here all the "
                            "same ?",
                        ask::Icon::Exclamation, ask::productName, 2))
        return status.show("Nothing was transferred");
    CopyIn copyIn(portable, options, delivery, run);
    if (run.transfer(rows, [&](const DocKey& key) { copyIn.fnRW_CopyInDocument(key); }))
        copyIn.noteWhatStays();
    copyIn.deletePartsLists();
    copyIn.forgetIfOver();
    run.end("Completed Transfer", "During the import the following were noted");
}
