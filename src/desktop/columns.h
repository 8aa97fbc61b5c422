#pragma once

#include <QHash>
#include <QList>

#include "config/doc_value.h"
#include "foundation/text.h"

/// The columns of the desktop's list of documents. They are worked out once, when the window opens; whatever
/// loads, refreshes or reads a row goes by them, so that a row looks the same however it came there.
class DeskColumns {
public:
    /// The list's own columns; those of the person's layout follow.
    enum Own { Tree, Select, AppsIcon, Access, Data, Configured };

    struct Column {
        QString key, caption;
        bool hidden = false;
        DocText text{};  ///< nothing for the list's own columns and those that stay empty
    };

    /// The columns of a layout; an equipment desk shows documents in columns of its own.
    DeskColumns(const QString& interfaceName, const QString& deskKind);

    [[nodiscard]] const QList<Column>& all() const { return m_columns; }
    /// The headings, for Grid::setFormatText().
    [[nodiscard]] QString headings() const;
    /// Every row has these two, hidden where the layout doesn't show them: they and Data name its document.
    [[nodiscard]] int dwgNo() const { return m_dwgNo; }
    [[nodiscard]] int sheetNo() const { return m_sheetNo; }

    /// The register's columns that a row is made from.
    [[nodiscard]] const QStringList& read() const { return m_read; }

    /// The pictures of AppsIcon by their keys, in the order in which the grid numbers them.
    void setPictures(const QStringList& keys);
    /// The number of an application's or a file type's picture; the one for unknown programs when there is
    /// none.
    [[nodiscard]] int fnAppIconIndex(const QString& application, const QString& extension) const;

private:
    void add(const QString& key, const QString& caption, bool hidden = false);
    [[nodiscard]] int columnOf(const QString& key);

    QList<Column> m_columns;
    QStringList m_read;
    QHash<QString, int> m_pictures;
    int m_dwgNo = 0, m_sheetNo = 0;
};
