#pragma once

#include <QStringList>
#include <list>
#include <optional>

#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "register/change.h"
#include "register/save.h"

/// One piece of work on several databases. On a server they are one, and so is the transaction. Database
/// files can only be committed one after the other, so one of them decides: the databases that receive copies
/// are committed before it, those that only lose rows after it. Whenever the program dies, no row is lost.
class JointTransaction {
public:
    struct Aliases {
        QStringList before{};
        QString deciding = QStringLiteral("MAIN");
        QStringList after{};
        /// A document that isn't there before it. Its parts list goes again when the deciding one fails.
        DocKey made{};
    };
    explicit JointTransaction(const Aliases& aliases);

    /// A Failure unless the deciding database has committed. False when rows that were to go have stayed in
    /// one that comes after it, which the error log tells.
    bool commit();

private:
    struct Member {
        explicit Member(const QString& name);
        QString alias;
        BorrowedTable table;
        std::optional<database::Transaction> transaction;
    };
    void commit(const QString& alias);
    void takeBackPartsList();

    Aliases m_aliases;
    std::list<Member> m_members;
};

/// The parts database, if the site keeps parts.
[[nodiscard]] QStringList partsDatabase();

// For the steps of a transaction: a step that wasn't done is a Failure.

DocRecord require(const ChangeResult& result);
void require(const SaveResult& result);
void require(bool done, const QString& otherwise);
