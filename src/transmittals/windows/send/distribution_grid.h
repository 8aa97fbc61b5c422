#pragma once

#include "platform/windows/grid.h"
#include "transmittals/send/plan.h"

/// The rows of a distribution, one for each recipient and document. What is edited for a recipient counts for
/// all his rows.
class DistributionGrid : public Grid {
public:
    enum Column {
        Action,
        MailRef,
        Title,
        Attach,
        Compression,
        To,
        EmailType,
        EmailAddress,
        Message,
        SendFormat,
        Row,
        Complete
    };

    DistributionGrid();

    void setDistribution(const Distribution& distribution);
    [[nodiscard]] QList<DistributionRow> rows() const;
    void markSent(int row);
    /// Delivered, and not changed since.
    [[nodiscard]] QSet<int> doneRows() const;

private:
    [[nodiscard]] bool usesReference(int row) const;
    [[nodiscard]] int firstRowOfRecipient(int row) const;
    void offerChoices(int row, int column, bool& refuse);
    void chooseAddress(int row, int column);
    void nameInstead(int row, const QString& name);
    void readdress(int row, int column);
    /// The forms in which a recipient gets the documents, but for those that somebody has chosen here.
    void takePreferences(int row, const Recipient& before, const Recipient& now);
    void shareWithRecipient(int row, int column);
    [[nodiscard]] DistributionRow rowAt(int row) const;
    void showWaitingRows();

    Outgoing m_transmittal;
    int m_documents = 0;
    QString m_nameBefore;  ///< in the cell of the To column that is being edited
    QString m_addressBefore;
    struct Way {
        QString address, mailType;
    };
    /// How recipients were to get it before an address was typed for them, by their first rows.
    QHash<int, Way> m_typedOver;
    /// What each delivered row held when it last went.
    QHash<int, DistributionRow> m_sentAs;
};
