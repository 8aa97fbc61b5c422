#include "transmittals/remote/run.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/away/went_out.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/remote.h"
#include "startup/operations.h"

QString newSessionName(const QStringList& there) {
    QDateTime time = clocks::now();
    const auto name = [&] { return fnComputerName() + '-' + values::format(time, u"ddmmyy-hhnn"); };
    while (there.contains(name(), Qt::CaseInsensitive) || !beginSession(name())) time = time.addSecs(60);
    return name();
}

QString hostDataSetName() {
    return FindDataSet(glb_strCentralPath.trimmed(), glb_strDataPath.trimmed(), glb_strDbKind);
}

namespace remote {

namespace {

/// An office may be listed twice, such as by a drive and by its server.
bool isSameOffice(const QString& name, const QString& other) {
    const DataSetRecord one = LoadDataset(name), two = LoadDataset(other);
    return values::same(one.PROVIDER, two.PROVIDER) && files::leadsInto(one.DATAPATH, two.DATAPATH) &&
           files::leadsInto(two.DATAPATH, one.DATAPATH);
}

}  // namespace

bool isFromHere(const DocRecord& host) {
    const QString here = hostDataSetName(),
                  from = host.LOCATIONNOTE.section("FROM>", 1).section(" TO>", 0, 0);
    return values::same(from, here) || !LoadDataSetList(here).contains(from, Qt::CaseInsensitive) ||
           isSameOffice(from, here);
}

bool isFromHere(const QList<TransferRow>& rows, const QString& session) {
    QList<DocKey> documents;
    for (const TransferRow& row : rows) documents.append(row.document);
    for (const std::optional<DocRecord>& host : findDocuments(documents))
        if (host && sessionOfHost(*host) == session) return isFromHere(*host);
    return WentOut(session).isKept();
}

void refuseIf(const QString& objection) {
    if (!objection.isEmpty()) throw NotTransferred{objection};
}

bool Run::begin(const QString& starting) {
    if (refused(glb_blnSecEditDoc ? QString() : "You do not have the security clearence to do this") ||
        !m_portable.fnRW_ConnectPortable("MAIN"))
        return false;
    m_status.show(starting);
    return true;
}

bool Run::transfer(QList<TransferRow>& rows, const std::function<void(const DocKey&)>& one) {
    m_left = std::ranges::count(rows, true, &TransferRow::ticked);
    for (qsizetype at = 0; at < rows.size(); ++at) {
        TransferRow& row = rows[at];
        if (!row.ticked) continue;
        const int percent = int(100 * at / rows.size());
        m_status.show(QString("Transferring %1 of %2").arg(at + 1).arg(rows.size()));
        m_status.progress(percent, QString("%1%").arg(percent));
        if (m_status.stopWanted()) return false;
        row.actioned = false;
        QString reason;
        m_told += ask::toldBy([&] {
            try {
                one(row.document);
                row = {row.document, false, true};
            } catch (const NotTransferred& stop) {
                reason = stop.reason;
            } catch (const Failure& failure) {
                reason = row.document.DWGNO + " Sht. " + row.document.SHEETNO + ": " + failure.description();
            }
        });
        if (row.actioned) {
            --m_left;
            continue;
        }
        try {
            m_portable.requireReachable();
        } catch (const Failure& failure) {
            m_notes.prepend(failure.description());
            return false;
        }
        if (!reason.isEmpty()) note(reason);
    }
    return true;
}

void Run::note(const QString& heading, const QStringList& documents) {
    constexpr qsizetype mostNames = 10;
    if (documents.isEmpty()) return;
    const QString more =
        documents.size() > mostNames ? QString(" and %1 more").arg(documents.size() - mostNames) : QString();
    note(heading + ": " + documents.mid(0, mostNames).join(", ") + more);
}

void Run::end(const QString& finished, const QString& heading) {
    m_status.progress(0, {});
    m_status.show(m_left == 0 ? finished : QString("%1 not transferred").arg(m_left));
    ask::tellTogether(m_told);
    constexpr qsizetype mostLines = 20;
    QStringList lines = m_notes.mid(0, mostLines);
    if (m_notes.size() > mostLines) {
        const QString all = localFile("TRANSFER.TXT");
        const bool isKept = quietly([&] { files::writeLines(all, m_notes); });
        lines += QString("and %1 more").arg(m_notes.size() - mostLines) +
                 (isKept ? ". All of them are in " + all : QString());
    }
    if (!lines.isEmpty()) ask::message(heading + "\r\n" + lines.join("\r\n"), ask::Icon::Information);
}

std::optional<DocRecord> readCopy(Portable& portable, const DocKey& key) {
    auto copy = portable.read(key);
    if (!copy) return copy;
    if (const QString extension = fnSafeTrim(copy->EXT); !extension.isEmpty())
        copy->EXT = '.' + files::cleanName(extension);
    setFileBase(*copy, portable.checkedPath(copy->FILEDESC));
    return copy;
}

QString objectionToLeaving(const DocRecord& copy) {
    return isInUse(copy) ? inUseText(copy) + " on the portable data set" : QString();
}

QString sessionOfCopy(const DocRecord& copy) {
    return copy.LOCATION.startsWith(remoteLocation, Qt::CaseInsensitive)
               ? fnSafeTrim(copy.LOCATION.mid(remoteLocation.size()))
               : QString();
}

QString sessionOfReturned(const DocRecord& copy) {
    return sessionOfCopy(copy).isEmpty() ? fnSafeTrim(copy.LOCATIONNOTE.section(sessionMark, 1)) : QString();
}

QString sessionOfHost(const DocRecord& host) {
    return isCopiedOut(host) ? fnSafeTrim(host.LOCATIONNOTE.section(sessionMark, 1)) : QString();
}

bool isOriginalOf(const DocRecord& copy, const DocRecord& host, const DocKey& departed,
                  const WentOut& session) {
    const QString out = sessionOfHost(host);
    const bool isOut = !out.isEmpty() && out == sessionOfCopy(copy);
    return (isOut || wereRegisteredTogether(copy, host)) && (!session.isKept() || session.has(departed));
}

bool isNamedOn(Portable& portable, const QString& base) {
    for (const char* source : {"MAIN", "SCAN", "ARCH"}) {
        if (!portable.fnRW_ConnectPortable(source)) continue;
        const BorrowedTable documents = portableTable("NEWMAIN", source, portable[source]);
        if (documents->read("SELECT 1 FROM " + documents.quoted() + " WHERE [FILEDESC] = ?", {base}).next())
            return true;
    }
    return false;
}

QString baseNameOf(const DocRecord& document) {
    const QString name = fnSafeTrim(document.DRGNO);
    return files::cleanName(name.isEmpty() ? GetFileNameOfPath(fnSafeTrim(document.FILEDESC)) : name);
}

QString firstFree(const QString& base, const std::function<bool(const QString&)>& isFree) {
    QString name = base;
    for (int number = 2; !isFree(name); ++number) name = base + '_' + QString::number(number);
    return name;
}

void keepRival(const QString& file, const DocRecord& host, Run& run, const QString& which) {
    run.note(sheetName(host) + " was changed on both sides; the " + which + " is at " +
             keepInRecycle(file, host));
}

void copyFiles(const DocRecord& from, const QString& target, const FilesToCopy& which) {
    const QString source = fnSafeTrim(from.FILEDESC), extension = fnSafeTrim(from.EXT);
    if (source.isEmpty()) return;
    if (target.isEmpty()) throw NotTransferred{sheetName(from) + " has no place for its files"};
    if (!extension.isEmpty() && !files::exists(source + extension))
        throw NotTransferred{sheetName(from) + " has no file " + source + extension};
    if (!fnMoveFile(source, target, which)) throw NotTransferred();
    if (!extension.isEmpty() && !files::exists(target + extension))
        throw NotTransferred{sheetName(from) + ": its file did not arrive at " + target + extension};
}

}  // namespace remote
