#include "platform/windows/grid/editors.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPlainTextEdit>
#include <QScreen>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QVBoxLayout>

#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "platform/windows/calendar.h"
#include "platform/windows/grid/layout.h"

namespace {

constexpr int narrowest = 90;
constexpr int entriesShown = 16;
constexpr int edge = 4;  // around several lines

/// A line around an editor in the colour of the focus: an empty cell would not show that it is being edited.
void outline(QWidget* editor) {
    QPainter painter(editor);
    painter.setPen(editor->palette().color(QPalette::Highlight));
    painter.drawRect(editor->rect().adjusted(0, 0, -1, -1));
}

class LineEditor : public QLineEdit, public GridEditor {
public:
    explicit LineEditor(QWidget* parent) : QLineEdit(parent) {
        setFrame(false);
        setTextMargins(GridLayout::beside - 2, 0, 0, 0);  // the toolkit adds two pixels of its own
    }
    void setText(const QString& text) override {
        QLineEdit::setText(text);
        selectAll();
    }
    [[nodiscard]] std::optional<QString> text() const override { return QLineEdit::text(); }
    void type(QKeyEvent& key) override { QCoreApplication::sendEvent(this, &key); }

protected:
    void paintEvent(QPaintEvent* event) override {
        QLineEdit::paintEvent(event);
        outline(this);
    }
};

/// Enter ends the edit here too; Shift and Enter begin a new line.
class LinesEditor : public QPlainTextEdit, public GridEditor {
public:
    LinesEditor(QWidget* parent, End end) : QPlainTextEdit(parent), m_end(std::move(end)) {
        setFrameShape(QFrame::StyledPanel);
        setAutoFillBackground(true);
        setBackgroundRole(QPalette::Base);
        document()->setDocumentMargin(edge - frameWidth());
        setViewportMargins(GridLayout::beside - edge, 0, 0, 0);
        connect(this, &QPlainTextEdit::textChanged, this, [this] {
            const int lines = static_cast<int>(document()->size().height());
            resize(width(), std::max(height(), lines * fontMetrics().lineSpacing() + 2 * edge));
        });
    }
    void setText(const QString& text) override {
        setPlainText(text);
        selectAll();
    }
    [[nodiscard]] std::optional<QString> text() const override { return toPlainText(); }
    void type(QKeyEvent& key) override { QCoreApplication::sendEvent(this, &key); }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (enter && !(event->modifiers() & Qt::ShiftModifier))
            return m_end(this, QAbstractItemDelegate::SubmitModelCache);
        if (event->key() == Qt::Key_Tab) return m_end(this, QAbstractItemDelegate::EditNextItem);
        if (event->key() == Qt::Key_Backtab) return m_end(this, QAbstractItemDelegate::EditPreviousItem);
        QPlainTextEdit::keyPressEvent(event);
    }

private:
    End m_end;
};

/// As high as the rows of a grid, so that entries are easy to hit.
class Entries : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    [[nodiscard]] QSize sizeHint(const QStyleOptionViewItem& option,
                                 const QModelIndex& index) const override {
        return QStyledItemDelegate::sizeHint(option, index) + QSize(0, 8);
    }
};

/// What a key would write into a cell; nothing for blanks and keys that move or choose.
bool writes(const QEvent& event) {
    if (event.type() != QEvent::KeyPress) return false;
    const QString text = static_cast<const QKeyEvent&>(event).text();
    return !text.isEmpty() && text.front().isPrint() && !text.front().isSpace();
}

