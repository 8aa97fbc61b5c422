#pragma once

#include "platform/ask/ask.h"
#include "program/exchange/post.h"
#include "register/document_state.h"
#include "support/portable_data_set.h"

/// Two offices that have nothing in common but what they send each other: each has registers, legends and
/// drawings of its own, and copies of the other's.
namespace exchange {

/// Agrees to everything, but shows nobody a drawing with somebody's remarks.
class Agreeable : public ask::Person {
public:
    Agreeable() { ask::answeredBy(this); }
    ~Agreeable() override { ask::answeredBy(nullptr); }
    Agreeable(const Agreeable&) = delete;
    Agreeable& operator=(const Agreeable&) = delete;

    ask::Answer message(const ask::Message& message) override;
    std::optional<QString> input(const ask::Input& input) override;
    QStringList files(const ask::FileChoice&) override { return {}; }

    QStringList told;
};

/// Number and sheet without the revision, and without the signs that file names lack.
[[nodiscard]] QString drawingOf(const DocRecord& one);

/// Their lines; none without the file.
[[nodiscard]] QSet<QString> remarksIn(const QByteArray& markups);
[[nodiscard]] QSet<QString> remarksIn(const QString& file);

class TwoOffices {
public:
    explicit TwoOffices(quint64 seed);
    ~TwoOffices();
    TwoOffices(const TwoOffices&) = delete;
    TwoOffices& operator=(const TwoOffices&) = delete;

    void goTo(int office);
    void letTimePass();
    void say(const QString& sentence);
    /// Every file and every remark has a line of its own.
    [[nodiscard]] QByteArray newLine();
    /// Beside those that are there.
    void drawRemark(const QString& file);

    /// In the main register of the office where people are now, in the order of their numbers.
    [[nodiscard]] QList<DocRecord> ownDrawings() { return drawingsOf(m_here); }
    [[nodiscard]] QList<DocRecord> receivedDrawings() { return drawingsOf(1 - m_here); }
    [[nodiscard]] QString ownCode() const { return codes.at(m_here); }

    /// As somebody does who reads what the list says. He puts nothing in the place of his own drawings.
    void receive(const Parcel& parcel);
    /// Whether people were told since the last delivery that this file isn't simply taken in.
    [[nodiscard]] bool isLeftOut(const QString& file) const;
    [[nodiscard]] int here() const { return m_here; }

    life::Chance chance;
    QString story;

private:
    void setUp(const DataSet& set, const QString& code);
    [[nodiscard]] QList<DocRecord> drawingsOf(int office);
    [[nodiscard]] QString solutionFor(const QString& number, const QString& conflict,
                                      const QStringList& offered) const;

    inline static const QStringList codes = {"OU", "TH"};
    TestDataSet m_ours;
    PortableDataSet m_theirs{m_ours, "Theirs"};
    Agreeable m_person;
    QDateTime m_now{QDate(2025, 1, 6), QTime(9, 0)};
    int m_here = 0, m_lines = 0;

public:
    Post post{chance};
};

/// A consultant without a desktop gets a folder with some drawings of an office, and draws beside some of
/// them. Colleagues go on meanwhile. Says what isn't as it should be.
[[nodiscard]] QString consultation(TwoOffices& offices, const std::function<void()>& meanwhile);

}  // namespace exchange
