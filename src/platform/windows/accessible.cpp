#include "platform/windows/accessible.h"

#include <QAccessibleWidget>
#include <QLineEdit>

#include "platform/windows/choice_box.h"
#include "platform/windows/status_bar.h"

namespace {

/// A drop-down list goes by its tag ("Data Set"); what it shows is its description. Its children are its
/// entries and, with typing, its text field.
class Choice : public QAccessibleWidget {
public:
    explicit Choice(ChoiceBox* box) : QAccessibleWidget(box, QAccessible::ComboBox), m_box(box) {}

    QString text(QAccessible::Text what) const override {
        if (what == QAccessible::Description || what == QAccessible::Value) return m_box->text();
        return QAccessibleWidget::text(what);
    }
    QAccessible::State state() const override {
        QAccessible::State now = QAccessibleWidget::state();
        now.expandable = true;
        now.expanded = m_box->view()->isVisible();
        now.editable = m_box->isEditable();
        return now;
    }
    int childCount() const override { return m_box->isEditable() ? 2 : 1; }
    QAccessibleInterface* child(int index) const override {
        if (index == 0) return QAccessible::queryAccessibleInterface(m_box->view());
        if (index != 1 || !m_box->isEditable()) return nullptr;
        if (m_box->lineEdit()->accessibleName() != m_box->accessibleName())
            m_box->lineEdit()->setAccessibleName(m_box->accessibleName());
        return QAccessible::queryAccessibleInterface(m_box->lineEdit());
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        if (child->object() == m_box->view()) return 0;
        return child->object() == m_box->lineEdit() ? 1 : -1;
    }
    QAccessibleInterface* childAt(int x, int y) const override {
        const bool inText = m_box->isEditable() && m_box->lineEdit()->rect().contains(
                                                       m_box->lineEdit()->mapFromGlobal(QPoint(x, y)));
        return inText ? child(1) : nullptr;
    }
    QStringList actionNames() const override {
        return {QAccessibleActionInterface::showMenuAction(), QAccessibleActionInterface::pressAction()};
    }
    void doAction(const QString&) override {
        if (m_box->isEnabled()) m_box->showPopup();
    }

private:
    ChoiceBox* m_box;
};

/// A panel that does nothing is a text, not a button.
class Status : public QAccessibleWidget {
public:
    explicit Status(StatusPanel* panel) : QAccessibleWidget(panel), m_panel(panel) {}

    QAccessible::Role role() const override {
        return m_panel->isClickable() ? QAccessible::Button : QAccessible::StaticText;
    }
    QString text(QAccessible::Text what) const override {
        if (what == QAccessible::Name)
            return m_panel->text().isEmpty() ? m_panel->toolTip() : m_panel->text();
        return what == QAccessible::Description ? m_panel->toolTip() : QAccessibleWidget::text(what);
    }
    QStringList actionNames() const override {
        return m_panel->isClickable() ? QStringList{QAccessibleActionInterface::pressAction()}
                                      : QStringList();
    }
    void doAction(const QString&) override {
        if (m_panel->isClickable()) m_panel->click();
    }

private:
    StatusPanel* m_panel;
};

QAccessibleInterface* make(const QString&, QObject* object) {
    if (auto* box = qobject_cast<ChoiceBox*>(object)) return new Choice(box);
    if (auto* panel = qobject_cast<StatusPanel*>(object)) return new Status(panel);
    return nullptr;
}

}  // namespace

void accessible::install() {
    static const bool done = (QAccessible::installFactory(make), true);
    Q_UNUSED(done);
}
