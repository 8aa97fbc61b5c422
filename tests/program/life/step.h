#pragma once

#include "platform/ask/ask.h"
#include "program/life/office.h"
#include "startup/operations.h"

namespace life {

/// Somebody who gives each question one of the answers that it offers, most often the one that goes on, and
/// types what is proposed.
class AnybodysAnswers : public ask::Person {
public:
    explicit AnybodysAnswers(Chance& chance) : m_chance(chance) { ask::answeredBy(this); }
    ~AnybodysAnswers() override { ask::answeredBy(nullptr); }
    AnybodysAnswers(const AnybodysAnswers&) = delete;
    AnybodysAnswers& operator=(const AnybodysAnswers&) = delete;

    ask::Answer message(const ask::Message& message) override;
    std::optional<QString> input(const ask::Input& input) override;
    QStringList files(const ask::FileChoice& choice) override;

    /// Time passes until the person answers, or goes on in a window.
    void think();
    /// Notes what would keep colleagues waiting now.
    void noteLocks(const QString& moment, bool asks);

    QStringList told;    ///< every message and question, with its answer
    QStringList locks;   ///< that colleagues waited for, since he held them while a box was open
    QString chosenFile;  ///< what it picks when it is asked for a file
    /// What he types, once, instead of what is proposed. He leaves a second question without an answer.
    std::optional<QString> typed;
    bool agrees = false;               ///< to everything
    bool whileAnotherIsAsked = false;  ///< this person acts before a colleague has answered

    /// What a colleague does in that time, once, after so many answers.
    std::function<void()> meanwhile;
    int answersBefore = 0;
    /// Or while the person is asked to close the program that has a file open. Then he tries again.
    bool isWhenFileIsInUse = false;

private:
    Chance& m_chance;
};

/// "BR-1001-A Sht. 01 to CLIENT"
[[nodiscard]] QString sendingOf(const DocKey& document, const QString& person);

class Step;

enum class Outcome {
    NotOffered,  ///< there was nothing that the person could do it to
    Refused,     ///< nothing may have changed
    Done
};

/// Something that people do.
struct Deed {
    const char* name;
    int weight;
    Outcome (*play)(Step&);
};
/// What one step of a history may use, and what it says about itself for the checks.
class Step {
public:
    Step(Office& where, State now, quint64 seed) : office(where), before(std::move(now)), chance(seed) {}

    /// A document to which the person's menu offers this now. One time in some it is any other, to which a
    /// key, a drop or a batch may lead. The step is about the document from then on.
    std::optional<DocRecord> pick(Operation operation,
                                  const std::function<bool(const DocRecord&)>& fits = {});
    /// Any document that the person knows of.
    std::optional<DocRecord> pickAny(const std::function<bool(const DocRecord&)>& fits = {});
    /// A window is open that shows what has been read, until the person goes on.
    void think() { answers.think(); }
    /// After a colleague has done something meanwhile.
    void askAgain();
    /// Plays another deed within this one, on other documents.
    Outcome playWithin(const Deed& deed, const State& state);
    /// The sheet of this document, in all its revisions, may change.
    void isAbout(const DocRecord& document);
    /// Somebody replaces this file, or drops it, and knows that.
    void givesUp(const QString& path);
    void givesUpFilesOf(const DocRecord& document);
    /// With whatever they hold once the person has agreed to that.
    void overwritesFilesOf(const DocRecord& document);
    /// Markups belong to what they were drawn on, and don't outlive its issue.
    void givesUpMarkupsOf(const DocRecord& document);
    /// Somebody types something for these documents, or stores a file in their place.
    void types(const DocRecord& document) { retyped.insert(sheetOf(document)); }
    void stores(const DocRecord& document) { stored.insert(sheetOf(document)); }
    void say(const QString& sentence) { sentences += sentence; }
    /// What he types, or now and then pastes from elsewhere.
    [[nodiscard]] QString words(const QString& usual);

    Office& office;
    const State before;
    Chance chance;
    AnybodysAnswers answers{chance};

