#pragma once

#include <QByteArray>

class QPDFObjectHandle;

/// A PDF document that shows the layers and stamps which its prints have, such as "Uncontrolled when
/// printed", and not the layers for the screen alone. Empty when it has the same on both.
[[nodiscard]] QByteArray withLayersOfPrints(const QByteArray& content);

/// Whether the flags of a stamp or a field say that only prints have it.
[[nodiscard]] bool isOnlyPrinted(int flags);

/// Whether a remark or a field is on a layer that is off. The library that draws pages asks this of what is
/// on the pages themselves.
[[nodiscard]] bool isOnHiddenLayer(QPDFObjectHandle remark, QPDFObjectHandle document);
