#include "docfiles/numbers.h"

#include <QRegularExpression>

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/text.h"
#include "platform/values/values.h"

namespace {

struct Counter {
    QString column, prefix;
};

Counter counter(const QString& kind) {
    const ServerSettingsRecord& site = glb_ServerSettings;
    const struct {
        QStringView kind;
        Counter counter;
    } counters[] = {{u"DNO", {"DNOCOUNT", "D"}},
                    {u"SCANDNO", {"DnoScanCount", site.ScanPrefix}},
                    {u"CHANGEREQ", {"ChangeReqCount", site.ChangeReqPrefix}},
                    {u"CHANGENOTE", {"ChangeCount", site.ChangeNotePrefix}},
                    {u"INTRANSID", {"InTransId", {}}},
                    {u"TRANSID", {"TransCount", site.TransPrefix}},
                    {u"MAILREF", {"MailCount", site.MailPrefix}},
                    {u"ISSUENO", {"IssueCount", site.IssuePrefix}},
                    {u"INTRANS", {"InTransCount", {}}},
                    {u"TREE", {"TreeCount", {}}}};
    for (const auto& one : counters)
        if (one.kind == kind) return one.counter;
    throw Failure("There is no counter for \"" + kind + "\"");
}

/// "2" as "02"; what is no number stays as it is.
QString twoDigits(const QString& sheet) {
    if (sheet.contains(QChar(0))) return "01";
    const QString text = fnSafeTrim(sheet);
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? values::format(number, u"00") : text;
}

}  // namespace

QString GetNumber(const QString& kind) {
    try {
        const auto [column, prefix] = counter(kind);
        const BorrowedTable counters("COUNTERTBL");
        const qint64 number = counters->nextNumber(counters.name(), column);
        if (number == 0) throw Failure("The table of counters is empty");
        return fnSafeTrim(prefix) + QString::number(number);
    } catch (const Failure& failure) {
        WriteErrorLog("GetNumber", failure, "Reading Counter Table");
        return {};
    }
}

QString MakeRealFileName(const QString& shortNumber, const QString& number, const QString& sheet,
                         const QString& revision) {
    const QString legend = fnSafeTrim(revision);
    QString name = fnSafeTrim(shortNumber);
    if (name.isEmpty()) name = fnStripSuffix(number, legend);
    name.replace(QRegularExpression(R"([\\/.+])"), "-");
    return name + "_" + twoDigits(sheet) + "_" + legend;
}
