#include "viewer/windows/markup_layer.h"

#include <QAbstractTextDocumentLayout>
#include <QApplication>
#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QTextBlock>
#include <QToolTip>
#include <cmath>

#include "viewer/markups.h"

using drawing::Markup;

namespace {

/// All in pixels.
constexpr double thinnest = 1.5;
constexpr double reach = 6;     ///< of a click beside a thin line
constexpr double shortest = 4;  ///< way of the pointer that is meant
/// Height of a line of text: on the screen so that it can be read while it is written, on paper in points,
/// and no more than this part of the page.
constexpr double letters = 14, paperLetters = 14, largestLetters = 0.05;
constexpr QSize editorSize(220, 66);

Markup::Shape shapeOf(MarkupLayer::Tool tool) {
    switch (tool) {
        case MarkupLayer::Tool::Box:
            return Markup::Shape::Box;
        case MarkupLayer::Tool::Cloud:
            return Markup::Shape::Cloud;
        case MarkupLayer::Tool::Arrow:
            return Markup::Shape::Arrow;
        case MarkupLayer::Tool::Text:
            return Markup::Shape::Text;
        default:
            return Markup::Shape::Line;
    }
}

bool isUndo(const QKeyEvent& key) {
    return key.matches(QKeySequence::Undo);
}

bool isRedo(const QKeyEvent& key) {
    return key.matches(QKeySequence::Redo) ||
           (key.modifiers() == Qt::ControlModifier && key.key() == Qt::Key_Y);
}

bool isOurs(const QKeyEvent& key) {
    return isUndo(key) || isRedo(key) || key.key() == Qt::Key_Delete || key.key() == Qt::Key_Escape;
}

/// Whether its lines run off the page, where nobody could read their ends.
bool isTooWide(const Markup& text, const QRectF& page) {
    const QSizeF room = bounds(text).size();
    return text.turned % 180 == 0 ? room.width() > page.width() : room.height() > page.height();
}

/// With a break wherever the field has one.
QString textInLines(const QPlainTextEdit& field) {
    QStringList lines;
    for (QTextBlock block = field.document()->begin(); block.isValid(); block = block.next()) {
        (void)field.document()->documentLayout()->blockBoundingRect(block);  // lays it out if need be
        for (int n = 0; n < block.layout()->lineCount(); ++n) {
            const QTextLine line = block.layout()->lineAt(n);
            lines += block.text().mid(line.textStart(), line.textLength());
        }
    }
    return lines.join('\n').trimmed();
}

}  // namespace

MarkupLayer::MarkupLayer(DrawingCanvas& canvas) : m_canvas(canvas) {
    setObjectName("MarkupLayer");
    setAccessibleName("Markups");
    canvas.addLayer(this);
    connect(&canvas, &DrawingCanvas::moved, this, [this] {
        const bool onAnother =
            (m_editor && m_text.page != m_canvas.page()) || (m_held && m_held->page != m_canvas.page());
        if (onAnother) finish();
        placeEditor();
        update();
    });
}

void MarkupLayer::setMarkups(const QList<Markup>& others, const QList<Markup>& own) {
    m_others = others;
    m_own = own;
    const bool gone = !m_selected.isEmpty() && !selected();
    if (gone) m_held.reset();  // removed elsewhere while somebody moves it here
    select(m_selected);
}

void MarkupLayer::setTool(Tool tool) {
    finish();
    m_tool = tool;
    select({});
    const bool inHand = tool != Tool::None;
    setMouseTracking(inHand);
    setFocusPolicy(inHand ? Qt::ClickFocus : Qt::NoFocus);
    if (inHand) {
        raise();
        setFocus();
    } else if (hasFocus()) {
        m_canvas.setFocus();
    }
    showCursor(mapFromGlobal(QCursor::pos()));
}

/// From places as markups have them.
QTransform MarkupLayer::toCanvas() const {
    const QPointF corner = room().topLeft();
    return QTransform::fromTranslate(-corner.x(), -corner.y()) * m_canvas.pageToCanvas();
}

double MarkupLayer::scale() const {
    return std::sqrt(std::abs(m_canvas.pageToCanvas().determinant()));
}

