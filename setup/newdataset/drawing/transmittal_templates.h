#pragma once

#include <QByteArray>

/// The templates that a new data set makes its transmittal documents from.
namespace templates {

[[nodiscard]] QByteArray htmlTransmittal();
[[nodiscard]] QByteArray docxTransmittal();
[[nodiscard]] QByteArray rtfTransmittal();

}  // namespace templates
