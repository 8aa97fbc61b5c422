#include "program/received/office.h"

#include <QRegularExpression>

#include "config/settings.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "lifecycle/create/import_plans.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/register_document.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "support/data_set.h"
#include "transmittals/inbound/delivery.h"

namespace received {

namespace {

/// Reads what he is told, and agrees.
class Person : public ask::Person {
public:
    Person() { ask::answeredBy(this); }
    ~Person() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        told += message.text.simplified();
        return message.buttons == ask::Buttons::Ok ? ask::Answer::Ok : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input&) override { return {}; }
    QStringList files(const ask::FileChoice&) override { return {}; }

    QStringList told;
};

QByteArray contentOf(const Sent& sent) {
    return QString("%1 %2").arg(sent.drawing).arg(sent.revision).toUtf8();
}

/// What the other project's drawings, and the letters about each project's, are counted from.
constexpr int otherProject = 10, letters = 20;

class Office {
public:
    explicit Office(const Story& story)
        : m_story(story), m_chance(story.seed), m_drawings(drawingsOf(story.convention, m_chance)) {
        clocks::hold(QDateTime(QDate(2026, 3, 5), QTime(9, 0)));
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired &= field.FieldName != u"DRGTYPE";
        LoadUserProfile("MANAGER");
        glb_ServerSettings.RealNames = !m_chance.oneIn(4);
        for (const char* source : {"MAIN", "ARCH", "SCAN"})
            m_data.databases.connection(source).execute("DELETE FROM [NEWMAIN]");
        if (!m_chance.oneIn(3)) files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
    }
    ~Office() { clocks::hold({}); }
    Office(const Office&) = delete;
    Office& operator=(const Office&) = delete;

    Outcome run() {
        for (const Parcel& parcel : m_story.parcels) {
            clocks::hold(clocks::now().addDays(9));
            m_chance = life::Chance(parcel.seed);
            unpack(parcel);
            if (m_files.isEmpty()) continue;
            if (parcel.way == Parcel::Way::Inbound) receive();
            if (parcel.way == Parcel::Way::Dropped) drop();
            if (parcel.way == Parcel::Way::Collected) collect();
            m_outcome.told += std::exchange(m_person.told, {});
            if (m_outcome.fault.isEmpty()) check();
            if (!m_outcome.fault.isEmpty()) break;
        }
        return m_outcome;
    }

private:
    void tell(const QString& text) { m_outcome.told += text; }
    void blame(const QString& fault) {
        if (m_outcome.fault.isEmpty()) m_outcome.fault = fault;
    }

    void unpack(const Parcel& parcel) {
        m_project = parcel.isOfOtherProject ? "SCHOOL" : "BRIDGE";
        const QString folder = "C:\\In\\" + (m_unpacksOver ? m_project : QString::number(++m_day));
        files::createFolder(folder);
        m_files.clear();
        for (Sent sent : parcel.sent) {
            if (parcel.isOfOtherProject) sent.drawing += otherProject;
            const Convention& convention = m_story.convention;
            const auto fill = [&](const QString& pattern) {
                return filled(pattern, convention, m_drawings[sent.drawing % otherProject], sent.revision);
            };
            QString name = fill(parcel.pattern);
            if (sent.name == Sent::Name::Letter) {
                sent.drawing += letters;
                // Where a drawing has several names or sheets, he would have to type the letter's number.
                const bool hasOneName =
                    convention.otherPatterns().isEmpty() && convention.registered.isEmpty() &&
                    convention.pattern.contains("{n}") && !convention.pattern.contains("{p}") &&
                    !convention.legends.startsWith('.');
                if (m_latest.contains(sent.drawing) || !inForce(sent.drawing - letters) || !hasOneName)
                    continue;
                name += m_chance.oneIn(2) ? " Cover letter" : "_Comments";
            }
            if (sent.name == Sent::Name::Downloaded && !m_unpacksOver && m_latest.contains(sent.drawing))
                name += " (1)";
            if (const auto ours = inForce(sent.drawing); sent.name == Sent::Name::Ours) {
                if (!ours) continue;
                name = MakeRealFileName({}, ours->DWGNO, ours->SHEETNO, ours->REVDESCRIPTION);
                if (sent.revision != m_latest.value(sent.drawing)) continue;
            }
            if (!convention.registered.isEmpty() && m_chance.oneIn(2))
                files::writeLines(folder + '\\' + name + ".V_I",
                                  {"Title File", "DWGNO", fill(convention.registered), "SHEETNO", fill("{p}"),
                                   "REVD", fill("{r}")});
            for (const QString& type : typesOf(sent)) {
                const QString path = folder + '\\' + name + type;
                files::write(path, contentOf(sent) + type.toLower().toUtf8());
                m_files.insert(path, sent);
            }
        }
    }

