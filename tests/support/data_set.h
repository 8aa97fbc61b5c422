#pragma once

#include <QCoreApplication>
#include <QDirIterator>

#include "config/state.h"
#include "docfiles/state.h"
#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "newdataset/data_set.h"
#include "startup/databases.h"
#include "startup/state.h"
#include "startup/user_profile.h"
#include "support/test_drives.h"

/// A data set of one's own, as start-up leaves it: folders, databases with a few people, projects and
/// documents in every register (template/data_set.rows says which), and what the rules know about them.
/// MANAGER is logged on, without a profile, and no setting of the site is loaded.
class TestDataSet {
public:
    TestDataSet() {
        const QString from = QCoreApplication::applicationDirPath() + "/../tests/support/template/drives",
                      to = m_drives.folder();
        QDirIterator entries(from, QDir::AllEntries | QDir::NoDotAndDotDot, QDirIterator::Subdirectories);
        while (entries.hasNext()) {
            const QString entry = entries.next(), copy = to + entry.mid(from.size());
            if (entries.fileInfo().isDir())
                QDir().mkpath(copy);
            else
                QFile::copy(entry, copy);
        }
        glb_strLocalPath = set.localPath;
        glb_strCentralPath = set.centralPath;
        glb_strDataPath = set.dataPath;
        glb_strTempPath = set.temp;
        glb_strProgPath = "C:\\Vellumark\\Program";
        glb_strDbKind = "ADOACCESS";
        glb_strDataSetName = set.name;
        glb_strUserName = "MANAGER";
        ClearUserProfile();
        glb_UserGroups.clear();
        glb_ServerSettings = {};
        glb_UserDeskSettings = {};
        glb_FieldDefs.clear();
        glb_TrustedApplications.clear();
        OpenDatabases();
    }

    ~TestDataSet() {
        CloseAllConnections();
        CloseTesser();
    }
    TestDataSet(const TestDataSet&) = delete;
    TestDataSet& operator=(const TestDataSet&) = delete;

    const DataSet set = DataSet::in("C:\\Vellumark", "Test");

private:
    TestDrives m_drives;

public:
    /// The databases by their aliases, beside the connections that the rules borrow.
    Databases databases{set};
};