/// Beside the page it is the nearest place on it: nothing else would be printed.
QPointF MarkupLayer::onPage(const QPointF& place) const {
    const QPointF exact = toCanvas().inverted().map(place);
    const QRectF whole = room();
    return {std::clamp(exact.x(), whole.left(), whole.right()),
            std::clamp(exact.y(), whole.top(), whole.bottom())};
}

/// Where the page lies.
QRectF MarkupLayer::room() const {
    return m_canvas.page() < 0 ? QRectF() : roomOf(page());
}

/// Only while there is one.
const drawing::Page& MarkupLayer::page() const {
    return *m_canvas.sheet()->page(m_canvas.page());
}

const Markup* MarkupLayer::selected() const {
    const auto found = std::find_if(m_own.begin(), m_own.end(), [this](const Markup& one) {
        return one.id == m_selected && one.page == m_canvas.page();
    });
    return found == m_own.end() ? nullptr : &*found;
}

const Markup* MarkupLayer::at(const QList<Markup>& markups, const QPointF& place) const {
    const QPointF point = onPage(place);
    const auto found = std::find_if(markups.rbegin(), markups.rend(), [&](const Markup& stored) {
        if (stored.page != m_canvas.page()) return false;
        const Markup one = placed(stored, page());
        return fits(one, room()) && touches(one, point, reach / scale());
    });
    return found == markups.rend() ? nullptr : &*found;
}

void MarkupLayer::select(const QString& id) {
    m_selected = id;
    if (!selected()) m_selected.clear();
    update();
    Q_EMIT selectionChanged();
}

void MarkupLayer::removeSelected() {
    if (const Markup* one = selected()) Q_EMIT drawn({.before = *one});
}

/// A new markup, as the tool in hand makes it.
Markup MarkupLayer::begun(const QPointF& place) const {
    const drawing::Page& page = this->page();
    Markup made = newMarkup(page);
    made.shape = shapeOf(m_tool);
    made.page = m_canvas.page();
    made.layer = m_markupLayer.value_or(made.layer);
    made.from = made.to = onPage(place);
    if (m_tool != Tool::Text) return made;
    const double largest = largestLetters * std::max(page.size.width(), page.size.height());
    made.height = std::max(paperLetters * pointOf(page), std::min(letters / scale(), largest));
    return made;
}

void MarkupLayer::mousePressEvent(QMouseEvent* event) {
    const bool writing = std::exchange(m_writingEnds, false) || m_editor;
    finish();
    if (m_tool == Tool::None || event->button() != Qt::LeftButton || m_canvas.page() < 0)
        return event->ignore();
    m_pressed = event->position();
    if (m_tool == Tool::Text) {
        if (writing) return;  // a click beside a text only ends it
        const Markup* found = at(m_own, m_pressed);
        write(found && found->shape == Markup::Shape::Text ? Markup(*found) : begun(m_pressed));
        return;
    }
    if (m_tool != Tool::Select) {
        m_held = begun(m_pressed);
        return;
    }
    const Markup* found = at(m_own, m_pressed);
    select(found ? found->id : QString());
    if (!found) return event->ignore();  // the page is moved
    m_held = placed(*found, page());
}

void MarkupLayer::mouseMoveEvent(QMouseEvent* event) {
    if (!m_held) {
        showCursor(event->position());
        return event->ignore();
    }
    if (const Markup* before = selected())
        m_held = moved(placed(*before, page()), onPage(event->position()) - onPage(m_pressed), room());
    else
        m_held->to = onPage(event->position());
    update();
}

void MarkupLayer::mouseReleaseEvent(QMouseEvent* event) {
    if (!m_held || event->button() != Qt::LeftButton) return event->ignore();
    mouseMoveEvent(event);
    Markup made = *std::exchange(m_held, std::nullopt);
    made.pages = m_canvas.sheet()->pages();
    update();
    if ((event->position() - m_pressed).manhattanLength() < shortest) return;
    if (const Markup* before = selected())
        Q_EMIT drawn({.before = *before, .after = made});
    else
        Q_EMIT drawn({.after = made});
}