/// Opens its list at once, and gives the cell back untouched when the list is closed without a choice. One
/// that also takes typing waits to be opened, and typing goes on when it is.
class ListEditor : public QComboBox, public GridEditor {
public:
    ListEditor(QWidget* parent, const QString& list, End end) : QComboBox(parent), m_end(std::move(end)) {
        const bool typed = list.startsWith(u'|');
        setEditable(typed);
        setInsertPolicy(QComboBox::NoInsert);
        addItems((typed ? list.mid(1) : list).split(u'|'));
        setMaxVisibleItems(entriesShown);
        setItemDelegate(new Entries(this));
        view()->installEventFilter(this);
        connect(this, &QComboBox::activated, this, [this] {
            m_chosen = true;
            if (!m_entered) m_end(this, QAbstractItemDelegate::NoHint);
        });
    }
    void setText(const QString& text) override {
        setCurrentIndex(findText(text, Qt::MatchFixedString));
        if (!isEditable()) return;
        setEditText(text);
        lineEdit()->selectAll();
    }
    [[nodiscard]] std::optional<QString> text() const override {
        return isEditable() || m_chosen ? std::optional(currentText()) : std::nullopt;
    }
    void type(QKeyEvent& key) override {
        if (isEditable())
            QCoreApplication::sendEvent(lineEdit(), &key);
        else
            m_typed = key.text();
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        // A typed text that the list has counts as chosen, too. But Enter ends every edit by itself, and only
        // once: a question that it leads to would be asked again.
        m_entered = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        QComboBox::keyPressEvent(event);
    }
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (watched != view() || event->type() != QEvent::KeyPress)
            return QComboBox::eventFilter(watched, event);
        const int key = static_cast<QKeyEvent*>(event)->key();
        if (isEditable() && writes(*event)) {
            hidePopup();
            QCoreApplication::sendEvent(lineEdit(), event);
            return true;
        }
        if (key != Qt::Key_Tab && key != Qt::Key_Backtab) return QComboBox::eventFilter(watched, event);
        // Who goes on to the next value has chosen the highlighted entry. In an empty cell the list begins at
        // its first entry without highlighting it.
        m_chosen = view()->selectionModel()->isSelected(view()->currentIndex());
        if (m_chosen) setCurrentIndex(view()->currentIndex().row());
        hidePopup();
        m_end(this, key == Qt::Key_Tab ? QAbstractItemDelegate::EditNextItem
                                       : QAbstractItemDelegate::EditPreviousItem);
        return true;
    }
    void showEvent(QShowEvent* event) override {
        QComboBox::showEvent(event);
        if (isEditable()) return;
        QTimer::singleShot(0, this, [this] {
            showPopup();
            if (!m_typed.isEmpty()) view()->keyboardSearch(m_typed);
        });
    }
    void hidePopup() override {
        QComboBox::hidePopup();
        if (isEditable()) return;
        QTimer::singleShot(0, this, [this] {
            if (!m_chosen) m_end(this, QAbstractItemDelegate::RevertModelCache);
        });
    }

private:
    End m_end;
    QString m_typed;
    bool m_chosen = false, m_entered = false;
};

/// Closes when people type instead of picking: the grid then begins an edit with what they type.
class DateEditor : public QFrame, public GridEditor {
public:
    DateEditor(QWidget* parent, const End& end)
        : QFrame(parent, Qt::Popup), m_calendar(new Calendar), m_end(end) {
        setFrameShape(QFrame::StyledPanel);
        auto* layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(m_calendar);
        setFocusProxy(m_calendar);
        m_calendar->setDateEditEnabled(false);
        for (QAbstractItemView* days : m_calendar->findChildren<QAbstractItemView*>())
            days->installEventFilter(this);
        const auto pick = [this] {
            m_chosen = true;
            m_end(this, QAbstractItemDelegate::NoHint);
        };
        connect(m_calendar, &QCalendarWidget::activated, this, pick);
        connect(m_calendar, &QCalendarWidget::clicked, this, pick);
    }
    void setText(const QString& text) override {
        const QDateTime given = values::date(text);
        m_calendar->setSelectedDate(values::isUnset(given) ? clocks::now().date() : given.date());
    }
    [[nodiscard]] std::optional<QString> text() const override {
        if (!m_chosen) return std::nullopt;
        return values::format(m_calendar->selectedDate().startOfDay(), u"dd-mmm-yyyy");
    }
    void type(QKeyEvent&) override {}

protected:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (!writes(*event)) return QFrame::eventFilter(watched, event);
        QObject* grid = parentWidget()->parentWidget();
        QCoreApplication::postEvent(grid, event->clone());
        m_end(this, QAbstractItemDelegate::RevertModelCache);
        return true;
    }

private:
    QCalendarWidget* m_calendar;
    End m_end;
    bool m_chosen = false;
};

}  // namespace

QWidget* GridEditor::forText(QWidget* parent, bool lines, const End& end) {
    if (lines) return new LinesEditor(parent, end);
    return new LineEditor(parent);
}

QWidget* GridEditor::forList(QWidget* parent, const QString& list, const End& end) {
    return new ListEditor(parent, list, end);
}

QWidget* GridEditor::forDate(QWidget* parent, const End& end) {
    return new DateEditor(parent, end);
}

void GridEditor::place(QWidget* editor, const QRect& cell, const QWidget* viewport) {
    QRect wanted = cell;
    if (editor->isWindow()) {
        const QRect screen = viewport->screen()->availableGeometry();
        wanted = QRect(viewport->mapToGlobal(cell.bottomLeft()), editor->sizeHint());
        if (wanted.bottom() > screen.bottom()) wanted.moveBottom(viewport->mapToGlobal(cell.topLeft()).y());
        if (wanted.right() > screen.right()) wanted.moveRight(screen.right());
    } else {
        wanted.setWidth(std::max(cell.width(), narrowest));
        if (wanted.right() > viewport->width() && wanted.width() > cell.width())
            wanted.moveRight(cell.right());
    }
    editor->setGeometry(wanted);
}
