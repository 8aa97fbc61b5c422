#pragma once

#include <functional>
#include <map>

#include "desktop/desk_rows.h"

/// What can stand below a document in the desktop's list. Several kinds follow one another in this order.
enum class Subitem { Parts, References, Folders, WhereReferenced, WhereUsed };

/// The ticks of the Subitems menu.
struct Subitems {
    bool parts = false, references = false, folders = false, whereReferenced = false, whereUsed = false;
    /// Folders: those that hold the document, each with its contents; otherwise its own contents as a folder.
    bool rootFolders = true;

    [[nodiscard]] bool has(Subitem kind) const;
};

/// A document that stands below another one. What stands below a document that isn't there goes with it.
struct Related {
    DocKey document;
    int deeper = 1;  ///< levels
    bool operator==(const Related&) const = default;
};

/// The rows below documents, by kind. References and folders are known here; the rooms of parts add theirs.
class Outlines {
public:
    struct Parent {
        DocKey document;
        QString PARTNO;
    };
    /// What stands below each of several documents, in the order in which it is shown: a few statements for
    /// all, and as many lists as documents.
    using Find = std::function<QList<QList<Related>>(const QList<Parent>& parents, const Subitems& subitems)>;

    Outlines();
    void add(Subitem kind, Find find);

    [[nodiscard]] QList<QList<Related>> find(Subitem kind, const QList<Parent>& parents,
                                             const Subitems& subitems) const;

    /// The rows that open out a single row of the list. Below level 10 nothing opens, and the person is told.
    [[nodiscard]] QList<TrayRow> open(Subitem kind, const Parent& parent, int level, bool rootFolders,
                                      const DeskColumns& columns) const;

private:
    std::map<Subitem, Find> m_kinds;
};
