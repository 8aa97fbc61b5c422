#pragma once

#include "program/life/player.h"
#include "support/mail_server.h"
#include "support/shared_state.h"

/// An office in the middle of its work: one person is about to use the real windows, and his colleagues go on
/// at computers of their own.
class BusyOffice {
public:
    explicit BusyOffice(quint64 seed);

    /// What one of the colleagues does now, rather to this document than to another.
    [[nodiscard]] QString letColleagueWork(const QString& number, quint64 seed);
    /// The first rule of the life (program/life/checks.h) that has been broken since all was well, by
    /// somebody who had these documents before him. What he drops on purpose isn't missed.
    [[nodiscard]] QString fault(const QStringList& numbers, bool drops);

    [[nodiscard]] const life::State& state() const { return m_now; }
    [[nodiscard]] TestDataSet& data() { return m_office.data(); }
    [[nodiscard]] SharedState shared() { return {*m_shared, m_office.data().set}; }
    /// What the person at the windows lacks the right to, and has done to this document nevertheless.
    [[nodiscard]] QString forbidden(const SharedState::Change& change);
    /// On his trays.
    [[nodiscard]] QStringList ticked();
    [[nodiscard]] QString fileFromOutside() const { return m_outside; }
    /// What another program lets him drag or copy out of it, by its types. The word stands in the texts.
    [[nodiscard]] QJsonObject fromOtherProgram(quint64 seed, const QString& word);

    const QString person;   ///< at the windows
    const bool keepsItems;  ///< his desktop is made for equipment
    QStringList columns;    ///< of his list of documents, by their fields
    const life::Among others;

private:
    void letPeopleBegin(life::Chance& chance);
    void arrangeColumns(life::Chance& chance);
    void fillTrays();
    void hideDocument();
    [[nodiscard]] QString play(const life::Deed& deed, quint64 seed, const QString& number = {});
    void read();

    life::Office m_office;
    std::optional<Databases> m_shared;
    MailServer m_smtp;
    life::State m_now, m_before;
    QString m_outside;
    QSet<QString> m_colleagues;  ///< sheets that they have changed since the last check
    bool m_hasMeddled = false;   ///< somebody with the share, since then
    QStringList m_made;          ///< documents that are new, and may just be opened
    QSet<QString> m_everInForce;
    QSet<QByteArray> m_givenUp;
};
