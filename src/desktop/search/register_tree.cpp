#include "desktop/search/register_tree.h"

#include <QHash>
#include <QScopeGuard>
#include <QSet>

#include "desktop/search/search.h"
#include "desktop/state.h"
#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/database/background_read.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "startup/access_rights.h"

namespace {

/// What holds the top rows of every tree.
const QString nothing = QStringLiteral("NONE");

/// Nobody files so deep, and each level takes room on the stack when the window lets go of the tree.
constexpr int deepest = 100;

struct Row {
    QString tree, type, container, name, description;
};

QList<Row> readRows() {
    const BorrowedTable trees("REGTREE", "CRVDB");
    QList<Row> rows;
    auto row = trees->read("SELECT [Regtreename],[TYPE],[CONTAINER],[NAME],[DESCRIPTION] FROM " +
                           trees.quoted() + " ORDER BY [DESCRIPTION]");
    while (row.next())
        rows.append({row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed(),
                     row.text(3).trimmed(), row.text(4).trimmed()});
    return rows;
}

/// Folders are found by what holds them, whatever tree they say they are of.
QList<RegisterFolder> foldersBelow(const QList<Row>& top, const QList<Row>& rows) {
    QHash<QString, QList<Row>> contents;
    for (const Row& row : rows) contents[matchKey(row.container)].append(row);

    QList<RegisterFolder> folders;
    QList<int> levels;
    QSet<QString> there = {matchKey(nothing), matchKey({})};
    const auto add = [&](const QString& parent, int level, const QList<Row>& some) {
        if (level > deepest) return;
        for (const Row& row : some) {
            if (there.contains(matchKey(row.name))) continue;
            there.insert(matchKey(row.name));
            folders.append({parent, row.name, row.description});
            levels.append(level);
        }
    };
    add({}, 1, top);
    for (qsizetype i = 0; i < folders.size(); ++i) {
        const QString name = folders[i].name;
        const qsizetype before = folders.size();
        add(name, levels[i] + 1, contents.value(matchKey(name)));
        folders[i].empty = folders.size() == before;
    }
    return folders;
}

QStringList LoadFieldTreeLevels(const QString& tree, const QList<Row>& rows) {
    QStringList levels;
    QSet<QString> passed;
    for (QString container = nothing; levels.size() < deepest && !passed.contains(matchKey(container));) {
        passed.insert(matchKey(container));
        const auto level = std::find_if(rows.begin(), rows.end(), [&](const Row& row) {
            return values::same(row.tree, tree) && values::same(row.type, u"FIELD") &&
                   values::same(row.container, container);
        });
        if (level == rows.end()) break;
        levels.append(level->description);
        container = level->name;
    }
    return levels;
}

/// Document sheets that are known by name alone.
class Sheets {
public:
    void add(const QString& number, const QString& sheet) {
        m_numbers.append(number.trimmed());
        m_keys.insert(matchKey(number, sheet));
    }
    /// Visits those that a register has and a condition fits, with some columns behind number and sheet.
    void visit(const BorrowedTable& documents, const QString& columns, const Condition& wanted,
               const std::function<void(const database::Reader&)>& visitor) {
        constexpr qsizetype atOnce = 1000;
        m_numbers.removeDuplicates();
        for (qsizetype from = 0; from < m_numbers.size(); from += atOnce) {
            const Condition some = columnIsOneOf("DWGNO", m_numbers.mid(from, atOnce)) && wanted;
            auto row = documents->read(
                "SELECT [DWGNO],[SHEETNO]," + columns + " FROM " + documents.quoted() + " WHERE " + some.text,
                some.values);
            while (row.next())
                if (m_keys.contains(matchKey(row.text(0), row.text(1)))) visitor(row);
        }
    }

private:
    QStringList m_numbers;
    QSet<QString> m_keys;
};

/// The values of a field, each with the number of documents that have it. One finds its documents in any
/// letter case.
class Counted {
public:
    explicit Counted(const QString& field) : m_field(field) {}

    void add(const QVariant& value, qint64 documents) {
        const QString text = values::text(value).trimmed();
        if (text.isEmpty()) return;
        const Condition same = columnIs(m_field, value);
        const auto known = m_places.constFind(text.toCaseFolded());
        if (known == m_places.constEnd()) {
            m_places.insert(text.toCaseFolded(), m_values.size());
            m_values.append({{text, same}, documents});
            return;
        }
        // Blanks around it make no other value.
        One& there = m_values[*known];
        there.value.documents = there.value.documents || same;
        there.count += documents;
    }
    void takeOne(const QString& value) {
        const auto known = m_places.constFind(value.trimmed().toCaseFolded());
        if (known != m_places.constEnd()) --m_values[*known].count;
    }
    /// Those that any document is left for.
    [[nodiscard]] QList<FieldValue> among(const Condition& documents) const {
        QList<FieldValue> found;
        for (const One& one : m_values)
            if (one.count > 0) found.append({one.value.text, documents && one.value.documents});
        return found;
    }

private:
    struct One {
        FieldValue value;
        qint64 count;
    };
    QString m_field;
    QList<One> m_values;
    QHash<QString, qsizetype> m_places;
};

}  // namespace

