#include "platform/windows/grid/model.h"

#include <QLocale>
#include <algorithm>

#include "platform/values/values.h"

namespace {

/// What the outline's lines and boxes tell the eye.
QString outlineWords(const GridRow& row) {
    QStringList words;
    if (row.depth > 0) words.append(QStringLiteral("level %1").arg(row.depth + 1));
    if (row.parent) words.append(row.open ? QStringLiteral("open") : QStringLiteral("closed"));
    return words.join(QStringLiteral(", "));
}

/// What a picture means in a cell. Those of applications are known by the application's name.
QString meaningOf(const QString& picture) {
    static const QHash<QString, QString> words = {{"READ", "Read only"},
                                                  {"WRITE", "You have the right to edit it"},
                                                  {"WRITEME", "In use by you"},
                                                  {"LOCKED", "In use by somebody else"},
                                                  {"OFFLINE", "Off line"},
                                                  {"SCAN", "Scanned"},
                                                  {"ARCHIVE", "Archived"},
                                                  {"RIP", "Archived"},
                                                  {"OPEN", "A folder"},
                                                  {"PART", "A part"},
                                                  {"TOTAL", "Totals"},
                                                  {"MAINT", "An equipment item"},
                                                  {"MAINTOVER", "An inspection is overdue"},
                                                  {"ADDUSER", "A person"},
                                                  {"ADDGROUP", "A group"},
                                                  {"URGENT", "Urgent"},
                                                  {"CLIP", "Has attachments"}};
    return words.value(picture.toUpper(), picture);
}

bool readsAsTicked(QStringView text) {
    const QStringView word = text.trimmed();
    return values::same(word, u"True") || word == u"-1" || word == u"1" || values::same(word, u"Yes");
}

}  // namespace

void GridModel::insert(int at, Rows rows) {
    if (rows.empty()) return;
    const auto place = m_rows.begin() + at;
    const int added = static_cast<int>(rows.size());
    if (m_hiding) {
        m_rows.insert(place, std::move_iterator(rows.begin()), std::move_iterator(rows.end()));
        m_settled = false;
        showAndHide();
        return;
    }
    beginInsertRows({}, at, at + added - 1);
    for (const auto& row : rows) row->shown = true;
    m_rows.insert(place, std::move_iterator(rows.begin()), std::move_iterator(rows.end()));
    m_settled = false;
    endInsertRows();
}

void GridModel::remove(int first, int count) {
    if (count <= 0) return;
    const auto begin = m_rows.begin() + first;
    const auto end = begin + count;
    const auto inSight = [](const auto& row) { return row->shown; };
    const auto shown = std::count_if(begin, end, inSight);
    if (shown > 0) {
        const auto firstShown = std::find_if(begin, end, inSight);
        const int view = indexOf(static_cast<int>(firstShown - m_rows.begin()), 0).row();
        beginRemoveRows({}, view, view + static_cast<int>(shown) - 1);
        if (m_hiding) m_shown.erase(m_shown.begin() + view, m_shown.begin() + view + shown);
    }
    m_rows.erase(begin, end);
    m_settled = false;
    if (shown > 0) endRemoveRows();
    if (m_hiding) showAndHide();
}

void GridModel::setColumns(int count) {
    const int now = columnCount();
    if (count > now) {
        beginInsertColumns({}, now, count - 1);
        m_columns.resize(static_cast<std::size_t>(count));
        endInsertColumns();
    } else if (count < now) {
        beginRemoveColumns({}, count, now - 1);
        m_columns.resize(static_cast<std::size_t>(count));
        endRemoveColumns();
    }
}

int GridModel::positionOf(const QModelIndex& index) const {
    if (!index.isValid()) return -1;
    if (!m_hiding) return index.row();
    settle();
    return shownRow(index.row()).position;
}

QModelIndex GridModel::indexOf(int position, int column) const {
    if (position < 0 || position >= count() || column < 0 || column >= columnCount()) return {};
    if (!m_hiding) return createIndex(position, column);
    if (!row(position).shown) return {};
    settle();
    const auto place = std::lower_bound(m_shown.begin(), m_shown.end(), position,
                                        [](const GridRow* one, int other) { return one->position < other; });
    return createIndex(static_cast<int>(place - m_shown.begin()), column);
}

