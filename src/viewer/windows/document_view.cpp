#include "viewer/windows/document_view.h"

#include <QApplication>

#include "config/applications.h"
#include "foundation/form_settings.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "platform/values/values.h"

namespace {

constexpr int loading = 0, loaded = 1, notLoaded = -1;

QList<DrawingView::Tool> toolsOf(DocumentView::ViewType type) {
    using Tool = DrawingView::Tool;
    using Type = DocumentView::ViewType;
    QList<Tool> tools{Tool::ZoomIn, Tool::ZoomOut, Tool::Fit, Tool::Rotate, Tool::Pages};
    if (type != Type::Desktop) tools += {Tool::Monochrome, Tool::RasterScale};
    if (type != Type::FileView) tools += {Tool::Markups, Tool::DrawMarkups};
    return tools;
}

QList<FormSetting> settingsOf(const DrawingView& view) {
    const auto setting = [](const char* name, int value) {
        return FormSetting{name, QString::number(value), "INTEGER"};
    };
    return {setting("RASTERSCALE", view.RasterScale()),
            setting("MONOCHROME", values::stored(view.Monochrome()))};
}

}  // namespace

DocumentView::DocumentView(const QString& name, ViewType type, const QString& settings, QWidget* parent)
    : DrawingView(name, parent), m_settings(settings) {
    showTools(toolsOf(type));
    if (!m_settings.isEmpty()) fnLoadRxSettings();
    connect(this, &DrawingView::LoadFinished, this, [](const QString&, const QString& failure) {
        glb_intViewStatus = failure.isEmpty() ? loaded : notLoaded;
    });
}

DocumentView::~DocumentView() {
    if (!m_settings.isEmpty()) errfnSaveRxSettings();
}

void DocumentView::ViewDocControl(const ViewPlan& plan, bool clearFirst) {
    if (plan.path.isEmpty()) {
        if (clearFirst) CloseFile();
        showMessage(plan.title, plan.reason);
        glb_intViewStatus = notLoaded;
        return;
    }
    glb_intViewStatus = loading;
    const File file{.path = plan.path,
                    .extension = plan.extension,
                    .caption = SplitFilePath(plan.path).name,
                    .background = GetAppBackColour({}, plan.extension)};
    if (clearFirst)
        ShowFile(file);
    else
        OpenFile(file);
}

void DocumentView::fnLoadRxSettings() {
    QList<FormSetting> settings = settingsOf(*this);
    fnLoadXMLFormsettings(m_settings, settings);
    setRasterScale(int(values::number(settings[0].SettingValue)));
    setMonochrome(values::number(settings[1].SettingValue) != 0);
}

void DocumentView::errfnSaveRxSettings() const {
    fnSaveXMLFormsettings(m_settings, settingsOf(*this));
}

void DropView() {
    const QWidgetList all = QApplication::allWidgets();
    for (QWidget* widget : all)
        if (auto* view = qobject_cast<DrawingView*>(widget)) view->CloseFile();
}
