#pragma once

#include <QColor>
#include <QHash>
#include <QSet>

#include "desktop/columns.h"
#include "desktop/services.h"
#include "foundation/doc_key.h"

/// One row of the desktop's list, ready for the grid.
struct TrayRow {
    DocKey document;
    QString texts;            ///< as Grid::addRow() takes them, the tick in its column among them
    int level = 0;            ///< 0 for what lies in the tray; deeper rows belong to the one above
    QColor back{};            ///< none for what lies in the tray
    bool folder = false;      ///< holds other documents: the outline column shows the picture OPEN
    bool underlined = false;  ///< the register has its number and sheet more than once
    bool greyed = false;      ///< not for the program that started this one: the text is glb_lngGrey
};

/// A document on its way to a row.
struct ListedDocument {
    DocKey document;
    int level = 0;
    QColor back{};
    bool ticked = false;

    // What its register says.
    enum State {
        Unread,   ///< nothing: the register can't be read
        Missing,  ///< it doesn't have the document
        Hidden,   ///< the person may not know of it; others who work here may
        Found
    };
    State state = Unread;
    int matches = 0;  ///< rows for this number and sheet
    bool folder = false;
    int access = 0;      ///< an access_code
    DocRecord record{};  ///< as far as the columns need it
    OnWebSite site{};    ///< likewise
};

/// Makes rows of documents: for hundreds of them in a few statements. What can't be read is reported the
/// first time.
class DeskRows {
public:
    explicit DeskRows(const DeskColumns& columns) : m_columns(columns) {}

    /// Asks the registers for the documents that aren't Found yet; for one that names no register, each of
    /// them.
    void ReadRdbForGrid(QList<ListedDocument>& documents);
    /// The rows of those that were found, in their order.
    [[nodiscard]] QList<TrayRow> BuildDeskRowText(const QList<ListedDocument>& documents) const;
    /// The row of a document whose record is at hand; nothing when the person may not know of it.
    [[nodiscard]] std::optional<TrayRow> BuildDeskRowText(const DocRecord& document, bool ticked);

    /// Runs a step, unless one of that name has failed before.
    bool attemptOnce(const QString& name, const std::function<void()>& step);

private:
    void judge(const QList<ListedDocument*>& documents);
    void markPublishable(const QList<ListedDocument*>& documents);
    [[nodiscard]] TrayRow row(const ListedDocument& document) const;

    const DeskColumns& m_columns;
    QSet<QString> m_failed;
    QHash<QString, QStringList> m_fields;  ///< by register, what of the columns it has
};

/// The row of a single document as its record is now.
[[nodiscard]] inline std::optional<TrayRow> deskRow(const DocRecord& document, const DeskColumns& columns,
                                                    bool ticked) {
    return DeskRows(columns).BuildDeskRowText(document, ticked);
}