void MarkupLayer::mouseDoubleClickEvent(QMouseEvent* event) {
    if (m_tool == Tool::None) return event->ignore();
    if (m_tool != Tool::Select) return mousePressEvent(event);
    const Markup* found = event->button() == Qt::LeftButton ? at(m_own, event->position()) : nullptr;
    if (found && found->shape == Markup::Shape::Text) write(Markup(*found));
}

void MarkupLayer::showCursor(const QPointF& place) {
    if (m_tool == Tool::None || (m_tool == Tool::Select && !at(m_own, place)))
        unsetCursor();
    else
        setCursor(m_tool == Tool::Select ? Qt::SizeAllCursor
                  : m_tool == Tool::Text ? Qt::IBeamCursor
                                         : Qt::CrossCursor);
}

void MarkupLayer::write(const Markup& text) {
    m_text = text;
    m_textIsStored = false;
    m_textSheet = m_canvas.sheet();
    m_editor = new QPlainTextEdit(text.text, this);
    m_editor->setObjectName("MarkupText");
    m_editor->setAccessibleName("Text of the markup");
    m_editor->setPlaceholderText("Write here, then click beside it.");
    m_editor->setTabChangesFocus(true);
    QPalette paper = palette();
    paper.setColor(QPalette::Base, drawing::groundOf(text.colour));
    paper.setColor(QPalette::Text, text.colour);
    paper.setColor(QPalette::PlaceholderText, Qt::gray);
    m_editor->setPalette(paper);
    m_editor->installEventFilter(this);
    placeEditor();
    m_editor->show();
    m_editor->setFocus();
    m_editor->moveCursor(QTextCursor::End);
    update();
}

void MarkupLayer::placeEditor() {
    if (!m_editor || m_canvas.sheet() != m_textSheet || m_canvas.page() != m_text.page) return;
    m_textPage = page();
    m_textPages = m_canvas.sheet()->pages();
    m_textTurned = (360 - m_canvas.rotation()) % 360;
    const QPoint place = toCanvas().map(placed(m_text, m_textPage).from).toPoint();
    const QSize size = editorSize.boundedTo(this->size());
    m_editor->setGeometry(QRect(QPoint(std::clamp(place.x(), 0, width() - size.width()),
                                       std::clamp(place.y(), 0, height() - size.height())),
                                size));
}

void MarkupLayer::finish() {
    m_held.reset();
    if (!m_editor) return;
    QPlainTextEdit* editor = m_editor;
    m_editor.clear();  // it loses the focus when it goes, which would end it again
    editor->deleteLater();
    editor->hide();
    storeText(*editor);
}

void MarkupLayer::storeText(const QPlainTextEdit& editor) {
    Markup now = placed(m_text, m_textPage);
    now.pages = m_textPages;
    const QRectF room = roomOf(m_textPage);
    now.text = editor.toPlainText().trimmed();
    if (m_text.text.isEmpty()) now.turned = m_textTurned;
    constexpr qsizetype readable = 5000;  // a picture that was pasted as text has a million
    if (now.text != m_text.text && now.text.size() <= readable && isTooWide(now, room))
        now.text = textInLines(editor);
    // Somebody may have issued the drawing meanwhile, which takes the beginning off it. Only who writes on
    // means it for the issued one, too.
    const bool isGone = m_textIsStored && std::ranges::find(m_own, m_text.id, &Markup::id) == m_own.end();
    if (now.text == m_text.text || (isGone && now.text.isEmpty())) return update();
    if (isGone) {
        m_textIsStored = false;
        m_text.text.clear();
    }
    const bool isNew = m_text.text.isEmpty();
    now = moved(now, {}, room);
    if (now.text.isEmpty()) return Q_EMIT drawn({.before = m_text}), void();
    Q_EMIT drawn(
        {.before = isNew ? std::nullopt : std::optional(m_text), .after = now, .goesOn = m_textIsStored});
    const auto stored = std::ranges::find(m_own, now.id, &Markup::id);
    if (stored == m_own.end() || stored->text != now.text) return;
    m_text = *stored;
    m_textIsStored = true;
}

