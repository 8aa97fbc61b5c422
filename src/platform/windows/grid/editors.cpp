#include "platform/windows/grid/editors.h"

#include <QAbstractItemView>
#include <QCalendarWidget>
#include <QComboBox>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QScreen>
#include <QTimer>
#include <QVBoxLayout>

#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "platform/windows/grid/layout.h"

namespace {

constexpr int narrowest = 90;

/// Opens its list at once, and gives the cell back untouched when the list is closed without a choice.
class ListEditor : public QComboBox {
public:
    ListEditor(QWidget* parent, grideditors::End leave) : QComboBox(parent), m_leave(std::move(leave)) {}

    bool chosen = false;
    QString typed;  ///< what the list is searched for when it opens

protected:
    void showEvent(QShowEvent* event) override {
        QComboBox::showEvent(event);
        if (isEditable()) return;
        QTimer::singleShot(0, this, [this] {
            showPopup();
            if (!typed.isEmpty()) view()->keyboardSearch(typed);
        });
    }
    void hidePopup() override {
        QComboBox::hidePopup();
        if (!isEditable())
            QTimer::singleShot(0, this, [this] {
                if (!chosen) m_leave(this);
            });
    }

private:
    grideditors::End m_leave;
};

class DateEditor : public QFrame {
public:
    DateEditor(QWidget* parent, const grideditors::End& take) : QFrame(parent, Qt::Popup) {
        setFrameShape(QFrame::StyledPanel);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(&calendar);
        calendar.setVerticalHeaderFormat(QCalendarWidget::NoVerticalHeader);
        setFocusProxy(&calendar);
        const auto pick = [this, take] {
            chosen = true;
            take(this);
        };
        connect(&calendar, &QCalendarWidget::activated, this, pick);
        connect(&calendar, &QCalendarWidget::clicked, this, pick);
    }

    QCalendarWidget calendar;
    bool chosen = false;
};

}  // namespace

namespace grideditors {

QWidget* textEditor(QWidget* parent, const QString& list, const End& take, const End& leave) {
    if (list.isEmpty()) {
        auto* line = new QLineEdit(parent);
        line->setFrame(false);
        line->setTextMargins(GridLayout::beside - 2, 0, 0, 0);
        return line;
    }
    auto* editor = new ListEditor(parent, leave);
    const bool typed = list.startsWith(u'|');
    editor->setEditable(typed);
    editor->setInsertPolicy(QComboBox::NoInsert);
    editor->addItems((typed ? list.mid(1) : list).split(u'|'));
    editor->setMaxVisibleItems(16);
    QObject::connect(editor, &QComboBox::activated, editor, [editor, take] {
        editor->chosen = true;
        take(editor);
    });
    return editor;
}

QWidget* dateEditor(QWidget* parent, const End& take) {
    return new DateEditor(parent, take);
}

void setText(QWidget* editor, const QString& text) {
    if (auto* line = qobject_cast<QLineEdit*>(editor)) {
        line->setText(text);
        line->selectAll();
    } else if (auto* list = dynamic_cast<ListEditor*>(editor)) {
        list->setCurrentIndex(list->findText(text, Qt::MatchFixedString));
        if (list->isEditable()) {
            list->setEditText(text);
            list->lineEdit()->selectAll();
        }
    } else if (auto* date = dynamic_cast<DateEditor*>(editor)) {
        const QDateTime given = values::date(text);
        date->calendar.setSelectedDate(values::isUnset(given) ? clocks::now().date() : given.date());
    }
}

void type(QWidget* editor, QKeyEvent& key) {
    auto* list = dynamic_cast<ListEditor*>(editor);
    if (list && !list->isEditable())
        list->typed = key.text();
    else
        QCoreApplication::sendEvent(list ? list->lineEdit() : editor, &key);
}

std::optional<QString> text(const QWidget* editor) {
    if (const auto* line = qobject_cast<const QLineEdit*>(editor)) return line->text();
    if (const auto* list = dynamic_cast<const ListEditor*>(editor)) {
        if (list->isEditable() || list->chosen) return list->currentText();
    } else if (const auto* date = dynamic_cast<const DateEditor*>(editor); date && date->chosen) {
        return values::format(date->calendar.selectedDate().startOfDay(), u"dd-mmm-yyyy");
    }
    return std::nullopt;
}

void place(QWidget* editor, const QRect& cell, const QWidget* viewport) {
    if (editor->isWindow()) {
        const QRect screen = viewport->screen()->availableGeometry();
        QRect wanted(viewport->mapToGlobal(cell.bottomLeft()), editor->sizeHint());
        if (wanted.bottom() > screen.bottom()) wanted.moveBottom(viewport->mapToGlobal(cell.topLeft()).y());
        if (wanted.right() > screen.right()) wanted.moveRight(screen.right());
        editor->setGeometry(wanted);
        return;
    }
    QRect wanted = cell;
    wanted.setWidth(std::max(cell.width(), narrowest));
    if (wanted.right() > viewport->width() && wanted.width() > cell.width()) wanted.moveRight(cell.right());
    editor->setGeometry(wanted);
}

}  // namespace grideditors
