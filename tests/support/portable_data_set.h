#pragma once

#include "platform/files/files.h"
#include "register/remote.h"
#include "support/data_set.h"

/// An empty second data set of the test's workstation, on a drive that can be pulled out. Made while the
/// test's own data set is still on files.
class PortableDataSet {
public:
    explicit PortableDataSet(TestDataSet& host, const QString& name = "Laptop", QChar drive = 'P')
        : set(DataSet::in(drive + QString(":\\") + name, name)),
          m_drive(QFileInfo(files::driveFolder('C')).path() + '/' + drive) {
        QDir().mkpath(m_drive);
        files::createFolder(set.dataPath);
        for (const char* file : {"\\CRVDB.MDB", "\\SCANDB.MDB", "\\ARCHDB.MDB", "\\ZIZIDIZ.MDB"})
            QFile::copy(files::native(host.set.dataPath + file), files::native(set.dataPath + file));
        Databases there(set);
        for (const char* alias : {"MAIN", "SCAN", "ARCH"})
            there.connection(alias).execute("DELETE FROM [NEWMAIN]");
        there.connection("MAIN").execute("DELETE FROM [PROJECTBL] WHERE [PROJECT] <> 'BRIDGE'");
        there.connection("MAIN").execute("UPDATE [PROJECTBL] SET [PATH] = ?", {bridge});
        Databases here(host.set);
        offerDataSet(here, set);
    }

    void pullOut() const { QDir().rename(m_drive, m_drive + "-away"); }
    void plugIn() const { QDir().rename(m_drive + "-away", m_drive); }

    [[nodiscard]] std::optional<DocRecord> read(const QString& number, const QString& source = "MAIN") const {
        return fnRW_ReadRdb(number, "01", source, Databases(set).connection(source));
    }
    void execute(const QString& statement, const database::Values& values = {}) const {
        Databases(set).connection("MAIN").execute(statement, values);
    }

    const DataSet set;
    const QString bridge = set.centralPath + "\\Projects\\Bridge";

private:
    QString m_drive;
};
