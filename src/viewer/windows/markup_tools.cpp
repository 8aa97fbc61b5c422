#include "viewer/windows/markup_tools.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLabel>
#include <QVBoxLayout>

#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/windows/drawing_view.h"
#include "platform/windows/tool_bar.h"
#include "viewer/view_plan.h"

using drawing::Markup;

namespace {

using Tool = MarkupLayer::Tool;

constexpr struct {
    Tool tool;
    const char* key;
    const char* caption;
} tools[] = {
    {Tool::Select, "MARKSELECT", "Select, Move"},
    {Tool::Line, "MARKLINE", "Line"},
    {Tool::Box, "MARKBOX", "Box"},
    {Tool::Cloud, "MARKCLOUD", "Cloud"},
    {Tool::Arrow, "MARKARROW", "Arrow"},
    {Tool::Text, "MARKTEXT", "Text"},
};

}  // namespace

MarkupTools::MarkupTools(DrawingView& view)
    : m_view(view),
      m_layer(new MarkupLayer(view.canvas())),
      m_notice(new QLabel),
      m_tools(new ToolBar("MarkupTools")) {
    m_notice->setObjectName("MarkupNotice");
    m_notice->setTextFormat(Qt::PlainText);
    m_notice->setWordWrap(true);
    m_notice->setMargin(4);
    addTools();
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(m_tools);
    column->addWidget(m_notice);
    m_tools->hide();
    setShown(true);

    using ViewTool = DrawingView::Tool;
    connect(&view.tool(ViewTool::Markups), &Entry::clicked, this,
            [this] { setShown(m_view.tool(ViewTool::Markups).ticked()); });
    connect(&view.tool(ViewTool::DrawMarkups), &Entry::clicked, this,
            [this] { openTools(m_view.tool(ViewTool::DrawMarkups).ticked()); });
    connect(&view, &DrawingView::FileClosing, this, &MarkupTools::finish);
    connect(&view, &DrawingView::ActiveFileChanged, this, &MarkupTools::showDocument);
    connect(&view.canvas(), &DrawingCanvas::moved, this, [this] {
        if (m_view.canvas().page() != m_noticedPage) showNotice();
    });
    connect(m_layer, &MarkupLayer::selectionChanged, this, &MarkupTools::showState);
    connect(m_layer, &MarkupLayer::drawn, this, [this](const drawing::MarkupFile::Change& change) {
        store([&change](drawing::MarkupFile& file) { return file.make(change); },
              change.after ? change.after->text : QString());
    });
    connect(m_layer, &MarkupLayer::undoAsked, this, [this] { choose("MARKUNDO"); });
    connect(m_layer, &MarkupLayer::redoAsked, this, [this] { choose("MARKREDO"); });
    connect(m_layer, &MarkupLayer::escaped, this,
            [this] { choose(m_layer->tool() == Tool::Select ? "MARKDONE" : "MARKSELECT"); });
    showDocument(view.currentFile());
}

void MarkupTools::addTools() {
    m_tools->setAccessibleName("Markup Tools");
    for (const auto& one : tools) m_tools->add({one.key, one.caption, ToolItem::Kind::TwoState});
    m_tools->add({.kind = ToolItem::Kind::Line});
    m_tools->add({.key = "MARKDELETE", .toolTip = "Delete (Del)", .picture = "DELETE"});
    m_tools->add({.key = "MARKUNDO", .toolTip = "Undo (Ctrl+Z)", .picture = "UNDO"});
    m_tools->add({.key = "MARKREDO", .toolTip = "Redo (Ctrl+Y)", .picture = "REDO"});
    m_tools->add({.kind = ToolItem::Kind::Line});
    m_tools->add({.key = "MARKDONE", .toolTip = "Done (Esc)", .picture = "ACCEPT"});
    connect(m_tools, &ToolBar::clicked, this, &MarkupTools::choose);
}

void MarkupTools::setShown(bool shown) {
    m_shown = shown;
    if (!shown) openTools(false);
    m_view.tool(DrawingView::Tool::Markups).setTicked(shown);
    readAll();
}

/// Another file is shown, or the same one anew.
void MarkupTools::showDocument(const QString& path) {
    // The page that the site shows for a missing or damaged file is nobody's document, nor is a comparison.
    const bool nobodys = path == DrawingView::comparison || isStandInPage(path);
    const QString document = nobodys ? QString() : path;
    if (!values::same(document, m_document)) {
        openTools(false);
        m_document = document;
        m_own.reset();
        if (!document.isEmpty()) m_own = std::make_shared<drawing::MarkupFile>(ownMarkups(document));
    }
    readAll();
}

/// Others draw while this person is elsewhere.
bool MarkupTools::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate) readAll();
    return QWidget::event(event);
}

void MarkupTools::readAll() {
    m_others = {};
    m_problem.clear();
    if (m_own && m_shown) {
        try {
            m_others = otherMarkups(m_document);
        } catch (const Failure& failure) {
            m_others.problems = {failure.description()};
        }
        try {
            m_own->read();
        } catch (const Failure& failure) {
            m_problem = m_own->path().section(u'\\', -1) + ": " + failure.description();
        }
    }
    showAll();
}

