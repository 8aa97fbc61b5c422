#include "platform/windows/drawing_view.h"

#include <QStackedWidget>
#include <QTabBar>
#include <QVBoxLayout>

#include "platform/files/files.h"
#include "platform/windows/drawing/canvas.h"
#include "platform/windows/drawing/message.h"
#include "platform/windows/drawing/sheet.h"
#include "platform/windows/tool_bar.h"

using namespace std::chrono_literals;

struct DrawingView::OpenedFile {
    File file;
    std::unique_ptr<drawing::Sheet> sheet;
    QString failure;
    bool finished = false;
};

namespace {

struct ToolKey {
    DrawingView::Tool tool;
    const char* key;
};
using Tool = DrawingView::Tool;
constexpr ToolKey toolKeys[] = {{Tool::ZoomIn, "ZOOMIN"},   {Tool::ZoomOut, "ZOOMOUT"},
                                {Tool::Fit, "ZOOMFIT"},     {Tool::Rotate, "VIEWROTATE"},
                                {Tool::Pages, "PREVIOUS"},  {Tool::Pages, "NEXT"},
                                {Tool::Monochrome, "BANDW"}};

}  // namespace

DrawingView::DrawingView(const QString& name, QWidget* parent)
    : QWidget(parent),
      m_tools(new ToolBar("DrawingTools")),
      m_tabs(new QTabBar),
      m_pages(new QStackedWidget),
      m_canvas(new DrawingCanvas),
      m_message(new DrawingMessage) {
    setObjectName(name);
    m_tools->setAccessibleName("Drawing Tools");
    m_tools->addAll({{"ZOOMIN", "Zoom In"},
                     {"ZOOMOUT", "Zoom Out"},
                     {"ZOOMFIT", "Fit"},
                     {"VIEWROTATE", "Rotate"},
                     {"PREVIOUS", "Previous Page"},
                     {"NEXT", "Next Page"},
                     {"BANDW", "Black and White", ToolItem::Kind::TwoState}});
    m_tabs->setObjectName("DrawingTabs");
    m_tabs->setAutoHide(true);
    m_pages->addWidget(m_message);
    m_pages->addWidget(m_canvas);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_tools);
    layout->addWidget(m_tabs);
    layout->addWidget(m_pages, 1);
    setFocusProxy(m_canvas);
    connect(m_tools, &ToolBar::clicked, this, &DrawingView::run);
    connect(m_tabs, &QTabBar::currentChanged, this, &DrawingView::setCurrent);
    connect(m_canvas, &DrawingCanvas::doubleClicked, this, &DrawingView::DblClick);
}

DrawingView::~DrawingView() {
    blockSignals(true);  // whoever listens may be half gone
    CloseFile();
}

int DrawingView::indexOf(const QString& path) const {
    for (size_t i = 0; i < m_files.size(); ++i)
        if (m_files[i]->file.path.compare(path, Qt::CaseInsensitive) == 0) return int(i);
    return -1;
}

void DrawingView::OpenFile(const File& file) {
    if (const int open = indexOf(file.path); open >= 0) leave(size_t(open));
    begin(file);
}

void DrawingView::ShowFile(const File& file) {
    while (!m_files.empty()) leave(m_files.size() - 1);
    begin(file);
}

void DrawingView::begin(const File& file) {
    m_files.push_back(std::make_unique<OpenedFile>());
    OpenedFile& opened = *m_files.back();
    opened.file = file;
    opened.sheet = std::make_unique<drawing::Sheet>(files::native(file.path), file.extension);
    drawing::Look look = m_look;
    look.background = file.background;
    opened.sheet->setLook(look);
    connect(opened.sheet.get(), &drawing::Sheet::opened, this, [this, &opened] {
        Q_EMIT FileOpened(opened.file.path);
        Q_EMIT Progress(50);
    });
    connect(opened.sheet.get(), &drawing::Sheet::pictured, this, [this, &opened] { finish(opened, {}); });
    connect(opened.sheet.get(), &drawing::Sheet::failed, this,
            [this, &opened](const QString& why) { finish(opened, why); });
    {
        const QSignalBlocker quiet(m_tabs);
        m_tabs->setCurrentIndex(m_tabs->addTab(file.caption));
    }
    setCurrent(int(m_files.size()) - 1);
}

