#pragma once

#include <gtest/gtest.h>

#include "platform/database/connection.h"
#include "platform/database/data_file.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/test_drives.h"

/// A fresh database of each kind, open. Tests on it hold for every kind:
///     TEST_P(EachKind, DoesThis) { db.execute(...); }
class EachKind : public testing::TestWithParam<database::Kind> {
protected:
    EachKind() { db.open(source()); }

    /// What another connection to the same database is opened with.
    [[nodiscard]] QString source() {
        if (GetParam() == database::Kind::Server) {
            if (!m_server) m_server.emplace();
            return m_server->source();
        }
        const QString path = "C:\\TEST.MDB";
        if (!m_made) database::createFile(path);
        m_made = true;
        return path;
    }

private:
    TestDrives m_drives;
    bool m_made = false;
    std::optional<ServerDatabase> m_server;

protected:
    database::Connection db{GetParam()};
};

/// For INSTANTIATE_TEST_SUITE_P: every kind, none left out.
inline const auto everyKind = testing::Values(database::Kind::File, database::Kind::Server);
inline std::string kindName(const testing::TestParamInfo<database::Kind>& kind) {
    return kind.param == database::Kind::File ? "File" : "Server";
}