    /// Whoever has sent a drawing as two files may send one of them alone later.
    QStringList typesOf(const Sent& sent) {
        QStringList types = sent.hasModel ? QStringList{".dwg", ".pdf"} : QStringList(".pdf");
        const auto ours = inForce(sent.drawing);
        if (m_unpacksOver && ours && files::set(ours->FILEDESC).size() > 1 && m_chance.oneIn(3))
            types = {m_chance.oneIn(2) ? ".dwg" : ".pdf"};
        if (m_chance.oneIn(4))
            for (QString& type : types) type = type.toUpper();
        return types;
    }

    [[nodiscard]] std::optional<DocRecord> inForce(int drawing) const {
        for (const DocRecord& document : documents("MAIN"))
            if (isIssued(document) &&
                files::read(document.DWGFILE).startsWith(QByteArray::number(drawing) + ' '))
                return document;
        return {};
    }

    [[nodiscard]] static QList<DocRecord> documents(const QString& source) {
        const BorrowedTable table("NEWMAIN", source);
        auto row = table->read("SELECT * FROM " + table.quoted(), {});
        QList<DocRecord> found;
        while (row.next()) found += documentOf(row, source);
        return found;
    }

    /// Nobody imports what has come already, or is told to be older. Else the first solution is as good as
    /// another one that makes a revision.
    QString choose(const QString& comment, const QStringList& offered, const Sent& sent) {
        if (sent.drawing >= letters) return chooseForLetter(comment, offered, sent);
        QStringList sensible = offered;
        const bool hasOtherLegend = comment.contains("makes it revision");
        sensible.removeIf([&](const QString& one) {
            return one != solutions::latestAtStated && (one != solutions::nextRevision || hasOtherLegend);
        });
        QString solution = m_chance.oneIn(3) ? m_chance.among(sensible) : offered.value(0);
        if (solution.isEmpty()) solution = offered.value(0);
        const bool keepsOlder = m_chance.oneIn(2) && offered.contains(solutions::latestAtStated) &&
                                m_person.told.filter("was found in the archive").isEmpty();
        if (comment.contains("OLDER")) solution = keepsOlder ? solutions::latestAtStated : solutions::cancel;
        if (comment.contains("Has come already") || comment.contains("copy with remarks"))
            solution = solutions::cancel;
        if (solution != solutions::cancel)
            take(sent);
        else
            m_taken.remove(
                contentOf(sent));  // perhaps it passed before the later one of its delivery came in
        return solution;
    }
    /// Nobody wants it in the drawing's place, but who isn't told can't know.
    QString chooseForLetter(const QString& comment, const QStringList& offered, const Sent& sent) {
        static const QRegularExpression differs("came as|has the title|copy with remarks");
        if (!comment.contains(differs)) blame("It isn't told that this may be another document: " + comment);
        if (!offered.contains(solutions::nextSheet)) return solutions::cancel;
        take(sent);
        return solutions::nextSheet;
    }
    void take(const Sent& sent) {
        m_taken += contentOf(sent);
        m_latest[sent.drawing] = std::max(m_latest.value(sent.drawing, -1), sent.revision);
    }

