#pragma once

#include <QSet>

#include "foundation/doc_key.h"
#include "lifecycle/batch/plot.h"
#include "platform/windows/grid.h"
#include "register/read.h"

/// The ticked documents of the desk, each with a box to select it and one that says that it is complete.
class BatchGrid : public Grid {
public:
    explicit BatchGrid(const QString& name,
                       const QString& headings = "Select|DwgNo|Sht|Db|Description|Application|Ext|<Complete");

    /// Gives those that aren't there any more.
    QList<DocKey> load();
    [[nodiscard]] int documents() const { return int(m_documents.size()); }
    /// As its register has it now. Fails with what became of it when it isn't there any more, or another
    /// document has got its number.
    [[nodiscard]] DocRecord documentAt(int row) const;
    /// All of them, in the order of their rows.
    [[nodiscard]] QList<std::optional<DocRecord>> documentsNow() const;

    [[nodiscard]] bool isSelected(int row) const { return isTicked(row, 0); }
    void setSelected(int row, bool selected);
    void setComplete(int row, bool complete);
    /// A finished row is grey and can't be selected again.
    void finish(int row);
    [[nodiscard]] bool isFinished(int row) const { return m_finished.contains(row); }

protected:
    virtual void addDocument(const DocRecord& document);
    [[nodiscard]] virtual bool isEditableColumn(int column) const { return column == 0; }

private:
    QList<DocRecord> m_documents;  ///< as they are shown
    QSet<int> m_finished;
};

class PlotGrid : public BatchGrid {
public:
    PlotGrid();
    [[nodiscard]] PlotOrder orderAt(int row) const;
    /// Where the site allows only named plots, rows without recipients lose their tick.
    void subClearUnnamedPlots();

private:
    void addDocument(const DocRecord& document) override;
    [[nodiscard]] bool isEditableColumn(int column) const override;
    void pickRecipients(int row);
};
