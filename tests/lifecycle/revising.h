#pragma once

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "foundation/user.h"
#include "register/change.h"
#include "register/read.h"
#include "startup/user_profile.h"
#include "support/printing.h"

/// What the tests of issuing, archiving and moving documents share.
namespace revising {

inline DocRecord stored(const QString& number, const QString& source = "MAIN") {
    return findDocument(number, "01", source).value_or(DocRecord());
}

inline DocRecord changed(const QString& number, QString DocRecord::*field, const QString& value) {
    DocRecord wanted = stored(number);
    wanted.*field = value;
    const ChangeResult result = changeDocument(stored(number), wanted);
    EXPECT_TRUE(result) << result.error.toStdString();
    return result.document;
}

inline int countOf(const QString& name, const QString& alias, const QString& number,
                   const QString& column = "DWGNO") {
    const BorrowedTable table(name, alias);
    return table->value("SELECT COUNT(*) FROM " + table.quoted() + " WHERE [" + column + "] = ?", {number})
        .toInt();
}

inline void logOn(const QString& user) {
    glb_strUserName = user;
    LoadUserProfile(user);
}

}  // namespace revising
