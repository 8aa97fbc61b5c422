#pragma once

#include <QWidget>

#include "maintenance/item_changes.h"

class ChoiceBox;
class QLineEdit;

/// Adds, edits and deletes an item's schedules. Its fields are hidden until a schedule is opened, and then
/// belong to the item that it was opened for. Enter saves, Escape leaves.
class ScheduleEditor : public QWidget {
    Q_OBJECT

public:
    /// In the item window it has buttons of its own, and asks fewer questions.
    enum class Place { DetailPanel, ItemWindow };
    ScheduleEditor(const QString& name, Place place);

    // Each reads the item anew. A schedule number of 0 does nothing.
    void NewItemSchedule(const QString& item);
    void EditItemSchedule(const QString& item, int number);
    void DeleteItemSchedule(const QString& item, int number);
    void SaveItemSchedule();
    void leave();
    /// The person has turned to another item. Asks whether what was entered for this one is to be saved, and
    /// gives its number if it was.
    [[nodiscard]] QString leaveFor(const QString& item);

    /// The item whose schedule is open; empty when none is.
    [[nodiscard]] QString item() const { return m_item.ITEM; }

Q_SIGNALS:
    /// A change has been stored, or somebody else's was found.
    void changed(const QString& item);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] bool mayOpen() const;
    [[nodiscard]] ScheduleEntry entry() const;
    void open(const EquipmentRecord& item, int number, const Schedule& schedule);
    void proposeFor(const QString& code);
    void proposeNext();
    /// After a save that found a change by somebody else. What has been typed stays.
    void catchUp(const EquipmentRecord& now);

    Place m_place;
    EquipmentRecord m_item;
    ScheduleEntry m_opened;  ///< what entry() gave before the person changed anything
    QLineEdit *m_number, *m_frequency, *m_next;
    ChoiceBox* m_code;
};
