#include "platform/windows/drawing_view.h"

#include <QAccessibleWidget>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDeadlineTimer>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>
#include <QScopedValueRollback>
#include <QTabBar>
#include <QToolButton>
#include <QVBoxLayout>
#include <algorithm>

#include "platform/files/files.h"
#include "platform/windows/drawing/canvas.h"
#include "platform/windows/drawing/message.h"
#include "platform/windows/drawing/sheet.h"
#include "platform/windows/drawing/tools.h"
#include "platform/windows/pictures.h"

using drawing::Sheet;
using namespace std::chrono_literals;

namespace {

/// How long a reader may take to let go of a file that is closed.
constexpr std::chrono::milliseconds patience = 1500ms;
/// Files that are still being closed before the next one waits for them.
constexpr int mostLeaving = 2;
/// Who leaves a drawing open for hours would go on building by it.
const QString noLongerThere =
    QStringLiteral("This file is no longer there: the drawing may have been replaced since you opened it.");

/// After these times the view says that a file is being opened, and then that it takes long.
constexpr std::chrono::milliseconds noticeable = 300ms, longTime = 1500ms;

constexpr int closeSide = 12;

QString nameOf(const DrawingView::File& file) {
    return file.caption.isEmpty() ? file.path.section(u'\\', -1) : file.caption;
}

/// Looks the same in a light and a dark theme, and never makes its window wider.
QLabel* warningLine() {
    auto* line = new QLabel;
    line->setObjectName("DrawingLeftOut");
    line->setTextFormat(Qt::PlainText);
    line->setStyleSheet("QLabel#DrawingLeftOut { background: #FFE9A8; color: black; padding: 3px 6px }");
    line->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    return line;
}

/// The toolkit tells screen readers of no menu that hangs on a plain widget: here an open one is the last
/// child.
class AccessibleView : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;

    static QAccessibleInterface* make(const QString&, QObject* object) {
        auto* view = qobject_cast<DrawingView*>(object);
        return view ? new AccessibleView(view) : nullptr;
    }

    [[nodiscard]] int childCount() const override {
        return QAccessibleWidget::childCount() + (menu() ? 1 : 0);
    }
    [[nodiscard]] QAccessibleInterface* child(int index) const override {
        return index == QAccessibleWidget::childCount() ? menu() : QAccessibleWidget::child(index);
    }
    [[nodiscard]] int indexOfChild(const QAccessibleInterface* one) const override {
        return one && one == menu() ? QAccessibleWidget::childCount() : QAccessibleWidget::indexOfChild(one);
    }

private:
    [[nodiscard]] QAccessibleInterface* menu() const {
        QWidget* open = QApplication::activePopupWidget();
        return open && open->parent() == object() ? QAccessible::queryAccessibleInterface(open) : nullptr;
    }
};

}  // namespace

DrawingView::DrawingView(const QString& name, QWidget* parent)
    : QWidget(parent),
      m_tools(new DrawingTools),
      m_tabs(new QTabBar),
      m_canvas(new DrawingCanvas),
      m_message(new DrawingMessage),
      m_leftOut(warningLine()) {
    QAccessible::installFactory(AccessibleView::make);  // once, however often it is asked
    setObjectName(name);
    m_tabs->setObjectName("DrawingTabs");
    m_tabs->setAccessibleName("Open Files");
    m_tabs->setAutoHide(true);
    m_tabs->setDocumentMode(true);
    m_tabs->setExpanding(false);
    m_tabs->setElideMode(Qt::ElideMiddle);
    auto* page = new QGridLayout;  // the message lies over the canvas
    page->addWidget(m_canvas, 0, 0);
    page->addWidget(m_message, 0, 0);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_tools);
    layout->addWidget(m_tabs);
    layout->addLayout(page, 1);
    layout->addWidget(m_leftOut);
    setFocusProxy(m_canvas);
    m_later.setSingleShot(true);

    addActions(m_tools->actions());  // their keys work here, too, whatever the bar shows
    connect(m_tools, &ToolBar::clicked, this, &DrawingView::run);
    connect(m_tools, &DrawingTools::pageTyped, m_canvas, &DrawingCanvas::goTo);
    connect(m_tabs, &QTabBar::currentChanged, this, [this](int tab) {
        m_told = false;
        showTab(tab);
    });
    connect(m_canvas, &DrawingCanvas::doubleClicked, this, &DrawingView::DblClick);
    connect(m_canvas, &DrawingCanvas::moved, this, &DrawingView::showState);
    connect(&m_later, &QTimer::timeout, this, [this] {
        readNext();
        showState();
    });
    m_taking = files::onTaking([this](const QString& path, files::Taking taking) {
        if (taking == files::Taking::Changed)
            QMetaObject::invokeMethod(this, [this, path] { release(path); });
    });
    showState();
}

