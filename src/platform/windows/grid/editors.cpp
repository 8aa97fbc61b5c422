#include "platform/windows/grid/editors.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPlainTextEdit>
#include <QToolButton>

#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "platform/windows/calendar.h"
#include "platform/windows/grid/drop_down.h"
#include "platform/windows/grid/layout.h"

namespace {

constexpr int narrowest = 90;
constexpr int edge = 4;  // around several lines

/// A line around an editor in the colour of the focus: an empty cell would not show that it is being edited.
void outline(QWidget* editor) {
    QPainter painter(editor);
    painter.setPen(editor->palette().color(QPalette::Highlight));
    painter.drawRect(editor->rect().adjusted(0, 0, -1, -1));
}

/// Its text is selected when it opens, so that typing replaces it.
class LineEditor : public QLineEdit, public GridEditor {
public:
    LineEditor(QWidget* parent, End end) : QLineEdit(parent), m_end(std::move(end)) {
        setFrame(false);
        setTextMargins(GridLayout::beside - 2, 0, 0, 0);  // the toolkit adds two pixels of its own
        m_opened.start();
    }
    void setText(const QString& text) override {
        QLineEdit::setText(text);
        selectAll();
    }
    [[nodiscard]] std::optional<QString> text() const override { return QLineEdit::text(); }
    void type(QKeyEvent& key) override { QCoreApplication::sendEvent(this, &key); }
    bool takesKey(const QKeyEvent& key) override {
        const bool enter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        if (enter) m_end(this, QAbstractItemDelegate::SubmitModelCache);
        return enter;
    }

protected:
    void paintEvent(QPaintEvent* event) override {
        QLineEdit::paintEvent(event);
        outline(this);
    }
    /// The second half of the double-click that opened the editor must not choose a word.
    void mousePressEvent(QMouseEvent* event) override {
        if (!isOpening()) QLineEdit::mousePressEvent(event);
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        if (!isOpening()) QLineEdit::mouseDoubleClickEvent(event);
    }

    End m_end;

private:
    [[nodiscard]] bool isOpening() const { return m_opened.elapsed() < QApplication::doubleClickInterval(); }

    QElapsedTimer m_opened;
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

/// A line with a list below it. Typing goes into the line. Where only the entries will do, it looks for one
/// of them; elsewhere the list proposes what begins like that, and what is typed stays as typed.
class ListEditor : public LineEditor {
public:
    ListEditor(QWidget* parent, const QStringList& list, const End& end)
        : LineEditor(parent, end),
          m_takesAll(list.first().isEmpty()),
          m_entries(m_takesAll ? list.mid(1) : list),
          m_list(new DropDownList(this, m_entries)),
          m_arrow(new QToolButton(this)) {
        m_arrow->setArrowType(Qt::DownArrow);
        m_arrow->setAutoRaise(true);
        m_arrow->setFocusPolicy(Qt::NoFocus);
        m_arrow->setCursor(Qt::ArrowCursor);
        m_arrow->setAccessibleName("Open the list");
        connect(m_arrow, &QToolButton::clicked, this,
                [this] { m_list->isVisible() ? m_list->hide() : openList(); });
        connect(m_list, &DropDownList::picked, this, [this](int entry) {
            m_chosen = m_entries[entry];
            m_end(this, QAbstractItemDelegate::NoHint);
        });
        connect(this, &QLineEdit::textEdited, this, &ListEditor::look);
    }
    void setText(const QString& text) override {
        LineEditor::setText(text);
        m_list->setCurrent(entryOf(text));
    }
    [[nodiscard]] std::optional<QString> text() const override {
        if (m_chosen || m_takesAll) return m_chosen.value_or(QLineEdit::text());
        const int found = m_typed ? entryFor(QLineEdit::text()) : none;
        return found == none ? std::nullopt : std::optional(m_entries[found]);
    }
    [[nodiscard]] QString objection() const override {
        const QString typed = QLineEdit::text().trimmed();
        if (text() || !m_typed || typed.isEmpty()) return {};
        return "The list has no entry that begins with \"" + typed + "\". Please choose one from it.";
    }
    void openList() override {
        m_list->showOnly([](int) { return true; });
        m_list->open();
    }
    bool takesKey(const QKeyEvent& key) override {
        switch (key.key()) {
            case Qt::Key_Up:
            case Qt::Key_Down:
            case Qt::Key_PageUp:
            case Qt::Key_PageDown:
                if (key.modifiers() & Qt::AltModifier)
                    m_arrow->click();
                else
                    move(key);
                return true;
            case Qt::Key_F4:
                m_arrow->click();
                return true;
            case Qt::Key_Return:
            case Qt::Key_Enter:
            case Qt::Key_Tab:
            case Qt::Key_Backtab:
                // Who goes on has chosen what he went to with the arrow keys.
                if (m_moved && m_list->isVisible()) m_chosen = m_entries[m_list->current()];
                break;
            default:
                break;
        }
        return LineEditor::takesKey(key);
    }

protected:
    void showEvent(QShowEvent* event) override {
        LineEditor::showEvent(event);
        if (!m_takesAll) openList();
    }
    void hideEvent(QHideEvent* event) override {
        LineEditor::hideEvent(event);
        m_list->hide();
    }
    void resizeEvent(QResizeEvent* event) override {
        LineEditor::resizeEvent(event);
        const int side = std::min(height(), arrowWidth);
        m_arrow->setGeometry(width() - side - 1, 1, side, height() - 2);
        setTextMargins(textMargins().left(), 0, side, 0);
    }

private:
    static constexpr int none = -1, arrowWidth = 18;

