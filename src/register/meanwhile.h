#pragma once

#include <QStringList>
#include <QVariant>

/// What others have changed in a record while somebody edited it. Give it each value of the record; those
/// that only one side has changed are no conflict, and where both have, the person decides:
///     Meanwhile others;
///     others.compare("Size", read.SIZE, now.SIZE, wanted.SIZE);
///     if (!others.mayBeReplaced("Item 1")) return;
/// Then write the values in which the wanted record differs from the one that was read.
class Meanwhile {
public:
    /// Afterwards, a value that is to be changed counts as read as it is stored now.
    template <class Value>
    void compare(const QString& label, Value& read, const Value& now, const Value& wanted) {
        if (wanted == read || now == read) return;
        if (now != wanted) add(label, QVariant::fromValue(now));
        read = now;
    }

    /// Names what the person would replace, and what it holds now, and asks. Not inside a transaction.
    [[nodiscard]] bool mayBeReplaced(const QString& record) const;

private:
    void add(const QString& label, const QVariant& now);

    QStringList m_conflicts;
};
