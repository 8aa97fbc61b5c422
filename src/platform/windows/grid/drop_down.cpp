#include "platform/windows/grid/drop_down.h"

#include <QKeyEvent>
#include <QListWidget>
#include <QScreen>
#include <QScrollBar>
#include <QVBoxLayout>

namespace {

constexpr int entriesShown = 16;
constexpr int more = 8;  ///< entries are as high as the rows of a grid, so that they are easy to hit

}  // namespace

DropDown::DropDown(QWidget* editor, QWidget* content)
    : QFrame(editor, Qt::ToolTip | Qt::FramelessWindowHint | Qt::WindowDoesNotAcceptFocus), m_editor(editor) {
    setAttribute(Qt::WA_ShowWithoutActivating);
    setFrameShape(QFrame::StyledPanel);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(content);
    editor->window()->installEventFilter(this);
}

void DropDown::openWith(QSize content) {
    const QRect screen = m_editor->screen()->availableGeometry();
    const QSize frame(2 * frameWidth(), 2 * frameWidth());
    // A text that is wider than the screen begins on it.
    QRect place(m_editor->mapToGlobal(QPoint(0, m_editor->height())),
                (content + frame).boundedTo(screen.size()));
    if (place.bottom() > screen.bottom()) place.moveBottom(m_editor->mapToGlobal(QPoint(0, 0)).y() - 1);
    if (place.right() > screen.right()) place.moveRight(screen.right());
    setGeometry(place);
    show();
}

bool DropDown::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Move || event->type() == QEvent::Resize ||
        event->type() == QEvent::WindowDeactivate)
        hide();
    return QFrame::eventFilter(watched, event);
}

DropDownList::DropDownList(QWidget* editor, const QStringList& entries)
    : DropDown(editor, new QListWidget), m_list(findChild<QListWidget*>()) {
    m_list->setFrameShape(QFrame::NoFrame);
    m_list->setFocusPolicy(Qt::NoFocus);
    m_list->setMinimumHeight(1);  // one entry is enough
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_list->setAccessibleName("Entries");
    m_list->addItems(entries);
    const int height = m_list->sizeHintForRow(0) + more;
    for (int entry = 0; entry < m_list->count(); ++entry) m_list->item(entry)->setSizeHint({0, height});
    connect(m_list, &QListWidget::itemClicked, this,
            [this](QListWidgetItem* item) { Q_EMIT picked(m_list->row(item)); });
}

void DropDownList::open() {
    int shown = 0;
    for (int entry = 0; entry < m_list->count(); ++entry) shown += !m_list->isRowHidden(entry);
    const int bar = shown > entriesShown ? m_list->verticalScrollBar()->sizeHint().width() : 0;
    int widest = parentWidget()->width() - 2 * frameWidth();
    for (int entry = 0; entry < m_list->count(); ++entry)
        widest = std::max(
            widest, m_list->fontMetrics().horizontalAdvance(m_list->item(entry)->text()) + bar + 2 * more);
    openWith({widest, std::clamp(shown, 1, entriesShown) * m_list->item(0)->sizeHint().height()});
    if (m_list->currentItem()) m_list->scrollToItem(m_list->currentItem());
}

bool DropDownList::showOnly(const std::function<bool(int)>& wanted) {
    bool any = false;
    for (int entry = 0; entry < m_list->count(); ++entry) {
        const bool shown = wanted(entry);
        m_list->setRowHidden(entry, !shown);
        any |= shown;
    }
    return any;
}

int DropDownList::current() const {
    return m_list->currentRow();
}

void DropDownList::setCurrent(int entry) {
    m_list->setCurrentRow(entry);
    if (m_list->currentItem()) m_list->scrollToItem(m_list->currentItem());
}

void DropDownList::move(const QKeyEvent& key) {
    QKeyEvent forList(key.type(), key.key(), {});
    QCoreApplication::sendEvent(m_list, &forList);
}
