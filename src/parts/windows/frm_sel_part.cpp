#include "parts/windows/frm_sel_part.h"

#include <QKeyEvent>
#include <QVBoxLayout>

#include "config/windows/property_grid.h"
#include "desktop/windows/site_logo.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "parts/catalogue.h"
#include "parts/part_properties.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"

namespace {

QWidget* page(const QString& title, const QString& picture, Grid* grid) {
    grid->setAccessibleName(title);
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    auto* banner = new Banner(title, picture);
    addSiteLogo(*banner);
    rows->addWidget(banner);
    rows->addWidget(grid, 1);
    return page;
}

class FrmSelPart : public Form {
public:
    FrmSelPart()
        : Form("frmSelPart"),
          m_tools(new ToolBar("Toolbar1")),
          m_pages(new TabStrip("tabPartSearch", nullptr, TabStrip::Side::Left)),
          m_criteria(new PropertyGrid("GridPartDetails")),
          m_results(new Grid("grdPartResults")) {
        setWindowTitle("Vellumark - Part Selection");
        using enum ToolItem::Kind;
        m_tools->addAll({{"PARTSEARCH", "Search for parts", Button, {}, "Search"},
                         {"CLEAR", "Clear search criteria", Button, {}, "Clear"},
                         {"PARTSELECT", "Select part from matching results", Button, {}, "Select"},
                         {"NEWPART", "Create New Part", Button, {}, "New Part"},
                         {"EXIT", "Close without a part", Button, {}, "Close"}});
        addToolBar(m_tools);
        (*m_tools)["NEWPART"].setEnabled(glb_blnSecCreatePart);
        m_results->setFormatText("<Part No.|<Description|<Group|<Material|<Supplier|<Unit Code");
        m_results->setSortable(true);
        m_pages->addTab("Criteria", page("Search Criteria", "PARTSEARCH", m_criteria));
        m_pages->addTab("Results", page("Matching Parts", "PART", m_results));
        setCentralWidget(m_pages);
        setSizeInTwips(10980, 7290);
        keepSize();

        connect(m_tools, &ToolBar::clicked, this, &FrmSelPart::run);
        connect(m_criteria, &PropertyGrid::edited, this, [this](const QString& key, const QString& value) {
            SetPartFieldValue(m_wanted, key, value);
        });
        connect(m_criteria, &Grid::entered, this, [this] { run("PARTSEARCH"); });
        connect(m_results, &Grid::currentRowChanged, this, &FrmSelPart::showState);
        connect(m_results, &Grid::cellDoubleClicked, this, &FrmSelPart::SelectPart);
    }

    [[nodiscard]] QString ask(QWidget* owner) {
        QString chosen;
        m_chosen = &chosen;
        if (!attempt("LoadPartGrid:", [this] { clear(); })) {
            unload();
            return {};
        }
        CentreForm(*this);
        showModal(owner);
        return chosen;
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->matches(QKeySequence::Cancel))
            unload();
        else
            Form::keyPressEvent(event);
    }

private:
    void run(const QString& key) {
        if (!m_criteria->finishEdit()) return;
        attempt("frmSelPart:", [&] {
            if (key == "PARTSEARCH") SearchParts();
            if (key == "CLEAR") clear();
            if (key == "PARTSELECT") SelectPart();
            if (key == "NEWPART") create();
            if (key == "EXIT") unload();
        });
    }

    void clear() {
        m_wanted = {};
        PropertySheet sheet = partProperties(m_wanted);
        for (Property& row : sheet) {
            row.required = false;
            row.locked = row.key.isEmpty();
            row.alsoTyped = true;  // so that a value can be taken away again
        }
        m_criteria->setProperties(sheet);
        m_results->clearRows();
        showState();
        m_pages->showTab(0);
        m_criteria->setFocus();
        if (!sheet.isEmpty()) m_criteria->setCurrentCell(0, PropertyGrid::Value);
    }

    void SearchParts() {
        const Condition wanted = partsLike(m_wanted);
        const QList<PartRec> found = wanted.isEmpty() ? QList<PartRec>() : findParts(wanted);
        if (!found.isEmpty()) return list(found);
        ask::message(wanted.isEmpty() ? "You Must specify some search criteria" : "No matching Parts Found",
                     ask::Icon::Exclamation);
    }

    void list(const QList<PartRec>& parts) {
        m_results->clearRows();
        for (const PartRec& part : parts)
            m_results->addRow(QStringList{part.PartNo, part.DESC, part.Group, part.Material, part.SupplierID,
                                          part.Unitcode});
        m_results->fitColumns(0, -1, 12);
        m_pages->showTab(1);
        m_results->setFocus();
        m_results->setCurrentRow(Grid::noRow);
        showState();
    }

    /// The new part is most likely the one that is wanted.
    void create() {
        const auto part = ReadPartRec(CreateNewPart());
        if (!part) return;
        list({*part});
        m_results->setCurrentRow(m_results->firstRow());
        showState();
    }

    void SelectPart() {
        if (marked().isEmpty()) return;
        *m_chosen = marked();
        unload();
    }

    [[nodiscard]] QString marked() const {
        const int row = m_results->currentRow();
        return row < m_results->firstRow() ? QString() : m_results->text(row, 0);
    }
    void showState() { (*m_tools)["PARTSELECT"].setEnabled(!marked().isEmpty()); }

    ToolBar* m_tools;
    TabStrip* m_pages;
    PropertyGrid* m_criteria;
    Grid* m_results;
    PartRec m_wanted;
    QString* m_chosen = nullptr;  ///< the caller's: the window may be gone when the wait ends
};

}  // namespace

QString selectPart(QWidget* owner) {
    return Form::of<FrmSelPart>().ask(owner);
}
