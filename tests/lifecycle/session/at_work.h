#pragma once

#include <QElapsedTimer>
#include <QScopedValueRollback>
#include <QTimer>

#include "docfiles/app_table.h"
#include "docfiles/backups.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/services.h"
#include "docfiles/state.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/open_document.h"
#include "lifecycle/session/open_mode.h"
#include "lifecycle/session/recovery.h"
#include "lifecycle/session/view_in_place.h"
#include "platform/clock/clock.h"
#include "platform/files/lines.h"
#include "platform/wait/wait.h"
#include "register/activity.h"
#include "register/document_state.h"
#include "register/messages.h"
#include "register/save.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/broken_line.h"
#include "support/disk_trouble.h"
#include "support/edit_sessions.h"
#include "support/kills.h"
#include "support/printing.h"
#include "support/scripted_person.h"

/// Edit sessions of somebody at his workstation.
namespace at_work {

inline bool checkIn(const CheckIn& wanted = {}) {
    return CheckInDoc(ReadSessionRecord().value(), wanted) == CheckedIn::Done;
}

struct FakeWindows : SessionWindows {
    QString askDevelopmentNote() override { return note(); }
    void showBanner() override {}
    void closeBanner() override {}
    void checkIn(bool) override { atCheckIn(); }
    void copyToClipboard(const QString& text) override { clipboard = text; }
    void leave() override { left = true; }
    std::optional<DocKey> chooseLink(const QList<DocRecord>& matches) override {
        offered = matches.size();
        return links.isEmpty() ? std::nullopt : std::optional(links.takeFirst());
    }

    std::function<QString()> note;
    std::function<void()> atCheckIn = [] { EXPECT_TRUE(at_work::checkIn()); };
    QString clipboard;
    bool left = false;
    qsizetype offered = 0;
    QList<DocKey> links;
};

/// A person at a workstation with an empty working set.
class Working {
protected:
    Working() { LoadUserProfile("MANAGER"); }
    ~Working() {
        glb_strSwitch.clear();
        clocks::hold({});
    }

    static bool open(const QString& start = {}) {
        glb_strSwitch = start;
        DocRecord document = minutes();
        return OpenDocNow(document);
    }
    /// Checks the minutes out for another program, which edits them.
    static void edit(const QByteArray& content) {
        ASSERT_TRUE(open("/OPEN"));
        files::write(workingBase() + ".TXT", content);
    }
    static QByteArray stored() { return files::read(minutes().DWGFILE); }
    static bool isOver() {
        return extensionsOf(workingBase()).isEmpty() && !ReadSessionRecord() && !readSessionState();
    }
    /// What has been rescued, which is taken away.
    static QByteArray rescued(const QString& type = ".TXT") {
        const QString folder = localFile("Orphans");
        QByteArray content;
        for (const QString& name : files::list(folder)) {
            if (name.endsWith(type)) content += files::read(folder + '\\' + name);
            files::remove(folder + '\\' + name);
        }
        return content;
    }

    ScriptedPerson person;
    FakeWindows windows;
    Provided<SessionWindows> m_provided{windows};
};

struct WithDataSet {
    TestDataSet data;
};
class SessionTest : public testing::Test, protected WithDataSet, protected Working {};
class SessionOnBoth : public OnBothKinds, protected Working {};

}  // namespace at_work
