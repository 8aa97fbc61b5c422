#include "transmittals/windows/send/send.h"

#include "transmittals/windows/send/frm_auto_dist.h"

void fnSendMessages(QWidget* owner, Outgoing transmittal, SendingPage& page) {
    const waits::Command sending("SENDMESSAGES");
    if (!sending) return;
    std::optional<Distribution> distribution;
    {
        const Form::Blocked blocked(owner);
        distribution = prepareDistribution(std::move(transmittal), page);
    }
    if (!distribution) return;
    Form::of<FrmAutoDist>().distribute(*distribution, page, owner);
}
