#include "viewer/windows/document_view.h"

#include "config/applications.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "platform/values/values.h"
#include "viewer/markups.h"
#include "viewer/windows/markup_tools.h"

namespace {

constexpr int loading = 0, loaded = 1, notLoaded = -1;

QList<DrawingView::Tool> toolsOf(DocumentView::ViewType type) {
    using Tool = DrawingView::Tool;
    using Type = DocumentView::ViewType;
    QList<Tool> tools{Tool::ZoomIn, Tool::ZoomOut, Tool::Fit, Tool::Rotate, Tool::Pages};
    if (type == Type::FullWindow) tools += Tool::PageWidth;
    if (type != Type::Desktop) tools += {Tool::Monochrome, Tool::RasterScale};
    if (type == Type::FileView) return tools;
    if (maySeeMarkups()) tools += Tool::Markups;
    if (mayDrawMarkups()) tools += Tool::DrawMarkups;
    return tools;
}

}  // namespace

DocumentView::DocumentView(const QString& name, ViewType type, const QString& settings, QWidget* parent)
    : DrawingView(name, parent), m_settings(settings) {
    showTools(toolsOf(type));
    if (type != ViewType::FileView && maySeeMarkups()) {
        m_markups = new MarkupTools(*this);
        addPanel(m_markups);
        connect(m_markups, &MarkupTools::marked, this, &DocumentView::marked);
    }
    if (!m_settings.isEmpty()) fnLoadRxSettings();
    connect(this, &DrawingView::LoadFinished, this, [](const QString&, const QString& failure) {
        glb_intViewStatus = failure.isEmpty() ? loaded : notLoaded;
    });
    // Queued: whoever else listens still expects the file to be open.
    connect(this, &DrawingView::LoadFinished, this, &DocumentView::replaceUnreadable, Qt::QueuedConnection);
}

DocumentView::~DocumentView() {
    if (m_markups) m_markups->finish();
    if (!m_settings.isEmpty()) errfnSaveRxSettings();
}

void DocumentView::ViewDocControl(const ViewPlan& plan, bool clearFirst) {
    if (m_markups) m_markups->finish();
    if (plan.path.isEmpty()) {
        if (clearFirst) ShowNothing();
        showMessage(plan.title, plan.reason);
        glb_intViewStatus = notLoaded;
        return;
    }
    glb_intViewStatus = loading;
    const File file{.path = plan.path,
                    .extension = plan.extension,
                    .caption = SplitFilePath(plan.path).name,
                    .background = GetAppBackColour({}, plan.extension),
                    .note = plan.note};
    if (clearFirst)
        ShowFile(file);
    else
        OpenFile(file);
}

/// Among other files it keeps its tab and its reason: the site's page must not end up in a comparison.
void DocumentView::replaceUnreadable(const QString& path, const QString& failure) {
    if (failure.isEmpty() || isStandInPage(path) || files() != QStringList{path}) return;
    const ViewPlan page = planForDamagedFile();
    if (page.path.isEmpty()) return;
    glb_intViewStatus = loading;
    ShowFile({.path = page.path, .extension = page.extension, .caption = SplitFilePath(path).name});
}

QList<drawing::Markup> DocumentView::markups() const {
    return m_markups ? m_markups->layer().markups() : QList<drawing::Markup>();
}

void DocumentView::setMarkupLayer(int layer) {
    if (m_markups) m_markups->layer().setMarkupLayer(layer);
}

QList<FormSetting> DocumentView::settings() const {
    const auto setting = [](const char* name, int value) {
        return FormSetting{name, QString::number(value), "INTEGER"};
    };
    return {setting("RASTERSCALE", RasterScale()), setting("MONOCHROME", values::stored(Monochrome())),
            setting("SHOWREDLINES", !m_markups || m_markups->shown())};
}

void DocumentView::fnLoadRxSettings() {
    QList<FormSetting> kept = settings();
    fnLoadXMLFormsettings(m_settings, kept);
    setRasterScale(int(values::number(kept[0].SettingValue)));
    setMonochrome(values::number(kept[1].SettingValue) != 0);
    // Who has never chosen sees what others have to say.
    if (m_markups) m_markups->setShown(kept[2].SettingValue.trimmed() != "0");
}

void DocumentView::errfnSaveRxSettings() const {
    fnSaveXMLFormsettings(m_settings, settings());
}
