#pragma once

#include <gtest/gtest.h>

#include "config/settings.h"
#include "docfiles/file_copies.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/status_line.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/session/recovery.h"
#include "platform/clock/clock.h"
#include "platform/database/data_file.h"
#include "platform/drawing/markup/markup_file.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/save.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "support/both_kinds.h"
#include "support/portable_data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/remote/transfer.h"
#include "viewer/file_settings.h"

/// An office with a laptop on which its people work away from it.
namespace travelling {

inline const DocKey notes{"BR-300-A", "01", "MAIN"}, deck{"BR-100-B", "01", "MAIN"},
    hall{"SC-100-A", "01", "MAIN"}, scan{"OLD-1", "01", "SCAN"}, archived{"BR-100-A", "01", "ARCH"},
    sketch{"SITE-1-A", "01", "MAIN"};

inline DocRecord host(const DocKey& key) {
    return findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
}

inline void changeOnHost(const DocKey& key, const QString& assignment) {
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET " + assignment + " WHERE [DWGNO] = ?",
                                      {key.DWGNO});
}

constexpr int hour = 3600;

inline void writeLater(const QString& path, const QByteArray& content, int seconds = hour) {
    files::write(path, content);
    QFile file(files::native(path));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    file.setFileTime(QDateTime::currentDateTime().addSecs(seconds), QFile::FileModificationTime);
}

struct LastStatus : StatusLine {
    void show(const QString& message) override { text = message; }
    void progress(int, const QString&) override {}
    bool stopWanted() override { return text == stopAt; }
    QString text, stopAt = "never";
};

/// ENGINEER is logged on to the host.
struct Office {
    Office() {
        glb_strUserName = "ENGINEER";
        LoadUserProfile(glb_strUserName);
        LoadDataFields();
    }

    /// Each gives a letter a row: Y transferred, - not.
    QString out(const QList<DocKey>& documents) {
        QList<TransferRow> rows = rowsOf(documents);
        Portable portable(LoadDataset(portableName), status);
        std::ignore = subRW_CopyOut(rows, portable, session, status);
        return outcome(rows);
    }
    QString back(const QList<DocKey>& documents, bool deleteRemote = true) {
        QList<TransferRow> rows = rowsOf(documents);
        Portable portable(LoadDataset(portableName), status);
        Delivery delivery;
        subRW_CopyIn(rows, portable, {session, deleteRemote}, delivery, status);
        return outcome(rows);
    }
    QStringList sessions() { return Portable(LoadDataset(portableName), status).sessions(); }
    [[nodiscard]] QString told() const {
        return person.messages.isEmpty() ? QString() : person.messages.last().text;
    }

    /// On the laptop, or here again.
    void logOnTo(const DataSet& set) const {
        const QString log = files::native(laptop.set.dataPath + "\\CRVLOG.MDB");
        if (!QFile::exists(log)) QFile::copy(files::native(data.set.dataPath + "\\CRVLOG.MDB"), log);
        glb_strCentralPath = set.centralPath;
        glb_strDataPath = set.dataPath;
        glb_strDataSetName = set.name;
        OpenDatabases();
    }
    /// The notes are edited on the laptop, and a sketch is made in their folder.
    void workAway() const {
        DocRecord made = laptop.read(notes.DWGNO).value();
        writeLater(made.DWGFILE, "edited");
        writeLater(made.FILEDESC + ".XCM", "markup");
        made.DWGNO = sketch.DWGNO;
        made.ISSUE = "60%-COMPLETE";
        made.DRAWNBY = "ENGINEER";
        made.DATE = clocks::now();
        made.ONLINE = made.LOCATION = "ONLINE";
        setFileBase(made, laptop.bridge + "\\Sketch");
        files::write(made.DWGFILE, "sketch");
        files::write(made.FILEDESC + ".XCM", drawing::written({{.id = "1", .author = "MANAGER"}}));
        Databases there(laptop.set);
        ASSERT_TRUE(fnRW_WriteToMain(made, SaveMode::New, there.connection("MAIN")));
        fnRW_Addtofold(notes, sketch, there.connection("MAIN"));
    }
    static void expectWorkOnHost() {
        EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
        EXPECT_EQ(files::read(host(notes).FILEDESC + ".XCM"), "markup");
        EXPECT_EQ(host(notes).ONLINE + host(notes).LOCATION + host(notes).LOCATIONNOTE, "ONLINEONLINEn/a");
        EXPECT_EQ(files::read(host(sketch).DWGFILE) + host(sketch).ISSUE, "sketch60%-COMPLETE");
        EXPECT_TRUE(host(sketch).DWGFILE.startsWith("C:"));
        EXPECT_TRUE(ReturnFolderSubEntries(notes).contains(sketch));
        EXPECT_EQ(objectionTo(Operation::Approve, host(sketch), Objection::Person), "") << "he drew it there";
    }

    static QList<TransferRow> rowsOf(const QList<DocKey>& documents) {
        QList<TransferRow> rows;
        for (const DocKey& document : documents) rows.append({document});
        return rows;
    }
    static QString outcome(const QList<TransferRow>& rows) {
        QString letters;
        for (const TransferRow& row : rows)
            letters += row.actioned == row.ticked ? '?' : row.actioned ? 'Y' : '-';
        return letters;
    }

    TestDataSet data;
    PortableDataSet laptop{data};
    ScriptedPerson person;
    LastStatus status;
    QString portableName = "Laptop", session = newSessionName();
};

class RemoteWorking : public testing::Test, public Office {};
class RemoteWorkingOnBoth : public testing::TestWithParam<const char*>, public Office {};

inline void restrictBridge(const TrusteeRights& rights) {
    glb_ServerSettings.ProjectSecurity = true;
    SetProjectTrustee("ENGINEER", "P", "BRIDGE", rights);
}

struct Obstacle {
    const char* told;
    std::function<void(Office&)> arrange;
};

/// As a release on the laptop does and, with a revision that is issued, the issue after it.
inline void reviseAway(const PortableDataSet& laptop, const QString& from, const QString& to,
                       const QString& status) {
    Databases there(laptop.set);
    const auto save = [&](DocRecord& record, SaveMode how) {
        EXPECT_TRUE(fnRW_WriteToMain(record, how, there.connection(registerKey(record.DBSOURCE))));
    };
    DocRecord previous = laptop.read(from).value(), next = madeFrom(previous, MadeAs::Revision);
    next.DWGNO = to;
    next.REVDESCRIPTION = to.right(1);
    next.TMPOS = from;
    next.ISSUE = status;
    next.ISSUEBY = "EVA";
    setFileBase(next, laptop.bridge + '\\' + to);
    files::write(next.DWGFILE, to.toUtf8());
    save(next, SaveMode::New);
    there.insert("CRVDB", "HISTORY", {"DWGNO", "SHEETNO", "REVFROM", "REVTO", "REASON"},
                 {to, "01", from.right(1), to.right(1), "WIDER"});
    if (status == u"ISSUED") {
        save(previous, SaveMode::Delete);
        previous.DBSOURCE = "ARCH";
    }
    previous.ISSUE = status == u"ISSUED" ? "ARCHIVED" : "ISSUED_";
    save(previous, SaveMode::Old);
}

}  // namespace travelling
