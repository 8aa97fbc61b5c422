#pragma once

#include <memory>

#include "platform/drawing/document.h"

namespace drawing {

/// Opens a file in a process of its own: the program vlmarkreader beside this one. There work the readers
/// that rest on libraries which can't be stopped, and which a damaged or hostile file might crash or keep
/// busy for ever. What then ends is that process alone, and the file gets a Failure.
[[nodiscard]] std::unique_ptr<Document> openApart(const QString& format, const QString& file,
                                                  const Stop& stop);

}  // namespace drawing
