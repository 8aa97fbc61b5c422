#pragma once

#include <gtest/gtest.h>

#include "config/settings.h"
#include "desktop/folfound_settings.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "program/windows/subsystems.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/workstation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

/// The desktop as the program puts it together, with every subsystem, on a data set of its own:
///     openDesktop("ENGINEER");
///     selectDocument("BR-100-B");
///     choose("issuepull");
class DesktopTest : public testing::Test {
protected:
    DesktopTest() { installSubsystems(installer); }
    ~DesktopTest() override {
        person.answers.clear();
        const QList<Form*> open = Form::all();
        QStringList names;
        for (const Form* form : open) names.prepend(form->objectName());
        Form::unloadAll(names);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        glb_UserDeskSettings = {};
        glb_CurrentDoc = {};
    }

    /// Logs a user on and shows the desktop. Settings of the site (glb_ServerSettings) are the test's to set.
    static Folfound& openDesktop(const QString& user = "MANAGER") {
        ReadScreenLayout();
        LoadDataFields();
        glb_strUserName = user;
        LoadUserProfile(user);
        LoadUserSettings(user);
        auto& window = Form::of<Folfound>();
        window.open();
        return window;
    }

    /// Puts a document into the tray that is shown and selects its row.
    static void selectDocument(const QString& number, const QString& sheet = "01",
                               const QString& source = "MAIN") {
        const DocKey key{number, sheet, source};
        DeskPanel& panel = Form::of<Folfound>().desk();
        ASSERT_TRUE(AddToDeskTable({.DWGNO = number, .SHEETNO = sheet, .DBSOURCE = source},
                                   deskTable(panel.trays().current())));
        panel.load();
        DeskGrid& grid = panel.grid();
        for (int row = grid.firstRow(); row <= grid.lastRow(); ++row)
            if (grid.documentAt(row) == key) {
                grid.setCurrentRow(row);
                Q_EMIT grid.cellClicked(row, DeskColumns::Configured);
            }
        ASSERT_TRUE(CurrentDocument::is(key)) << number.toStdString();
    }

    /// Chooses a menu entry of the desktop, which must be offered, and returns when its command has run.
    static void choose(const QString& command) {
        Folfound& window = Form::of<Folfound>();
        window.context().update();
        Entry& entry = window.menus()[command];
        ASSERT_TRUE(entry.action()->isVisible() && entry.action()->isEnabled()) << command.toStdString();
        entry.click();
    }

    TestDataSet data;
    ScriptedPerson person;
    Installer installer;
};
