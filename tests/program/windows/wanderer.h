#pragma once

#include "program/windows/busy_office.h"
#include "program/windows/typist.h"
#include "support/shared_state.h"

/// One thing that somebody does in the real windows. It can be done again without some of those before it, as
/// long as what it is done to is there.
struct Act {
    enum class Kind { Click, ClickTwice, OtherButton, Drop, Press, Type, Paste, Close, Colleague, Crash };

    Kind kind;
    QString window, what{};  ///< a thing, a key or a text
    quint64 seed = 0;        ///< of what a colleague does, or another program gives

    [[nodiscard]] QString told() const;
};

/// What he has done, and what was wrong after the last of it.
struct Wandering {
    QList<Act> acts;
    QString rule, fault;
    QStringList story;
};

/// A busy person who uses all windows of the real program without a plan: several of them open, another
/// document selected meanwhile, texts typed and left behind, while colleagues change the same documents. What
/// must always hold is looked at after each step.
class Wanderer {
public:
    explicit Wanderer(quint64 seed);

    Wandering wander(int steps);
    Wandering repeat(const QList<Act>& acts);

private:
    using Sight = Typist::Sight;
    using Thing = Typist::Thing;
    struct Word {
        QString document, window, field;
        bool isStored = false;
    };

    Wandering play(int steps, const std::function<std::optional<Act>(const Sight&)>& next);

    void begin();
    void goHome();
    void tell(const QString& what);

    // What he does next.
    QString oneOf(const QStringList& things);
    Act choose(const Sight& front);
    Act answer(const Sight& now);
    Act pressSomething(const Sight& now);
    void plan(const Sight& now, Act::Kind kind, const QString& what) {
        m_planned += Act{kind, now.window, what};
    }

    /// False when there is nothing that it could be done to.
    bool act(const Act& act, const Sight& front);
    bool type(const QString& word, const Sight& now);
    void note(const QString& text, const Sight& now, const QString& field);
    bool giveTo(const Act& act, const Sight& now);

    // What must hold.
    void look(const Sight& now);
    void lookAtDesk(const Sight& now);
    void lookAtFields(const Sight& now, const QString& sheet, const QList<DocRecord>& stored);
    void lookAtRegister();
    void lookForAccepted(const Sight& now);
    void lookAtWord(const SharedState::Change& change, const QString& column);
    [[nodiscard]] QByteArray lastWrites() const;
    void fault(const QString& rule, const QString& text);

    life::Chance m_chance;
    BusyOffice m_office;
    const bool m_isAlone;  ///< there
    std::optional<Typist> m_person;
    std::optional<SharedState> m_before;
    QByteArray m_lastWrites;

    QList<Act> m_planned;  ///< what he is about to do
    QMap<QString, int> m_tried;
    Wandering m_result;

    QString m_selected;              ///< on the desktop
    QSet<QString> m_concerned;       ///< documents that he has before him in some window
    QMap<QString, QString> m_about;  ///< windows, with their documents
    bool m_isStale = false;          ///< a colleague has worked since the document was selected
    bool m_hasGone = false;          ///< the document that he selects; he was told so
    bool m_drops = false;            ///< something on purpose
    QString m_box;                   ///< the one that was answered last
    int m_sameBox = 0, m_stepsThere = 0;
    static inline const QRegularExpression wordTyped{"ZQ\\d+Q"};
    QMap<QString, Word> m_words;
    QStringList m_accepted;            ///< words that a window showed when he accepted it
    QMap<QString, QString> m_columns;  ///< which field of a window is stored there
};
