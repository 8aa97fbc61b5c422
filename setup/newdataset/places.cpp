#include "newdataset/places.h"

#include <QFileInfo>
#include <QSet>
#include <QUuid>

#include "foundation/db_access.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

namespace {

const QStringList registers{"ARCHDB", "SCANDB", "CRVDB"};

/// "S:/Office/..." works too, and the documents of a project whose folder somebody has typed so are entered
/// so.
QString plain(QString path) {
    return path.mid(1, 1) == u":" ? path.replace('/', '\\') : path;
}

void writePlainly(database::Connection& connection, const QString& table, const QString& column) {
    connection.execute(QString("UPDATE %1 SET %2 = REPLACE(%2, ?, ?) WHERE %2 LIKE ?").arg(table, column),
                       {"/", "\\", "_:%/%"});
}

bool isBelow(const QString& path, const QString& folder) {
    return (path + '\\').startsWith(folder + '\\', Qt::CaseInsensitive);
}

/// How a path below one of these folders writes it; nothing when it is below none.
QString placeOf(const QString& path, const QStringList& folders) {
    for (const QString& folder : folders)
        if (isBelow(path, folder)) return path.left(folder.size());
    return {};
}

/// Gathers the folders that the rows of a data set name, and tells whether those outside belonged to a
/// central folder that this one is a copy of, or has been.
class Search {
public:
    explicit Search(const DataSet& set) : m_central(set.centralPath) {}

    void addDocument(const QString& base, const QString& extension) {
        const QString folder = base.section('\\', 0, -2);
        // One document of a folder that has its file here tells enough, and most folders have many.
        if (!note(folder) || m_sameFolders.contains(folder)) return;
        const QString central = centralOf(folder);
        if (!central.isEmpty() && m_asked[folder]++ < 5 &&
            files::exists(m_central + base.mid(central.size()) + extension))
            m_sameFolders.insert(folder);
    }
    void addProject(const QString& folder) {
        if (!note(folder)) return;
        const QString central = centralOf(folder), rest = folder.mid(central.size());
        // "Projects" alone is in every data set.
        if (!central.isEmpty() && rest.count('\\') > 1 && files::folderExists(m_central + rest))
            m_sameFolders.insert(folder);
    }

    [[nodiscard]] Places result() {
        Places places;
        for (const QString& folder : std::as_const(m_outside))
            if (const QString central = centralOf(folder);
                !central.isEmpty() && (m_sameFolders.contains(folder) || (!m_inside && central != folder)))
                places.former.append(central);
        places.former.removeDuplicates();
        places.hasOwn = m_inside;
        for (const QString& folder : std::as_const(m_outside))
            if (const QString central = placeOf(folder, places.former); central.isEmpty())
                places.elsewhere.append(folder);
            else if (!places.former.contains(central))
                places.former.append(central);  // in each way in which it is written
        for (QStringList* list : {&places.former, &places.elsewhere}) list->sort();
        return places;
    }
    /// Those that a former place has and this one lacks.
    [[nodiscard]] QStringList missing(const QStringList& formerPlaces) const {
        QStringList missing;
        for (const QString& folder : m_outside)
            if (const QString central = placeOf(folder, formerPlaces);
                !central.isEmpty() && !files::folderExists(m_central + folder.mid(central.size())) &&
                files::folderExists(folder))
                missing.append(folder);
        return missing;
    }

