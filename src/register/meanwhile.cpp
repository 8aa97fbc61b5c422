#include "register/meanwhile.h"

#include "platform/ask/ask.h"
#include "platform/values/values.h"

void Meanwhile::add(const QString& label, const QVariant& now) {
    const QString text = now.typeId() == QMetaType::QDate ? values::format(now.toDateTime(), u"dd-mm-yyyy")
                                                          : values::text(now).trimmed();
    m_conflicts.append(label + (text.isEmpty() ? " is now empty" : " is now \"" + text + '"'));
}

bool Meanwhile::mayBeReplaced(const QString& record) const {
    return m_conflicts.isEmpty() ||
           ask::confirmed(record + " has been changed by somebody else meanwhile:\r\n" +
                              m_conflicts.join("\r\n") + "\r\n\r\nReplace it by what you have entered ?",
                          ask::Icon::Question, ask::productName, 2);
}
