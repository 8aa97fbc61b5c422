#include <QApplication>
#include <QMainWindow>
#include <QThread>

#include "bench.h"
#include "desktop/windows/folfound.h"
#include "startup/log_on.h"
#include "startup/start.h"
#include "startup/user_profile.h"
#include "support/data_set.h"

namespace {

class LogsOn : public LogOnWindow {
public:
    End ask(const QString&, const QString&) override {
        return logOnWith("MANAGER", "manager") ? End::LoggedOn : End::Left;
    }
    void close() override {}
};

/// The desktop, left again as soon as it can be used.
class LeftAtOnce : public DesktopForm {
public:
    void show(const QString& reference) override {
        DesktopForm::show(reference);
        QCoreApplication::processEvents();
        Form::of<Folfound>().unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
};

/// As many documents as a tray shows without asking.
void fillTray() {
    BorrowedTable("NEWMAIN")->execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[TITLE],[ISSUE],[PROJECT],[EXT],[FILEDESC]) "
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 24) "
        "SELECT printf('P-%06d', i), '01', 'Plan ' || i, 'ISSUED', 'BRIDGE', '.PDF', 'C:\\P' || i FROM n");
    desktopDb().execute(
        "INSERT INTO [DESKTABLE0] ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[DISPLAY]) "
        "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 24) "
        "SELECT printf('P-%06d', i), '01', 'MAIN', 'BRIDGE', -1 FROM n");
}

}  // namespace

BENCH("Desktop: start to usable window, against a bare window and half a second", 1) {
    const TestDataSet data;
    fillTray();
    LogsOn person;
    LeftAtOnce desktop;
    return bench::ratio([&] { Main({.logOn = person, .desktop = &desktop}, {}); },
                        [] {
                            QMainWindow window;
                            window.show();
                            QCoreApplication::processEvents();
                            QThread::msleep(500);
                        });
}
