#include "transmittals/windows/centre_page.h"

#include <QVBoxLayout>

#include "platform/windows/banner.h"

CentrePage::CentrePage(FrmTrans& centre, const QString& name, const QString& bannerTitle,
                       const QString& bannerPicture)
    : m_centre(centre), m_rows(new QVBoxLayout(this)) {
    setObjectName(name);
    m_rows->setContentsMargins(0, 0, 0, 0);
    m_rows->setSpacing(0);
    m_rows->addWidget(new Banner(bannerTitle, bannerPicture));
}

bool CentrePage::isCommandEnabled(const QString& key) const {
    const auto command = m_commands.constFind(key);
    return command != m_commands.constEnd() && (!command->enabled || command->enabled());
}

void CentrePage::runCommand(const QString& key) const {
    if (isCommandEnabled(key)) m_commands.value(key).run();
}

void CentrePage::addCommand(const QString& key, std::function<void()> run, std::function<bool()> enabled) {
    m_commands.insert(key, {std::move(run), std::move(enabled)});
}

void CentrePage::addPanel(QWidget* panel, int stretch) {
    m_rows->addWidget(panel, stretch);
}