    [[nodiscard]] int entryOf(const QString& text) const {
        const auto is = [&](const QString& entry) { return values::same(entry, text); };
        const auto found = std::ranges::find_if(m_entries, is);
        return found == m_entries.end() ? none : int(found - m_entries.begin());
    }

    /// The entry itself, or the first that begins like that.
    [[nodiscard]] int entryFor(const QString& typed) const {
        const int same = entryOf(typed.trimmed());
        if (same != none || typed.trimmed().isEmpty()) return same;
        const auto begins = [&](const QString& entry) {
            return entry.startsWith(typed, Qt::CaseInsensitive);
        };
        const auto found = std::ranges::find_if(m_entries, begins);
        return found == m_entries.end() ? none : int(found - m_entries.begin());
    }

    void look(const QString& typed) {
        m_typed = true;
        m_moved = false;
        if (!m_takesAll) {
            m_list->setCurrent(entryFor(typed));
            return m_list->open();
        }
        m_list->setCurrent(none);
        const bool proposes = m_list->showOnly([&](int entry) {
            return m_entries[entry].startsWith(typed, Qt::CaseInsensitive) && m_entries[entry] != typed;
        });
        if (proposes && !typed.isEmpty())
            m_list->open();
        else
            m_list->hide();
    }

    void move(const QKeyEvent& key) {
        if (!m_list->isVisible()) return openList();
        m_list->move(key);
        m_moved = m_list->current() != none;
        if (m_moved && m_takesAll) LineEditor::setText(m_entries[m_list->current()]);
    }

    bool m_takesAll;
    QStringList m_entries;
    DropDownList* m_list;
    QToolButton* m_arrow;
    std::optional<QString> m_chosen;
    bool m_typed = false, m_moved = false;
};

/// A line with a calendar below it. Whoever types a date instead of picking it no longer needs the calendar.
class DateEditor : public LineEditor {
public:
    DateEditor(QWidget* parent, bool enterTakesDay, const End& end)
        : LineEditor(parent, end),
          m_enterTakesDay(enterTakesDay),
          m_calendar(new Calendar),
          m_drop(new DropDown(this, m_calendar)) {
        m_calendar->setDateEditEnabled(false);
        for (QWidget* part : m_calendar->findChildren<QWidget*>()) part->setFocusPolicy(Qt::NoFocus);
        connect(m_calendar, &QCalendarWidget::clicked, this, [this] {
            m_chosen = true;
            m_end(this, QAbstractItemDelegate::NoHint);
        });
        connect(this, &QLineEdit::textEdited, this, [this] {
            m_typed = true;
            m_drop->hide();
        });
    }
    void setText(const QString& text) override {
        LineEditor::setText(text);
        const QDateTime given = values::date(text);
        m_calendar->setSelectedDate(values::isUnset(given) ? clocks::now().date() : given.date());
    }
    [[nodiscard]] std::optional<QString> text() const override {
        if (m_typed || !m_chosen) return LineEditor::text();
        return values::format(m_calendar->selectedDate().startOfDay(), u"dd-mmm-yyyy");
    }
    bool takesKey(const QKeyEvent& key) override {
        if (m_drop->isVisible()) {
            static const QHash<int, int> days = {
                {Qt::Key_Left, -1}, {Qt::Key_Right, 1}, {Qt::Key_Up, -7}, {Qt::Key_Down, 7}};
            const QDate now = m_calendar->selectedDate();
            QDate wanted;
            if (days.contains(key.key())) wanted = now.addDays(days[key.key()]);
            if (key.key() == Qt::Key_PageUp) wanted = now.addMonths(-1);
            if (key.key() == Qt::Key_PageDown) wanted = now.addMonths(1);
            if (wanted.isValid()) {
                m_calendar->setSelectedDate(wanted);
                return m_moved = true;
            }
            const bool enter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
            const bool tab = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab;
            m_chosen = (enter && m_enterTakesDay) || (m_moved && (enter || tab));
        }
        return LineEditor::takesKey(key);
    }

protected:
    void showEvent(QShowEvent* event) override {
        LineEditor::showEvent(event);
        m_drop->openWith(m_calendar->sizeHint());
    }
    void hideEvent(QHideEvent* event) override {
        LineEditor::hideEvent(event);
        m_drop->hide();
    }

private:
    bool m_enterTakesDay;
    QCalendarWidget* m_calendar;
    DropDown* m_drop;
    bool m_chosen = false, m_typed = false, m_moved = false;
};

}  // namespace

QWidget* GridEditor::forText(QWidget* parent, bool lines, const End& end) {
    if (lines) return new LinesEditor(parent, end);
    return new LineEditor(parent, end);
}

QWidget* GridEditor::forList(QWidget* parent, const QStringList& list, const End& end) {
    return new ListEditor(parent, list, end);
}

QWidget* GridEditor::forDate(QWidget* parent, bool enterTakesDay, const End& end) {
    return new DateEditor(parent, enterTakesDay, end);
}

void GridEditor::place(QWidget* editor, const QRect& cell, const QWidget* viewport) {
    QRect wanted = cell;
    wanted.setWidth(std::max(cell.width(), narrowest));
    if (wanted.right() > viewport->width() && wanted.width() > cell.width()) wanted.moveRight(cell.right());
    editor->setGeometry(wanted);
}
