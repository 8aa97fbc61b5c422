#include "transmittals/windows/sent_search_page.h"

#include <QBoxLayout>
#include <QPushButton>

#include "config/pick_lists.h"
#include "foundation/date_ranges.h"
#include "foundation/windows/frm_question.h"
#include "platform/values/values.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/grid.h"
#include "platform/windows/pictures.h"
#include "register/read.h"
#include "register/state.h"
#include "transmittals/outbound/sent_search.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/outbound_page.h"

namespace {
const QString otherRecipient = QStringLiteral("[OTHER]");
enum Column { Transid, To, Company, Date, Com, Title };
}  // namespace

SentSearchPage::SentSearchPage(FrmTrans& centre)
    : CentrePage(centre, "szSearchFrame", "Search Sent Items", "SEARCH"),
      m_to(new ChoiceBox("lstSearchTo")),
      m_company(new ChoiceBox("scustomer")),
      m_created(new ChoiceBox("Screatedate")),
      m_id(new QLineEdit),
      m_document(new QLineEdit),
      m_found(new Grid("Transsearchgrid")) {
    m_found->setAccessibleName("Matching Transmittals");
    m_found->setFormatText("<Transid|<To|<Company|<Date|<Com|<Title");
    m_found->setColumnType(Date, Grid::Type::Date);
    m_found->setStretchColumn(Title);
    m_found->setSortable(true);
    addPanel(criteriaFields());
    addPanel(m_found, 1);

    addCommand("SEARCH", [this] { search(); });
    addCommand("DELETE", [this] { clear(); });
    addCommand("NEW", [&centre] {
        if (centre.showPage(Outbound)) centre.outbound().startMailTo({});
    });
    connect(m_to, &ChoiceBox::chosen, this, [this](const QString& text) {
        if (values::same(text, otherRecipient)) askForOtherRecipient();
    });
    connect(m_found, &Grid::cellDoubleClicked, this, [this, &centre](int row) {
        if (row < m_found->firstRow()) return;
        centre.perform("Transsearchgrid_DblClick:",
                       [&] { centre.outbound().openStored(m_found->text(row, Transid)); });
    });
}

QWidget* SentSearchPage::criteriaFields() {
    m_id->setObjectName("Stransid");
    m_created->setItems(LoadDateDefaults());
    auto* fields = new FieldPanel(2);
    fields->add(m_to, "To");
    fields->add(m_id, "ID");
    fields->add(m_company, "Company");
    fields->add(m_created, "Created");
    fields->add(documentField(), "Cont. D.No.");
    for (QLineEdit* field :
         {m_to->lineEdit(), m_id, m_company->lineEdit(), m_created->lineEdit(), m_document})
        connect(field, &QLineEdit::returnPressed, this,
                [this] { centre().perform("SearchTrans:", [this] { search(); }); });
    return fields;
}

QWidget* SentSearchPage::documentField() {
    m_document->setObjectName("sdwgno");
    m_document->setAccessibleName("Cont. D.No.");
    auto* current = new QPushButton(pictures::icon("ADDSINGLE"), {});
    current->setObjectName("btnCurrentDrawing");
    current->setToolTip("Currently Selected Drawing");
    current->setAccessibleName("Currently Selected Drawing");
    connect(current, &QPushButton::clicked, this,
            [this] { m_document->setText(GetDocKey(glb_CurrentDoc).DWGNO); });
    auto* field = new QWidget;
    auto* row = new QHBoxLayout(field);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_document);
    row->addWidget(current);
    return field;
}

void SentSearchPage::entered(Id) {
    m_company->setItems(LoadCustomerList(Entries::Enabled));
    m_to->setItems(LoadUserList("ALL") << otherRecipient);
    m_to->setFocus();
}

void SentSearchPage::askForOtherRecipient() {
    const Question question{.message = "Please enter an alternative value",
                            .title = "Vellumark Transmittal Search",
                            .limit = 255,
                            .filtered = true};
    m_to->setText(AskQuestion(&centre(), question).value_or(QString()));
}

void SentSearchPage::search() {
    const QList<TransHeader> found = SearchTrans({.id = m_id->text(),
                                                  .to = m_to->text(),
                                                  .company = m_company->text(),
                                                  .created = m_created->text(),
                                                  .document = m_document->text()});
    m_found->clearRows();
    for (const TransHeader& header : found)
        m_found->addRow(QStringList{header.Transid, header.FAO, header.Company,
                                    values::format(header.Date, u"dd-mm-yyyy"), header.Commited ? "Y" : "N",
                                    header.Comments1});
    m_found->sort(Transid);  // TR2 before TR10
    m_found->fitColumns(0, -1, 4);
    m_found->setColumnWidth(To, std::min(m_found->columnWidth(To), 300));
    centre().status().show(QString("%1 found").arg(found.size()));
}

void SentSearchPage::clear() {
    m_id->clear();
    m_company->setText({});
    m_created->setText({});
    m_found->clearRows();
}
