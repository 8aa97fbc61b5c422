#pragma once

#include <QIODevice>
#include <QString>

namespace mail {

/// A message that a mail program has kept as a file (.EML), as people read it: who has written to whom and
/// when, the names of its attachments, and its text. Empty when the file holds no message.
[[nodiscard]] QString readable(QIODevice& file);

}  // namespace mail
