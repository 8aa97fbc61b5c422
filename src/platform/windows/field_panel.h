#pragma once

#include <QHash>
#include <QLineEdit>

class QGridLayout;
class QLabel;

/// A value that is shown and can be copied, but not typed over.
class ShownText : public QLineEdit {
    Q_OBJECT

public:
    explicit ShownText(QWidget* parent = nullptr);

Q_SIGNALS:
    void clicked();

protected:
    void mouseReleaseEvent(QMouseEvent* event) override;
};

/// Fields with their tags beside them: a control's tag ("User Name") is its caption on the screen and its
/// name for screen readers, and Alt with the letter after "&" in it reaches the control. Fields fill the
/// columns from the top left, row by row.
class FieldPanel : public QWidget {
    Q_OBJECT

public:
    explicit FieldPanel(int columns = 1, QWidget* parent = nullptr);

    /// A wide control takes a whole row.
    void add(QWidget* control, const QString& tag, bool wide = false);
    template <class Control>
    Control* add(const QString& name, const QString& tag, bool wide = false) {
        auto* control = new Control;
        control->setObjectName(name);
        add(control, tag, wide);
        return control;
    }

    void setTag(QWidget* control, const QString& tag);
    /// Hides or shows a control with its tag.
    void setFieldVisible(QWidget* control, bool visible);

private:
    QGridLayout* m_grid;
    QHash<const QWidget*, QLabel*> m_tags;
    int m_columns, m_next = 0;
};
