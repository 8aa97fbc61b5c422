#pragma once

#include <QWidget>

#include "desktop/command_state.h"
#include "detail/reports.h"
#include "foundation/doc_key.h"
#include "platform/windows/grid.h"
#include "platform/windows/tool_bar.h"

class ChoiceBox;

/// One tab of the detail panel: a banner with its tools above a list.
class DetailPage : public QWidget {
public:
    using Tab = desk::DetailTabs::Tab;

    /// Fills the option boxes anew, with their usual choices.
    virtual void LoadDetailOptions() {}
    /// Shows the list of the current document. A failure is reported, and leaves the list empty.
    void load();
    /// Opens what a cell refers to. False for a cell that refers to nothing.
    virtual bool followLink(int row, int column);

    [[nodiscard]] Grid& grid() const { return *m_grid; }

protected:
    DetailPage(Tab tab, const QString& title, const QString& picture, const std::vector<ToolItem>& tools);

    /// Adds the rows to the emptied grid.
    virtual void fill() = 0;
    virtual void DetailToolCommand(const QString& key) = 0;
    [[nodiscard]] virtual bool isEnabledNow(const QString& key) const;
    void enableTools();

    /// Runs what the user asked for, one thing at a time. After a failure, which is reported, the list is
    /// loaded again: somebody else may have changed it.
    void run(const std::function<void()>& command);
    /// Loads the list again after a change, and stays on the same row. Somebody else may have added or
    /// removed others: pages that are edited say what tells their rows apart.
    void reload();
    [[nodiscard]] virtual QString nameOf(int row) const;
    /// The document that the rows belong to. Commands act on this one, whatever is selected by then.
    [[nodiscard]] DocRecord document() const { return m_document; }
    [[nodiscard]] DocKey documentKey() const;
    [[nodiscard]] bool hasDocument() const { return !documentKey().DWGNO.isEmpty(); }

    /// A box beside the tools; a choice loads the list again.
    ChoiceBox* addOption(const QString& name, const QString& tag);
    void showOptions(bool shown) { m_options->setVisible(shown); }
    void showRows(const QList<QStringList>& rows, int stretchColumn);
    [[nodiscard]] QList<QStringList> shownRows() const;
    void preview(const DetailReport& report);

private:
    void DetailGrid_KeyDown(const QKeyEvent& event);

    Grid* m_grid;
    ToolBar* m_tools;
    QWidget* m_options;
    QStringList m_keys;
    DocRecord m_document;
};