DrawingView::~DrawingView() {
    blockSignals(true);  // whoever listens may be half gone
    CloseFile();
}

DrawingView::Opened* DrawingView::find(const Sheet* sheet) {
    const auto found = std::find_if(m_files.begin(), m_files.end(),
                                    [sheet](const Opened& one) { return one.sheet == sheet; });
    return found == m_files.end() ? nullptr : &*found;
}

Sheet* DrawingView::sheetOf(const QString& path) const {
    if (path.isEmpty()) return m_current < 0 ? nullptr : current()->sheet;
    for (const Opened& one : m_files)
        if (one.file.path.compare(path, Qt::CaseInsensitive) == 0) return one.sheet;
    return nullptr;
}

const DrawingView::Opened* DrawingView::current() const {
    return m_current < 0 ? nullptr : &m_files[size_t(m_current)];
}

void DrawingView::OpenFile(const File& file) {
    const Sheet* before = file.path.isEmpty() ? nullptr : sheetOf(file.path);
    Sheet* sheet = read(file, before);
    const int tab = before ? int(find(before) - m_files.data()) : int(m_files.size());
    if (before) leave(before);
    add(file, sheet, std::min(tab, int(m_files.size())));
}

void DrawingView::ShowFile(const File& file) {
    Sheet* sheet = read(file, file.path.isEmpty() ? nullptr : sheetOf(file.path));
    while (!m_files.empty()) leave(m_files.back().sheet);
    add(file, sheet, 0);
}

void DrawingView::ShowNothing() {
    while (!m_files.empty()) leave(m_files.back().sheet);
    m_told = false;
    showTab(-1);
}

/// Begins to read a file; what else there is to do for it is done meanwhile.
Sheet* DrawingView::read(const File& file, const Sheet* before) {
    auto* sheet = new Sheet(files::native(file.path), file.extension, this);
    if (before) sheet->view = before->view;
    follow(sheet);
    return sheet;
}

void DrawingView::Compare() {
    const Sheet* before = sheetOf(comparison);
    const std::optional place = before ? std::optional(before->view) : std::nullopt;
    if (before) leave(before);
    if (m_files.empty()) return showTab(-1);
    const int rotation = m_files.front().sheet->view.placement.rotation();
    QList<drawing::ComparedFile> compared;
    QStringList notes;
    for (const Opened& one : m_files) {
        compared.append({one.sheet->file(), one.file.extension,
                         (one.sheet->view.placement.rotation() - rotation + 360) % 360});
        if (!one.file.note.isEmpty()) notes += one.file.caption + ": " + one.file.note;
    }
    auto* sheet = new Sheet(compared, this);
    if (place) sheet->view = *place;
    sheet->view.placement.setRotation(rotation, m_canvas->size());
    follow(sheet);
    add({.path = comparison, .caption = "Comparison", .note = notes.join(' ')}, sheet, int(m_files.size()));
}

void DrawingView::follow(Sheet* sheet) {
    sheet->want({.page = sheet->view.page, .canvas = m_canvas->size(), .density = devicePixelRatioF()});
    connect(sheet, &Sheet::opened, this, [this, sheet] {
        if (const Opened* opened = find(sheet)) Q_EMIT FileOpened(opened->file.path);
        tellActive();
        if (find(sheet)) Q_EMIT Progress(50);
    });
    connect(sheet, &Sheet::failed, this, [this, sheet](const QString& why) { finish(sheet, why); });
    connect(sheet, &Sheet::pictured, this, [this, sheet] { finish(sheet, {}); });
    connect(sheet, &Sheet::pageFailed, this, [this, sheet](int page) {
        if (page == sheet->view.page) finish(sheet, sheet->failure(page));
        showState();
    });
    connect(sheet, &Sheet::outdated, this, [this, sheet] {
        if (const Opened* now = current(); now && now->sheet == sheet) readAnew();
    });
    connect(sheet, &Sheet::missed, this, &DrawingView::showState);
    connect(sheet, &Sheet::closed, this, [this, sheet] {
        if (!m_leaving.removeOne(sheet)) return;  // a file that can't be read closes by itself
        sheet->deleteLater();
        readNext();
    });
    if (m_leaving.size() < mostLeaving) sheet->start();
}

