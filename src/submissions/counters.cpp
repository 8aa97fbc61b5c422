#include "submissions/counters.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"

namespace {

std::optional<TesserCounter> readCounter(const BorrowedTable& counters, const QString& kind) {
    static const QStringList kinds = {"SUB",   "TRACK", "ATTACH", "RECEIPT", "TRACKOUT",
                                      "ERROR", "TASK",  "CHASE",  "WEBREC",  "RESULT"};
    if (!kinds.contains(kind)) return {};
    auto row = counters->read("SELECT * FROM " + counters.quoted());
    if (!row.next()) return {};
    const QString prefix = kind + "PREFIX", number = kind + "ID";
    return TesserCounter{kind == u"TASK" ? QString() : fnSafeTrim(row.text(prefix)), row.integer(number)};
}

}  // namespace

QString GetRecID(const QString& kind) {
    QString id;
    quietly([&] {
        const BorrowedTable counters("COUNTERS", "TESSERDB");
        const auto counter = readCounter(counters, kind.toUpper());
        const qint64 number = counter ? counters->nextNumber(counters.name(), kind.toUpper() + "ID") : 0;
        if (number > 0) id = counter->prefix + QString::number(number);
    });
    return id;
}

std::optional<TesserCounter> GetTesserPrefix(const QString& kind) {
    std::optional<TesserCounter> counter;
    quietly([&] { counter = readCounter(BorrowedTable("COUNTERS", "TESSERDB"), kind.toUpper()); });
    return counter;
}
