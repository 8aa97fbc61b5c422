#include <QResizeEvent>

#include "config/state.h"
#include "detail/parts_list/edits.h"
#include "detail/windows/detail_page.h"
#include "detail/windows/pages.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "parts/cad_lists.h"
#include "parts/part_properties.h"
#include "parts/windows/frm_sel_part.h"
#include "platform/ask/afterwards.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/report_grid.h"
#include "platform/windows/twips.h"
#include "startup/operations.h"

namespace {

constexpr auto button = ToolItem::Kind::Button;

// The grid's columns: the outline, a picture, the ten of the layout, and a hidden one that numbers the rows.
constexpr int outlineColumn = 0, pictureColumn = 1, firstListColumn = 2, indexColumn = 12;
constexpr int deepest = 15;

class PartsListPage : public DetailPage {
public:
    PartsListPage()
        : DetailPage(Tab::PartsList, "Parts List / B.O.M / Schedule", "PARTSLIST",
                     {{"PRINT", "Print List"},
                      {"PARTADD", "Add part", button, "ADD"},
                      {"PARTNEW", "New part", button, "NEW"},
                      {"PARTDELETE", "Delete part", button, "REMOVE"},
                      {"PARTEXPAND", "Expand part"},
                      {"PARTEXTRACT", "Extract parts", button, "IMPORT"},
                      {"SIZECOL", "Size Columns to fit entries"}}),
          m_format(addOption("DetailOption2", "Format")),
          m_depth(addOption("PartsDepth", "Depth")) {
        for (int depth = 1; depth <= deepest; ++depth) m_depth->add(QString::number(depth));
        m_depth->setText("1");
        m_depth->setMinimumContentsLength(2);
        m_depth->setToolTip("Nested Depth Level");

        grid().setEditable(true);
        connect(&grid(), &Grid::beforeEdit, this,
                [this](int row, int column, bool& refuse) { refuse = !DetailGrid_BeforeEdit(row, column); });
        connect(&grid(), &Grid::afterEdit, this,
                [this](int row, int column) { DetailGrid_AfterEdit(row, column); });
        connect(&grid(), &Grid::rowOpened, this, [this] { fitOutline(); });
        connect(&grid(), &Grid::columnResized, this, [this] { m_sizedByUser = true; });
    }

    void LoadDetailOptions() override {
        attempt(
            "Error Loading Part List Definitions ", [this] { m_layouts = LoadPartsListLayouts(); },
            ask::Icon::Exclamation);
        QStringList names;
        for (const NamedPartsListLayout& each : std::as_const(m_layouts)) names.append(each.name);
        const QString usual = glb_UserDeskSettings.defaultpartslist.trimmed();
        if (!usual.isEmpty() && !names.contains(usual, Qt::CaseInsensitive)) names.prepend(usual);
        m_format->setItems(names);
        m_format->setText(usual);
    }

protected:
    void resizeEvent(QResizeEvent* event) override {
        DetailPage::resizeEvent(event);
        if (!m_sizedByUser) applyWidths();
    }

private:
    using Row = NestedPartsList::Row;

    void fill() override {
        m_rows.clear();
        m_blnPartsExpanded = m_sizedByUser = false;
        const QStringList problems = LoadPartsListTab();
        if (hasDocument()) showStatus("Finished loading parts list");
        ask::tellTogether(ask::toldBy([&] {
            for (const QString& problem : problems) ask::message(problem, ask::Icon::Information);
        }));
    }

    [[nodiscard]] QStringList LoadPartsListTab() {
        const waits::Busy busy;
        m_layout = chosenLayout();
        SetupPartsListColumns();
        const int levels = partsListLevels(m_depth->text().toInt(), glb_UserDeskSettings.PartsDeep);
        const NestedPartsList list = loadNestedPartsList(documentKey(), m_layout, levels);
        m_rows = list.rows;
        for (qsizetype index = 0; index < m_rows.size(); ++index) addRow(index);
        grid().openToLevel(1);
        applyWidths();
        return list.problems;
    }

    /// What was just read for the choice of names serves once: a refresh shows what has changed since.
    [[nodiscard]] PartsListLayout chosenLayout() {
        const QString name = m_format->text().trimmed();
        for (const NamedPartsListLayout& each : std::exchange(m_layouts, {}))
            if (values::same(each.name, name)) return each.layout;
        return LoadPartsListLayout(name);
    }

    void SetupPartsListColumns() {
        const QStringList marks = alignmentMarks(m_layout);
        grid().setFormatText("<+|^..|" + marks.join('|') + '|');
        grid().setColumnPictures(pictureColumn, m_pictures);
        grid().setColumnHidden(indexColumn, true);
        for (int column = firstListColumn; const PartsListColumn& shown : m_layout) {
            grid().setText(0, column, shown.Label);
            grid().setColumnKey(column, shown.Field);
            grid().setColumnType(column, shown.Type == "MONEY" ? Grid::Type::Money : Grid::Type::Text);
            grid().setColumnHidden(column++, shown.Width <= 0);
        }
    }

