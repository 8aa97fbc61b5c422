#include "maintenance/windows/vmitem.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPlainTextEdit>

#include "maintenance/windows/item_lists.h"
#include "maintenance/windows/item_pages.h"
#include "maintenance/windows/schedule_editor.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/windows/banner.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"

bool glb_blnVmitemOpen = false;
QString glb_strItemWindowNo;

namespace {

using For = ItemWindowRequest::For;
using Manner = ItemWindowRequest::Manner;

enum Tab { Properties, Inspection, Notes, History, Schedules };

QWidget* stacked(QWidget* top, QWidget* bottom, int topShare = 1) {
    auto* both = new QWidget;
    auto* rows = new QVBoxLayout(both);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(top, topShare);
    rows->addWidget(bottom, 1 - topShare);
    return both;
}

/// It works on an item of its own: people may select another on the desktop while it is open.
class Vmitem : public Form {
public:
    Vmitem() : Form("Vmitem", &glb_blnVmitemOpen) {
        setWindowTitle("Properties");
        setTitleButtons(false, false);
        m_tools->setAccessibleName("Item Tools");
        m_tools->addAll({{"SAVE", "Save Setting"},
                         {"NEW", "Add New Inspection"},
                         {"DELETE", "Delete"},
                         {"EDIT", "Edit Properties", ToolItem::Kind::Button, "NOTEPAD"},
                         {"ABORT", "Leave Item Properties"}});
        m_banner->addControl(m_tools);
        menus().add({"blmaheader",
                     "BLMA",
                     "",
                     {{"mnublmastores", "Move to Stores"}, {"mnublmaedit", "Edit BLMA"}},
                     false});
        setCentralWidget(stacked(m_banner, m_tabs, 0));
        resize(700, 520);
        keepSize();
    }

    void prepare(QWidget* owner, const ItemWindowRequest& request, const QList<ItemField>& fields,
                 const std::optional<EquipmentRecord>& item) {
        m_desktop = owner;
        m_number = request.number;
        addTabs(fields);
        const For purpose = request.purpose;
        m_tabs->showTab(purpose == For::Inspection ? Inspection : purpose == For::Notes ? Notes : Properties);
        m_tabs->setOffered(Properties, purpose != For::Inspection);
        m_tabs->setOffered(Notes, purpose == For::Properties || purpose == For::Notes);
        listen();
        showTools();
        CentreForm(*this);
        if (purpose == For::Notes)
            m_notes->setFocus();
        else if (purpose == For::Inspection)
            m_inspection->setFocus();
        else
            m_properties->focusDescription();
        fill(item);
    }

    [[nodiscard]] bool hasEntries() const {
        return typed() != m_filled || m_inspection->isBegun() || !m_editor->item().isEmpty();
    }

    std::function<void(const QString& item)> changed;
    std::shared_ptr<bool> saved = std::make_shared<bool>(false);

protected:
    /// Catches up with what was done on the desktop meanwhile, but never over the person's entries.
    void activated() override {
        if (!std::exchange(m_wasActive, true) || !m_item || hasEntries()) return;
        if (const auto now = ReadMaintItem(m_number)) fill(now);
    }

    void unloaded() override {
        glb_strItemWindowNo = glb_strItemWindowNo.trimmed();
        m_blocked.reset();
    }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Escape) return Form::keyPressEvent(event);
        run("ABORT");
    }

    bool queryUnload(CloseReason reason) override {
        if (reason == CloseReason::Code) return true;
        return !hasEntries() || ask::confirmed("Leave the item without saving what you have entered ?",
                                               ask::Icon::Question, plinth::dashedTitle, 2);
    }

