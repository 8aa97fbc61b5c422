#pragma once

#include "lifecycle/import/solution.h"
#include "program/received/desk.h"
#include "transmittals/inbound/delivery.h"

namespace received {

/// How what has arrived gets into the register, and what a person chooses there who knows what it is.
class TakingIn {
public:
    explicit TakingIn(Desk& desk) : m_desk(desk) {}

    /// Today's, and then what was left half done before.
    void run(const Parcel& parcel);

private:
    void receive(const Parcel& parcel);
    void goOnWith(const InTransRecord& header, bool asLeft = true);
    void drop();
    void collect();
    void importRows(Delivery& delivery, bool onlySome = false);
    void importListed(Delivery& delivery);
    void decideOn(Delivery& delivery, int row);
    void giveNumber(Delivery& delivery, int row);
    void importUntilEmpty(Delivery& delivery);
    bool carryOut(ImportPlan plan);
    [[nodiscard]] QString choose(const QString& comment, const QStringList& offered, const QString& path);
    [[nodiscard]] QString chooseForLetter(const QString& comment, const QStringList& offered);
    void issueWhatWaits();

    Desk& m_desk;
    QMap<QString, bool> m_isWanted;    ///< by the path of the file
    QHash<int, QString> m_renumbered;  ///< those that he has given other numbers
    QList<InTransRecord> m_halfDone;
    QStringList m_leftOut;  ///< what the program didn't put beside ours
};

}  // namespace received