    QStringList sentences;
    QSet<QString> sheets;       ///< that it is about
    QSet<QString> retyped;      ///< sheets for which he types something
    QSet<QString> stored;       ///< sheets that may get another file
    QSet<QString> preferred;    ///< sheets that somebody else is busy with
    bool makesSheets = false;   ///< further sheets of the same drawings may be new
    QSet<QByteArray> givenUp;   ///< lines
    QString objection;          ///< why the table of operations doesn't allow it
    bool endsForce = false;     ///< a sheet may be without a revision in force afterwards
    bool changesLinks = false;  ///< trustees, folders, references, recipients or parts lists
    bool marksAsSent = false;
    bool showsOthers = false;               ///< on purpose, what was kept from them
    QSet<QString> sent;                     ///< what has reached whom, as sendingOf() names it
    QStringList sentMisleading;             ///< plots that don't show the drawings with which they went
    QMap<QString, QByteArray> mistaken;     ///< sendings with another drawing than that of this line
    QSet<QString> changedFields;            ///< of parts and items: "ITEM PUMP NEXT1"
    QMap<QString, QStringList> drawnParts;  ///< in what was checked in, by its name
    bool ticks = false;                     ///< something on the tray
    bool hasBadLuck = false;                ///< something couldn't be written
    bool isCutOff = false;                  ///< somebody's computer has lost its power
    bool badLuckLasts = false;              ///< nothing could be written any more, not even to undo something
    bool goesInParts = false;               ///< some of it may be done, though not all was
    bool isOfSeveral = false;               ///< people, who act at the same moment
    bool isCareless = false;                ///< somebody meddles with the share
    bool receives = false;  ///< from outside: who replaces what is issued needs the right to release
    QList<DocKey> hidden;   ///< documents that the person may not know of
    QMap<QString, QByteArrayList> received;  ///< files, by the documents that they have become
    bool takesForAnother = false;            ///< what has come, as he has described it
    QStringList toldByWindow;                ///< what he was shown of documents that came
    QMap<QString, QByteArray> takenIn;       ///< files from outside, by their names
    QStringList misled;                      ///< what a search or a delivery has found wrongly
    qint64 took = 0;                         ///< milliseconds

private:
    std::optional<std::pair<Operation, DocKey>> m_picked;
    QList<DocRecord> m_withoutMarkups, m_overwritten;
};

[[nodiscard]] const QList<Deed>& allDeeds();
/// What several people can do at the same time, each at his own.
[[nodiscard]] const QList<Deed>& deedsAtADesk();
/// Who else has to do with the office: nobody in particular, clients for whom it does little but draw and
/// send, people who are often away with their drawings, applicants whose papers it collects and publishes,
/// strangers who send things there, people who meddle with the share, or some who are after what colleagues
/// keep for themselves.
enum class Among { Ourselves, Clients, Travellers, Applicants, Strangers, Careless, Spies };
/// The same, among what those do.
[[nodiscard]] const QList<Deed>& deedsAmong(Among others);
/// One of them, by their weights.
[[nodiscard]] const Deed& drawDeed(Chance& chance, const QList<Deed>& offered = allDeeds());
[[nodiscard]] const Deed* deedNamed(const QString& name);

// One list for each subject.
[[nodiscard]] QList<Deed> deedsOnDrawings();
[[nodiscard]] QList<Deed> deedsOnRevisions();
[[nodiscard]] QList<Deed> deedsOnNotes();
[[nodiscard]] QList<Deed> deedsOnPlaces();
[[nodiscard]] QList<Deed> deedsOnLinks();
[[nodiscard]] QList<Deed> deedsOnParts();
[[nodiscard]] QList<Deed> deedsOnDesks();
[[nodiscard]] QList<Deed> deedsOnSearches();
[[nodiscard]] QList<Deed> deedsOnEquipment();
[[nodiscard]] QList<Deed> deedsOnDeliveries();
[[nodiscard]] QList<Deed> deedsOnTransmittals();
[[nodiscard]] QList<Deed> deedsOnApplications();
[[nodiscard]] QList<Deed> deedsOnLaptops();
[[nodiscard]] QList<Deed> deedsOfAdministration();
[[nodiscard]] QList<Deed> deedsOfStrangers();
[[nodiscard]] QList<Deed> deedsOfCareless();
[[nodiscard]] QList<Deed> deedsOfSpies();

}  // namespace life
