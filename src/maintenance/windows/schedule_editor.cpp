#include "maintenance/windows/schedule_editor.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPushButton>

#include "maintenance/due.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/pictures.h"
#include "platform/windows/theme.h"

namespace {

const QString onlyThree = QStringLiteral("You can only have 3 schedules");

}  // namespace

ScheduleEditor::ScheduleEditor(const QString& name, Place place)
    : m_place(place), m_code(new ChoiceBox("schedcodelist")) {
    setObjectName(name);
    auto* fields = new FieldPanel(place == Place::ItemWindow ? 2 : 4);
    m_number = fields->add<ShownText>("editschedno", "Schedule");
    m_number->setFocusPolicy(Qt::NoFocus);
    m_code->lineEdit()->setMaxLength(3);
    fields->add(m_code, "Code");
    m_frequency = fields->add<QLineEdit>("schedfreq", "(Weeks)Freq.");
    m_next = fields->add<QLineEdit>("schednextinsp", "Next Inspection");
    m_next->setPlaceholderText("dd-mm-yyyy");
    connect(m_code, &ChoiceBox::chosen, this,
            [this](const QString& code) { warnOnFailure([&] { proposeFor(code); }); });

    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, Theme::margin, 0);
    row->addWidget(fields, 1);
    const auto addButton = [&](const char* buttonName, const char* text, const char* picture,
                               void (ScheduleEditor::*act)()) {
        auto* button = new QPushButton(pictures::icon(picture), text);
        button->setObjectName(buttonName);
        connect(button, &QPushButton::clicked, this, act);
        row->addWidget(button);
    };
    if (place == Place::ItemWindow) {
        addButton("btnschedsave", "Save Schedule", "SAVE", &ScheduleEditor::SaveItemSchedule);
        addButton("btnschedabort", "Cancel", "ABORT", &ScheduleEditor::leave);
    }
    hide();
}

bool ScheduleEditor::mayOpen() const {
    return mayEditSchedules(m_place == Place::ItemWindow ? plinth::rightsTitle : ask::productName);
}

ScheduleEntry ScheduleEditor::entry() const {
    return {m_number->text().toInt(), m_code->text(), m_frequency->text(), m_next->text()};
}

void ScheduleEditor::NewItemSchedule(const QString& item) {
    if (!mayOpen()) return;
    warnOnFailure([&] {
        const EquipmentRecord read = existingItem(item);
        if (const int number = freeSchedule(read))
            open(read, number, {{}, 1, values::unsetDate().date()});
        else
            ask::message(onlyThree, ask::Icon::Exclamation);
    });
}

void ScheduleEditor::EditItemSchedule(const QString& item, int number) {
    if (!mayOpen() || number == 0) return;
    warnOnFailure([&] {
        const EquipmentRecord read = existingItem(item);
        open(read, number, read.schedule(number));
    });
}

void ScheduleEditor::DeleteItemSchedule(const QString& item, int number) {
    EquipmentRecord read;
    if (!mayEditSchedules() || number == 0 || !warnOnFailure([&] { read = existingItem(item); })) return;
    if (!ask::confirmed(QString("Are you sure you wish to delete schedule %1").arg(number),
                        ask::Icon::Question, ask::productName, 2))
        return;
    if (m_place == Place::DetailPanel && !confirmScheduleSettings()) return;
    if (!deleteMaintSchedule(read, number)) return;
    leave();
    Q_EMIT changed(read.ITEM);
}

void ScheduleEditor::SaveItemSchedule() {
    EquipmentRecord read = m_item;
    if (!mayEditSchedules() || read.ITEM.isEmpty()) return;
    if (!confirmScheduleSettings()) {
        if (m_place == Place::ItemWindow) leave();
        return;
    }
    if (SaveMaintSchedule(read, entry()))
        leave();
    else if (read.schedules != m_item.schedules)
        catchUp(read);
    else
        return;
    Q_EMIT changed(read.ITEM);
}

void ScheduleEditor::catchUp(const EquipmentRecord& now) {
    const int number = m_number->text().toInt();
    const bool wasNew = m_item.schedule(number).CODE.isEmpty();
    m_item = now;
    // A colleague has taken the number for a schedule of his own.
    if (!wasNew) return m_next->setText(dayText(now.schedule(number).NEXT));
    m_number->setText(QString::number(freeSchedule(now)));
    if (freeSchedule(now) > 0) return;
    leave();
    ask::message(onlyThree, ask::Icon::Exclamation);
}

void ScheduleEditor::leave() {
    m_item = {};
    hide();
}

QString ScheduleEditor::leaveFor(const QString& item) {
    if (m_item.ITEM == item) return {};
    EquipmentRecord read = m_item;
    const ScheduleEntry entered = entry();
    leave();
    const bool wanted = !read.ITEM.isEmpty() && entered != m_opened &&
                        ask::confirmed("Save the schedule that you have entered for item " + read.ITEM + " ?",
                                       ask::Icon::Question, plinth::dashedTitle);
    return wanted && SaveMaintSchedule(read, entered) ? read.ITEM : QString();
}

void ScheduleEditor::open(const EquipmentRecord& item, int number, const Schedule& schedule) {
    m_code->setItems(LoadInspectCodes());
    m_item = item;
    m_number->setText(QString::number(number));
    m_code->setText(schedule.CODE);
    m_frequency->setText(weeksText(schedule.FREQ));
    m_next->setText(dayText(schedule.NEXT));
    if (lacksDate(schedule)) proposeNext();
    m_opened = entry();
    show();
    m_code->setFocus();
}

void ScheduleEditor::proposeFor(const QString& code) {
    const auto known = GetInspectCodeInfo(code);
    if (!known) return;
    m_frequency->setText(known->FREQ);
    proposeNext();
}

void ScheduleEditor::proposeNext() {
    const QDate from = isSetDay(m_item.INST) ? m_item.INST : clocks::now().date();
    m_next->setText(dayText(weeksAfter(from, values::number(m_frequency->text()))));
}

void ScheduleEditor::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Escape) return leave();
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!enter) return QWidget::keyPressEvent(event);
    if (auto* button = qobject_cast<QPushButton*>(focusWidget())) return button->click();
    // In the list of codes, Enter has just chosen one and proposed dates that the person has yet to see.
    if (m_code->hasFocus()) return m_frequency->setFocus();
    SaveItemSchedule();
}
