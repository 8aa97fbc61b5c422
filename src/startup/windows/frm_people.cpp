#include "startup/windows/frm_people.h"

#include <QLabel>
#include <QVBoxLayout>

#include "config/pick_lists.h"
#include "foundation/report.h"
#include "foundation/windows/dialog_page.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/theme.h"
#include "startup/people.h"
#include "startup/user_groups.h"

namespace {

constexpr int peopleTab = 0, groupsTab = 1;
const QString everyCustomer = QStringLiteral("NONE");

class FrmPeople : public Form {
public:
    FrmPeople()
        : Form("FrmPeople"),
          m_banner(new Banner),
          m_tabs(new TabStrip("PeopleTab")),
          m_customerTag(new QLabel("Customer")),
          m_customers(new ChoiceBox("lstCustomer", ChoiceBox::Typing::ListOnly)),
          m_names(new Grid("PeopleGrid")) {
        setWindowTitle("Vellumark People & Groups");
        setTitleButtons(false, false);
        removeCloseItem();
        m_customers->setAccessibleName("Customer");
        m_banner->addControl(m_customerTag);
        m_banner->addControl(m_customers);
        m_names->setAccessibleName("Names");
        m_names->setFormatText("Name|Description");
        m_names->setSeveralRows(true);
        m_names->setStretchColumn(1);
        m_tabs->addTab("People", m_names);
        m_tabs->addTab("Groups");

        auto* content = new QWidget;
        auto* rows = new QVBoxLayout(content);
        rows->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::margin);
        rows->addWidget(m_tabs);
        auto* ok = new QPushButton("O&k");
        ok->setObjectName("Btn0");
        auto* cancel = new QPushButton("&Cancel");
        cancel->setObjectName("Btn1");
        setCentralWidget(dialogPage(m_banner, content, {ok, cancel}));
        setDefaultButton(ok);
        setCancelButton(cancel);
        resize(460, 480);

        connect(m_customers, &ChoiceBox::chosen, this, &FrmPeople::loadNames);
        connect(m_tabs, &TabStrip::switched, this, &FrmPeople::showTab);
        connect(m_names, &Grid::cellDoubleClicked, this, &FrmPeople::take);
        connect(ok, &QPushButton::clicked, this, &FrmPeople::take);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
    }

    [[nodiscard]] PickedPeople pick(QWidget* owner, PeopleMode mode) {
        m_customers->setItems(LoadCustomerList(Entries::Enabled) << everyCustomer);
        m_tabs->showTab(mode == PeopleMode::Groups ? groupsTab : peopleTab);
        m_tabs->setOffered(peopleTab, mode != PeopleMode::Groups);
        m_tabs->setOffered(groupsTab, mode != PeopleMode::People);
        showTab();
        m_names->setFocus();
        PickedPeople picked;
        m_picked = &picked;
        CentreForm(*this);
        showModal(owner);
        return picked;
    }

private:
    void showTab() {
        const bool people = m_tabs->current() == peopleTab;
        m_banner->setPicture(people ? "PERSON" : "GROUP");
        m_banner->setTitle(people ? " People" : " Groups");
        m_customerTag->setVisible(people);
        m_customers->setVisible(people);
        loadNames();
    }

    void loadNames() {
        m_names->clearRows();
        const QString customer = m_customers->text() == everyCustomer ? QString() : m_customers->text();
        attempt("LoadNames:", [&] {
            for (const KnownName& one : m_tabs->current() == peopleTab ? peopleOf(customer) : groups())
                m_names->addRow(one.name + "\t" + one.description);
        });
        m_names->fitColumns(0, 0);
    }

    /// When the members of a group can't be read, the window stays and nothing is picked.
    void take() {
        PickedPeople picked;
        const bool read = attempt("Btn_Click:", [&] {
            for (const int row : m_names->selectedRows()) {
                const QString name = m_names->text(row, 0);
                if (m_tabs->current() == peopleTab) {
                    picked.names += name;
                } else {
                    picked.groups += name;
                    picked.names += GetGroupMembers(name);
                }
            }
        });
        if (!read) return;
        *m_picked = picked;
        unload();
    }

    Banner* m_banner;
    TabStrip* m_tabs;
    QLabel* m_customerTag;
    ChoiceBox* m_customers;
    Grid* m_names;
    PickedPeople* m_picked = nullptr;
};

}  // namespace

PickedPeople PickPeople(QWidget* owner, PeopleMode mode) {
    return Form::of<FrmPeople>().pick(owner, mode);
}
