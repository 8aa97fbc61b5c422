#include "platform/database/file/session.h"

#include <sqlite3.h>

#include <QFile>
#include <QThread>

#ifndef Q_OS_WIN
#include <sys/stat.h>
#endif

#include "platform/database/file/keeper.h"
#include "platform/database/file/place.h"
#include "platform/database/file/problems.h"
#include "platform/database/file/rows.h"
#include "platform/database/file/sql.h"
#include "platform/database/file/text.h"
#include "platform/database/reach.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/files/own_places.h"

using namespace database;
using namespace database::file;

namespace {

/// Who is alone with a file needs no shared memory for it, and can do away with that. The file is read in
/// between, or the engine wouldn't know that there is something to change.
constexpr auto withoutSharedMemory =
    "PRAGMA locking_mode = EXCLUSIVE; SELECT count(*) FROM sqlite_master; PRAGMA journal_mode = DELETE; "
    "PRAGMA locking_mode = NORMAL";

constexpr int mostWaiting = 20'000;  // milliseconds, for another program's change to end

/// A pipe that somebody has put in place of a database, or of the journal that the engine looks for at each
/// statement, would keep it waiting for ever.
void openOrdinaryFilesOnly() {
#ifndef Q_OS_WIN
    static const bool told = [] {
        sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
        return system->iVersion >= 3 &&
               system->xSetSystemCall(system, "open",
                                      reinterpret_cast<sqlite3_syscall_ptr>(ordinary::handle)) == SQLITE_OK;
    }();
    Q_UNUSED(told);
#endif
}

sqlite3_vfs* theSystem = nullptr;

/// Once the engine has rolled back what a journal holds, it reads and deletes the file that the journal
/// names, as that of a change to several databases. It could be any file of this computer.
thread_local QByteArray namedByJournal;

int openFile(sqlite3_vfs*, const char* path, sqlite3_file* file, int kind, int* given) {
    if (!(kind & SQLITE_OPEN_SUPER_JOURNAL) || (kind & SQLITE_OPEN_CREATE))
        return theSystem->xOpen(theSystem, path, file, kind, given);
    namedByJournal = path;
    // The engine gets an empty file instead. In the real one it would find further journals, open these, too,
    // and not always come to the deletion, which would then be refused to a later journal.
    constexpr int passing = SQLITE_OPEN_TEMP_JOURNAL | SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE |
                            SQLITE_OPEN_EXCLUSIVE | SQLITE_OPEN_DELETEONCLOSE;
    return theSystem->xOpen(theSystem, nullptr, file, passing, given);
}

int deleteFile(sqlite3_vfs*, const char* path, int alsoInFolder) {
    if (std::exchange(namedByJournal, {}) == path) return SQLITE_OK;
    const int result = theSystem->xDelete(theSystem, path, alsoInFolder);
    // The journal has gone, so what it was for is stored. Not every share can make sure of its folders.
    return result == SQLITE_IOERR_DIR_FSYNC ? SQLITE_OK : result;
}

/// The engine would follow the links of a path once, and then take the folders on it for what they were.
int wholePath(sqlite3_vfs*, const char* path, int size, char* whole) {
    if (!isHeld(path)) return theSystem->xFullPathname(theSystem, path, size, whole);
    sqlite3_snprintf(size, whole, "%s", path);
    return qstrlen(path) < size_t(size) ? SQLITE_OK : SQLITE_CANTOPEN;
}

void deleteOwnFilesOnly() {
    static const bool told = [] {
        theSystem = sqlite3_vfs_find(nullptr);
        static sqlite3_vfs ours = *theSystem;
        ours.pNext = nullptr;
        ours.zName = "own files only";
        ours.xOpen = openFile;
        ours.xDelete = deleteFile;
        ours.xFullPathname = wholePath;
        return sqlite3_vfs_register(&ours, 1) == SQLITE_OK;
    }();
    Q_UNUSED(told);
}

/// We read tables only. A view that somebody has put in the place of one could compute for ever in
/// everybody's program, and a value as long as the engine allows fill its memory. Triggers may be the site's
/// own. A statement could also hand over the address of a tokenizer, which the engine would then call.
void keepToTables(sqlite3* database) {
    constexpr int longest = 64 << 20;
    sqlite3_db_config(database, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
    sqlite3_db_config(database, SQLITE_DBCONFIG_ENABLE_FTS3_TOKENIZER, 0, nullptr);
    sqlite3_limit(database, SQLITE_LIMIT_LENGTH, longest);
}

/// Which file lies at a path.
std::pair<quint64, quint64> placeOnDisk([[maybe_unused]] const QByteArray& path) {
#ifndef Q_OS_WIN
    if (struct stat found{}; ::stat(path.constData(), &found) == 0)
        return {quint64(found.st_dev), quint64(found.st_ino)};
#endif
    return {};
}

/// Nobody else can use the file until that tool is closed.
Error keptByTool(const QString& path) {
    return unreachable(
        "Somebody has " + files::system(path) +
        " open in a tool that has switched its journal to WAL, in which only one computer can use it.\r\n"
        "Close that tool, or run PRAGMA journal_mode = DELETE there, and try again");
}

void run(sqlite3* database, const char* statements) {
    if (sqlite3_exec(database, statements, nullptr, nullptr, nullptr) != SQLITE_OK)
        throw problem(database, {});
}

}  // namespace

Prepared::Prepared(sqlite3* database, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    const char* rest = nullptr;
    if (sqlite3_prepare_v3(database, bytes.constData(), int(bytes.size()) + 1, SQLITE_PREPARE_PERSISTENT,
                           &statement, &rest) != SQLITE_OK)
        throw problem(database, text);
    if (!statement || !QByteArray(rest).trimmed().isEmpty()) {
        sqlite3_finalize(statement);
        throw Error(errors::invalidArgument, QStringLiteral("One statement is run at a time"));
    }
    searches = text.contains(QLatin1String(" LIKE "), Qt::CaseInsensitive);
    refresh();
}

Prepared::~Prepared() {
    sqlite3_finalize(statement);
}

void Prepared::refresh() {
    const int times = sqlite3_stmt_status(statement, SQLITE_STMTSTATUS_REPREPARE, 0);
    if (times == m_times) return;
    m_times = times;
    columns.clear();
    stored.clear();
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        Column column{QString::fromUtf8(sqlite3_column_name(statement, i))};
        const char* table = sqlite3_column_table_name(statement, i);
        const char *type = nullptr, *order = nullptr;
        int filled = 0, key = 0, numbered = 0;
        if (table && sqlite3_table_column_metadata(sqlite3_db_handle(statement), nullptr, table,
                                                   sqlite3_column_origin_name(statement, i), &type, &order,
                                                   &filled, &key, &numbered) == SQLITE_OK)
            column = declared(column.name, QString::fromUtf8(type), filled != 0, key != 0);
        columns.append(column);
        stored.push_back(type != nullptr);
    }
}

