#include "maintenance/windows/item_pages.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScrollArea>

#include "foundation/user.h"
#include "maintenance/due.h"
#include "maintenance/windows/item_lists.h"
#include "platform/clock/clock.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/grid.h"

namespace {

constexpr qsizetype inFirstColumn = 6;

QWidget* makeEditor(const ItemField& field) {
    if (field.editor == ItemField::Editor::Check) return new QCheckBox;
    if (field.editor == ItemField::Editor::Text) {
        auto* box = new QLineEdit;
        if (field.width() > 0) box->setMaxLength(field.width());
        return box;
    }
    auto* box = new ChoiceBox({}, ChoiceBox::Typing::Allowed, true);
    if (field.width() > 0) box->lineEdit()->setMaxLength(field.width());
    warnOnFailure([&] { box->setItems(LoadSelectOptions(field.table)); });
    return box;
}

void setValue(QWidget* editor, const QString& value) {
    if (auto* box = qobject_cast<QCheckBox*>(editor)) box->setChecked(values::boolean(value));
    if (auto* box = qobject_cast<QLineEdit*>(editor)) box->setText(value);
    if (auto* box = qobject_cast<ChoiceBox*>(editor)) box->setText(value);
}

QString valueOf(const QWidget* editor) {
    if (const auto* box = qobject_cast<const QCheckBox*>(editor)) return values::text(box->isChecked());
    if (const auto* box = qobject_cast<const QLineEdit*>(editor)) return box->text();
    return static_cast<const ChoiceBox*>(editor)->text();
}

/// Tab passes over it, on its way to the next field that takes something.
QLineEdit* addShown(FieldPanel* panel, const QString& name, const QString& tag) {
    auto* field = panel->add<ShownText>(name, tag);
    field->setFocusPolicy(Qt::ClickFocus);
    return field;
}

}  // namespace

QString ItemForm::blma() const {
    return m_blma->text();
}

void ItemForm::setBlma(const QString& blma) {
    m_blma->setText(blma);
}

QLineEdit* ItemForm::makeBlmaField(const QString& name) {
    m_blma = new ShownText;
    m_blma->setObjectName(name);
    ShowBlmaMenuOnRightButton();
    connect(m_blma, &QLineEdit::returnPressed, this, &ItemForm::askForBlmaMenu);
    // The toolkit disables a field's buttons when it becomes read-only, not those that are added afterwards.
    QAction* button = m_blma->addAction(pictures::icon("EDIT"), QLineEdit::TrailingPosition);
    button->setText("Change BLMA");
    connect(button, &QAction::triggered, this, &ItemForm::askForBlmaMenu);
    return m_blma;
}

void ItemForm::ShowBlmaMenuOnRightButton() {
    m_blma->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_blma, &QWidget::customContextMenuRequested, this, &ItemForm::askForBlmaMenu);
}

void ItemForm::askForBlmaMenu() {
    Q_EMIT blmaMenuWanted(m_blma->mapToGlobal(m_blma->rect().bottomLeft()));
}

// --- properties

PropertiesForm::PropertiesForm(const QList<ItemField>& fields) : m_fields(fields) {
    auto* fixed = new FieldPanel(2);
    m_number = fixed->add<QLineEdit>("Itemnop", "Item No.");
    m_number->setToolTip("Double-click for the first available number");
    m_number->installEventFilter(this);
    connect(m_number, &QLineEdit::textChanged, this, &PropertiesForm::numberChanged);
    fixed->add(makeBlmaField("BLMAP"), "BLMA");
    m_description = fixed->add<QLineEdit>("Itemdescp", "Desc", true);
    m_description->setMaxLength(50);
    m_drawing = addShown(fixed, "Itemdwgnop", "Dwg.No.");
    m_sheet = addShown(fixed, "ItemSheetNoP", "Sht.No.");

    auto* rest = new QScrollArea;
    rest->setFrameShape(QFrame::NoFrame);
    rest->setFocusPolicy(Qt::NoFocus);
    rest->setWidgetResizable(true);
    rest->setWidget(BuildPropertyEditors());
    rest->widget()->setAutoFillBackground(false);
    rest->viewport()->setAutoFillBackground(false);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(fixed);
    rows->addWidget(rest, 1);
}