private:
    void addTabs(const QList<ItemField>& fields) {
        m_properties = new PropertiesForm(fields);
        auto* notes = new FieldPanel;
        m_notesNumber = notes->add<ShownText>("itemnoteno", "Item No.");
        m_notesNumber->setFocusPolicy(Qt::ClickFocus);
        m_notes = notes->add<QPlainTextEdit>("itemdetail", "Notes");
        auto* hint = new QLabel("Notes are stored by Save on the Properties tab.");
        hint->setAlignment(Qt::AlignCenter);
        hint->setMargin(4);
        m_history->setAccessibleName("Inspection Carried Out");
        m_schedules->setAccessibleName("InspectionSchedules");

        m_tabs->addTab("Properties", m_properties);
        m_tabs->addTab("Inspection", m_inspection);
        m_tabs->addTab("Notes", stacked(notes, hint));
        m_tabs->addTab("History", m_history);
        m_tabs->addTab("Insp. Schedule", stacked(m_schedules, m_editor));
    }

    void listen() {
        connect(m_tools, &ToolBar::clicked, this, &Vmitem::run);
        connect(&menus(), &Menus::clicked, this, &Vmitem::run);
        connect(m_tabs, &TabStrip::switched, this, &Vmitem::showTools);
        for (ItemForm* form : std::initializer_list<ItemForm*>{m_properties, m_inspection})
            connect(form, &ItemForm::blmaMenuWanted, this, &Vmitem::ShowBlmaMenu);
        connect(m_properties, &PropertiesForm::numberChanged, this,
                [](const QString& number) { glb_strItemWindowNo = number; });
        connect(m_properties, &PropertiesForm::numberDoubleClicked, this, [this] { run("Itemnop"); });
        connect(m_schedules, &Grid::cellDoubleClicked, this, [this] { run("EDIT"); });
        connect(m_editor, &ScheduleEditor::changed, this, &Vmitem::schedulesChanged);
    }

    void showTools() {
        const int tab = m_tabs->current();
        (*m_tools)["SAVE"].setEnabled(tab == Properties || tab == Inspection);
        for (const char* key : {"NEW", "DELETE", "EDIT"}) (*m_tools)[key].setEnabled(tab == Schedules);
    }

    [[nodiscard]] ItemForm* shownForm() const {
        if (m_tabs->current() == Inspection) return m_inspection;
        return m_properties;
    }

    /// The item as it was read, or what is proposed for a new one.
    [[nodiscard]] EquipmentRecord record() const {
        const QDate today = clocks::now().date();
        return m_item.value_or(EquipmentRecord{.ITEM = m_number, .REC = today, .INST = today});
    }

    /// For what needs an item that is there. The number of a new one may be somebody else's by now.
    [[nodiscard]] EquipmentRecord stored() const {
        if (!m_item) throw Failure("Item no. " + m_number + " does not exist yet: save its properties first");
        return *m_item;
    }

    void fill(const std::optional<EquipmentRecord>& item) {
        m_item = item;
        const EquipmentRecord shown = record();
        m_banner->setTitle(item ? QString("Item " + shown.ITEM + ": " + shown.DESC.simplified())
                                : "New Item");
        m_properties->fill(shown);
        m_notesNumber->setText(shown.ITEM);
        m_notes->setPlainText(shown.DETAIL);
        m_filled = typed();
        fillLists();
        if (m_tabs->current() == Inspection) m_inspection->chooseOnlySchedule();
    }

    void fillLists() {
        m_inspection->fill(record());
        warnOnFailure([this] {
            LoadInspectionScheduleGrid(*m_schedules, record());
            FillHistoryGrid(*m_history, m_item ? m_number : QString());
        });
    }

    [[nodiscard]] ItemPage page() const {
        ItemPage entered = m_properties->page();
        entered.notes = m_notes->toPlainText();
        return entered;
    }

    [[nodiscard]] QStringList typed() const {
        const ItemPage entered = page();
        QStringList texts = {entered.blma, entered.number, entered.description, entered.notes};
        for (const ItemField& field : entered.fields) texts.append(field.value);
        return texts;
    }

    void run(const QString& key) {
        const waits::Command alone("Vmitem");
        if (!alone) return;
        warnOnFailure([&] {
            if (key == "SAVE") return m_tabs->current() == Properties ? saveProperties() : saveInspection();
            if (key == "NEW") return m_editor->NewItemSchedule(stored().ITEM);
            if (key == "EDIT") return m_editor->EditItemSchedule(m_number, chosenSchedule(*m_schedules));
            if (key == "DELETE") return m_editor->DeleteItemSchedule(m_number, chosenSchedule(*m_schedules));
            if (key == "mnublmaedit") return editBlma();
            if (key == "mnublmastores") return sendToStores();
            if (key == "Itemnop") return offerFreeNumber();
            if (key == "ABORT") CloseItemWindow();
        });
    }

    void ShowBlmaMenu(const QPoint& place) { menus().popUp("blmaheader", place); }
    void CloseItemWindow() { unload(CloseReason::User); }

    void saveProperties() {
        const auto number = SaveItemProperties(m_item, page());
        if (!number) return;
        m_properties->setNumber(*number);
        *saved = true;
        if (m_inspection->isBegun() || !m_editor->item().isEmpty()) {
            // After a copy the window goes on with the item whose inspection was begun.
            if (!m_item) m_number = *number;
            fill(ReadMaintItem(m_number));
            m_tabs->setCurrent(m_inspection->isBegun() ? Inspection : Schedules);
        } else {
            unload();
        }
        changed(*number);
    }

    void saveInspection() {
        EquipmentRecord read = stored();
        const InspectionEntry entry = m_inspection->entry();
        const QDate today = clocks::now().date();
        if (!mayInspect()) return;
        if (!m_inspection->hasResult()) {
            ask::message("Please choose Pass or Fail", ask::Icon::Information, plinth::dashedTitle);
            return;
        }
        const QString stays = whyItStaysDue(read, entry, today);
        if (!stays.isEmpty() && !ask::confirmed(stays + "\r\nRecord this inspection all the same ?",
                                                ask::Icon::Question, plinth::dashedTitle, 2))
            return;
        if (!RecordInspection(read, entry, today)) {
            if (read.schedules != m_item->schedules) schedulesChanged();
            return;
        }
        m_inspection->Clearinsp();
        const bool more = hasEntries();
        ask::message(QString("Item Inspection Complete") +
                         (more ? "\r\nYour other entries for this item are not saved yet" : ""),
                     ask::Icon::Information, plinth::dashedTitle);
        if (more) {
            m_tabs->setCurrent(typed() != m_filled ? Properties : Schedules);
            return schedulesChanged();
        }
        unload();
        changed(m_number);
    }

    /// The rest of the item stays as it was read: the save of the properties compares with that.
    void schedulesChanged() {
        if (const auto now = ReadMaintItem(m_number); now && m_item) m_item->schedules = now->schedules;
        fillLists();
        changed(m_number);
    }

    void editBlma() {
        ItemForm* form = shownForm();
        const QString answer =
            ask::input({"Edit BLMA", plinth::dashedTitle, form->blma()}).value_or(QString()).trimmed();
        if (!answer.isEmpty()) form->setBlma(answer.toUpper().left(30));
    }

    void sendToStores() {
        if (!moveToStores(stored().ITEM, clocks::now().date())) return;
        m_item->BLMA = m_filled.first() = "STORES";
        m_item->DWGNO = m_item->SHEETNO = QString();
        m_properties->showPlace(*m_item);
        fillLists();
        changed(m_number);
    }

    void offerFreeNumber() {
        const QString free = firstFreeItemNumber();
        if (!ask::confirmed("Change item no to first available", ask::Icon::Question, "PLINTH")) return;
        m_properties->setNumber(free);
        m_tabs->setOffered(Notes, false);
        if (!m_blocked) m_blocked.emplace(m_desktop);
    }

    QString m_number;
    std::optional<EquipmentRecord> m_item;  ///< nothing for a new item
    QStringList m_filled;                   ///< what typed() gave before the person changed anything
    bool m_wasActive = false;
    QPointer<QWidget> m_desktop;
    std::optional<Blocked> m_blocked;

    Banner* m_banner = new Banner({}, "ITEM");
    ToolBar* m_tools = new ToolBar("Toolbar1");
    TabStrip* m_tabs = new TabStrip("PropertyTab");
    PropertiesForm* m_properties = nullptr;
    InspectionForm* m_inspection = new InspectionForm;
    QLineEdit* m_notesNumber = nullptr;
    QPlainTextEdit* m_notes = nullptr;
    Grid* m_history = new Grid("HistoryGrid");
    Grid* m_schedules = new Grid("Inspectiongrid");
    ScheduleEditor* m_editor = new ScheduleEditor("frameschededit", ScheduleEditor::Place::ItemWindow);
};

}  // namespace

bool openItemWindow(QWidget* owner, const ItemWindowRequest& request,
                    const std::function<void(const QString& item)>& changed) {
    glb_strItemWindowNo.clear();
    if (auto* open = Form::loaded<Vmitem>()) {
        if (open->hasEntries()) {
            ask::message("Please save or leave the item that is open first", ask::Icon::Information,
                         plinth::dashedTitle);
            open->bringToFront();
            return false;
        }
        open->unload();
    }
    QList<ItemField> fields;
    std::optional<EquipmentRecord> item;
    const bool read = warnOnFailure([&] {
        fields = itemFields();
        if (request.purpose != For::NewItem) item = existingItem(request.number);
    });
    if (!read) return false;
    if (item) glb_CurrentItem = *item;

    const QPointer<Vmitem> window = &Form::of<Vmitem>();
    const auto saved = window->saved;
    window->changed = changed;
    window->prepare(owner, request, fields, item);
    if (request.manner == Manner::Blocking)
        window->showAndWait(owner);
    else
        window->showOwned(owner);
    if (request.manner == Manner::Waiting) waits::forPerson([&] { return !window || !window->isLoaded(); });
    return *saved;
}