QStringList registerTreeNames() {
    const BorrowedTable trees("REGTREE", "CRVDB");
    QStringList names;
    auto row =
        trees->read("SELECT DISTINCT [Regtreename] FROM " + trees.quoted() + " ORDER BY [Regtreename]");
    while (row.next())
        if (const QString name = row.text(0).trimmed(); !name.isEmpty()) names.append(name);
    return names;
}

RegisterTree readRegisterTree(const QString& name) {
    const QList<Row> rows = readRows();
    QList<Row> top;
    for (const Row& row : rows)
        if (values::same(row.tree, name) && values::same(row.container, nothing)) top.append(row);
    if (top.isEmpty()) return {};
    if (values::same(top[0].type, u"FIELD"))
        return {RegisterTree::Kind::Fields, {}, LoadFieldTreeLevels(name, rows)};
    if (values::same(top[0].type, u"REG")) return {RegisterTree::Kind::Folders, foldersBelow(top, rows), {}};
    return {};
}

QStringList knownLevels(const QStringList& levels, const QString& source) {
    const BorrowedTable documents("NEWMAIN", source);
    const database::Catalogue catalogue = documents->catalogue();
    for (qsizetype i = 0; i < levels.size(); ++i) {
        if (catalogue.column(documents.name(), levels[i])) continue;
        ask::message("The register has no field \"" + levels[i] + '"', ask::Icon::Exclamation);
        return levels.first(i);
    }
    return levels;
}

std::optional<QList<FieldValue>> readFieldValues(const QString& source, const QString& field,
                                                 const Condition& above) {
    const Condition all = above.isEmpty() ? mayBeShown() : above;
    const Hidden hidden = hiddenFrom(glb_strUserName.trimmed());
    const Condition wanted = all && columnIsNoneOf("PROJECT", hidden.projects);
    const BorrowedTable documents("NEWMAIN", source);
    const QString name = database::Connection::quoted(field);
    QString statement = "SELECT " + name + ",COUNT(*) FROM " + documents.quoted();
    if (!wanted.isEmpty()) statement += " WHERE " + wanted.text;
    statement += " GROUP BY " + name + " ORDER BY " + name;

    Counted found(field);
    glbInterrupt = false;
    showProgress(0);
    const auto done = qScopeGuard(endProgress);
    const bool read = database::readInBackground(
        *documents, statement, wanted.values,
        [&](const database::Values& row) { found.add(row[0], row[1].toLongLong()); },
        [] { return glbInterrupt; });
    if (!read) return std::nullopt;

    Sheets kept;
    for (const ProjectSheet& sheet : hidden.sheets) kept.add(sheet.DWGNO, sheet.SHEETNO);
    kept.visit(documents, name, wanted, [&](const auto& row) { found.takeOne(row.text(2)); });
    return found.among(all);
}

bool LoadTreeGroupDocs(const QString& folder, const QString& source) {
    Sheets filed;
    const auto read = [&](const QString& where) {
        const BorrowedTable groups("TREEGROUP", where);
        auto row = groups->read("SELECT [Dwgno],[Sheetno] FROM " + groups.quoted() + " WHERE [Container] = ?",
                                {folder});
        while (row.next()) filed.add(row.text(0), row.text(1));
    };
    read("MAIN");
    // An archived document takes its folders along. Some archives are older.
    if (source == u"ARCH" && DoesTableExist(source, "TREEGROUP")) read(source);
    QList<FoundDocument> found;
    filed.visit(BorrowedTable("NEWMAIN", source), "[PARTNO],[PROJECT]", mayBeShown(), [&](const auto& row) {
        found.append({{row.text(0).trimmed(), row.text(1).trimmed(), source},
                      row.text(2).trimmed(),
                      row.text(3).trimmed()});
    });
    return takeFound(found);
}

void fileInFolder(const QList<DocKey>& documents, const QString& folder) {
    const BorrowedTable groups("TREEGROUP", "CRVDB");
    database::Transaction whole(*groups);
    for (const DocKey& document : documents) AddTreeGroup(document.DWGNO, document.SHEETNO, folder);
    whole.commit();
}