QWidget* PropertiesForm::BuildPropertyEditors() {
    auto* both = new QWidget;
    auto* columns = new QHBoxLayout(both);
    columns->setContentsMargins({});
    const std::array panels = {new FieldPanel, new FieldPanel};
    for (FieldPanel* panel : panels) columns->addWidget(panel, 1, Qt::AlignTop);
    for (const ItemField& field : std::as_const(m_fields)) {
        QWidget* editor = makeEditor(field);
        editor->setObjectName("Itemprop" + field.name);
        panels[m_editors.size() < inFirstColumn ? 0 : 1]->add(editor,
                                                              QString(field.label).replace('&', "&&"));
        m_editors.append(editor);
    }
    return both;
}

void PropertiesForm::fill(const EquipmentRecord& item) {
    const ItemPage shown = pageOf(item, m_fields);
    setNumber(shown.number);
    m_description->setText(shown.description);
    showPlace(item);
    for (qsizetype n = 0; n < m_editors.size(); ++n) setValue(m_editors[n], shown.fields[n].value);
}

void PropertiesForm::focusDescription() {
    m_description->setFocus();
}

void PropertiesForm::showPlace(const EquipmentRecord& item) {
    setBlma(item.BLMA);
    m_drawing->setText(item.DWGNO);
    m_sheet->setText(item.SHEETNO);
}

void PropertiesForm::setNumber(const QString& number) {
    m_number->setText(number);
}

ItemPage PropertiesForm::page() const {
    ItemPage typed{m_number->text(), m_description->text(), blma(), {}, m_fields};
    for (qsizetype n = 0; n < m_editors.size(); ++n) typed.fields[n].value = valueOf(m_editors[n]);
    return typed;
}

bool PropertiesForm::eventFilter(QObject*, QEvent* event) {
    if (event->type() != QEvent::MouseButtonDblClick) return false;
    Q_EMIT numberDoubleClicked();
    return true;
}

// --- an inspection

InspectionForm::InspectionForm()
    : m_schedules(new Grid("InspGrid")), m_pass(new QRadioButton("Pass")), m_fail(new QRadioButton("Fail")) {
    auto* result = new QWidget;
    auto* choices = new QHBoxLayout(result);
    choices->setContentsMargins({});
    m_pass->setObjectName("Passcheck0");
    m_fail->setObjectName("Passcheck1");
    choices->addWidget(m_pass);
    choices->addWidget(m_fail, 1);

    auto* fields = new FieldPanel(2);
    fields->add(m_schedules, "Inspection Carried Out", true);
    m_itemNo = addShown(fields, "iitemno", "Item No.");
    m_cycle = addShown(fields, "ino", "Insp.Cyc.");
    m_description = addShown(fields, "IDesc", "Item Description");
    m_code = addShown(fields, "icode", "Insp.Code");
    fields->add(makeBlmaField("IBlma"), "BLMA");
    m_frequency = addShown(fields, "ifreq", "Insp.Freq.");
    m_date = fields->add<QLineEdit>("idate", "Date");
    m_due = addShown(fields, "inext", "Insp. Due");
    m_by = fields->add<QLineEdit>("iby", "By");
    m_after = addShown(fields, "IAfter", "Insp. Next");
    fields->add(result, "Result", true);
    m_comment = fields->add<QPlainTextEdit>("icomment", "Comments", true);
    m_description->setPlaceholderText("Choose a schedule above");
    m_date->setPlaceholderText("dd-mm-yyyy");
    m_by->setMaxLength(50);
    m_by->installEventFilter(this);
    m_comment->installEventFilter(this);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(fields);
    setFocusProxy(m_schedules);

    // The arrow keys only walk the list, since a choice is final.
    connect(m_schedules, &Grid::cellClicked, this, &InspectionForm::choose);
    connect(m_schedules, &Grid::cellDoubleClicked, this, &InspectionForm::choose);
    connect(m_date, &QLineEdit::textChanged, this, &InspectionForm::showNextDate);
}

