#pragma once

#include "program/life/player.h"
#include "support/mail_server.h"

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
    /// On the trays of the person at the windows.
    [[nodiscard]] QStringList ticked();
    [[nodiscard]] QString fileFromOutside() const { return m_outside; }

    static inline const QString person = "MANAGER";

private:
    void letPeopleBegin(life::Chance& chance);
    void fillTrays();
    [[nodiscard]] QString play(const life::Deed& deed, quint64 seed, const QString& number = {});
    void read();

    life::Office m_office;
    MailServer m_smtp;
    life::State m_now, m_before;
    QString m_outside;
    QSet<QString> m_colleagues;  ///< sheets that they have changed since the last check
    QStringList m_made;          ///< documents that are new, and may just be opened
    QSet<QString> m_everInForce;
    QSet<QByteArray> m_givenUp;
};
