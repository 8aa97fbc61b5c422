#include "transmittals/windows/install_centre.h"

#include <QApplication>
#include <QTimer>

#include "desktop/command_rules.h"
#include "desktop/state.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "detail/services.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/windows/status_bar.h"
#include "transmittals/inbound/staging.h"
#include "transmittals/inbox.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/outbound_page.h"

using namespace std::chrono_literals;

namespace {

class CentreForDetail : public TransmittalOpener, public DistributionSender {
public:
    void openTransmittal(const QString& id) override {
        auto& centre = Form::of<FrmTrans>();
        centre.showOwned(Form::loaded<Folfound>());
        centre.perform("ShowTransid:", [&] { centre.outbound().openStored(id); });
    }

    void sendDistribution(const DocRecord& document, const QStringList& recipients) override {
        ShowCommsCentre(CentrePage::Outbound,
                        [&](FrmTrans& centre) { centre.outbound().sendDistribution(document, recipients); });
    }
};

void showMailSign(Folfound& desktop, bool waiting) {
    if (waiting == glb_blnMailWaiting) return;
    glb_blnMailWaiting = waiting;
    StatusPanel& sign = (*static_cast<StatusBar*>(desktop.statusBar()))["MAIL"];
    sign.tag = waiting ? "YESMAIL" : "NOMAIL";
    sign.setPicture(sign.tag);
    desktop.context().update();
}

/// Looks for mail while the desktop has nothing else to do.
class MailPoll : public QTimer {
public:
    explicit MailPoll(Folfound& desktop) : QTimer(&desktop), m_desktop(desktop) {
        setObjectName("mailtimer");
        callOnTimeout([this] { look(); });
        start(1s);
    }
    /// A failure leaves the mail sign as it is, and the next tick tries again.
    void look() {
        const bool boxOpen = QApplication::activeModalWidget();
        if (!glb_blnBusy && !glb_blnClosing && !boxOpen && m_desktop.isLoaded() && !m_desktop.isBlocked())
            quietly([this] {
                if (const auto found = m_look.next(glb_strUserName)) showMailSign(m_desktop, *found);
            });
        setInterval(m_look.isUnderWay() ? 1s : 10s);
    }

private:
    Folfound& m_desktop;
    MailLook m_look;
};

void addCommands(Folfound& desktop) {
    auto* poll = new MailPoll(desktop);
    const auto add = [&desktop, poll](const QString& name, CentrePage::Id page) {
        desktop.context().commands.add({name, desk::rules::always, [poll, page] {
                                            ShowCommsCentre(page);
                                            poll->look();
                                        }});
    };
    add("mailpull", CentrePage::Outbound);
    add("mnucreatetrans", CentrePage::Outbound);
    add("viewmess", CentrePage::Inbox);
}

}  // namespace

void installCentre(Installer& installer) {
    auto& forDetail = installer.provide<TransmittalOpener, CentreForDetail>();
    installer.keep<Provided<DistributionSender>>(forDetail);
    installer.onDesktop([](Folfound& desktop) {
        completeStaging();
        addCommands(desktop);
    });
}
