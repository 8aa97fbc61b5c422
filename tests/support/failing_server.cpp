#include <dlfcn.h>
#include <sql.h>
#include <sqlext.h>

#include <string>

#include "support/failing_calls.h"

// Like failing_calls.cpp, for what goes to a database server. The failures are the server's own: it is asked
// for them.

namespace {

enum { Deadlock, TooLong, Full, Cut };  // else the answer gets lost
static_assert(Cut + 1 == failing::answerLost);

template <typename Function>
Function* next(Function* /*ours*/, const char* name) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}
#define SYSTEMS(name) static auto* const system_##name = next(&::name, #name)

SQLRETURN run(SQLHANDLE statement, std::u16string text) {
    SYSTEMS(SQLExecDirectW);
    SQLFreeStmt(statement, SQL_CLOSE);
    SQLFreeStmt(statement, SQL_RESET_PARAMS);
    return system_SQLExecDirectW(statement, reinterpret_cast<SQLWCHAR*>(text.data()),
                                 SQLINTEGER(text.size()));
}

void endConnection(SQLHANDLE connection) {
    SQLHANDLE statement = nullptr;
    SQLAllocHandle(SQL_HANDLE_STMT, connection, &statement);
    run(statement, u"KILL CONNECTION_ID()");
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
}

std::string textOf(const SQLWCHAR* text, SQLINTEGER length) {
    return {text, text + length};
}

}  // namespace

extern "C" {

SQLRETURN SQL_API SQLExecDirectW(SQLHSTMT statement, SQLWCHAR* text, SQLINTEGER length) {
    SYSTEMS(SQLExecDirectW);
    const std::string said = textOf(text, length);
    const bool asks = said.starts_with("SE");  // or sets something of the connection
    const auto trouble =
        failing::reach(asks ? failing::Calls::Asking : failing::Calls::Storing, "server", said);
    if (!trouble) return system_SQLExecDirectW(statement, text, length);
    switch (*trouble) {
        case Deadlock:
            run(statement, u"ROLLBACK");
            return run(statement,
                       u"SIGNAL SQLSTATE '40001' SET MYSQL_ERRNO = 1213, MESSAGE_TEXT = 'Deadlock'");
        case TooLong:
            return run(statement,
                       u"SIGNAL SQLSTATE 'HY000' SET MYSQL_ERRNO = 1205, MESSAGE_TEXT = 'Lock wait timeout'");
        case Full:
            return run(statement,
                       u"SIGNAL SQLSTATE 'HY000' SET MYSQL_ERRNO = 1114, MESSAGE_TEXT = 'The table is full'");
        case Cut:
            return run(statement, u"KILL CONNECTION_ID()"), run(statement, u"SELECT 1");
        default:
            system_SQLExecDirectW(statement, text, length);
            return run(statement, u"KILL CONNECTION_ID()"), run(statement, u"SELECT 1");
    }
}

/// Transactions begin and end by it.
SQLRETURN SQL_API SQLSetConnectAttr(SQLHDBC connection, SQLINTEGER name, SQLPOINTER value,
                                    SQLINTEGER length) {
    SYSTEMS(SQLSetConnectAttr);
    const auto set = [&](SQLPOINTER to) { return system_SQLSetConnectAttr(connection, name, to, length); };
    if (name != SQL_ATTR_AUTOCOMMIT) return set(value);
    const bool commits = value == SQLPOINTER(SQL_AUTOCOMMIT_ON);
    const auto trouble = failing::reach(failing::Calls::Storing, "server", commits ? "commit" : "begin");
    if (!trouble) return set(value);
    if (*trouble == failing::answerLost) {
        set(value);
        value = SQLPOINTER(commits ? SQL_AUTOCOMMIT_OFF : SQL_AUTOCOMMIT_ON);
    }
    endConnection(connection);
    return set(value);
}

SQLRETURN SQL_API SQLDriverConnectW(SQLHDBC connection, SQLHWND window, SQLWCHAR* source, SQLSMALLINT length,
                                    SQLWCHAR* out, SQLSMALLINT room, SQLSMALLINT* written,
                                    SQLUSMALLINT completion) {
    SYSTEMS(SQLDriverConnectW);
    if (!failing::reach(failing::Calls::Asking, "server", "connect"))
        return system_SQLDriverConnectW(connection, window, source, length, out, room, written, completion);
    std::u16string away = u"Driver={MariaDB Unicode};Socket=/nowhere/socket";
    return system_SQLDriverConnectW(connection, window, reinterpret_cast<SQLWCHAR*>(away.data()),
                                    SQLSMALLINT(away.size()), out, room, written, completion);
}
}