void DrawingView::finish(OpenedFile& file, const QString& failure) {
    if (std::exchange(file.finished, true)) return;
    file.failure = failure;
    if (m_files[size_t(m_current)].get() == &file) setCurrent(m_current);
    if (failure.isEmpty()) Q_EMIT Progress(100);
    Q_EMIT LoadFinished(file.file.path, failure);
}

void DrawingView::leave(size_t index) {
    Q_EMIT FileClosing(m_files[index]->file.path);
    m_canvas->setSheet(nullptr);
    std::unique_ptr<drawing::Sheet> sheet = std::move(m_files[index]->sheet);
    m_files.erase(m_files.begin() + long(index));
    const QSignalBlocker quiet(m_tabs);
    m_tabs->removeTab(int(index));
    m_current = m_tabs->currentIndex();

    sheet->disconnect(this);
    sheet->reading().close();
    connect(
        &sheet->reading(), &drawing::Reading::closed, this,
        [this, gone = sheet.get()] {
            std::erase_if(m_leaving, [gone](const auto& one) { return one.get() == gone; });
        },
        Qt::QueuedConnection);
    m_leaving.push_back(std::move(sheet));
}

void DrawingView::CloseFile(const QString& path) {
    if (path.isEmpty()) {
        while (!m_files.empty()) leave(m_files.size() - 1);
    } else if (const int open = indexOf(path); open >= 0) {
        leave(size_t(open));
    }
    for (const auto& sheet : m_leaving) (void)sheet->reading().waitForClosed(2s);
    m_leaving.clear();
    setCurrent(m_current);
}

void DrawingView::setCurrent(int index) {
    const bool other = m_current != index;
    m_current = index;
    const OpenedFile* file = index < 0 ? nullptr : m_files[size_t(index)].get();
    if (file && !file->failure.isEmpty()) return showMessage("This file can't be shown", file->failure);
    m_canvas->setSheet(file ? file->sheet.get() : nullptr);
    m_pages->setCurrentWidget(m_canvas);
    if (other && file) Q_EMIT ActiveFileChanged(file->file.path);
}

QStringList DrawingView::files() const {
    QStringList paths;
    for (const auto& file : m_files) paths.append(file->file.path);
    return paths;
}

QString DrawingView::currentFile() const {
    return m_current < 0 ? QString() : m_files[size_t(m_current)]->file.path;
}

void DrawingView::showMessage(const QString& title, const QString& text) {
    m_message->setMessage(title, text);
    m_pages->setCurrentWidget(m_message);
}

void DrawingView::showTools(const QList<Tool>& tools) {
    for (const ToolKey& one : toolKeys) (*m_tools)[one.key].setVisible(tools.contains(one.tool));
}

void DrawingView::setLook(const drawing::Look& look) {
    m_look = look;
    for (const auto& file : m_files) {
        drawing::Look own = look;
        own.background = file->file.background;
        file->sheet->setLook(own);
    }
}

void DrawingView::setRasterScale(int scale) {
    drawing::Look look = m_look;
    look.rasterScale = scale;
    setLook(look);
}

void DrawingView::setMonochrome(bool on) {
    drawing::Look look = m_look;
    look.monochrome = on;
    setLook(look);
    (*m_tools)["BANDW"].setTicked(on);
}

int DrawingView::Rotation() const {
    return m_canvas->rotation();
}

void DrawingView::setRotation(int degrees) {
    m_canvas->setRotation(degrees);
}

void DrawingView::run(const QString& key) {
    if (key == "ZOOMIN") m_canvas->zoom(1.25);
    if (key == "ZOOMOUT") m_canvas->zoom(0.8);
    if (key == "ZOOMFIT") m_canvas->setFit(DrawingCanvas::Fit::Page);
    if (key == "VIEWROTATE") setRotation((Rotation() + 90) % 360);
    if (key == "PREVIOUS") m_canvas->goTo(m_canvas->page() - 1);
    if (key == "NEXT") m_canvas->goTo(m_canvas->page() + 1);
    if (key == "BANDW") setMonochrome((*m_tools)[key].ticked());
}