/// What the engine may do with the file.
struct Session::Methods : sqlite3_io_methods {
    Methods(const Session* owner, sqlite3_file* file)
        : sqlite3_io_methods(*file->pMethods), session(owner), systems(file->pMethods) {
        xFileControl = control;
        file->pMethods = this;
    }

    /// Asked before each change. The engine would look at the name by which it has opened the file, which
    /// leads there whatever has become of its folder.
    static int control(sqlite3_file* file, int what, void* answer) {
        const auto* own = static_cast<const Methods*>(file->pMethods);
        if (what != SQLITE_FCNTL_HAS_MOVED) return own->systems->xFileControl(file, what, answer);
        *static_cast<int*>(answer) = own->session->replaced();
        return SQLITE_OK;
    }

    /// Any tool can change the kind of the journal while we have the file open. Programs on other machines
    /// don't see our memory, and whoever can write to the folder could cut it off, which would end this
    /// program.
    void shareNoMemory() { iVersion = 1; }  // the later ones share memory

    const Session* session;
    const sqlite3_io_methods* systems;
};

// Whoever restores the file while it is opened has replaced it: so its place is looked up first.
Session::Session(const QString& path) : m_path(path), m_held(path), m_place(placeOnDisk(m_held.name())) {
    openOrdinaryFilesOnly();
    deleteOwnFilesOnly();
    const int result = sqlite3_open_v2(m_held.name().constData(), &m_database,
                                       SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    try {
        if (result != SQLITE_OK)
            throw unreachable("The database file " + files::system(path) +
                              " can't be opened: " + qt_error_string(sqlite3_system_errno(m_database)));
        own_places::refuseDetour(path, placeOf(m_database));
        sqlite3_file* file = nullptr;
        sqlite3_file_control(m_database, "main", SQLITE_FCNTL_FILE_POINTER, &file);
        m_methods = std::make_unique<Methods>(this, file);
        const Header header(m_database, path);
        const bool shares =
            header.sharesMemory && header.isOwn && !disk::isOnNetwork(path) && own_places::isOnlyHere(path);
        // A shared file of an earlier version, or a workstation's own that was moved to a network share.
        const bool unsafe = header.sharesMemory && !shares;
        m_keepsWritersOut = !shares;
        if (!shares) m_methods->shareNoMemory();
        sqlite3_extended_result_codes(m_database, 1);
        sqlite3_busy_handler(m_database, waitAgain, this);
        // A text in double quotes is a name, here as on a server.
        sqlite3_db_config(m_database, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
        keepToTables(m_database);
        addTextRules(m_database, &m_wildcard);
        if (unsafe) takeBackJournal();
        // What was stored is on the disk before the caller goes on, whatever happens to the machine then.
        run(m_database, "PRAGMA synchronous = EXTRA; SELECT count(*) FROM sqlite_master");
        if (!header.isOwn) reached();
    } catch (...) {
        sqlite3_close_v2(m_database);
        throw;
    }
    Keeper::get().opened(this);
}

void Session::takeBackJournal() {
    if (!m_keepsWritersOut) return;
    // Other programs of ours are done with that in a moment, and a tool may stay open all day.
    constexpr int longest = 5000;  // milliseconds
    sqlite3_busy_timeout(m_database, longest);
    const int result = sqlite3_exec(m_database, withoutSharedMemory, nullptr, nullptr, nullptr);
    sqlite3_busy_handler(m_database, waitAgain, this);
    sqlite3_exec(m_database, "PRAGMA locking_mode = NORMAL", nullptr, nullptr,
                 nullptr);  // also if that failed
    if ((result & 0xFF) == SQLITE_BUSY) throw keptByTool(m_path);
}

Session::~Session() {
    Keeper::get().gone(this);
    m_prepared.clear();
    sqlite3_close_v2(m_database);
}

std::shared_ptr<Session> Session::borrow(const QString& path) {
    auto session = Keeper::get().take(path);
    if (session && !session->replaced()) return session;
    session.reset();
    return std::make_shared<Session>(path);
}

void Session::giveBack(std::shared_ptr<Session> session) {
    if (session.use_count() == 1) Keeper::get().put(std::move(session));
}

int Session::waitAgain(void* session, int times) {
    auto* self = static_cast<Session*>(session);
    if (times == 0) {
        // It may be another connection of this program that is waited for.
        Keeper::get().settle(self);
        self->m_waiting.start();
    }
    if (self->m_waiting.elapsed() > mostWaiting) return 0;
    QThread::msleep(std::min(times + 1, 25));
    return 1;
}

void Session::makeWhole() {
    settle();
    sqlite3_wal_checkpoint_v2(m_database, nullptr, SQLITE_CHECKPOINT_PASSIVE, nullptr, nullptr);
}

bool Session::replaced() const {
    return placeOnDisk(QFile::encodeName(m_path)) != m_place;
}

bool Session::canWriteAgain() const {
    return (m_refusedWriting || sqlite3_db_readonly(m_database, "main") == 1) &&
           QFileInfo(m_path).isWritable();
}

bool Session::mayBeReplaced() {
    constexpr int often = 1000;  // milliseconds
    if (m_looked.isValid() && !m_looked.hasExpired(often)) return false;
    m_looked.start();
    return true;
}

void Session::use(const Dialect& dialect) {
    if (dialect.dateFormat == m_dialect.dateFormat && dialect.wildcard == m_dialect.wildcard) return;
    m_prepared.clear();
    m_dialect = dialect;
    m_wildcard = dialect.wildcard.isEmpty() ? U'%' : dialect.wildcard.toUcs4().constFirst();
}

std::unique_ptr<Prepared> Session::take(const QString& statement) {
    if (Prepared* prepared = m_prepared.take(statement)) return std::unique_ptr<Prepared>(prepared);
    return std::make_unique<Prepared>(m_database, translated(statement, m_dialect));
}

void Session::keep(const QString& statement, std::unique_ptr<Prepared> prepared) {
    m_prepared.insert(statement, prepared.release());
}

void Session::reading(Rows* rows) {
    m_reading.push_back(rows);
    if (m_keepsWritersOut) Keeper::get().settleSoon();
}

void Session::settle() {
    while (!m_reading.empty()) m_reading.back()->keepRest();
}
