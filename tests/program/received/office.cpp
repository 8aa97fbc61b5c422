#include "program/received/office.h"

#include "config/settings.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "program/received/errands.h"
#include "program/received/taking_in.h"
#include "support/data_set.h"

namespace received {

namespace {

class Office {
public:
    explicit Office(const Story& story)
        : m_story(story),
          m_desk{.person = {}, .chance = life::Chance(story.seed)},
          m_drawings(drawingsOf(story.convention, m_desk.chance)) {
        clocks::hold(QDateTime(QDate(2026, 3, 5), QTime(9, 0)));
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired &= field.FieldName != u"DRGTYPE";
        LoadUserProfile("MANAGER");
        glb_ServerSettings.RealNames = !m_desk.chance.oneIn(4);
        for (const char* source : {"MAIN", "ARCH", "SCAN"})
            m_data.databases.connection(source).execute("DELETE FROM [NEWMAIN]");
        if (!m_desk.chance.oneIn(3)) files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
    }
    ~Office() { clocks::hold({}); }
    Office(const Office&) = delete;
    Office& operator=(const Office&) = delete;

    Outcome run() {
        for (const Day& day : m_story.days) {
            clocks::hold(clocks::now().addDays(9));
            m_desk.chance = life::Chance(day.parcel.seed);
            unpack(day.parcel);
            m_takingIn.run(day.parcel);
            check();
            for (const Errand& errand : day.errands)
                if (m_desk.outcome.fault.isEmpty()) {
                    m_errands.run(errand);
                    check();
                }
            if (!m_desk.outcome.fault.isEmpty()) return m_desk.outcome;
        }
        m_desk.arrived.clear();
        m_takingIn.run({});
        check();
        return m_desk.outcome;
    }

private:
    void check() {
        m_desk.outcome.told += std::exchange(m_desk.person.told, {});
        if (m_desk.outcome.fault.isEmpty()) m_desk.blame(m_desk.meant.fault());
    }

    void unpack(const Parcel& parcel) {
        m_desk.project = parcel.isOfOtherProject ? "SCHOOL" : "BRIDGE";
        const QString folder = "C:\\In\\" + (m_story.unpacksOver ? m_desk.project : QString::number(++m_day));
        m_desk.arrived.clear();
        for (Sent sent : parcel.sent) {
            if (parcel.isOfOtherProject) sent.drawing += otherProject;
            const QString name = nameOf(sent, parcel);
            if (name.isEmpty()) continue;
            const bool isDescribed = !m_story.convention.registered.isEmpty() && m_desk.chance.oneIn(2);
            const bool inCapitals = (sent.drawing + m_story.seed) % 4 == 0;
            for (const QString& type : std::as_const(sent.types)) {
                const QString place = m_story.isSorted ? folder + '\\' + type.mid(1) : folder;
                files::createFolder(place);
                if (isDescribed)
                    files::writeLines(place + '\\' + name + ".V_I",
                                      {"Title File", "DWGNO", fill(m_story.convention.registered, sent),
                                       "SHEETNO", fill("{p}", sent), "REVD", fill("{r}", sent)});
                const QString path = place + '\\' + name + (inCapitals ? type.toUpper() : type);
                files::write(path, sent.text() + type.toUtf8());
                m_desk.arrived += path;
            }
        }
    }

    [[nodiscard]] QString fill(const QString& pattern, const Sent& sent) const {
        return filled(pattern, m_story.convention, m_drawings[sent.drawing % otherProject], sent.revision);
    }

    /// Empty when nobody would send it now. A letter is a document of its own.
    QString nameOf(Sent& sent, const Parcel& parcel) {
        const Convention& convention = m_story.convention;
        const QString name = fill(parcel.pattern, sent);
        const auto ours = inForce(sent.drawing);
        const auto latest = m_desk.meant.latest(sent.drawing);
        switch (sent.name) {
            case Sent::Name::Senders:
                break;
            case Sent::Name::Ours:
                if (!ours || !latest || sent.text() != latest->text()) return {};
                return MakeRealFileName({}, ours->DWGNO, ours->SHEETNO, ours->REVDESCRIPTION);
            case Sent::Name::Downloaded:
                return latest && !m_story.unpacksOver ? name + " (1)" : name;
            case Sent::Name::Letter: {
                // Where a drawing has several names or sheets, he would have to type the letter's number.
                const bool hasOneName =
                    convention.otherPatterns().isEmpty() && convention.registered.isEmpty() &&
                    convention.pattern.contains("{n}") && !convention.pattern.contains("{p}") &&
                    !convention.legends.startsWith('.');
                sent.drawing += letters;
                sent.types = QStringList{".pdf"};
                if (m_letters.contains(sent.drawing) || !ours || !hasOneName) return {};
                m_letters += sent.drawing;
                return name + (m_desk.chance.oneIn(2) ? " Cover letter" : "_Comments");
            }
        }
        return name;
    }

    const Story& m_story;
    TestDataSet m_data;
    Desk m_desk;
    const QList<Drawing> m_drawings;
    TakingIn m_takingIn{m_desk};
    Errands m_errands{m_desk};
    QSet<int> m_letters;  ///< that have come
    int m_day = 0;
};

}  // namespace

Outcome play(const Story& story) {
    return Office(story).run();
}

}  // namespace received
