#include "submissions/server_logs.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"

namespace {

/// A row of a table that may be older than some of its columns.
class LenientRow {
public:
    explicit LenientRow(const database::Reader& row) : m_row(row) {}
    [[nodiscard]] QString text(QStringView name) const {
        return m_row.has(name) ? m_row.text(name) : QString();
    }
    [[nodiscard]] QDateTime date(QStringView name) const {
        return m_row.has(name) ? m_row.date(name) : QDateTime();
    }
    [[nodiscard]] qint64 integer(QStringView name) const { return m_row.has(name) ? m_row.integer(name) : 0; }

private:
    const database::Reader& m_row;
};

SubLogRecord submissionOf(const LenientRow& row) {
    const qint64 documents = row.integer(u"NUMDOCS");
    return {.SUBID = row.text(u"SUBID"),
            .MAILFROM = row.text(u"MAILFROM"),
            .MAILADDRESS = row.text(u"MAILADDRESS"),
            .MAILSUBJECT = row.text(u"MAILSUBJECT"),
            .MAILDATE = row.date(u"MAILDATE"),
            .MAILTEXT = row.text(u"MAILTEXT"),
            .SAPREF = row.text(u"SAPREF"),
            .RECEIPTREF = row.text(u"RECEIPTREF"),
            .NUMDOCS = qint16(std::in_range<qint16>(documents) ? documents : 0),
            .SubApproved = row.integer(u"SubApproved") != 0,
            .SubComplete = row.integer(u"SubComplete") != 0,
            .BCREF = row.text(u"BCREF"),
            .PPREF = row.text(u"PPREF")};
}

}  // namespace

std::optional<SubLogRecord> LoadSubLog(const QString& subId, const QString& reference) {
    std::optional<SubLogRecord> found;
    quietly([&] {
        const BorrowedTable log("SUBMISSIONLOG", "TESSERDB");
        const database::Catalogue catalogue = log->catalogue();
        if (!catalogue.column(log.name(), "BCREF") && catalogue.column(log.name(), "VMREFERENCE"))
            fnRenameField("TESSER", "SUBMISSIONLOG", "VMREFERENCE", "BCREF");
        const bool byId = reference.isEmpty();
        auto row =
            log->read("SELECT * FROM " + log.quoted() + (byId ? " WHERE [SUBID] = ?" : " WHERE [BCREF] = ?"),
                      {byId ? subId : reference});
        if (row.next()) found = submissionOf(LenientRow(row));
    });
    return found;
}

std::optional<ErrorLogRecord> fnCheckErrorLog(const QString& type) {
    std::optional<ErrorLogRecord> found;
    const auto readNewest = [&] {
        const BorrowedTable log("ERRORLOG", "TESSERDB");
        // Some servers sort entries without a time first.
        auto rows =
            log->read("SELECT * FROM " + log.quoted() +
                          " WHERE [ERRORTYPE] = ? "
                          "ORDER BY CASE WHEN [ERRORTIME] IS NULL THEN 1 ELSE 0 END, [ERRORTIME] DESC",
                      {type});
        if (!rows.next()) return;
        const LenientRow row(rows);
        found =
            ErrorLogRecord{row.text(u"ERRORID"),          row.text(u"SUBID"),       row.text(u"ERRORTYPE"),
                           row.text(u"ERRORDESCRIPTION"), row.text(u"ERRORACTION"), row.date(u"ERRORTIME")};
    };
    attempt("fnCheckErrorLog:", readNewest, ask::Icon::Exclamation);
    return found;
}
