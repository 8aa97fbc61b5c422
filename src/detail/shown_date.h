#pragma once

#include "platform/values/values.h"

/// A date that a table keeps as text, as the tabs show it. Text that is no date stays as it is.
[[nodiscard]] inline QString shownDate(const QString& stored) {
    const QDateTime date = values::date(stored.trimmed());
    return date.isValid() ? values::format(date, u"dd-mm-yyyy") : stored.trimmed();
}
