#include "transmittals/windows/inbound/inbound_search_page.h"

#include "config/windows/property_grid.h"
#include "platform/values/values.h"
#include "platform/windows/panes.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/inbound/inbound_page.h"

namespace {

enum FoundColumn { TransId, ExternalId, From, Date, Comments };

Panes* sideBySide(const QString& name, QWidget* left, QWidget* right) {
    auto* panes = new Panes(name, Qt::Horizontal);
    panes->add(left);
    panes->add(right);
    panes->setSizes({290, 700});
    return panes;
}

}  // namespace

InboundSearchPage::InboundSearchPage(FrmTrans& centre)
    : CentrePage(centre, "PanelXmitInSearch", "Search Import Records", "SEARCH"),
      m_criteria(new PropertyGrid("gridXmitInSearch")),
      m_details(new PropertyGrid("gridXmitInResultDetails")),
      m_found(new Grid("gridXmitInResults")),
      m_entries(new Grid("gridXmitInResultEntries")) {
    m_found->setFormatText("<TransID|<Senders Doc ID|<From|<Date|");
    m_found->setStretchColumn(Comments);
    m_found->setColumnType(Date, Grid::Type::Date);
    m_entries->setFormatText("<ID|<Doc No|<Sht|<Rev|<Filename|<Doc.Type|<Actioned|<Action|<Date Receieved");
    m_details->setEditable(false);
    auto* page = new Panes("panesXmitInSearch", Qt::Vertical);
    page->add(sideBySide("panesXmitInFound", captioned("Search Criteria", m_criteria),
                         captioned("Matching Transmittals", m_found)));
    page->add(sideBySide("panesXmitInShown", captioned("Transmittal Details", m_details),
                         captioned("Selected Transmittal Documents", m_entries)));
    page->setSizes({220, 340});
    addPanel(page, 1);

    addCommand("SEARCH", [this] { search(); });
    connect(m_criteria, &Grid::entered, this,
            [this, &centre] { centre.perform("DoTransInSearch:", [this] { search(); }); });
    const auto show = [this, &centre](int row) {
        if (row < m_found->firstRow()) return;
        centre.perform("gridXmitInResults_Click:", [&] { ShowXmitInResults(m_found->text(row, TransId)); });
    };
    connect(m_found, &Grid::cellClicked, this, show);
    connect(m_found, &Grid::currentRowChanged, this, [show](int row, Grid::By by) {
        if (by != Grid::By::Click) show(row);
    });
}

void InboundSearchPage::entered(Id) {
    m_criteria->setProperties({{.key = "TRANSID", .label = "Trans In ID"},
                               {.key = "FROM", .label = "Transmittal From"},
                               {.key = "EXTERNALID", .label = "Senders Doc Id"},
                               {.key = "DATEFROM", .label = "Date From", .type = "DATE"},
                               {.key = "DATETO", .label = "Date To", .type = "DATE"}});
    ShowXmitInResults({});
}

void InboundSearchPage::search() {
    const auto value = [this](const QString& key) {
        return findProperty(m_criteria->properties(), key)->value;
    };
    const QList<InTransRecord> found =
        DoTransInSearch({value("TRANSID"), value("FROM"), value("EXTERNALID"),
                         values::date(value("DATEFROM")).date(), values::date(value("DATETO")).date()});
    centre().status().show(QString("%1 found").arg(found.size()));
    if (found.isEmpty()) return;
    m_found->clearRows();
    for (const InTransRecord& header : found)
        m_found->addRow(QStringList{header.TransID, header.ExternalID, header.From,
                                    generalDate(header.Date).section(' ', 0, 0), header.Comments});
    m_found->fitColumns(0, -1, 8);
}

void InboundSearchPage::ShowXmitInResults(const QString& id) {
    const auto stored = id.isEmpty() ? std::nullopt : ReadTransmittalInRec(id);
    const InTransRecord header = stored.value_or(InTransRecord{});
    m_details->setProperties(
        {{.label = "Trans ID", .value = header.TransID},
         {.label = "Senders Doc ID", .value = header.ExternalID},
         {.label = "From", .value = header.From},
         {.label = "Date", .value = generalDate(header.Date)},
         {.label = "Comments", .value = header.Comments},
         {.label = "Imported By", .value = header.ImportedBy},
         {.label = "Complete", .value = stored ? values::text(header.Complete) : QString()}});
    m_entries->clearRows();
    if (stored)
        for (const InTransEntry& entry : entriesToShow(id))
            m_entries->addRow(QStringList{QString::number(entry.ID), entry.Dwgno, entry.Sheetno, entry.Revd,
                                          entry.origfile, entry.Doctype, values::text(entry.Actioned),
                                          entry.action, generalDate(entry.received)});
    m_entries->fitColumns();
}
