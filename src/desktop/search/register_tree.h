#pragma once

#include "config/condition.h"
#include "foundation/doc_key.h"

/// Named ways to browse the registers as folders. A folder tree has folders that people file documents in. A
/// field tree has the values that some fields have in a register, level under level.

struct RegisterFolder {
    QString parent;  ///< the folder that holds it; empty at the top
    QString name;    ///< names it among the folders of all trees
    QString caption;
    bool empty = true;  ///< holds no other folder
};

/// A tree as the site has defined it.
struct RegisterTree {
    enum class Kind { None, Folders, Fields };

    Kind kind = Kind::None;
    QList<RegisterFolder> folders;  ///< each after the one that holds it
    QStringList levels;             ///< the fields of a field tree, from the top down
};

[[nodiscard]] QStringList registerTreeNames();
/// A tree that leads back to itself ends there.
[[nodiscard]] RegisterTree readRegisterTree(const QString& name);
/// The levels down to the first one that the register has no field for: that one is told.
[[nodiscard]] QStringList knownLevels(const QStringList& levels, const QString& source);

/// A node of a field tree.
struct FieldValue {
    QString text;
    Condition documents;  ///< those that have this value, and the values of the nodes above it
};
/// The values that a field has among the documents above, in their order; at the top, among all. What only
/// documents have that the person may not know of isn't there. Nothing when he stops it.
[[nodiscard]] std::optional<QList<FieldValue>> readFieldValues(const QString& source, const QString& field,
                                                               const Condition& above = {});

/// Puts the documents of a folder that are in a register on the tray. Says whether the tray has changed.
bool LoadTreeGroupDocs(const QString& folder, const QString& source);
/// Files documents in a folder, each once.
void fileInFolder(const QList<DocKey>& documents, const QString& folder);
