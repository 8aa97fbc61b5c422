// Which rows belong to which, and which of them are in sight.

#include <algorithm>

#include "platform/windows/grid/model.h"

namespace {

/// Beyond this many single changes views are better off reading everything again.
constexpr int manyChanges = 64;

}  // namespace

void GridModel::settle() const {
    if (m_settled) return;
    m_settled = true;
    m_outline = false;
    std::vector<GridRow*> above;  // the rows that the next one may belong to
    int position = 0;
    for (const auto& row : m_rows) {
        while (!above.empty() && above.back()->level >= row->level) {
            if (!above.back()->parent) above.back()->open = true;
            above.pop_back();
        }
        row->position = position++;
        row->parent = false;
        row->depth = static_cast<int>(above.size());
        row->wanted = above.empty() || (above.back()->wanted && above.back()->open);
        if (!above.empty()) {
            above.back()->parent = true;
            m_outline = true;
        }
        above.push_back(row.get());
    }
    for (GridRow* row : above)
        if (!row->parent) row->open = true;

    quint32 more = 0;
    for (auto row = m_rows.rbegin(); m_outline && row != m_rows.rend(); ++row) {
        const quint32 own = 1U << std::min((*row)->depth, 31);
        more &= (own << 1) - 1;
        (*row)->followed = more;
        more |= own;
    }
}

bool GridModel::hasOutline() const {
    settle();
    return m_outline;
}

void GridModel::setLevel(int position, int level) {
    if (row(position).level == level) return;
    row(position).level = level;
    m_settled = false;
    if (m_hiding) showAndHide();
}

void GridModel::setOpen(int position, bool open) {
    settle();
    GridRow& changed = row(position);
    if (changed.open == open || !changed.parent) return;
    changed.open = open;
    m_settled = false;
    showAndHide();
}

void GridModel::openToLevel(int level) {
    settle();
    for (const auto& row : m_rows) row->open = row->level < level || !row->parent;
    m_settled = false;
    showAndHide();
}

void GridModel::showAndHide() {
    settle();
    if (!m_hiding) {
        m_shown.clear();
        for (const auto& row : m_rows) m_shown.push_back(row.get());
        m_hiding = true;
    }
    if (changesInSight() > manyChanges) {
        beginResetModel();
        m_shown.clear();
        for (const auto& row : m_rows) {
            row->shown = row->wanted;
            if (row->shown) m_shown.push_back(row.get());
        }
        endResetModel();
    } else {
        hideUnwanted();
        showWanted();
    }
    if (m_shown.size() == m_rows.size()) {
        m_shown.clear();
        m_hiding = false;
    }
}

int GridModel::changesInSight() const {
    int changes = 0;
    bool before = false;
    for (const auto& row : m_rows) {
        const bool changed = row->wanted != row->shown;
        if (changed && !before) ++changes;
        before = changed;
    }
    return changes;
}

void GridModel::hideUnwanted() {
    const auto unwanted = [](const GridRow* row) { return !row->wanted; };
    for (auto end = m_shown.end(); end != m_shown.begin();) {
        if (!unwanted(*(end - 1))) {
            --end;
            continue;
        }
        auto begin = end;
        while (begin != m_shown.begin() && unwanted(*(begin - 1))) --begin;
        const int first = static_cast<int>(begin - m_shown.begin());
        beginRemoveRows({}, first, static_cast<int>(end - m_shown.begin()) - 1);
        std::for_each(begin, end, [](GridRow* row) { row->shown = false; });
        end = m_shown.erase(begin, end);
        endRemoveRows();
        end = m_shown.begin() + first;
    }
}

void GridModel::showWanted() {
    int view = 0;
    std::vector<GridRow*> coming;
    const auto showThem = [&] {
        if (coming.empty()) return;
        const int count = static_cast<int>(coming.size());
        beginInsertRows({}, view, view + count - 1);
        for (GridRow* row : coming) row->shown = true;
        m_shown.insert(m_shown.begin() + view, coming.begin(), coming.end());
        endInsertRows();
        view += count;
        coming.clear();
    };
    for (const auto& row : m_rows) {
        if (row->shown) {
            showThem();
            ++view;
        } else if (row->wanted) {
            coming.push_back(row.get());
        }
    }
    showThem();
}