bool MarkupLayer::eventFilter(QObject* watched, QEvent* event) {
    if (watched != m_editor) return QWidget::eventFilter(watched, event);
    if (event->type() == QEvent::FocusOut) {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason == Qt::PopupFocusReason) return false;
        if (reason == Qt::ActiveWindowFocusReason) {
            // Who only looks something up elsewhere goes on writing when he is back. He may also print, send
            // or reject the drawing there, and what he has written belongs to it.
            QTextDocument& written = *m_editor->document();
            if (!written.isModified() || written.toPlainText().trimmed().isEmpty()) return false;
            written.setModified(false);  // what can't be stored is told once, and again when the text ends
            storeText(*m_editor);
            return !m_editor;  // while a question was open, another document may have been shown
        }
        m_writingEnds = QApplication::focusWidget() == this;  // by the click that is on its way here
        finish();
        return true;
    }
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride) return false;
    const auto* key = static_cast<QKeyEvent*>(event);
    const bool enter = key->key() == Qt::Key_Return && key->modifiers() == Qt::ControlModifier;
    if (key->key() != Qt::Key_Escape && !enter) return false;
    event->accept();
    if (event->type() == QEvent::KeyPress) {
        finish();
        setFocus();
    }
    return true;
}

bool MarkupLayer::event(QEvent* event) {
    // The window has commands of its own for some of these keys.
    if (event->type() == QEvent::ShortcutOverride && m_tool != Tool::None &&
        isOurs(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::ToolTip) {
        const auto* help = static_cast<QHelpEvent*>(event);
        const Markup* found = at(m_own, help->pos());
        if (!found) found = at(m_others, help->pos());
        const QString text = found ? found->author + '\n' +
                                         QLocale().toString(found->drawn.toLocalTime(), QLocale::ShortFormat)
                                   : QString();
        QToolTip::showText(help->globalPos(), text, this);
        return true;
    }
    return QWidget::event(event);
}

void MarkupLayer::keyPressEvent(QKeyEvent* event) {
    if (m_tool == Tool::None || !isOurs(*event)) return event->ignore();
    if (isUndo(*event)) return Q_EMIT undoAsked();
    if (isRedo(*event)) return Q_EMIT redoAsked();
    if (event->key() == Qt::Key_Delete) return removeSelected();
    if (!m_held && !selected()) return Q_EMIT escaped();
    m_held.reset();
    select({});
}

void MarkupLayer::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    const QTransform place = toCanvas();
    const QRectF visible = place.inverted().mapRect(QRectF(rect()));
    const double least = thinnest / scale();
    const QRectF room = this->room();
    painter.setTransform(place);
    // A sender may have covered the page any number of times, which would take as long at each movement.
    constexpr double mostLayers = 50;
    double layers = 0;
    bool isWhole = true;
    const auto show = [&](const Markup& stored) {
        if (stored.page != m_canvas.page()) return;
        const Markup one = placed(stored, page());
        if (!fits(one, room)) return;
        const QRectF seen = bounds(one).adjusted(-least, -least, least, least) & visible;
        if (seen.isEmpty()) return;
        const double whole = seen.width() * seen.height(),
                     edges = 2 * (seen.width() + seen.height()) * std::max(one.width, least);
        layers += (one.shape == Markup::Shape::Text ? whole : std::min(whole, edges)) /
                  (visible.width() * visible.height());
        isWhole = isWhole && layers <= mostLayers;
        if (layers <= mostLayers) paint(painter, one, least);
    };
    const QString changing = m_editor ? m_text.id : m_held ? m_held->id : QString();
    for (const Markup& one : m_others) show(one);
    layers = 0;
    for (const Markup& one : m_own)
        if (one.id != changing) show(one);
    layers = 0;
    if (m_held) show(*m_held);
    if (!isWhole) {
        painter.resetTransform();
        const QString text = "There are too many markups here to show all of them";
        const QRect line(0, 0, width(), 2 * fontMetrics().height());
        painter.fillRect(line, palette().toolTipBase());
        painter.setPen(palette().toolTipText().color());
        painter.drawText(line, Qt::AlignCenter, text);
    }

    const Markup* chosen = m_held ? &*m_held : selected();
    if (m_tool != Tool::Select || !chosen || m_editor) return;
    painter.resetTransform();
    painter.setPen(QPen(palette().highlight(), 1, Qt::DashLine));
    painter.drawRect(place.mapRect(bounds(placed(*chosen, page()))).adjusted(-3, -3, 3, 3));
}
