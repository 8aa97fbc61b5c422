#pragma once

#include <QString>
#include <optional>

class QWidget;

struct PickedAddress {
    QString name;
    QString address;  ///< with its type in front: "SMTP:ada@example.org"
};

/// Lets the user pick one recipient from the address book: the data set's people who have an address.
/// Nothing when that is cancelled, or after a failure, which has been reported.
[[nodiscard]] std::optional<PickedAddress> SelectEmail(QWidget* owner);
