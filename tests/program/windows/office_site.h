#pragma once

#include "maintenance/equipment.h"
#include "parts/parts_fixture.h"
#include "platform/drawing/dxf_file.h"
#include "platform/files/lines.h"
#include "support/both_kinds.h"
#include "support/edit_sessions.h"
#include "support/mail_server.h"
#include "support/portable_data_set.h"

/// The test data set as an administrator would set it up, with every subsystem switched on. All of it is
/// stored, so the program finds it when it starts. A drawing of the project BRIDGE is signed by its author
/// and MANAGER, a change request by its author and one of the CHECKERS (ENGINEER).
class OfficeSite {
public:
    explicit OfficeSite(bool onServer) {
        setUpPeopleAndWorkflow();
        setUpDrawingOffice();
        setUpPump();
        setUpLaptop();
        smtp.useAsDefault();
        files::write(central("BORDERS\\TRANSMITTAL.HTML"), "<TR>[D^:DWGNO]</TR>");
        if (onServer) moveToServer();
    }

    /// To MANAGER and ENGINEER.
    void allowEverything() {
        for (const database::Column& column : data.databases.columns("CRVDB", "NAMESTBL"))
            if (column.name.startsWith("Sec") && column.name != u"SecIssuedDocOnly")
                execute("UPDATE [NAMESTBL] SET [" + column.name +
                        "] = -1 WHERE [Name] IN ('MANAGER', 'ENGINEER')");
    }

    /// A frame, and what else is to be seen.
    static QByteArray drawingWith(const QByteArrayList& entities = {}) {
        const QByteArray frame = "LWPOLYLINE|70 1|10 0|20 0|10 100|20 0|10 100|20 50|10 0|20 50";
        return dxf_file::text({.entities = QByteArrayList{frame} + entities});
    }

    /// What the CAD program saves when it is next started: the drawing, and its parts list beside it.
    static void cadSaves(const QByteArray& drawing, const QByteArray& partsList) {
        files::write("C:\\My Programs\\drawing", drawing);
        files::write("C:\\My Programs\\list", partsList + "\r\n");
    }

    /// The same for a text, which the site edits with the same program.
    static void editorSaves(const QByteArray& text) {
        files::write("C:\\My Programs\\drawing", text);
        files::remove("C:\\My Programs\\list");
    }

    TestDataSet data;
    PortableDataSet laptop{data};
    MailServer smtp;

private:
    [[nodiscard]] QString central(const QString& name) const { return data.set.centralPath + '\\' + name; }
    void execute(const QString& statement, const database::Values& values = {}) {
        data.databases.connection("CRVDB").execute(statement, values);
    }

    void setUpPeopleAndWorkflow() {
        execute(
            "UPDATE [NAMESTBL] SET [SecIssue] = -1, [SecRelease] = -1, [SecViewPart] = -1, [SecViewPartL] = "
            "-1, "
            "[SecEditPartL] = -1, [SecUser3] = -1, [SecUser4] = -1, [SecUser5] = -1, [SecUser6] = -1 "
            "WHERE [Name] IN ('MANAGER', 'ENGINEER')");
        execute(
            "UPDATE [SERVERSETTINGS] SET [WORKFLOW] = -1, [PartsEnabled] = -1, [ChangeRequestWorkPath] = "
            "'Change'");
        execute("INSERT INTO [WORKFLOWS] ([NAME],[Prepath],[Postpath]) VALUES ('Approval','Issue','Issue')");
        execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Approval' WHERE [PROJECT] = 'BRIDGE'");
        const database::Values states[] = {{"Issue", 1, "Drawn", ""},
                                           {"Issue", 2, "Approval", "MANAGER"},
                                           {"Change", 1, "Request", ""},
                                           {"Change", 2, "Agreement", "CHECKERS"}};
        for (const database::Values& state : states)
            execute(
                "INSERT INTO [WORKFLOWPATHS] ([NAME],[StatePos],[StateName],[StateSignGroup],[AutoUpstate]) "
                "VALUES (?,?,?,?,-1)",
                state);
    }

    void setUpDrawingOffice() {
        files::writeLines(central("SEPARATOR.TXT"), {"-"});
        files::write(central("BORDERS\\FRAME.DWG"), drawingWith());
        execute("INSERT INTO [DSIZETBL] ([Dsize],[Filename],[Enabled]) VALUES ('Frame','FRAME.DWG',-1)");
        execute(
            "INSERT INTO [FIELDS] "
            "([Fieldorder],[FieldName],[FieldLabel],[Fieldlen],[FieldType],[FieldDispType],"
            "[FieldEnabled]) VALUES (31,'VMUSER10','Reference',30,'TEXT','MAIN',-1)");
        editTextsWith(
            R"(here=$(dirname "$0"); cat "$here/drawing" > "$1"; [ ! -e "$here/list" ] || cat "$here/list" > "${1%.*}.PLO")");
        desktopDb().execute(
            "INSERT INTO [AppsTable] "
            "([APPNAME],[TYPE],[EXT],[AppViewer],[EditInPlace],[AppPath],[AppRunfile]) "
            "VALUES ('CAD','EDIT','.DWG','INTERNAL','No',?,'editor')",
            {"C:\\My Programs"});
        addParts({"BOLT", "RAIL"});
    }

    void setUpPump() {
        files::write(central("PLINTH.DAT"), {});
        addMaintItem({.ITEM = "1",
                      .DESC = "Sump pump",
                      .BLMA = "BR-1",
                      .INSP = true,
                      .schedules = {{{"PM", 26, {2026, 3, 1}, {2025, 8, 31}}, {}, {}}}});
    }

    /// People can log on to it, and what they save there is newer than the office's minutes.
    void setUpLaptop() {
        createFolders(laptop.set);
        for (const char* name : {"\\ZIZIDIZ.MDB", "\\CRVLOG.MDB"})
            files::copy(data.set.dataPath + name, laptop.set.dataPath + name);
        QFile old(files::native(minutes().DWGFILE));
        EXPECT_TRUE(old.open(QIODevice::Append) &&
                    old.setFileTime(QDate(2020, 1, 1).startOfDay(), QFile::FileModificationTime));
    }

    void moveToServer() {
        DataSet moved = data.set;
        moved.server = m_server.emplace(data).source();
        desktopDb().execute("DELETE FROM [DATASET2K] WHERE [NAME] = ?", {moved.name});
        offerDataSet(data.databases, moved);
        chooseDataSet(moved);
    }

    std::optional<MovedToServer> m_server;
};