GridTick GridModel::tick(const GridRow& row, int cell) const {
    const GridLook* look = row.look(cell);
    if (look && look->tick != GridLook::unset) return static_cast<GridTick>(look->tick);
    if (column(cell).kind != Kind::Boolean) return GridTick::None;
    return readsAsTicked(row.text(cell)) ? GridTick::Ticked : GridTick::Unticked;
}

void GridModel::setTick(int position, int cell, GridTick tick) {
    GridRow& changed = row(position);
    if (column(cell).kind != Kind::Boolean || tick == GridTick::None) {
        changed.changeLook(cell).tick = static_cast<qint8>(tick);
        return;
    }
    if (changed.look(cell)) changed.changeLook(cell).tick = GridLook::unset;
    changed.setText(cell, values::text(tick == GridTick::Ticked));
}

int GridModel::listedPicture(const GridRow& row, int cell) const {
    const PictureList& pictures = column(cell).pictures;
    if (pictures.count() == 0) return 0;
    bool whole = false;
    const int number = row.text(cell).trimmed().toInt(&whole);
    return whole && number >= 0 && number < pictures.count() ? number + 1 : 0;
}

QIcon GridModel::picture(const GridRow& row, int cell) const {
    const GridLook* look = row.look(cell);
    if (look && !look->picture.isNull()) return look->picture;
    return column(cell).pictures.icon(listedPicture(row, cell));
}

QString GridModel::pictureName(const GridRow& row, int cell) const {
    const GridLook* look = row.look(cell);
    if (look && !look->picture.isNull()) return meaningOf(look->pictureName);
    return meaningOf(column(cell).pictures.key(listedPicture(row, cell)));
}

QString GridModel::shownText(const GridRow& row, int cell) const {
    const QString text = row.text(cell).toString().remove(u'\r');
    switch (column(cell).kind) {
        case Kind::Boolean:
            return {};
        case Kind::Money: {
            bool amount = false;
            const double value = text.toDouble(&amount);
            // As it is typed, and to everybody alike: 1,250.00
            return amount ? QLocale(QLocale::English).toString(value, 'f', 2) : text;
        }
        default:
            return listedPicture(row, cell) ? QString() : text;
    }
}

int GridModel::rowCount(const QModelIndex& parent) const {
    if (parent.isValid()) return 0;
    return m_hiding ? static_cast<int>(m_shown.size()) : count();
}

int GridModel::columnCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(m_columns.size());
}

QVariant GridModel::data(const QModelIndex& index, int role) const {
    if (!index.isValid() || index.row() >= rowCount() || column(index.column()).hidden) return {};
    const GridRow& row = shownRow(index.row());
    const int cell = index.column();
    switch (role) {
        case Qt::EditRole:
            return row.text(cell).toString();
        case Qt::DisplayRole:
            return shownText(row, cell);
        case Qt::CheckStateRole: {
            const GridTick state = tick(row, cell);
            if (state == GridTick::None) return {};
            return state == GridTick::Ticked ? Qt::Checked : Qt::Unchecked;
        }
        case Qt::AccessibleTextRole:
            if (const QString text = shownText(row, cell); !text.isEmpty()) return text;
            if (const GridTick state = tick(row, cell); state != GridTick::None)
                return values::text(state == GridTick::Ticked);
            return pictureName(row, cell);
        case Qt::AccessibleDescriptionRole:
            return cell == outlineColumn && hasOutline() ? outlineWords(row) : QString();
        default:
            return {};
    }
}

QVariant GridModel::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal || section < 0 || section >= columnCount()) return {};
    const Column& shown = column(section);
    if (role == Qt::DisplayRole) return shown.heading;
    if (role == Qt::AccessibleTextRole) {
        if (!shown.heading.isEmpty()) return shown.heading;
        return shown.toolTip.isEmpty() ? shown.key : shown.toolTip;
    }
    return {};
}

Qt::ItemFlags GridModel::flags(const QModelIndex& index) const {
    if (!index.isValid()) return Qt::NoItemFlags;
    const Qt::ItemFlags all = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsEditable;
    const bool box = tick(shownRow(index.row()), index.column()) != GridTick::None;
    return box ? all | Qt::ItemIsUserCheckable : all;
}
