#include "program/received/senders.h"

#include <QDate>
#include <QRegularExpression>

namespace received {

const QList<Convention>& conventions() {
    static const QString letters = "A B C D E", small = "a b c d e", numbers = "0 1 2 3 4",
                         stages = "P01 P02 P03 P04 C01 C02", none = ".", laterLetters = ". A B C D";
    static const QList<Convention> all = {
        {"1234-ARC-ZZ-{l}-DR-A-{n}_{s}_{r}", stages},
        {"PRJ01-ORG-ZZ-{l}-DR-A-00{n}-{s}-{r}", stages},
        {"1234-ARC-XX-{l}-DR-A-{n}_{r}", "P1 P2 P3 P4 C1 C2"},
        {"1234-ARC-ZZ-{l}-DR-A-0{n}-{r} - {t}", stages},
        {"1234-ARC-ZZ-{l}-DR-A-0{n}_{t}_{s}_{r}", stages},
        {"1234-ARC-ZZ-{l}-DR-A-0{n}-{t}", none},
        {"1234-ARC-ZZ-{l}-DR-A-{n}-{r}-{s}", stages},
        {"ABC-DE-{l}-PLN-{n}-{r}", "A1 A2 B1 B2"},
        {"A-{n} Rev {r}", letters},
        {"A-{n}", laterLetters},
        {"A-{n} {t}", none},
        {"A-{n} {t} Rev {r} {d}", letters},
        {"A-{n} - {t} - Rev {r}", letters},
        {"A-{n} {t}-Rev.{r}", numbers},
        {"Rev {r} - A-{n} {t}", letters},
        {"Rev{r}_A-{n}", numbers},
        {"A-{n} Rev {r} Sheet {p}", letters},
        {"A-{n} Sheet {p} of {c} Rev {r}", letters, {}, true},
        {"A-{n} {t} [{r}]", letters},
        {"A-{n}({r})", letters},
        {"A-{n}-{r} FINAL", letters},
        {"A-{n}_{r}_{t}", letters},
        {"A-{n}_{r}", "P1 P2 P3 A B C"},
        {"A-{n}_{r}_Plan_Level_{k}", letters},
        {"B-{n}_{r}_{t}", laterLetters},
        {"A-{n}_{r}_{d}", letters},
        {"A-{n}_rev{r}_{d}", "01 02 03 04 05"},
        {"A-{n}_{t}_v{r}", "1 2 3 4"},
        {"A-{n} v{r}", "1 2 3 4"},
        {"A{n}_{r}", stages},
        {"A1.{n} Rev {r}", numbers},
        {"1234 A-2.0{k}_{r}_{t}", letters},
        {"a{n}-{r}", small},
        {"a-{n}-rev-{r}", numbers},
        {"{d}_A-{n}_{r}", letters},
        {"2231-ST-{n}-{p}-{r}", letters},
        {"1234-A-{n} {r}", letters},
        {"1234_A_{n}_{r}", letters},
        {"1234.A.{n}.{r}", letters},
        {"1234.{n}.{r} {t}", letters},
        {"1234_{n}_{l}_{r}_{d}", letters},
        {"DWG-{n} Issue {r}", numbers},
        {"(1234) A-{n} - Rev {r}", letters},
        {"1234 Rev {r} - {t}", letters},
        {"1234_{t}_Rev{r}", letters},
        {"2026-014_A_{n}_{r}", letters},
        {"J1234-T01-ARC-{n}-{r}", numbers},
        {"1234-C-{n}-{r}", "00 01 02 03 04"},
        {"1234-C-{n}-{r}", "R0 R1 R2 R3"},
        {"E-0{k}", laterLetters},
        {"1234-E-0{k} Rev {r}", letters},
        {"17-023_AP_{l}_{n}_{r}", small},
        {"17-023_AP_{n}_Index {r}", small},
        {"17-023_AP_{n}_Ind{r}", small},
        {"BK-{n} ind. {r}", letters},
        {"Grundriss_{l}_{r}", small},
        {"{t}_{r}", letters},
        {"KX-{n}_{p}_{r}", letters, "KX/{n}/{r}"},
        {"KX-{n}_{p}_{r}", numbers, "KX.{n}-{r}"},
        {"{t} Plan {r}", stages},
        {"{t} v{r}", "1 2 3 4"},
        {"{t} of the House at the Quay_01_{r}", letters},
        {"House at the Quay, {t} Rev {r}", letters},
        {"1234 AR {n} {r}", letters},
        {"Lot 12 A{k} Rev {r}", letters},
        {"P2345-A{k} Rev {r}", letters},
        {"AB1234-M-{t}-{r}", "P1 P2 P3 P4 C1 C2"},
        {"A-{n} RCP_{r}", "01 02 03 04"},
        {"23045_00_A_0{k}-{r}-{t}", letters},
        {"House 3_{f}", laterLetters},
        {"2026-15_{f}_{r}", letters},
        {"Plot_12_{f}", laterLetters},
        {"1234-ARC-XX-{l}-DR-A-0{n}-{s}-{r}", "P01.01 P01.02 P02.01 P02.02 P03.01", {}, true},
        {"{D} {t}", none, {}, true},
        {"{t} {D}", none, {}, true},
        {"{t} {y}", none, {}, true},
        {"A-{n}-{r} {y}", letters},
        {"{n} {t}", none},
        {"St. Mary's {t}", none},
        {"5_GR_{l}_{n}_{r}_F", small},
        {"Ansicht_{w}", laterLetters},
        {"XY-{n} Rev.{r} {t}", "001 002 003 004"},
        {"TR0{x}_ST-{n}_{r}", stages, {}, true},
        {"HQ-ST-{n}_{r}", "IFP_A IFC_0", {}, true},
    };
    return all;
}

QString Convention::legend(int revision) const {
    const QString legend = legends.split(' ').value(revision);
    return legend == u"." ? QString() : legend;
}

int Convention::revisions() const {
    return legends.contains(' ') ? int(legends.count(' ')) + 1 : 5;
}

bool Convention::tellsOlder() const {
    static const QRegularExpression unordered("[.]|P.*C|A.*B1");
    return !legends.contains(unordered);
}

bool Convention::tellsStates() const {
    return tellsOlder() && !isHinted && pattern.contains("{r}");
}

QStringList Convention::otherPatterns() const {
    static const QStringList alike = {
        "A-{n} Rev {r}", "A-{n} {t} Rev {r} {d}", "A-{n} - {t} - Rev {r}", "A-{n} {t} [{r}]",
        "A-{n}({r})",    "A-{n}-{r} FINAL",       "A-{n}_{r}_{t}",         "A-{n}_{r}_{d}"};
    return alike.contains(pattern) ? alike : QStringList();
}

QList<Drawing> drawingsOf(const Convention& convention, life::Chance& chance) {
    static const QStringList levels = {"00", "01", "02", "B1", "GF", "RF"};
    QStringList titles = {
        "Ground Floor Plan",  "1st Floor Plan",        "Section A-A", "Section B-B",
        "North Elevation",    "Door Schedule Level 1", "Roof",        "Door Schedule Level 2",
        "Staircase 1 Details"};
    const bool hasSheets = convention.pattern.contains("{p}");
    QList<Drawing> drawings;
    for (int at = 0; at < levels.size(); ++at) {
        const QString title = chance.among(titles), sheet = hasSheets ? QString("0%1").arg(1 + at % 3) : "01";
        titles.removeAll(title);
        drawings.append({101 + (hasSheets ? at / 3 : at), levels[at], sheet, title});
    }
    return drawings;
}

QString filled(QString pattern, const Convention& convention, const Drawing& drawing, int revision) {
    static const QHash<QString, QString> floors = {{"00", "EG"}, {"01", "OG"}, {"02", "DG"},
                                                   {"B1", "UG"}, {"GF", "GF"}, {"RF", "FF"}},
                                         sides = {{"00", "N"}, {"01", "O"},  {"02", "S"},
                                                  {"B1", "W"}, {"GF", "NO"}, {"RF", "SW"}};
    const QString legend = convention.legend(revision);
    const std::pair<const char*, QString> values[] = {
        {"{n}", QString::number(drawing.number)},
        {"{k}", QString::number(drawing.number - 100)},
        {"{l}", drawing.level},
        {"{f}", floors[drawing.level]},
        {"{w}", sides[drawing.level]},
        {"{p}", drawing.sheet},
        {"{c}", QString::number(3 + revision / 2)},
        {"{t}", drawing.title},
        {"{r}", legend},
        {"{s}", revision < 2 ? "S2" : "A1"},
        {"{x}", QString::number(45 + 7 * revision)},
        {"{d}", QDate(2026, 3, 5).addDays(23 * revision).toString("yyyyMMdd")},
        {"{D}", QDate(2026, 3, 5).addDays(23 * revision).toString("dd.MM.yyyy")},
        {"{y}", QDate(2026, 3, 5).addDays(23 * revision).toString("dd-MM-yy")}};
    if (!legend.isEmpty() && pattern == convention.pattern && !pattern.contains("{r}"))
        pattern += '-' + legend;
    if (legend.isEmpty()) pattern.remove("{r}_");
    for (const auto& [key, value] : values) pattern.replace(key, value);
    return pattern;
}

}  // namespace received
