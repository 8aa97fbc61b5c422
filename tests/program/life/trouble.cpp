#include "program/life/trouble.h"

#include <sqlite3.h>

#include "foundation/connections.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "startup/databases.h"
#include "support/failing_calls.h"

namespace life::trouble {

namespace {

bool expected = false, lasting = false;
int left = 0;

/// Whether this write is one that fails.
bool strikes() {
    if (!expected || --left > 0) return false;
    return left == 0 || lasting;
}

int watchStatement(unsigned, void* database, void* statement, void*) {
    if (!sqlite3_stmt_readonly(static_cast<sqlite3_stmt*>(statement)) && strikes())
        sqlite3_interrupt(static_cast<sqlite3*>(database));
    return 0;
}

int watch(sqlite3* database, const char**, const void*) {
    sqlite3_trace_v2(database, SQLITE_TRACE_STMT, watchStatement, database);
    sqlite3_commit_hook(
        database, [](void*) { return int(strikes()); }, nullptr);
    return SQLITE_OK;
}

void openAgain() {
    CloseAllConnections();
    database::releaseFiles();
    OpenDatabases();
}

}  // namespace

void reachDatabases() {
    sqlite3_auto_extension(reinterpret_cast<void (*)()>(watch));
    openAgain();
}

void leaveDatabases() {
    sqlite3_cancel_auto_extension(reinterpret_cast<void (*)()>(watch));
    CloseAllConnections();
    database::releaseFiles();
}

Ahead::Ahead(int writesBefore, bool lasts)
    : m_files(files::onTaking([](const QString& path, files::Taking how) {
          if (how == files::Taking::Changed && strikes())
              throw Failure("The disk can't be written: " + files::system(path), failures::permissionDenied);
      })) {
    left = writesBefore + 1;
    lasting = lasts;
    expected = true;
}

Ahead::~Ahead() {
    expected = false;
}

Calm::Calm() : m_before(std::exchange(expected, false)), m_counted(failing::count(false)) {}

Calm::~Calm() {
    expected = m_before;
    failing::count(m_counted);
}

}  // namespace life::trouble