void MarkupTools::showAll() {
    QList<Markup> others = m_others.markups, own;
    // Several people may have the same extension, and so one file.
    if (m_own && m_shown && m_problem.isEmpty())
        for (const Markup& one : m_own->markups())
            (values::same(one.author, glb_strUserName.trimmed()) ? own : others).append(one);
    m_layer->setMarkups(others, own);
    showNotice();
    showState();
}

void MarkupTools::showNotice() {
    QStringList problems = m_others.problems, lines;
    if (!m_problem.isEmpty()) problems.prepend(m_problem);
    // Old files of another program may lie beside every document: they leave room for the drawing.
    if (problems.size() > 1)
        lines += QString("%1 files of markups can't be shown.").arg(problems.size());
    else if (!problems.isEmpty())
        lines += "Markups that can't be shown: " + problems.first();
    const DrawingCanvas& canvas = m_view.canvas();
    m_noticedPage = canvas.page();
    if (m_noticedPage >= 0)
        lines += misplaced(m_layer->markups(), m_noticedPage, *canvas.sheet()->page(m_noticedPage),
                           canvas.sheet()->pages());
    lines.removeAll(QString());
    m_notice->setText(lines.join('\n'));
    m_notice->setToolTip(problems.join("\n"));
    m_notice->setAccessibleDescription(m_notice->toolTip());
    m_notice->setVisible(!lines.isEmpty());
}

void MarkupTools::showState() {
    (*m_tools)["MARKDELETE"].setEnabled(m_layer->hasSelected());
    (*m_tools)["MARKUNDO"].setEnabled(m_own && m_own->canUndo());
    (*m_tools)["MARKREDO"].setEnabled(m_own && m_own->canRedo());
    for (const auto& one : tools) (*m_tools)[one.key].setTicked(m_layer->tool() == one.tool);
    m_view.tool(DrawingView::Tool::DrawMarkups).setEnabled(m_own != nullptr);
}

/// Why this person can't draw here; empty when he can. Better to know before than afterwards.
QString MarkupTools::obstacle() const {
    if (!m_problem.isEmpty())
        return "your markups can't be read.\r\n" + m_problem +
               "\r\nThe file has been left as it is. Once it is moved elsewhere, you can draw.";
    try {
        if (m_own) m_own->checkStorable();
    } catch (const Failure& failure) {
        return "markups can't be stored beside it.\r\n" + failure.description();
    }
    return {};
}

/// A colleague may release the drawing at any time, and corrects what is marked in his copy.
void MarkupTools::tellOfRevision() {
    if (m_toldOfRevision || !isBeingRevised(m_document)) return;
    m_toldOfRevision = true;
    ask::message(
        "The next revision of this drawing is already being made.\r\n\r\nIt won't have the markups that "
        "you add here from now on.",
        ask::Icon::Exclamation);
}

void MarkupTools::openTools(bool open) {
    if (open && !m_shown) setShown(true);
    if (const QString why = open ? obstacle() : QString(); !why.isEmpty()) {
        ask::message("You can't draw on this document, because " + why, ask::Icon::Exclamation);
        open = false;
    }
    m_view.tool(DrawingView::Tool::DrawMarkups).setTicked(open);
    m_tools->setVisible(open);
    m_layer->setTool(open ? Tool::Cloud : Tool::None);
    showState();
    m_toldOfRevision = false;
    if (open) tellOfRevision();
}

void MarkupTools::choose(const QString& key) {
    for (const auto& one : tools)
        if (key == one.key) m_layer->setTool(one.tool);
    if (key == "MARKDELETE") m_layer->removeSelected();
    if (key == "MARKUNDO" || key == "MARKREDO") {
        finish();
        store([&key](drawing::MarkupFile& file) { return key == "MARKUNDO" ? file.undo() : file.redo(); });
    }
    if (key == "MARKDONE") openTools(false);
    showState();
}

/// Until it is stored, nothing counts as drawn.
void MarkupTools::store(const std::function<bool(drawing::MarkupFile&)>& step, const QString& typed) {
    const std::shared_ptr<drawing::MarkupFile> own = m_own;  // while a question is open, others may be shown
    if (!own) return;
    const QString document = m_document;
    const bool before = !own->markups().isEmpty();
    bool isOutdated = false;
    for (bool again = true; again;) {
        again = false;
        try {
            if (step(*own))
                isOutdated = m_view.isOutdated(document);
            else
                ask::message("This markup has been changed elsewhere meanwhile. It is shown as it is now.",
                             ask::Icon::Information);
        } catch (const Failure& failure) {
            // He may have written for long while a colleague issued the next revision.
            if (!typed.isEmpty()) QGuiApplication::clipboard()->setText(typed);
            const QString kept =
                typed.isEmpty() ? "" : "\r\nIts text has been copied: you can paste it elsewhere.";
            again = ask::message({.text = "The markup could not be stored.\r\n" + failure.description() +
                                          "\r\nIf you select Cancel it is lost." + kept,
                                  .icon = ask::Icon::Exclamation,
                                  .buttons = ask::Buttons::RetryCancel}) == ask::Answer::Retry;
        }
    }
    readAll();
    if (before == own->markups().isEmpty()) Q_EMIT marked();
    if (isOutdated) {
        m_view.lookAgain();
        ask::message("Somebody has stored " + document.section(u'\\', -1) +
                         " since it was shown here.\r\n\r\nYour markups are kept. Look whether they point to "
                         "the right places on it as it is now.",
                     ask::Icon::Exclamation);
    }
    tellOfRevision();
}