void DrawingView::add(const File& file, Sheet* sheet, int tab) {
    m_files.insert(m_files.begin() + tab, {file, sheet, ++m_opened});
    setLook(m_look);
    addTab(file, tab, sheet);
    m_told = false;
    m_since.start();
    showTab(tab);
}

void DrawingView::addTab(const File& file, int tab, const Sheet* sheet) {
    const QSignalBlocker quiet(m_tabs);
    m_tabs->insertTab(tab, nameOf(file).replace('&', "&&"));  // as in P&ID
    if (file.path != comparison) m_tabs->setTabToolTip(tab, file.path);
    m_tabs->setCurrentIndex(tab);
    auto* close = new QToolButton;
    close->setAutoRaise(true);
    close->setFocusPolicy(Qt::NoFocus);
    close->setIcon(pictures::icon("CLOSETAB"));
    close->setIconSize({closeSide, closeSide});
    close->setToolTip("Close");
    close->setAccessibleName("Close " + nameOf(file));
    m_tabs->setTabButton(tab, QTabBar::RightSide, close);
    connect(close, &QToolButton::clicked, this, [this, sheet] {
        leave(sheet);
        showTab(m_tabs->currentIndex());
    });
}

/// People pass over files faster than some of them can be read or let go. The next one is not begun before
/// most of the others are closed, unless a reader is stuck.
void DrawingView::readNext() {
    const bool stuck = m_since.hasExpired(longTime.count());
    for (const Opened& one : m_files)
        if (!one.sheet->started() && (m_leaving.size() < mostLeaving || stuck)) one.sheet->start();
}

void DrawingView::finish(const Sheet* sheet, const QString& failure) {
    Opened* opened = find(sheet);
    if (!opened || std::exchange(opened->finished, true)) return;
    opened->failure = failure;
    const QString path = opened->file.path;
    showState();
    if (failure.isEmpty()) Q_EMIT Progress(100);
    if (find(sheet)) Q_EMIT LoadFinished(path, failure);
    tellActive();
}

/// Takes a file out of the view. Its reader lets go of it in its own time.
void DrawingView::leave(const Sheet* sheet) {
    if (const Sheet* compared = sheetOf(comparison);
        compared && compared != sheet && compared->holds(sheet->file()))
        leave(compared);
    if (const Opened* opened = find(sheet); opened && sheet->started()) Q_EMIT FileClosing(opened->file.path);
    const Opened* opened = find(sheet);
    if (!opened) return;  // whoever was told has closed it
    const auto tab = opened - m_files.data();
    Sheet* gone = opened->sheet;
    if (m_canvas->sheet() == gone) m_canvas->setSheet(nullptr);
    m_files.erase(m_files.begin() + tab);
    {
        const QSignalBlocker quiet(m_tabs);
        m_tabs->removeTab(int(tab));
        m_current = m_tabs->currentIndex();
    }
    gone->close();
    if (gone->waitForClosed(0ms))
        gone->deleteLater();
    else
        m_leaving.append(gone);
}

void DrawingView::CloseFile(const QString& path) {
    const QString native = path.isEmpty() ? QString() : files::native(path);
    if (path.isEmpty())
        while (!m_files.empty()) leave(m_files.back().sheet);
    else if (const Sheet* sheet = sheetOf(path))
        leave(sheet);
    const QDeadlineTimer end(patience);
    for (Sheet* sheet : std::as_const(m_leaving))
        if (path.isEmpty() || sheet->holds(native))
            (void)sheet->waitForClosed(std::chrono::milliseconds(end.remainingTime()));
    showTab(m_tabs->currentIndex());
}

/// Somebody is about to change the file: a view that held it open would be in the way.
void DrawingView::release(const QString& nativePath) {
    const auto isIt = [&](const Sheet* sheet) { return sheet->holds(nativePath); };
    const auto open =
        std::find_if(m_files.begin(), m_files.end(), [&](const Opened& one) { return isIt(one.sheet); });
    if (open == m_files.end() && std::none_of(m_leaving.begin(), m_leaving.end(), isIt)) return;
    const bool shown = open != m_files.end();
    const QString name = shown ? nameOf(open->file) : QString();
    // A path can be written in several ways: the view knows the file by the one that it was given.
    const QScopedValueRollback releasing(m_releasing, true);
    CloseFile(shown ? QString(open->file.path) : files::system(nativePath));
    if (m_files.empty() && !name.isEmpty())
        showMessage(name + " is no longer open",
                    "Another command needs the file. Select it again to see it.");
}