    void receive() {
        Delivery delivery;
        if (!delivery.fnCreateInboundTransmittal("Architect")) return blame("No transmittal");
        delivery.SetTransInValue("PROJECT", m_project);
        QStringList paths = m_files.keys();
        if (m_chance.oneIn(2))
            for (qsizetype at = paths.size() - 1; at > 0; --at)
                paths.swapItemsAt(at, m_chance.below(int(at + 1)));
        delivery.receive(paths);
        if (m_chance.oneIn(4)) {  // he goes on another day
            const InTransRecord header = delivery.header();
            delivery = Delivery();
            delivery.LoadGridXmitIn(header);
        }
        // Of two revisions in one delivery the second clashes with the first once that is there.
        for (int again = 0; again < 3 && !delivery.rows().isEmpty(); ++again) importRows(delivery);
        for (const ImportFileRecord& left : delivery.rows())
            blame("Left in the list: " + left.SHORTFILE + ", " + left.COMMENTS.simplified());
    }

    void importRows(Delivery& delivery) {
        for (int row = 0; row < delivery.rows().size(); ++row) {
            if (!delivery.SelectInXmitDocRow(row)) return blame("A row can't be selected");
            if (delivery.rows().at(row).COMMENTS.contains("Another drawing needs another number")) {
                const DocRecord& record = delivery.selected()->record;
                tell("receives " + delivery.rows().at(row).SHORTFILE + ": " +
                     delivery.rows().at(row).COMMENTS.simplified());
                const int drawing = m_files.value(delivery.rows().at(row).file()).drawing;
                QString& number = m_renumbered[drawing];
                if (const auto known = inForce(drawing))
                    number = withoutLegend(known->DWGNO, known->REVDESCRIPTION);
                if (number.isEmpty())
                    number = (m_project == u"SCHOOL" ? 'Y' : 'Z') +
                             withoutLegend(record.DWGNO, record.REVDESCRIPTION).mid(1);
                delivery.editSelected("SHORTDWGNO", number);
            }
            // He knows whether it is.
            static const QRegularExpression like("May be a revision of (.+) Sht\\. ");
            const ImportFileRecord& listed = delivery.rows().at(row);
            const Sent sent = m_files.value(listed.file());
            if (const auto ours = like.match(listed.COMMENTS); ours.hasMatch() && inForce(sent.drawing)) {
                const DocRecord known = *inForce(sent.drawing);
                tell("receives " + listed.SHORTFILE + ": " + listed.COMMENTS);
                delivery.editSelected("SHORTDWGNO", withoutLegend(known.DWGNO, known.REVDESCRIPTION));
            }
            const ImportFileRecord entry = delivery.rows().at(row);
            const QStringList offered = delivery.selected()->solutions;
            QString line = "receives " + entry.SHORTFILE + " as " + entry.DWGNO + " Sht. " + entry.SHEETNO +
                           ": " + entry.COMMENTS.simplified();
            if (offered.isEmpty())
                take(sent);
            else if (!entry.COMMENTS.startsWith("Comes along")) {
                const QString solution = choose(entry.COMMENTS, offered, sent);
                delivery.chooseSolution(solution);
                line += " -> " + solution;
            }
            tell(line);
        }
        (void)delivery.RunImport();
    }

