#include "monitor/requests.h"

#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"

namespace {

void tell(const QString& text) {
    ask::message(text, ask::Icon::None, monitorTitle);
}

/// What is no number is told, and the request goes without it.
qint16 versionNumber(const QString& field, const QString& text) {
    if (text.isEmpty()) return 0;
    bool numeric = false;
    const double number = text.toDouble(&numeric);
    try {
        if (numeric) return values::toInt16(number);
    } catch (const Failure&) {  // too large
    }
    tell("Error:\"" + text + "\" is no number for " + field);
    return 0;
}

/// Somebody who sends one thing after the other isn't to fill the screen.
void tellError(const QString& date, const QString& time, const QString& value, const QString& description,
               const QString& procedure) {
    const waits::Command open("tellError");
    if (!open) return;
    tell("Error Description=" + description + "\r\nError Procedure=" + procedure +
         "\r\nError Value=" + value + "\r\nError Date=" + date + "\r\nError Time=" + time + "\r\n");
}

}  // namespace

QString FormatBCUID(qint16 number) {
    return "BCUID-" + values::format(number, u"0000");
}

void RequestWatcher::start() {
    const auto plain = [this](FLXML& request, qint32 type, qint32& result) { answer(request, type, result); };
    auto gateway = std::make_unique<FerrylinkGateway>();
    gateway->listen({.DataDisplay = plain,
                     .DataRead = [this](FLXML& request, qint32 type,
                                        qint32& result) { answerRead(request, type, result); },
                     .DataWrite = plain,
                     .Error = tellError});
    m_objFlink = std::move(gateway);
}

void RequestWatcher::answer(const FLXML& request, qint32 type, qint32& result) const {
    DisplayFerrylinkInfo(request, type);
    if (Respond) result = ferrylink::done;
}

void RequestWatcher::answerRead(FLXML& request, qint32 type, qint32& result) {
    answer(request, type, result);
    if (!GenerateBCRef || type != ferrylink::newReference) return;
    if (m_references == std::numeric_limits<qint16>::max()) {
        result = 1;
        return;
    }
    const QString reference = FormatBCUID(++m_references);
    tell("Returned Unique ID '" + reference + "'");
    request.setFieldValue(request.FieldIndex("APPNO"), reference);
    DisplayFerrylinkInfo(request, type);
    result = ferrylink::done;
}

void requestDisplay(const DisplayRequest& typed) {
    FerrylinkGateway gateway;
    gateway.CompanyName = typed.company.trimmed();
    gateway.ProductName = typed.product.trimmed();
    gateway.ProgramName = typed.program.trimmed();
    gateway.ProgramVersionMajor = versionNumber("Program Version Major", typed.majorVersion);
    gateway.ProgramVersionMinor = versionNumber("Program Version Minor", typed.minorVersion);

    FLXML& request = gateway.requestObject();
    const qint32 field = request.FieldIndex("APPNO");
    request.setFieldValue(field, typed.reference);
    tell(request.Status() == FLXML::accepted
             ? "Succesfully Set FLXML requested BC_REF:" + request.FieldValue(field)
             : "Error Setting FLXML:" + QString::number(request.Status()));
    switch (gateway.Request(request, ferrylink::display)) {
        case ferrylink::done:
            return tell("Displayed '" + typed.reference + "'");
        case ferrylink::nobodyAnswered:
            return tell("No Client Respone");
        default:
            return tell("Failed To Display '" + typed.reference + "'");
    }
}
