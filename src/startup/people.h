#pragma once

#include <QList>
#include <QString>

/// The people and groups that can be picked as trustees, recipients and so on.

struct KnownName {
    QString name, description;
};
/// People of every kind, all or those of one customer, in the order of their names.
[[nodiscard]] QList<KnownName> peopleOf(const QString& customer);
[[nodiscard]] QList<KnownName> groups();