    void drop() {
        QStringList paths = m_files.keys();
        putDocumentsFirst(paths);
        QSet<QString> taken;
        for (const QString& path : std::as_const(paths)) {
            if (taken.contains(RemoveExtension(path))) continue;
            taken += RemoveExtension(path);
            DocRecord record = PrepareImportRec(path);
            const Sent sent = m_files.value(path);
            if (fnSafeTrim(record.DWGNO).isEmpty()) {  // he would have to type one
                for (const QString& file : files::set(RemoveExtension(path))) files::remove(file);
                continue;
            }
            record.ISSUE = "ISSUED";
            QString line = "drops " + GetFileNameOfPath(path) + " as " + sheetName(record);
            bool asked = false;
            carryOut(planImport(record, [&](const ImportStatus& status) {
                asked = true;
                const QString solution = choose(status.notice + ' ' + status.status, status.solutions, sent);
                line += ": " + status.status.simplified() + " -> " + solution;
                return solution;
            }));
            tell(line);
            if (!asked) take(sent);
        }
    }

    void carryOut(ImportPlan plan) {
        if (plan.next != ImportPlan::Next::Register) return;
        applyImportDefaults(plan.record);
        if (plan.record.PROJECT.isEmpty()) plan.record.PROJECT = "BRIDGE";
        plan.record.DSIZE = importedBase;
        if (!subRegisterDoc(plan.record, {.predecessor = plan.predecessor, .original = plan.original}))
            blame("Not registered: " + sheetName(plan.record));
    }

    /// He knows which drawing it is.
    void collect() {
        for (const auto& [path, sent] : m_files.asKeyValueRange()) {
            const auto ours = inForce(sent.drawing);
            if (!ours || sent.revision <= m_latest.value(sent.drawing) || !path.endsWith(".pdf")) continue;
            tell("collects " + GetFileNameOfPath(path) + " for " + sheetName(*ours));
            take(sent);
            carryOut(planNextRevision(*ours, path, [&](const ImportStatus& status) {
                tell(status.status.simplified());
                return status.solutions.value(0);
            }));
        }
    }

    void check() {
        QHash<QString, int> drawings;
        QHash<int, QString> numbers;
        QHash<int, int> latest;
        QSet<QByteArray> lost = m_taken;
        for (const char* source : {"MAIN", "ARCH"})
            for (const DocRecord& document : documents(source)) {
                const QString name = sheetName(document);
                if (!files::exists(document.DWGFILE)) return blame("No file: " + name);
                const QByteArray content = files::read(document.DWGFILE);
                const int drawing = content.split(' ')[0].toInt(),
                          revision = content.split(' ')[1].left(1).toInt();
                lost.remove(contentOf({drawing, revision}));
                // Earlier ones are kept for who wants to look at them.
                for (const QString& beside : files::set(document.FILEDESC))
                    if (!files::read(beside).startsWith(beside.endsWith('~')
                                                            ? QByteArray::number(drawing) + ' '
                                                            : contentOf({drawing, revision}) + '.'))
                        return blame("Another's file: " + beside + " beside " + name);
                const QString number =
                    withoutLegend(document.DWGNO, document.REVDESCRIPTION) + " Sht. " + document.SHEETNO;
                if (drawings.value(number, drawing) != drawing)
                    return blame("Two drawings became one: " + name);
                if (numbers.value(drawing, number) != number)
                    return blame("One drawing became two: " + number + " and " + numbers[drawing]);
                drawings.insert(number, drawing);
                numbers.insert(drawing, number);
                if (!isInRegister(document, u"MAIN")) continue;
                if (!isIssued(document)) return blame("Not in force: " + name);
                if (latest.contains(drawing)) return blame("Two are in force: " + name);
                latest.insert(drawing, revision);
            }
        if (!lost.isEmpty()) return blame("Lost: " + *lost.begin());
        for (const auto& [drawing, revision] : m_latest.asKeyValueRange())
            if (latest.value(drawing, -1) != revision)
                return blame(QString("Not the latest: %1 is at %2, and %3 has come")
                                 .arg(numbers.value(drawing))
                                 .arg(latest.value(drawing, -1))
                                 .arg(revision));
    }

