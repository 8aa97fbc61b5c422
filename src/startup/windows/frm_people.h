#pragma once

#include <QStringList>

class QWidget;

enum class PeopleMode { People, Groups, Both };

struct PickedPeople {
    QStringList names;   ///< people, or the members of the groups
    QStringList groups;  ///< none when people were picked
};

/// Lets the user pick people, or groups for their members. Nothing is picked when that is cancelled.
[[nodiscard]] PickedPeople PickPeople(QWidget* owner, PeopleMode mode);