void InspectionForm::fill(const EquipmentRecord& item) {
    const bool stillInUse =
        m_schedule > 0 && item.schedule(m_schedule).CODE == m_item.schedule(m_schedule).CODE;
    const bool moved = item.BLMA != m_item.BLMA;
    m_item = item;
    m_itemNo->setText(item.ITEM);
    LoadScheduleGrid(*m_schedules, item);
    if (stillInUse)
        showSchedule();
    else if (m_schedule > 0)
        Clearinsp();
    // Also for an inspection outside the schedules, or the person would have to type where the item is.
    if (moved || blma().isEmpty()) setBlma(item.BLMA);
}

void InspectionForm::chooseOnlySchedule() {
    if (m_schedule > 0 || m_schedules->lastRow() != m_schedules->firstRow()) return;
    m_schedules->setCurrentRow(m_schedules->firstRow());
    choose();
}

void InspectionForm::choose() {
    if (!glb_blnSecUser5 || chosenSchedule(*m_schedules) == 0) return;
    m_schedule = chosenSchedule(*m_schedules);
    m_description->setText(m_item.DESC);
    // What has been entered already stays.
    if (blma().isEmpty()) setBlma(m_item.BLMA);
    if (m_by->text().isEmpty()) m_by->setText(fnSafeTrim(glb_strUserName));
    if (m_date->text().isEmpty()) m_date->setText(dayText(clocks::now().date()));
    showSchedule();
    m_date->setFocus();
    m_schedules->setEnabled(false);
}

void InspectionForm::showSchedule() {
    const Schedule& schedule = m_item.schedule(m_schedule);
    m_cycle->setText(QString::number(m_schedule));
    m_code->setText(schedule.CODE);
    m_frequency->setText(weeksText(schedule.FREQ));
    m_due->setText(nextText(schedule));
    showNextDate();
}

void InspectionForm::showNextDate() {
    const QDate day = values::date(m_date->text()).date();
    const bool known = m_schedule > 0 && day.isValid();
    if (!known) return m_after->clear();
    const Schedule& schedule = m_item.schedule(m_schedule);
    m_after->setText(dayText(
        isOutdated(day, schedule, clocks::now().date()) ? schedule.NEXT : weeksAfter(day, schedule.FREQ)));
}

void InspectionForm::Clearinsp() {
    m_schedule = 0;
    for (QLineEdit* field : {m_due, m_description, m_by, m_date, m_code, m_cycle, m_frequency})
        field->clear();
    m_comment->clear();
    for (QRadioButton* result : {m_pass, m_fail}) {
        result->setAutoExclusive(false);  // or one of the two would stay chosen
        result->setChecked(false);
        result->setAutoExclusive(true);
    }
    setBlma({});
    m_schedules->setEnabled(true);
}

InspectionEntry InspectionForm::entry() const {
    return {m_schedule, blma(), m_date->text(), m_by->text(), m_pass->isChecked(), m_comment->toPlainText()};
}

bool InspectionForm::hasResult() const {
    return m_pass->isChecked() || m_fail->isChecked();
}

bool InspectionForm::isBegun() const {
    return hasResult() || !m_comment->toPlainText().isEmpty();
}

bool InspectionForm::eventFilter(QObject* field, QEvent* event) {
    if (event->type() != QEvent::KeyPress) return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    // "2,5 bar" must not become 25.
    const int before = m_comment->textCursor().position() - 1;
    if (field == m_comment && key->text() == u"," && m_comment->document()->characterAt(before).isDigit())
        return false;
    const bool movesFocus = key->key() == Qt::Key_Tab || key->key() == Qt::Key_Backtab;
    return !movesFocus && key->text().size() == 1 && KeyFilterDelimiters(key->text().front());
}
