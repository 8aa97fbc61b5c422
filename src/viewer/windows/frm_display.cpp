#include "viewer/windows/frm_display.h"

#include "foundation/form_settings.h"
#include "foundation/paths.h"
#include "platform/values/values.h"
#include "viewer/windows/document_view.h"

namespace {

const QString windowName = QStringLiteral("frmDisplay");

/// What is kept of the window, as texts with numbers.
QList<FormSetting> kept() {
    QList<FormSetting> settings{{"FORMLEFT"}, {"FORMTOP"}, {"WIDTH"}, {"HEIGHT"}, {"VIEWENABLED"}};
    fnLoadXMLFormsettings(windowName, settings);
    return settings;
}

int number(const FormSetting& setting) {
    return values::toInt32(values::number(setting.SettingValue));
}

}  // namespace

FrmDisplay::FrmDisplay()
    : Form(windowName), m_view(new DocumentView("rxvDisplay", DocumentView::ViewType::FileView, QString())) {
    setWindowTitle("File View");
    setCentralWidget(m_view);
}

bool FrmDisplay::isWanted() {
    return number(kept().last()) != 0;
}

void FrmDisplay::setWanted(bool wanted) {
    QList<FormSetting> settings = kept();
    settings.last().SettingValue = wanted ? "1" : "0";
    fnSaveXMLFormsettings(windowName, settings);
}

void FrmDisplay::showFile(const QString& path) {
    m_view->ViewDocControl(planView(path, GetExtension(path)));
}

void FrmDisplay::load() {
    const QList<FormSetting> settings = kept();
    if (settings[2].SettingValue.isEmpty()) return setPlace({60, 345, 7350, 5115});
    constexpr int leastWidth = 2000, leastHeight = 1600;
    setPlace({std::max(number(settings[0]), 0), std::max(number(settings[1]), 0),
              std::max(number(settings[2]), leastWidth), std::max(number(settings[3]), leastHeight)});
}

bool FrmDisplay::queryUnload(CloseReason) {
    const QRect now = normalPlace();
    QList<FormSetting> settings = kept();
    const int numbers[] = {now.left(), now.top(), now.width(), now.height()};
    for (int i = 0; i < 4; ++i) settings[i].SettingValue = QString::number(numbers[i]);
    fnSaveXMLFormsettings(windowName, settings);
    return true;
}
