#pragma once

#include <QByteArray>

/// A PDF document that shows the layers which its prints have, such as "Uncontrolled when printed", and not
/// those for the screen alone. Empty when it has the same on both.
[[nodiscard]] QByteArray withLayersOfPrints(const QByteArray& content);
