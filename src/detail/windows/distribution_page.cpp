#include "detail/distribution_list.h"
#include "detail/services.h"
#include "detail/shown_date.h"
#include "detail/windows/detail_page.h"
#include "detail/windows/pages.h"
#include "foundation/provided.h"
#include "foundation/status_line.h"
#include "foundation/windows/frm_question.h"
#include "platform/windows/report_grid.h"
#include "startup/windows/frm_people.h"

namespace {

class DistributionPage : public DetailPage {
public:
    DistributionPage()
        : DetailPage(Tab::Distribution, "Distribution", "TRANSMIT",
                     {{"ADDGROUP", "Add group to distribution list"},
                      {"ADDONE", "Add single person"},
                      {"NEWPERSON", "Add undefined person"},
                      {"REMPERSON", "Remove Entry"},
                      {"PRINT", "Print Distribution List"},
                      {"SENDENTRY", "Send entries by email"}}) {
        grid().setFormatText("|<To|<Date|<Returned Old|<Actioned|<TransID|<Comment");
        grid().setColumnHidden(Id, true);
        for (const int column : {Returned, Actioned, Comment})
            grid().setColumnToolTip(column, "Double-click to change");
        connect(&grid(), &Grid::cellDoubleClicked, this, [this](int row, int column) { edit(row, column); });
    }

    bool followLink(int row, int column) override {
        if (row < grid().firstRow() || column != TransId) return false;
        const QString id = grid().text(row, column);
        if (auto* centre = provided<TransmittalOpener>(); centre && !id.isEmpty())
            change([&] { centre->openTransmittal(id); });
        return true;
    }

private:
    enum Column { Id, To, Date, Returned, Actioned, TransId, Comment };

    void fill() override {
        const auto said = [](bool yes) { return yes ? "Yes" : "No"; };
        QList<QStringList> rows;
        if (hasDocument())
            for (const DistributionItem& entry : LoadDistributionList(documentKey()))
                rows.append({QString::number(entry.ID), entry.Name, shownDate(entry.Date),
                             said(entry.Returned), said(entry.Actioned), entry.TransID, entry.Comment});
        showRows(rows, Comment);
    }

    [[nodiscard]] QString nameOf(int row) const override {
        return row == Grid::noRow ? QString() : grid().text(row, Id);
    }

    [[nodiscard]] bool isEnabledNow(const QString& key) const override {
        return hasDocument() && (key != "SENDENTRY" || provided<DistributionSender>());
    }

    void DetailToolCommand(const QString& key) override {
        if (key == "PRINT") return PrintDistributionList();
        const DocRecord listed = document();
        const std::optional<qint32> id = idAt(grid().currentRow());
        if (key == "SENDENTRY")
            SendDistributionEntries(listed);
        else if (key != "REMPERSON")
            (void)addRecipients(listed, askForRecipients(key));
        else if (id)
            RemoveDistributionEntry(documentKey(), *id);
        load();
    }

    [[nodiscard]] QStringList askForRecipients(const QString& key) {
        if (key != "NEWPERSON")
            return PickPeople(window(), key == "ADDGROUP" ? PeopleMode::Groups : PeopleMode::People).names;
        const Question question{.message = "Please Enter receipients Name",
                                .title = "Vellumark",
                                .answer = "Unknown",
                                .limit = 40,
                                .filtered = true,
                                .allowed = "'"};  // as in the address of sean.o'hara
        return {AskQuestion(window(), question).value_or(QString())};
    }

    void edit(int row, int column) {
        static const QHash<int, DistributionCell> cells = {{Returned, DistributionCell::Returned},
                                                           {Actioned, DistributionCell::Actioned},
                                                           {Comment, DistributionCell::Comment}};
        const std::optional<qint32> id = idAt(row);
        if (id && cells.contains(column))
            change([&] { editDistributionEntry(documentKey(), *id, cells[column]); });
    }

    void change(const std::function<void()>& command) {
        run(command);
        reload();
    }

    void PrintDistributionList() {
        const DetailReport report = distributionReport(document(), gridTable(grid()));
        showStatus("Sending Distribution List to To Preview");
        preview(report);
    }

    [[nodiscard]] std::optional<qint32> idAt(int row) const {
        if (row < grid().firstRow() || grid().text(row, Id).isEmpty()) return {};
        return grid().text(row, Id).toInt();
    }
};

}  // namespace

DetailPage* makeDistributionPage() {
    return new DistributionPage;
}
