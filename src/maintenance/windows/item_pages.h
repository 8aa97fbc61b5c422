#pragma once

#include <QWidget>

#include "maintenance/item_changes.h"
#include "maintenance/item_properties.h"

class Grid;
class QLineEdit;
class QPlainTextEdit;
class QRadioButton;

/// The two forms of the item window. Each has a BLMA field, whose menu the window shows.
class ItemForm : public QWidget {
    Q_OBJECT

public:
    [[nodiscard]] QString blma() const;
    void setBlma(const QString& blma);

Q_SIGNALS:
    void blmaMenuWanted(const QPoint& place);

protected:
    /// The value isn't typed over: its menu comes by the right button, the menu key or a button in it.
    [[nodiscard]] QLineEdit* makeBlmaField(const QString& name);

private:
    void ShowBlmaMenuOnRightButton();
    void askForBlmaMenu();

    QLineEdit* m_blma = nullptr;
};

class PropertiesForm : public ItemForm {
    Q_OBJECT

public:
    explicit PropertiesForm(const QList<ItemField>& fields);

    void fill(const EquipmentRecord& item);
    /// Not as a focus proxy: Tab would pass over the fields before it.
    void focusDescription();
    void showPlace(const EquipmentRecord& item);
    void setNumber(const QString& number);
    /// As the fields stand now; the notes are on another page.
    [[nodiscard]] ItemPage page() const;

Q_SIGNALS:
    void numberChanged(const QString& number);
    void numberDoubleClicked();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    [[nodiscard]] QWidget* BuildPropertyEditors();

    QList<ItemField> m_fields;
    QList<QWidget*> m_editors;  ///< one for each field
    QLineEdit *m_number, *m_description, *m_drawing, *m_sheet;
};

class InspectionForm : public ItemForm {
    Q_OBJECT

public:
    InspectionForm();

    /// Lists the item's schedules. One that has been chosen stays chosen while it is in use.
    void fill(const EquipmentRecord& item);
    /// Takes up the item's schedule when it has only one.
    void chooseOnlySchedule();
    void Clearinsp();
    [[nodiscard]] InspectionEntry entry() const;
    /// Whether the person has said how it ended.
    [[nodiscard]] bool hasResult() const;
    /// Whether he has begun to enter that or a comment.
    [[nodiscard]] bool isBegun() const;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void choose();
    void showSchedule();
    void showNextDate();

    EquipmentRecord m_item;
    int m_schedule = 0;
    Grid* m_schedules;
    QLineEdit *m_itemNo, *m_description, *m_cycle, *m_code, *m_frequency, *m_due, *m_date, *m_by, *m_after;
    QRadioButton *m_pass, *m_fail;
    QPlainTextEdit* m_comment;
};
