#pragma once

#include <QHash>
#include <QList>

#include "config/doc_value.h"
#include "config/interface_layout.h"

/// The columns of the desktop's list of documents. They are worked out once, when the window opens; whatever
/// loads, refreshes or reads a row goes by them, so that a row looks the same however it came there.
class DeskColumns {
public:
    /// The list's own columns; those of the person's layout follow.
    enum Own { Tree, Select, AppsIcon, Access, Data, Configured };

    struct Column {
        QString key, caption;
        bool hidden = false;
        DocText text{};  ///< nothing for the list's own columns and for those that stay empty

        /// The text as a cell shows it: one line without tabs.
        [[nodiscard]] QString cell(const DocRecord& document) const;
    };

    explicit DeskColumns(const QList<LayoutColumn>& layout);

    [[nodiscard]] const QList<Column>& all() const { return m_columns; }
    /// For Grid::setFormatText().
    [[nodiscard]] QString headings() const;
    /// Every row has these two, hidden where the layout doesn't show them: with Data they name its document.
    [[nodiscard]] int dwgNo() const { return m_dwgNo; }
    [[nodiscard]] int sheetNo() const { return m_sheetNo; }

    /// The register's columns that a row is made from.
    [[nodiscard]] const QStringList& fields() const { return m_fields; }

    /// The pictures of AppsIcon by their keys, in the order in which the grid numbers them.
    void setPictures(const QStringList& keys);
    /// The number of the picture for a document's program, else for its type of file, else for unknown ones.
    [[nodiscard]] int fnAppIconIndex(const QString& application, const QString& extension) const;

private:
    [[nodiscard]] int columnOf(const QString& key);

    QList<Column> m_columns;
    QStringList m_fields;
    QHash<QString, int> m_pictures;
    int m_dwgNo, m_sheetNo;
};

/// The columns of the layout that the person's profile names. An equipment desk has its own for documents.
/// Reports its failure, and the list then has no columns but its own.
[[nodiscard]] DeskColumns LoadTitleGridKeys(const QString& interfaceName, const QString& deskKind);
