#include "transmittals/windows/install_centre.h"

#include <QTimer>

#include "desktop/command_rules.h"
#include "desktop/state.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "detail/services.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/windows/status_bar.h"
#include "transmittals/inbox.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/outbound_page.h"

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

/// A failure leaves the mail sign as it is, and the next tick tries again.
void pollMail(Folfound& desktop) {
    if (glb_blnBusy || glb_blnClosing || !desktop.isLoaded() || desktop.isBlocked()) return;
    bool waiting = glb_blnMailWaiting;
    quietly([&] { waiting = hasVmMail(glb_strUserName); });
    if (waiting == glb_blnMailWaiting) return;
    glb_blnMailWaiting = waiting;
    StatusPanel& sign = (*static_cast<StatusBar*>(desktop.statusBar()))["MAIL"];
    sign.tag = waiting ? "YESMAIL" : "NOMAIL";
    sign.setPicture(sign.tag);
    desktop.context().update();
}

void startMailPoll(Folfound& desktop) {
    glb_blnMailWaiting = false;
    auto* timer = new QTimer(&desktop);
    timer->setObjectName("mailtimer");
    QObject::connect(timer, &QTimer::timeout, &desktop, [timer, &desktop] {
        timer->setInterval(std::chrono::seconds(10));
        pollMail(desktop);
    });
    timer->start(std::chrono::seconds(1));
}

void addCommands(Folfound& desktop) {
    const auto add = [&desktop](const QString& name, CentrePage::Id page) {
        desktop.context().commands.add({name, desk::rules::always, [&desktop, page] {
                                            ShowCommsCentre(page);
                                            pollMail(desktop);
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
    installer.onDesktop(addCommands);
    installer.onDesktop(startMailPoll);
}
