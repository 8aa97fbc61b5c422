#pragma once

#include <QString>

/// Who makes this program, as people and other programs are told.
namespace maker {

inline const QString name = QStringLiteral("Corvane Ltd");
inline const QString notice = QStringLiteral("Vellumark is a product of Corvane Ltd");

}  // namespace maker
