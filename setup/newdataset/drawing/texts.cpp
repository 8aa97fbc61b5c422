#include "newdataset/drawing/texts.h"

#include <QLocale>

namespace {

QString head(const QString& title) {
    return title.toUpper() + '\n' + QString(title.size(), '=') + "\n\n";
}

QString day(const QDate& date) {
    return QLocale::c().toString(date, QStringLiteral("dddd, d MMMM"));
}

QString entry(const QString& name, const QString& what) {
    return "    " + name.leftJustified(10) + what + '\n';
}

}  // namespace

QString texts::siteDiary(const TitleBlock& title, Dice& dice) {
    const char* skies[] = {"Dry and bright", "Overcast, dry", "Showers until noon", "Rain all day",
                           "Fog, then sun"};
    const char* work[] = {
        "Dug for the drains along the east side; two loads of broken brick taken away.",
        "Fixed reinforcement in the foundation beams. The engineer looked at it at 14:00: no remarks.",
        "Poured 22 m³ of concrete, four loads. Three cubes made, numbers on the delivery notes.",
        "Struck the shuttering of Tuesday's pour; surfaces sound, two small hollows made good.",
        "Set out the grid lines again from the two fixed points; largest difference 3 mm.",
        "Took delivery of the steelwork. One end plate was bent and went back with the lorry.",
        "Laid blinding, 50 mm, under the whole of the north wing.",
        "Pumped out the excavation and tidied up; nothing could be dug."};
    const char* remarks[] = {
        "", "", "A neighbour asked about the noise in the morning; we begin at 7:30 from now on.",
        "The crane's test certificate ends this month.",
        "Drawing shows a pipe where the old wall stands. Asked the office."};

    // The diary of a week is handed in during the next one.
    const QDate monday = title.date.addDays(-6 - title.date.dayOfWeek());
    QString text = head(title.title) + "Project     " + title.project + "\nClient      " + title.client +
                   "\nNumber      " + title.number + "\nKept by     " + title.drawn + "\n\n";
    const int first = dice.pick(0, 7);
    for (int n = 0; n < 5; ++n) {
        text += day(monday.addDays(n)) + '\n' +
                entry("Weather", QString("%1, %2 °C at 8:00").arg(dice.one(skies)).arg(dice.pick(4, 17))) +
                entry("On site", QString("%1 people, 1 excavator%2")
                                     .arg(dice.pick(5, 14))
                                     .arg(dice.chance(40) ? ", 1 crane" : "")) +
                entry("Work", QString::fromUtf8(work[(first + n * 3) % 8]));
        if (const QString remark = QString::fromUtf8(dice.one(remarks)); !remark.isEmpty())
            text += entry("Remarks", remark);
        text += '\n';
    }
    return text + "No accidents this week.\n";
}

QString texts::transmittalNote(const TitleBlock& title, Dice& dice) {
    const char* sheets[] = {"Site plan",   "Ground floor plan",      "Section A-A",
                            "Elevations",  "Reinforcement schedule", "Foundation plan",
                            "Roof details"};
    QString text = head(title.title) + "From        " + title.office +
                   ", 4 Ropewalk, Ostermere\nTo          " + title.client + "\nProject     " + title.project +
                   "\nDate        " + QLocale::c().toString(title.date, QStringLiteral("d MMMM yyyy")) +
                   "\nOur number  " + title.number + "\n\nWe send you these documents for construction:\n\n" +
                   "    Copies  Title                       Revision  Size\n" +
                   "    ------  --------------------------  --------  ----\n";
    const int first = dice.pick(0, 6), count = dice.pick(3, 6);
    for (int n = 0; n < count; ++n)
        text += QString("    %1  %2  %3  %4\n")
                    .arg(dice.pick(1, 3), 6)
                    .arg(sheets[(first + n) % 7], -26)
                    .arg(QString(QChar('A' + dice.pick(0, 3))), -8)
                    .arg(n % 3 ? "A1" : "A3");
    return text +
           "\nThey replace the earlier ones of the same number; please destroy those prints.\n"
           "Please sign one copy of this note and send it back.\n\n" +
           title.drawn + "\n" + title.office +
           "\n\n\nReceived on ....................  by ....................\n";
}
