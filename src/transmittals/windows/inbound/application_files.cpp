#include "transmittals/windows/inbound/application_files.h"

#include <QTimer>

#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/inbound/inbound_page.h"

void subBulkAddToApp(const DocRecord& application) {
    ShowCommsCentre(CentrePage::Inbound, [application](FrmTrans& centre) {
        auto& page = centre.page<InboundPage>(CentrePage::Inbound);
        Delivery& delivery = page.delivery();
        delivery.addToApplication(application);
        centre.showTransmittalProgress("Selecting Files To Bulk Import");
        if (delivery.fnCreateInboundTransmittal(glb_strUserName.trimmed())) {
            delivery.SetTransInValue("PROJECT", fnSafeTrim(application.PROJECT));
            delivery.SetTransInValue("REGISTER", fnSafeTrim(application.DRAWINGREGISTER));
            delivery.SaveGridXmitIn();
            page.showState();
            if (page.GetExternalFiles()) return;
        }
        // The centre doesn't close while its command runs.
        QTimer::singleShot(0, &centre, [&centre] { centre.unload(); });
    });
}

void subCopyFromParley(const DocRecord& application, const QString& subId, const QString& boId) {
    const QString start =
        glb_strLocalPath.trimmed() + "\\Temp\\" + files::cleanName(boId.trimmed().isEmpty() ? subId : boId);
    ShowCommsCentre(CentrePage::Inbound, [application, start](FrmTrans& centre) {
        Delivery& delivery = centre.page<InboundPage>(CentrePage::Inbound).delivery();
        delivery.addToApplication(application);
        const QString folder = ask::files({.kind = ask::FileChoice::Kind::Folder,
                                           .title = "Select Parley Import Folder",
                                           .folder = start})
                                   .value(0);
        if (folder.isEmpty()) return;
        centre.status().show({});
        attempt(
            "subCopyFromParley:", [&] { delivery.receiveConsultation(folder); }, ask::Icon::Information);
    });
}
