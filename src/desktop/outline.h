#pragma once

#include <functional>
#include <map>

#include "desktop/desk_rows.h"

/// What can stand below a document in the desktop's list. Several kinds follow one another in this order.
/// Folders lead because their rows are deeper: after another kind they would seem to belong to its last row.
enum class Subitem { Folders, Parts, References, WhereReferenced, WhereUsed };

/// The ticks of the Subitems menu.
struct Subitems {
    bool parts = false, references = false, folders = false, whereReferenced = false, whereUsed = false;
    /// Folders: those that hold the document, each with its contents; without it, the document's own
    /// contents.
    bool rootFolders = true;

    [[nodiscard]] bool has(Subitem kind) const;
};

/// A document that stands below another one. Those that belong to it come after it, deeper, and are left out
/// with it when it isn't in its register.
struct Related {
    DocKey document;
    int deeper = 1;  ///< levels
};

/// The rows below documents, by kind. References and folders are known here; those of parts are added.
class Outlines {
public:
    struct Parent {
        DocKey document;
        QString PARTNO;
    };
    /// What stands below each of many documents, in the order in which it is shown: as many lists as
    /// documents, in a few statements for all.
    using Find = std::function<QList<QList<Related>>(const QList<Parent>& parents, bool rootFolders)>;

    Outlines();
    void add(Subitem kind, Find find) { m_kinds[kind] = std::move(find); }

    /// The documents that were found, each with what is to be shown below it.
    [[nodiscard]] QList<ListedDocument> opened(QList<ListedDocument> documents, const Subitems& subitems,
                                               DeskRows& rows) const;
    /// The rows that open out a single row of the list. One below level 10 doesn't open, and the person is
    /// told.
    [[nodiscard]] QList<TrayRow> open(Subitem kind, const DocRecord& document, int level, bool rootFolders,
                                      const DeskColumns& columns) const;

private:
    std::map<Subitem, Find> m_kinds;
};
