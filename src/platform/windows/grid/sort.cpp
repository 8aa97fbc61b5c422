// Sorting, with every row kept below the one it belongs to.

#include <QCollator>
#include <algorithm>

#include "platform/values/typed_number.h"
#include "platform/values/values.h"
#include "platform/windows/grid/model.h"

namespace {

/// A row with all that belongs to it, and what it is sorted by.
struct Branch {
    std::size_t first;
    std::size_t count;
    double value;
    std::optional<QCollatorSortKey> text;
};

double sortValue(QStringView text, GridModel::Kind kind) {
    if (kind == GridModel::Kind::Money) return values::amount(text).value_or(0);
    const QDateTime when = values::date(text);
    return when.isValid() ? static_cast<double>(when.toMSecsSinceEpoch()) : -1e18;
}

class Sorting {
public:
    Sorting(const GridModel& model, int column, Qt::SortOrder order)
        : m_model(model), m_column(column), m_kind(model.column(column).kind), m_order(order) {
        // The plain C locale knows neither letter case nor numbers.
        if (m_letters.locale().language() == QLocale::C) m_letters.setLocale(QLocale(QLocale::English));
        m_letters.setCaseSensitivity(Qt::CaseInsensitive);
        m_letters.setNumericMode(true);
    }

    /// Puts the rows from `first` to before `end` in order, branch by branch.
    void arrange(GridModel::Rows& rows, std::size_t first, std::size_t end) const {
        std::vector<Branch> branches;
        for (std::size_t at = first; at < end;) {
            const std::size_t root = at++;
            while (at < end && rows[at]->depth > rows[root]->depth) ++at;
            if (at - root > 2) arrange(rows, root + 1, at);
            branches.push_back(branch(*rows[root], root, at - root));
        }
        std::stable_sort(branches.begin(), branches.end(), [this](const Branch& one, const Branch& other) {
            return m_order == Qt::AscendingOrder ? before(one, other) : before(other, one);
        });
        GridModel::Rows arranged;
        arranged.reserve(end - first);
        for (const Branch& branch : branches)
            for (std::size_t row = 0; row < branch.count; ++row)
                arranged.push_back(std::move(rows[branch.first + row]));
        std::move(arranged.begin(), arranged.end(), rows.begin() + static_cast<std::ptrdiff_t>(first));
    }

private:
    [[nodiscard]] Branch branch(const GridRow& row, std::size_t first, std::size_t count) const {
        if (m_kind == GridModel::Kind::Date || m_kind == GridModel::Kind::Money)
            return {first, count, sortValue(row.text(m_column), m_kind), std::nullopt};
        if (const GridTick tick = m_model.tick(row, m_column); tick != GridTick::None)
            return {first, count, static_cast<double>(tick), std::nullopt};
        return {first, count, 0, m_letters.sortKey(row.text(m_column).toString())};
    }
    static bool before(const Branch& one, const Branch& other) {
        if (one.text && other.text) return *one.text < *other.text;
        return one.value < other.value;
    }

    const GridModel& m_model;
    int m_column;
    GridModel::Kind m_kind;
    Qt::SortOrder m_order;
    QCollator m_letters;
};

}  // namespace

void GridModel::sort(int column, Qt::SortOrder order) {
    if (column < 0 || column >= columnCount()) return;
    settle();
    Q_EMIT layoutAboutToBeChanged({}, VerticalSortHint);
    const QModelIndexList before = persistentIndexList();
    std::vector<const GridRow*> rows;
    for (const QModelIndex& index : before) rows.push_back(&shownRow(index.row()));

    Sorting(*this, column, order).arrange(m_rows, 0, m_rows.size());
    m_settled = false;
    settle();
    if (m_hiding) {
        m_shown.clear();
        for (const auto& row : m_rows)
            if (row->shown) m_shown.push_back(row.get());
    }

    QModelIndexList after;
    for (qsizetype at = 0; at < before.size(); ++at)
        after.append(indexOf(rows[static_cast<std::size_t>(at)]->position, before[at].column()));
    changePersistentIndexList(before, after);
    Q_EMIT layoutChanged({}, VerticalSortHint);
}
