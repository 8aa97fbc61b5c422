#pragma once

#include <QCryptographicHash>
#include <map>

#include "newdataset/schema.h"
#include "platform/files/files.h"
#include "support/data_set.h"

/// Everything that the people of a data set share: each row of each table of its databases, and each file.
class SharedState {
public:
    /// The fields of a row, or of a file its content.
    using Fields = std::map<QString, QString>;
    struct Change {
        QString where;  ///< "CRVDB.NEWMAIN", or a file
        qint64 row = 0;
        Fields before, after;  ///< nothing before: it is new; nothing after: it has gone

        [[nodiscard]] bool isNew() const { return before.empty(); }
        [[nodiscard]] bool isGone() const { return after.empty(); }
        [[nodiscard]] QString field(const QString& name) const {
            const Fields& fields = after.empty() ? before : after;
            const auto found = fields.find(name.toUpper());
            return found == fields.end() ? QString() : found->second;
        }
        [[nodiscard]] QString was(const QString& name) const {
            const auto found = before.find(name.toUpper());
            return found == before.end() ? QString() : found->second;
        }
        /// The names of the fields that differ; of a whole row all that hold something.
        [[nodiscard]] QStringList changed() const {
            QStringList names;
            for (const auto& [name, value] : after.empty() ? before : after)
                if (before.empty() || after.empty() ? !value.isEmpty() : was(name) != value) names += name;
            return names;
        }
        [[nodiscard]] QString text() const {
            QStringList fields;
            for (const QString& name : changed())
                fields +=
                    name + " " + (isNew() || after.empty() ? field(name) : was(name) + " -> " + field(name));
            return where +
                   (isNew()         ? " + "
                    : after.empty() ? " - "
                                    : " * ") +
                   field("DWGNO") + ' ' + field("SHEETNO") + ": " + fields.join(", ").left(400);
        }
    };

    explicit SharedState(TestDataSet& data) : SharedState(data.databases, data.set) {}
    /// On a server, where rows have no numbers, one that has changed is told as one that has gone and a new
    /// one. Documents are known by their keys.
    SharedState(Databases& databases, const DataSet& set) {
        for (const schema::Table& table : schema::tables())
            for (const QString& alias : table.databases)
                if (alias != u"DESKTOP") readTable(databases, alias, table.name);  // the workstation's own
        QDirIterator found(files::native(set.centralPath), QDir::Files | QDir::Hidden,
                           QDirIterator::Subdirectories);
        while (found.hasNext()) {
            const QString path = found.next();
            if (path.contains("/Data/")) continue;
            QFile file(path);
            if (!file.open(QIODevice::ReadOnly)) continue;
            m_state[{path.mid(files::native(set.centralPath).size() + 1), 0}] = {
                {"CONTENT", QCryptographicHash::hash(file.readAll(), QCryptographicHash::Md5).toHex()}};
        }
    }

    [[nodiscard]] QList<Change> since(const SharedState& before) const {
        QList<Change> changes;
        for (const auto& [place, fields] : before.m_state) {
            const auto now = m_state.find(place);
            if (now == m_state.end() || now->second != fields)
                changes += {place.first, place.second, fields, now == m_state.end() ? Fields() : now->second};
        }
        for (const auto& [place, fields] : m_state)
            if (!before.m_state.contains(place)) changes += {place.first, place.second, {}, fields};
        return changes;
    }

private:
    void readTable(Databases& databases, const QString& alias, const QString& table) {
        database::Connection& db = databases.connection(alias);
        const bool isFile = db.kind() == database::Kind::File;
        for (auto row = db.read((isFile ? "SELECT rowid, * FROM " : "SELECT 0, every.* FROM ") +
                                databases.table(alias, table) + " every");
             row.next();) {
            Fields fields;
            for (int column = 1; column < row.columns(); ++column)
                fields[row.name(column).toUpper()] = row.text(column).trimmed();
            size_t number = row.integer(0);
            if (!isFile)
                for (const auto& [name, value] : fields)
                    if (table != u"NEWMAIN" || name == u"DWGNO" || name == u"SHEETNO")
                        number = qHashMulti(number, name, value);
            m_state[{alias + '.' + table, qint64(number)}] = std::move(fields);
        }
    }

    std::map<std::pair<QString, qint64>, Fields> m_state;
};