    /// Those that will be the data set's own, but lie behind links that lead out of it. A copy has the same
    /// links.
    [[nodiscard]] QStringList linked(const QStringList& formerPlaces) const {
        const auto real = [](const QString& folder) {
            return QFileInfo(files::native(folder)).canonicalFilePath();
        };
        QSet<QString> own;
        for (const QString& name : files::folders(m_central)) own.insert(m_central + '\\' + name);
        for (const QString& folder : m_outside)
            if (const QString central = placeOf(folder, formerPlaces); !central.isEmpty())
                own.insert(m_central + folder.mid(central.size()));
        const QString whole = real(m_central) + '/';
        QStringList linked;
        for (const QString& folder : std::as_const(own))
            if (const QString target = real(folder); !target.isEmpty() && !(target + '/').startsWith(whole))
                linked.append(folder + " (a link to " + target + ')');
        linked.sort();
        return linked;
    }

private:
    /// The central folder that a folder outside may lie below. Others are called so, too, above it and
    /// elsewhere: behind this one comes a folder that the data set has itself.
    [[nodiscard]] QString centralOf(const QString& folder) {
        // The beginning of a path without a drive or a server is also found in the middle of others.
        if (folder.mid(1, 2) != u":\\" && !folder.startsWith(u"\\\\")) return {};
        const QString name = '\\' + m_central.section('\\', -1), whole = folder + '\\';
        for (qsizetype at = -1; (at = whole.indexOf(name + '\\', at + 1, Qt::CaseInsensitive)) >= 0;) {
            const qsizetype end = at + name.size();
            if (end == folder.size() || has(folder.mid(end).section('\\', 1, 1))) return folder.left(end);
        }
        return {};
    }
    [[nodiscard]] bool has(const QString& name) {
        const auto known = m_has.constFind(name);
        if (known != m_has.cend()) return *known;
        // A copy may lack even this one.
        return m_has[name] = values::same(name, u"Projects") || files::folderExists(m_central + '\\' + name);
    }
    /// Whether it lies outside.
    bool note(const QString& folder) {
        if (folder.isEmpty()) return false;
        if (isBelow(folder, m_central)) {
            m_inside = true;
            return false;
        }
        m_outside.insert(folder);
        return true;
    }

    QString m_central;
    QSet<QString> m_outside;      ///< folders that don't lie below m_central
    QSet<QString> m_sameFolders;  ///< those of them that m_central has, too, with the same files
    QHash<QString, int> m_asked;  ///< for how many files of each folder it has looked
    QHash<QString, bool> m_has;   ///< whether m_central has a folder of that name
    bool m_inside = false;        ///< some folders lie below m_central
};

}  // namespace

bool hasTable(Databases& databases, const DataSet& set, const QString& alias, const QString& name) {
    const LogicalDb which = *databaseOfAlias(alias);
    const bool own = which == LogicalDb::Desktop, onServer = set.onServer() && !own;
    if (!onServer && !files::exists((own ? set.localPath : set.dataPath) + '\\' + databaseFileName(which)))
        return false;
    return databases.connection(alias)
        .catalogue()
        .table(onServer ? singleDatabaseName(alias, name) : name)
        .has_value();
}

bool isSameFolder(const QString& one, const QString& other) {
    if (values::same(one, other)) return true;
    if (!files::folderExists(one) || !files::folderExists(other)) return false;
    // A link can be followed, but two ways over the network can't: what is written on one is seen on the
    // other.
    const QString name = '\\' + QUuid::createUuid().toString(QUuid::WithoutBraces) + ".TMP";
    files::write(one + name, {});
    const bool seen = files::exists(other + name);
    files::remove(one + name);
    return seen;
}

namespace {

/// Whether an office that is still in its place would lose its documents to this one.
bool worksWithTheSame(Databases& databases, const DataSet& set, const QString& central) {
    if (!set.onServer()) return isSameFolder(set.dataPath, central + "\\Data");
    return files::folderExists(central) && hasTable(databases, set, "DESKTOP", "DATASET2K") &&
           databases.connection("DESKTOP")
                   .value("SELECT count(*) FROM [DATASET2K] WHERE [CENTRALPATH] = ? AND [PROVIDER] = ?",
                          {central, set.server})
                   .toInt() > 0;
}

}  // namespace

