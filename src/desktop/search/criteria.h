#pragma once

#include <QHash>
#include <functional>

#include "config/condition.h"

/// One line of a criteria search: a field, and what is wanted of it.
struct Criterion {
    QString label, value;
    QString type;   ///< SELECT: a pick list; BOOLEANYN, BOOLEANTF: one of two words; otherwise free text
    QString field;  ///< DATE and ISSDATE hold a day
    QString table{};

    [[nodiscard]] bool asksDate() const { return field == "DATE" || field == "ISSDATE"; }
};

/// Fields that are searched together, and how. Documents have theirs below; parts and equipment items bring
/// their own.
struct CriteriaSet {
    QString name;  ///< DOCUMENT, PARTS, ITEM
    std::function<QList<Criterion>()> fields;
    QHash<QString, std::function<QStringList()>> lists;  ///< the pick lists, by field
    /// Says whether the tray on the screen has changed.
    std::function<bool(const QList<Criterion>&)> search;

    /// What can be picked for a criterion; nothing where any text will do.
    [[nodiscard]] QStringList choicesFor(const Criterion& criterion) const;
};
[[nodiscard]] CriteriaSet documentCriteria();

/// The choice that stands for a value which the list doesn't have.
inline const QString otherValue = QStringLiteral("[OTHER]");
/// The choice that takes a value away again.
inline const QString noValue = QStringLiteral("*None*");

/// The fields of documents that the site searches by, in its order, still without values.
[[nodiscard]] QList<Criterion> LoadDocSearchFields();

/// What the criteria that have a value ask for, all together: of free text, that it stands anywhere in the
/// field; of a pick list, that it is the whole field; of a pattern such as AB*, that it fits; of a date, that
/// day or the next; of two dates parted by "..", all days between them. Several values parted by ";" ask for
/// any of them. A date that can't be read is a Failure.
[[nodiscard]] Condition conditionOf(const QList<Criterion>& criteria);

/// Searches the registers that are switched on in the search tool bar.
bool DocQuerySearch(const QList<Criterion>& criteria);
/// The same among the overviews of electronic submissions only, the newest first.
bool searchSubmissions(const QList<Criterion>& criteria);

/// What keeps a button of the search tool bar from its work on a desk; empty when nothing does.
[[nodiscard]] QString whyNot(const QString& button, int desk);
