#include "transmittals/outbound/sent_search.h"

#include "config/condition.h"
#include "foundation/date_ranges.h"
#include "foundation/db_access.h"
#include "platform/values/values.h"
#include "transmittals/send/recipients.h"

namespace {

/// Knows which To lines name somebody of a company. A header tells only the first recipient's.
class PeopleOf {
public:
    explicit PeopleOf(const QString& company) : m_company(company) {}

    [[nodiscard]] bool areOn(const QString& to) {
        return std::ranges::any_of(splitRecipients(to), [this](const QString& entry) {
            if (!m_known.contains(entry))
                m_known[entry] = std::ranges::any_of(m_people.meantBy(entry), [this](const Recipient& one) {
                    return values::same(one.company, m_company);
                });
            return m_known[entry];
        });
    }

private:
    QString m_company;
    KnownPeople m_people;
    QHash<QString, bool> m_known;  ///< by the entries of To lines
};

}  // namespace

QList<TransHeader> SearchTrans(const SentCriteria& criteria) {
    const BorrowedTable headers("TRANSTBL", "CRVDB"), entries("TRANSENTRIES", "CRVDB");
    Condition wanted;
    if (const QString id = criteria.id.trimmed(); !id.isEmpty())
        wanted = wanted && columnContains("Transid", id);
    if (const DateRange range = BuildDateRangeSQL(criteria.created.trimmed(), "Created"))
        wanted = wanted && Condition{"[Date] " + range.condition, range.values};
    if (const QString to = criteria.to.trimmed(); !to.isEmpty()) wanted = wanted && columnContains("FAO", to);

    const QString number = criteria.document.trimmed();
    QString statement = "SELECT [Transid],[Company],[FAO],[Date],[By],[Comments1]," +
                        QString(number.isEmpty() ? "[Commited]" : "[SheetSent]") + " FROM " +
                        headers.quoted();
    if (!number.isEmpty()) {
        statement += " INNER JOIN (SELECT [Transid] AS [SheetOf],[Commited] AS [SheetSent] FROM " +
                     entries.quoted() + " WHERE [Dwgno] = ?) AS [Sheets] ON [SheetOf] = [Transid]";
        wanted.values.prepend(number);
    }
    if (!wanted.isEmpty()) statement += " WHERE " + wanted.text;

    auto row = headers->read(statement + " ORDER BY [Transid]", wanted.values);
    const auto text = [&](int column) { return row.text(column).trimmed(); };
    QList<TransHeader> found;
    while (row.next())
        found.append({text(0), text(1), text(2), row.date(3), text(4), text(5), {}, row.boolean(6)});
    if (const QString company = criteria.company.trimmed(); !company.isEmpty()) {
        PeopleOf people(company);
        found.removeIf([&](const TransHeader& header) {
            return !values::same(header.Company, company) && !people.areOn(header.FAO);
        });
    }
    return found;
}
