#pragma once

#include <QByteArray>

class QPDFObjectHandle;

/// A PDF document that shows the layers which its prints have, such as "Uncontrolled when printed", and not
/// those for the screen alone. Empty when it has the same on both.
[[nodiscard]] QByteArray withLayersOfPrints(const QByteArray& content);

/// Whether a remark or a field is on a layer that is off. The library that draws pages asks this of what is
/// on the pages themselves.
[[nodiscard]] bool isOnHiddenLayer(QPDFObjectHandle remark, QPDFObjectHandle document);