Places placesOf(Databases& databases, const DataSet& set) {
    Search search(set);
    for (const QString& alias : registers) {
        if (!hasTable(databases, set, alias, "NEWMAIN")) continue;  // an early version may not have had it
        auto documents = databases.connection(alias).read("SELECT [FILEDESC], [EXT] FROM " +
                                                          databases.table(alias, "NEWMAIN"));
        while (documents.next())
            search.addDocument(plain(documents.text(0).trimmed()), documents.text(1).trimmed());
    }
    auto projects = databases.connection("CRVDB").read("SELECT [PATH] FROM [PROJECTBL]");
    while (projects.next()) {
        QString folder = plain(projects.text(0).trimmed());
        while (folder.endsWith('\\')) folder.chop(1);
        search.addProject(folder);
    }
    Places places = search.result();
    for (const QString& former : QStringList(places.former)) {
        if (!isSameFolder(set.centralPath, former)) {
            if (worksWithTheSame(databases, set, former))
                throw Failure(former +
                              " works with the same databases. A copy needs databases of its own; if the "
                              "office has moved, rename the folder that it was in.");
            continue;
        }
        if (!places.hasOwn)
            throw Failure(set.centralPath + " is the folder that others reach as " + former +
                          ", and all documents are entered there. Use that letter here too: --folder '" +
                          former.section('\\', 0, -2) + "'");
        // Both letters are in use: neither can be given up without asking everybody.
        places.former.removeAll(former);
        places.elsewhere.append(former);
    }
    if (const QStringList missing = search.missing(places.former); !missing.isEmpty())
        throw Failure("This looks like a copy of " + places.former.first() +
                      ", but it lacks folders that its documents lie in. Copy these too:\n" +
                      missing.join('\n'));
    if (!places.former.isEmpty()) places.elsewhere += search.linked(places.former);
    return places;
}

void replaceFolder(database::Connection& connection, const QString& table, const QStringList& columns,
                   const QString& from, const QString& to, const OnlyWhere& rows) {
    const bool all = rows.column.isEmpty();
    const QString only = all ? QString() : " AND " + database::Connection::quoted(rows.column) + " = ?";
    const auto change = [&](const QString& statement, database::Values values) {
        if (!all) values.append(rows.value);
        connection.execute("UPDATE " + table + " SET " + statement + only, values);
    };
    for (const QString& column : columns) {
        const QString name = database::Connection::quoted(column), replaced = "REPLACE(" + name + ", ?, ?)";
        change(name + " = " + replaced + " WHERE " + name + " <> " + replaced,
               {from + '\\', to + '\\', from + '\\', to + '\\'});
        change(name + " = ? WHERE " + name + " = ?", {to, from});
    }
}

void correctPlaces(Databases& databases, const DataSet& set, const QStringList& former) {
    // On a server all registers are one database, and this its one transaction.
    database::Transaction main(databases.connection("CRVDB"));
    for (const QString& alias : registers) {
        database::Connection& connection = databases.connection(alias);
        database::Transaction whole(connection);
        // Only now: whoever has such a document open would be asked which of the two files he means.
        if (!former.isEmpty()) writePlainly(connection, databases.table(alias, "NEWMAIN"), "[FILEDESC]");
        if (!former.isEmpty() && alias == QLatin1String("CRVDB"))
            writePlainly(connection, databases.table(alias, "PROJECTBL"), "[PATH]");
        for (const QString& from : former) {
            replaceFolder(connection, databases.table(alias, "NEWMAIN"), {"FILEDESC"}, from, set.centralPath);
            // What was taken off line may lie beside the central folder.
            replaceFolder(connection, databases.table(alias, "NEWMAIN"), {"LOCATION"},
                          from.section('\\', 0, -2), set.centralPath.section('\\', 0, -2),
                          {"ONLINE", "OFFLINE"});
            replaceFolder(connection, databases.table(alias, "ALIAS"), {"oldfiledesc", "NewFileDesc"}, from,
                          set.centralPath);
            if (alias == QLatin1String("CRVDB"))
                replaceFolder(connection, databases.table(alias, "PROJECTBL"), {"PATH"}, from,
                              set.centralPath);
        }
        whole.commit();
    }
    main.commit();
}
