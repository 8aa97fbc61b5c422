#pragma once

#include <QList>
#include <QStringList>

#include "foundation/doc_key.h"

class BorrowedTable;

/// Who may do what with a project or with one sheet of a document. Without trustees both are public. A change
/// that can't be stored is a Failure.

struct TrusteeRights {
    bool Exist = false, View = false, Edit = false, Issue = false, Supervise = false;
    [[nodiscard]] static constexpr TrusteeRights all() { return {true, true, true, true, true}; }
    bool operator==(const TrusteeRights&) const = default;
};

/// The name that stands for every trustee when they are removed; nobody can be added under it.
inline const QString allTrustees = QStringLiteral("ALL");

/// Revisions under way, which are to replace this one. Whoever is locked out of a drawing must not get in
/// again with its next revision, so what is changed here is changed on them, too, but never the other way
/// round.
[[nodiscard]] QStringList revisionsProtectedAlike(const QString& number, const QString& sheet);

/// Adds a person ("P") or a group ("G"), or gives the one who is there these rights.
void SetDocTrustee(const QString& person, const QString& type, const QString& number, const QString& sheet,
                   const TrusteeRights& rights);
void SetProjectTrustee(const QString& name, const QString& type, const QString& project,
                       const TrusteeRights& rights);

/// A protected document stays protected: what is made from it takes over its trustees. Whoever makes a sheet
/// or a configuration of it joins them with all rights. Nothing happens when it has none, and is as public as
/// its project.
void takeOverTrustees(const DocKey& from, const DocKey& to, const QString& joining = {});

/// The user becomes the only trustee of a sheet, unless it has some already.
void restrictToUser(const DocKey& document);

/// Removes one trustee or all of them, and says how many there were.
void RemoveDocTrustees(const QString& person, const QString& number, const QString& sheet);
void RemoveProjectTrustees(const QString& name, const QString& project);

struct Trustee {
    QString name;
    bool isGroup = false;
    TrusteeRights rights;
    bool operator==(const Trustee&) const = default;
};
/// Everybody whom a sheet or a project has, in the table's order.
[[nodiscard]] QList<Trustee> docTrustees(const QString& number, const QString& sheet);
/// The same from another data set's table.
[[nodiscard]] QList<Trustee> docTrustees(const BorrowedTable& trustees, const QString& number,
                                         const QString& sheet);
[[nodiscard]] QList<Trustee> projectTrustees(const QString& project);