    void addRow(qsizetype index) {
        const Row& listed = m_rows.at(index);
        QStringList cells = QStringList{{}, QString::number(listed.picture)} + listed.cells;
        cells.append(QString::number(index));
        const bool totals = listed.picture == NestedPartsList::Totals;
        if (totals) cells[totalsColumn()] = "Totals:";
        const int row = grid().addRow(cells);
        grid().setRowOutlineLevel(row, listed.level);
        if (totals) grid().setBold(row, true);
    }

    [[nodiscard]] int totalsColumn() const {
        for (int column = indexColumn - 1; column >= firstListColumn; --column)
            if (grid().columnKey(column) == "LABEL") return column;
        return outlineColumn;
    }

    void applyWidths() {
        if (grid().columnCount() <= indexColumn) return;
        const int usable = grid().viewport()->width() - twips::toPixels(650);
        for (int column = firstListColumn; const PartsListColumn& shown : m_layout)
            grid().setColumnWidth(column++, usable * shown.Width / 100);
        grid().fitColumns(pictureColumn, pictureColumn);
        fitOutline();
    }

    /// Nested rows are indented, and their labels longer.
    void fitOutline() {
        grid().fitColumns(outlineColumn, outlineColumn);
        grid().fitColumns(firstListColumn, firstListColumn);
    }

    /// Nothing for the totals, and for a row that isn't of the list.
    [[nodiscard]] std::optional<Row> partAt(int row) const {
        const QString index = row < grid().firstRow() ? QString() : grid().text(row, indexColumn);
        if (index.isEmpty() || m_rows.at(index.toInt()).level == 0) return {};
        return m_rows.at(index.toInt());
    }

    [[nodiscard]] QString nameOf(int row) const override {
        const std::optional<Row> part = partAt(row);
        return part ? QString::number(part->level) + '\t' + part->partNo + '\t' + part->label : QString();
    }

    [[nodiscard]] bool offersEditing() const {
        return hasDocument() && isOffered(Operation::EditPartsList, Rights::ofUser(), document());
    }

    [[nodiscard]] bool DetailGrid_BeforeEdit(int row, int column) {
        const std::optional<Row> part = partAt(row);
        if (!part || part->level > 1 || column != grid().columnOf("NOFF") || !offersEditing()) return false;
        grid().setBackColour({row, column}, glb_UserDeskSettings.EditColour);
        return true;
    }

    void DetailGrid_AfterEdit(int row, int column) {
        const std::optional<Row> part = partAt(row);
        if (!part) return;
        const QString typed = grid().text(row, column);
        grid().setBackColour({row, column}, {});
        if (typed == QString::number(part->quantity)) return;
        run([&] { changeQuantity(document(), *part, typed); });
        reload();
    }

    [[nodiscard]] bool isEnabledNow(const QString& key) const override {
        if (key == "PRINT" || key == "PARTEXPAND" || key == "SIZECOL") return hasDocument();
        return offersEditing() && (key != "PARTNEW" || glb_blnSecCreatePart);
    }

    void DetailToolCommand(const QString& key) override {
        if (key == "PRINT") return PrintPartsList();
        if (key == "PARTEXPAND") return toggleOutline();
        if (key == "SIZECOL") {
            m_sizedByUser = true;
            return grid().fitColumns();
        }
        const DocRecord sheet = document();
        if (key == "PARTADD")
            AddSelectedPartToList(sheet, [this] { return selectPart(window()); });
        else if (key == "PARTNEW")
            AddNewPartToList(sheet, CreateNewPart);
        else if (key == "PARTEXTRACT")
            (void)ExtractPartsList(sheet);
        else if (const std::optional<Row> part = partAt(grid().currentRow()))
            DeletePartFromList(sheet, *part);
        load();
    }

    void toggleOutline() {
        m_blnPartsExpanded = !m_blnPartsExpanded;
        if (m_blnPartsExpanded)
            grid().openAllRows();
        else
            grid().openToLevel(1);
        fitOutline();
    }

    void PrintPartsList() {
        showStatus("Sending Parts List to To Preview");
        // On paper the first column of texts shows the outline, unless the totals need the one for it.
        grid().setColumnHidden(outlineColumn, totalsColumn() != outlineColumn);
        grid().setColumnHidden(pictureColumn, true);
        const report::Table list = gridTable(grid());
        grid().setColumnHidden(outlineColumn, false);
        grid().setColumnHidden(pictureColumn, false);
        preview(partsListReport(document(), list));
    }

    const PictureList m_pictures{
        {"PARTSLIST", "PART", "TOTAL"}};  ///< in the order of NestedPartsList::Picture
    ChoiceBox *m_format, *m_depth;
    PartsListLayout m_layout;
    QList<NamedPartsListLayout> m_layouts;
    QList<Row> m_rows;
    bool m_blnPartsExpanded = false;
    bool m_sizedByUser = false;
};

}  // namespace

DetailPage* makePartsListPage() {
    return new PartsListPage;
}
