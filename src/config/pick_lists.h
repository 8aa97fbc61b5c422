#pragma once

#include <QStringList>

/// What can be chosen for a field, in the order in which it is shown. Lists are added to a control as they
/// are: combo->addItems(...), grid->setComboList(...). A list that can't be read has been reported.

/// Whether entries that are out of use are offered, too.
enum class Entries { All, Enabled };

/// Every project, whoever may see it: what people choose from is LoadProjectList.
[[nodiscard]] QStringList projectNames(Entries entries);
/// A locked register is offered only to its users.
[[nodiscard]] QStringList LoadRegisterList(Entries entries);
[[nodiscard]] QStringList LoadCustomerList(Entries entries);
[[nodiscard]] QStringList LoadDrgTypeList(Entries entries);
/// Base documents, all or those whose file name ends so.
[[nodiscard]] QStringList LoadBaseDocList(Entries entries, const QString& ending = {});
/// The options that the site has given a field of its own.
[[nodiscard]] QStringList LoadFieldOptionList(const QString& field, Entries entries);

enum class IssueLevels { All, Issue, NonIssue };
[[nodiscard]] QStringList LoadIssueList(IssueLevels levels);

/// People by their type, such as "VMUSER"; "ALL" takes everybody, groups as well.
[[nodiscard]] QStringList LoadUserList(const QString& type);
