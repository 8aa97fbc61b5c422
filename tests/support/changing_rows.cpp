#include "support/changing_rows.h"

#include <dlfcn.h>
#include <sqlite3.h>

// Takes the place of the library's own function.
extern "C" int sqlite3_step(sqlite3_stmt* statement) {
    static auto* const step = reinterpret_cast<decltype(&sqlite3_step)>(dlsym(RTLD_NEXT, "sqlite3_step"));
    static thread_local bool isChanging = false;
    const char* text = sqlite3_sql(statement);
    if (changing_rows::beforeRead && !isChanging && text && !sqlite3_stmt_busy(statement) &&
        std::string_view(text).starts_with("SELECT")) {
        isChanging = true;
        changing_rows::beforeRead(text, [&](const std::string& change) {
            sqlite3_exec(sqlite3_db_handle(statement), change.c_str(), nullptr, nullptr, nullptr);
        });
        isChanging = false;
    }
    return step(statement);
}