QStringList DrawingView::files() const {
    QStringList paths;
    for (const Opened& one : m_files)
        if (one.file.path != comparison) paths.append(one.file.path);
    return paths;
}

QString DrawingView::currentFile() const {
    return m_current < 0 ? QString() : current()->file.path;
}

void DrawingView::showTab(int tab) {
    m_current = tab;
    if (m_current >= 0 && current()->sheet->isOutdated()) return readAnew();
    m_canvas->setSheet(m_current < 0 ? nullptr : current()->sheet);
    tellActive();
    showState();
    lookAgain();
}

/// Somebody has written to what the current tab shows.
void DrawingView::readAnew() {
    if (currentFile() == comparison) return Compare();
    OpenFile(File(current()->file));
}

void DrawingView::tellActive() {
    const Opened* now = current();
    if (now && now->sheet->pages() == 0 && !now->finished) return;  // told when it is open
    const int active = now ? now->number : 0;
    if (active == m_active) return;
    m_active = active;
    Q_EMIT ActiveFileChanged(currentFile());
}

/// Others put a new file in its place while this person is elsewhere.
bool DrawingView::event(QEvent* event) {
    if (event->type() == QEvent::WindowActivate) lookAgain();
    return QWidget::event(event);
}

void DrawingView::lookAgain() {
    if (m_current >= 0) current()->sheet->lookAgain();
}

bool DrawingView::isOutdated(const QString& path) const {
    const Sheet* sheet = path.isEmpty() ? nullptr : sheetOf(path);
    return sheet && sheet->isOutdatedNow();
}

/// The page, or the reason why there is none; and the buttons that go with it.
void DrawingView::showState() {
    const Opened* now = current();
    const int page = now ? now->sheet->view.page : 0;
    const drawing::Page* known = now && now->sheet->pages() > 0 ? now->sheet->page(page) : nullptr;
    m_tools->setPages(page, now ? now->sheet->pages() : 0, known && !known->pixels.isEmpty());
    m_canvas->setAccessibleDescription(known ? QStringLiteral("%1, page %2 of %3")
                                                   .arg(nameOf(now->file))
                                                   .arg(page + 1)
                                                   .arg(now->sheet->pages())
                                             : QString());
    const QString missing = now && now->sheet->isMissing() ? noLongerThere : QString();
    m_leftOut->setText(
        known && !m_told
            ? QStringList{missing, now->file.note, known->leftOut, known->beside}.join(' ').simplified()
            : QString());
    m_leftOut->setToolTip(m_leftOut->text());
    m_leftOut->setVisible(!m_leftOut->text().isEmpty());
    if (m_told) return;

    const auto wait = [this](std::chrono::milliseconds until) {
        m_later.start(std::max(1ms, until - std::chrono::milliseconds(m_since.elapsed())));
    };
    const auto tell = [this](const QString& title, const QString& text, const char* picture) {
        m_message->setMessage(title, text, QLatin1String(picture));
        m_message->show();
    };
    const QString failure = !now                     ? QString()
                            : now->failure.isEmpty() ? now->sheet->failure(page)
                                                     : now->failure;
    if (!failure.isEmpty()) return tell(nameOf(now->file) + " can't be shown", failure, "WARNING");
    if (now && now->finished) return m_message->hide();
    if (!now) return tell("No file is open", {}, "VIEW");
    if (!m_since.hasExpired(noticeable.count())) return m_message->hide(), wait(noticeable);
    const bool takesLong = m_since.hasExpired(longTime.count());
    tell("Opening " + nameOf(now->file),
         takesLong ? "This takes long. You can go on: the drawing appears as soon as it has been read." : "",
         "VIEW");
    if (!takesLong) wait(longTime);
}

void DrawingView::showMessage(const QString& title, const QString& text) {
    m_told = true;
    m_leftOut->hide();
    m_message->setMessage(title, text, "VIEW");
    m_message->show();
}

void DrawingView::addPanel(QWidget* panel) {
    auto* column = static_cast<QVBoxLayout*>(layout());
    column->insertWidget(column->indexOf(m_tools) + 1, panel);
}