    const Story& m_story;
    TestDataSet m_data;
    Person m_person;
    life::Chance m_chance;
    const QList<Drawing> m_drawings;
    int m_day = 0;
    /// Each delivery into the folder of the one before, where none comes from elsewhere.
    const bool m_unpacksOver = m_story.seed % 2 == 0 && std::ranges::none_of(m_story.parcels, [](auto& one) {
                                   return one.way == Parcel::Way::Collected;
                               });
    QString m_project;
    QMap<QString, Sent> m_files;
    QHash<int, QString> m_renumbered;  ///< those that he has given other numbers
    QMap<int, int> m_latest;           ///< the revision that should be in force
    QSet<QByteArray> m_taken;          ///< what must lie somewhere
    Outcome m_outcome;
};

}  // namespace

Story Story::of(quint64 seed, const Convention& convention) {
    Story story{seed, convention, {}};
    life::Chance chance(seed + 1);
    QList<int> ofBridge(6, 0), ofSchool(6, 0);
    const QStringList others = convention.otherPatterns();
    for (int day = 0; day < 7; ++day) {
        Parcel parcel{.seed = chance.next(),
                      .isOfOtherProject = seed % 3 == 0 && !convention.isHinted && chance.oneIn(3),
                      .pattern = convention.pattern};
        QList<int>& next = parcel.isOfOtherProject ? ofSchool : ofBridge;
        if (chance.oneIn(4))
            parcel.way = Parcel::Way::Dropped;
        else if (chance.oneIn(8))
            parcel.way = Parcel::Way::Collected;
        for (int drawing = 0; drawing < next.size(); ++drawing) {
            if (chance.oneIn(2)) continue;
            Sent sent{drawing, next[drawing], Sent::Name::Senders, chance.oneIn(3)};
            const bool isAgain = sent.revision > 0 && chance.oneIn(6);
            if (isAgain)
                sent.revision -= convention.tellsOlder() && chance.oneIn(2) && sent.revision > 1 ? 2 : 1;
            if (isAgain && chance.oneIn(3)) sent.name = Sent::Name::Ours;
            if (!isAgain && chance.oneIn(6)) sent.name = Sent::Name::Downloaded;
            if (!isAgain && chance.oneIn(8)) ++sent.revision;
            if (isAgain && chance.oneIn(4)) sent.name = Sent::Name::Letter;
            if (convention.isHinted) sent.name = Sent::Name::Senders;
            if (sent.revision >= convention.revisions()) continue;
            next[drawing] = std::max(next[drawing], sent.revision + 1);
            parcel.sent += sent;
            if (!isAgain && chance.oneIn(8) && convention.tellsOlder() &&
                sent.revision + 1 < convention.revisions()) {
                ++sent.revision;
                next[drawing] = sent.revision + 1;
                parcel.sent += sent;
            }
        }
        if (seed % 3 == 0) parcel.way = Parcel::Way::Inbound;  // a drop names no project
        // Only that list says what may be a revision. With the drawings of two projects he couldn't tell.
        if (!others.isEmpty() || convention.isHinted) parcel.way = Parcel::Way::Inbound;
        if (!others.isEmpty() && seed % 3 != 0 && chance.oneIn(3)) parcel.pattern = chance.among(others);
        story.parcels += parcel;
    }
    return story;
}

Outcome play(const Story& story) {
    return Office(story).run();
}

Story shortened(const Story& story, const QString& fault) {
    Story best = story;
    const auto stillFails = [&](const Story& shorter) {
        return play(shorter).fault.section(':', 0, 0) == fault.section(':', 0, 0);
    };
    for (qsizetype at = best.parcels.size() - 1; at >= 0; --at) {
        Story shorter = best;
        shorter.parcels.remove(at);
        if (stillFails(shorter)) {
            best = shorter;
            continue;
        }
        for (qsizetype one = best.parcels[at].sent.size() - 1; one >= 0; --one) {
            shorter = best;
            shorter.parcels[at].sent.remove(one);
            if (stillFails(shorter)) best = shorter;
        }
    }
    return best;
}

}  // namespace received
