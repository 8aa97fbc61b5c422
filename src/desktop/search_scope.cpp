#include "desktop/search_scope.h"

QString GetRegisterScope(bool main, bool archive, bool scan) {
    if (main) return archive ? (scan ? "ALL" : "MAINARCH") : (scan ? "ACTIVE" : "MAIN");
    if (archive) return scan ? "ARCHSCAN" : "ARCH";
    return scan ? "SCAN" : "MAIN";
}
