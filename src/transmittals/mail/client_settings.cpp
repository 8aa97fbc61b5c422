#include "transmittals/mail/client_settings.h"

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"

QString glb_strInternetMail, glb_strNameStyle, glb_strSubInit, glb_strTrackInit, glb_strInfoInit;
QString glb_strMailClientName;
double glb_dblAttachLongNameTag = 0, glb_dblSenderEmailTag = 0;
qint16 glb_intFirstMail = 1;
bool glb_blnSmtp = true, glb_blnRunDelivery = true, glb_blnCheckSpooler = true, glb_blnUniqueGuid = true;
bool glb_blnVerbose = true, glb_blnLogFiles = true, glb_blnDelete = true;
bool glb_blnHideSpooler = false, glb_blnSingleProfile = false, glb_blnFileMessages = false;

namespace {

using Store = std::function<void(const QString& value)>;

Store into(QString& setting) {
    return [&setting](const QString& value) { setting = value; };
}
Store into(bool& setting) {
    return [&setting](const QString& value) { setting = values::boolean(value); };
}
Store into(double& setting) {
    return [&setting](const QString& value) { setting = values::number(value); };
}

void readLine(const QString& line) {
    static const std::pair<QString, Store> keys[] = {
        {"[CLIENTNAME]", into(glb_strMailClientName)},
        {"[ATTACHLONGNAME]", into(glb_dblAttachLongNameTag)},
        {"[SENDEREMAIL]", into(glb_dblSenderEmailTag)},
        {"[FIRSTMAIL]",
         [](const QString& value) { glb_intFirstMail = values::toInt16(values::number(value)); }},
        {"[HIDESPOOLER]", into(glb_blnHideSpooler)},
        {"[CHECKSPOOLER]", [](const QString& value) { glb_blnCheckSpooler = values::number(value) != 0; }},
        {"[RUNDELIVERY]", into(glb_blnRunDelivery)},
        {"[SINGLEPROFILE]", into(glb_blnSingleProfile)},
        {"[UNIQUEGUID]", into(glb_blnUniqueGuid)},
        {"[VERBOSE]", into(glb_blnVerbose)},
        {"[LOGFILES]", into(glb_blnLogFiles)},
        {"[INTERNETMAIL]", into(glb_strInternetMail)},
        {"[SUBINIT]", into(glb_strSubInit)},
        {"[TRACKINIT]", into(glb_strTrackInit)},
        {"[INFOINIT]", into(glb_strInfoInit)},
        {"[SMTP]", into(glb_blnSmtp)},
        {"[DELETE]", into(glb_blnDelete)},
        {"[FILEMESSAGES]", into(glb_blnFileMessages)},
        {"[NAMESTYLE]", into(glb_strNameStyle)}};
    if (line.startsWith('*')) return;
    for (const auto& key : keys)
        if (line.size() > key.first.size() && line.contains(key.first))
            quietly([&] { key.second(line.mid(key.first.size() + 1)); });
}

}  // namespace

void LoadMailClientSettings() {
    glb_intFirstMail = 1;
    glb_blnHideSpooler = glb_blnSingleProfile = false;
    glb_blnCheckSpooler = glb_blnRunDelivery = glb_blnVerbose = glb_blnUniqueGuid = true;
    glb_blnLogFiles = glb_blnSmtp = glb_blnDelete = true;
    glb_strInternetMail.clear();

    quietly([] {
        for (const QString& line : files::readLines(glb_strLocalPath.trimmed() + "\\MAILCLIENT.INI"))
            readLine(line.trimmed().toUpper());
    });

    if (glb_strMailClientName.isEmpty()) glb_strMailClientName = "OUTLOOK-DEFAULT";
    if (glb_dblAttachLongNameTag == 0) glb_dblAttachLongNameTag = 0x3707001E;
    if (glb_dblSenderEmailTag == 0) glb_dblSenderEmailTag = 0x0C1F001E;
}
