#pragma once

#include "newdataset/sample/planned.h"

/// What hangs off the documents: history, activity, references, folders, distribution, messages, desks.
class Relations {
public:
    Relations(Databases& databases, const QList<Planned>& documents);
    /// Stores all of it; the documents themselves are stored by then.
    void insert();

private:
    void history(const Planned& document);
    void activity(const Planned& document, Dice& dice);
    void log(const DocRecord& document, const QString& user, const QDateTime& when, const QString& reason,
             const QString& operation, double days = 0);
    void recentActivity(Dice& dice);
    void references(Dice& dice);
    void folders(Dice& dice);
    void treeFolders();
    void transmittals(Dice& dice);
    void messages(Dice& dice);
    void trustees();
    void desks(Dice& dice);
    void refer(const Planned& from, const Planned& to);

    [[nodiscard]] QList<const Planned*> find(const QString& project, const QStringList& types,
                                             const QString& status = {}) const;

    Databases& m_databases;
    const QList<Planned>& m_documents;
    QStringList m_projects;
};
