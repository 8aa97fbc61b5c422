#pragma once

#include <QMap>
#include <QString>

namespace life {

/// What lies beside an office on its people's computers: their private files, which are nobody else's
/// business.
using Surroundings = QMap<QString, QByteArray>;

inline const QString privateName = "private", privateBase = "C:\\Private\\" + privateName;
inline const QByteArray privateText = "This is nobody else's business";

void putPrivateFiles();
/// A row may lead there. The program asks its person then; by hand, nobody writes there.
[[nodiscard]] bool isPrivate(const QString& path);
/// All files outside these folders, by their machine paths. Of a link it says where it leads.
[[nodiscard]] Surroundings surroundingsOf(const QStringList& folders);

}  // namespace life
