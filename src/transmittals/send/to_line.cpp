#include "transmittals/send/to_line.h"

#include <algorithm>

#include "platform/values/values.h"

namespace {

/// One of the distribution's recipients.
struct Place {
    Recipient planned;
    QString now;
    bool isTaken = false;  ///< by an entry of the line
};

bool names(const QStringList& people, const QString& name) {
    return people.contains(name, Qt::CaseInsensitive);
}

}  // namespace

QString toLineAfter(const Distribution& distribution, const QList<DistributionRow>& rows,
                    const QList<SentMessage>& deliveries, const QStringList& servedBefore,
                    NotServed notServed) {
    const KnownPeople people;
    const int each = std::max(int(distribution.transmittal.entries.size()), 1);
    QList<Place> places;
    QStringList others;  // who got it before somebody else was named in his place
    for (qsizetype first = 0; first < rows.size(); first += each) {
        Place place{people.find(distribution.rows[first].to), rows[first].to};
        QStringList served;
        for (const SentMessage& delivery : deliveries)
            if (delivery.row / each == first / each) served += delivery.recipient;
        if (!served.isEmpty()) place.now = served.last();
        if (values::same(people.find(place.now).name, place.planned.name)) place.now = place.planned.entry;
        if (names(servedBefore, place.planned.name)) served += place.planned.name;
        const QString named = people.find(place.now).name;
        for (const QString& name : std::as_const(served))
            if (!values::same(name, named)) others += name;
        if (notServed == NotServed::Leave && !names(served, named)) place.now.clear();
        places += place;
    }

    QStringList line;
    const auto add = [&](const QString& entry) {
        if (!entry.trimmed().isEmpty() && !names(line, entry.trimmed())) line += entry.trimmed();
    };
    for (const QString& entry : splitRecipients(distribution.transmittal.to)) {
        QStringList instead;
        bool isAsTyped = true;
        for (const Recipient& meant : people.meantBy(entry))
            for (Place& place : places) {
                if (!covers(place.planned, meant)) continue;
                isAsTyped &= place.now == place.planned.entry;
                if (!std::exchange(place.isTaken, true)) instead += place.now;
            }
        if (isAsTyped && !instead.isEmpty())  // who is named twice has one place
            add(entry);
        else
            std::ranges::for_each(instead, add);
    }
    std::ranges::for_each(others, add);
    return line.join(';');
}
