#include "platform/files/files.h"
#include "program/received/office.h"

namespace received {

namespace {

const QStringList states = {"for comment", "by mistake", "issued"};

/// An office that sends its drawings. Each of them comes as a .pdf, as a .dwg or as both, perhaps for comment
/// before it is issued, and at times by mistake.
class Sender {
public:
    explicit Sender(const Convention& convention) : m_convention(convention) {}

    /// One state of the drawing, or two revisions at once.
    QList<Sent> send(int drawing, bool isForComment, life::Chance& chance) {
        QList<Sent>& before = m_sent[drawing];
        if (!before.isEmpty() && before.last().state != Sent::State::Wrong && chance.oneIn(6))
            return {again(before, chance)};
        Sent sent{.drawing = drawing, .types = types(chance)};
        if (!before.isEmpty()) {
            const Sent& last = before.last();
            // What was for comment is issued, if it hasn't changed since.
            const bool isSettled = last.state == Sent::State::Issued || isForComment || chance.oneIn(4);
            sent.revision = last.revision + (isSettled && last.state != Sent::State::Wrong ? 1 : 0);
            if (!m_convention.isHinted && chance.oneIn(6)) sent.name = Sent::Name::Downloaded;
        }
        if (chance.oneIn(8)) ++sent.revision;
        if (sent.revision >= m_convention.revisions()) return {};
        const bool isCorrected = !before.isEmpty() && before.last().state == Sent::State::Wrong;
        if (m_convention.tellsStates() && !isCorrected)
            sent.state = isForComment      ? Sent::State::ForComment
                         : chance.oneIn(8) ? Sent::State::Wrong
                                           : Sent::State::Issued;
        QList<Sent> together{sent};
        if (sent.state == Sent::State::Issued && chance.oneIn(8) && m_convention.tellsOlder() &&
            sent.revision + 1 < m_convention.revisions()) {
            ++sent.revision;
            together += sent;
        }
        before += together;
        return together;
    }

private:
    static QStringList types(life::Chance& chance) {
        static const QList<QStringList> all = {{".pdf"}, {".pdf"}, {".dwg"}, {".dwg", ".pdf"}};
        return all[chance.below(int(all.size()))];
    }

    /// Perhaps only now with its .dwg. Who looks up an earlier one may send that, too.
    Sent again(const QList<Sent>& before, life::Chance& chance) const {
        const bool isOlder = before.size() > 1 && m_convention.tellsOlder() && chance.oneIn(2);
        Sent sent = before[before.size() - (isOlder ? 2 : 1)];
        sent.types = types(chance);
        sent.name = Sent::Name::Senders;
        if (m_convention.isHinted) return sent;
        if (chance.oneIn(3)) sent.name = Sent::Name::Ours;
        if (chance.oneIn(4)) sent.name = Sent::Name::Letter;
        return sent;
    }

    const Convention& m_convention;
    QMap<int, QList<Sent>> m_sent;
};

constexpr int drawings = 6;

QList<Errand> errandsAfter(const Parcel& parcel, const Convention& convention, life::Chance& chance) {
    using Kind = Errand::Kind;
    static const QList<Kind> kinds = {Kind::Enter, Kind::Enter, Kind::Enter, Kind::File,
                                      Kind::Send,  Kind::Send,  Kind::Send,  Kind::Archive};
    QList<Errand> errands;
    for (int number = chance.below(5); number > 0; --number)
        errands += {kinds[chance.below(int(kinds.size()))], chance.below(drawings)};
    // Its sender has told them.
    for (const Sent& sent : parcel.sent)
        if (sent.state == Sent::State::Wrong && !chance.oneIn(3)) errands += {Kind::Delete, sent.drawing};
    // Else nobody could tell which archived drawing the next file goes on with.
    if (!convention.tellsStates() || !convention.otherPatterns().isEmpty())
        errands.removeIf(
            [](const Errand& one) { return one.kind == Kind::Archive || one.kind == Kind::Delete; });
    return errands;
}

}  // namespace

QByteArray Sent::text() const {
    return QString("%1 %2 %3").arg(drawing).arg(revision).arg(states[int(state)]).toUtf8();
}

Sent Sent::in(const QString& file) {
    const QString text = QString::fromUtf8(files::read(file)).section('.', 0, 0);
    if (!states.contains(text.section(' ', 2))) return {.drawing = -1};  // a side file
    return {.drawing = text.section(' ', 0, 0).toInt(),
            .revision = text.section(' ', 1, 1).toInt(),
            .state = State(states.indexOf(text.section(' ', 2)))};
}

bool Sent::isLaterThan(const Sent& other) const {
    return std::pair(revision, state) > std::pair(other.revision, other.state);
}

Story Story::of(quint64 seed, const Convention& convention) {
    Story story{.seed = seed,
                .convention = convention,
                .unpacksOver = seed % 2 == 0 && convention.otherPatterns().isEmpty()};
    life::Chance chance(seed + 1);
    Sender ofBridge(convention), ofSchool(convention);
    const QStringList others = convention.otherPatterns();
    story.isSorted = chance.oneIn(3);
    for (int day = 0; day < 7; ++day) {
        Parcel parcel{.seed = chance.next(),
                      .isOfOtherProject = seed % 3 == 0 && !convention.isHinted && chance.oneIn(3),
                      .pattern = convention.pattern};
        if (chance.oneIn(4))
            parcel.way = Parcel::Way::Dropped;
        else if (!story.unpacksOver && chance.oneIn(8))
            parcel.way = Parcel::Way::Collected;
        const bool isForComment = parcel.way != Parcel::Way::Collected && chance.oneIn(4);
        for (int drawing = 0; drawing < drawings; ++drawing)
            if (!chance.oneIn(2))
                parcel.sent +=
                    (parcel.isOfOtherProject ? ofSchool : ofBridge).send(drawing, isForComment, chance);
        if (seed % 3 == 0) parcel.way = Parcel::Way::Inbound;  // a drop names no project
        // Only that list says what may be a revision. With the drawings of two projects he couldn't tell.
        if (!others.isEmpty() || convention.isHinted || !convention.registered.isEmpty())
            parcel.way = Parcel::Way::Inbound;
        if (!others.isEmpty() && seed % 3 != 0 && chance.oneIn(3)) parcel.pattern = chance.among(others);
        parcel.isLeftHalfDone = !story.unpacksOver && convention.tellsStates() && chance.oneIn(4);
        story.days += {parcel, errandsAfter(parcel, convention, chance)};
    }
    return story;
}

Story shortened(const Story& story, const QString& fault) {
    Story best = story;
    const auto keepsFault = [&](const Story& shorter) {
        const bool still = play(shorter).fault.section(':', 0, 0) == fault.section(':', 0, 0);
        if (still) best = shorter;
        return still;
    };
    const auto shorten = [&](qsizetype day, auto list) {
        for (qsizetype one = list(best.days[day]).size() - 1; one >= 0; --one) {
            Story shorter = best;
            list(shorter.days[day]).remove(one);
            (void)keepsFault(shorter);
        }
    };
    for (qsizetype day = best.days.size() - 1; day >= 0; --day) {
        Story shorter = best;
        shorter.days.remove(day);
        if (keepsFault(shorter)) continue;
        shorten(day, [](Day& one) -> QList<Errand>& { return one.errands; });
        shorten(day, [](Day& one) -> QList<Sent>& { return one.parcel.sent; });
    }
    return best;
}

}  // namespace received
