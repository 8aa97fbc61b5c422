#pragma once

#include "platform/ask/ask.h"
#include "program/life/chance.h"
#include "register/document_state.h"
#include "support/portable_data_set.h"

/// Two offices that have nothing in common but what they send each other: each has registers, legends and
/// drawings of its own, and copies of the other's.
namespace exchange {

/// Agrees to everything.
class Agreeable : public ask::Person {
public:
    Agreeable() { ask::answeredBy(this); }
    ~Agreeable() override { ask::answeredBy(nullptr); }
    Agreeable(const Agreeable&) = delete;
    Agreeable& operator=(const Agreeable&) = delete;

    ask::Answer message(const ask::Message& message) override;
    std::optional<QString> input(const ask::Input& input) override;
    QStringList files(const ask::FileChoice&) override { return {}; }
};

/// What goes from one to the other: the files, and what they are meant to be.
struct Parcel {
    enum Form { Package, PackagesOfOne, Zips, Files, forms };
    Form form = Files;
    bool withMarkups = false;
    QStringList paths;
    QList<DocRecord> documents;
    QList<QMap<QString, QByteArray>> contents;  ///< of each document, by extension

    /// Only packages have side files.
    [[nodiscard]] bool tellsFields() const { return form == Package || form == PackagesOfOne; }
};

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

    /// In the main register of the office where people are now, in the order of their numbers.
    [[nodiscard]] QList<DocRecord> ownDrawings() { return drawingsOf(m_here); }
    [[nodiscard]] QList<DocRecord> receivedDrawings() { return drawingsOf(1 - m_here); }
    [[nodiscard]] QString ownCode() const { return codes.at(m_here); }

    [[nodiscard]] Parcel pack(const QList<DocRecord>& documents, Parcel::Form form, bool withMarkups);
    /// As somebody does who reads what the list says. He puts nothing in the place of his own drawings.
    void receive(const Parcel& parcel);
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
};

}  // namespace exchange
