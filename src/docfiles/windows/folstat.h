#pragma once

#include <QTimer>

#include "docfiles/session/edit_session.h"
#include "platform/windows/form.h"

class QLabel;

/// The strip along the top of the screen that tells which document is being worked on, and for how long. Its
/// menus back the work up and restore it.
class Folstat : public Form {
    Q_OBJECT

public:
    Folstat();

    /// Brings the first menu up to date, before it is shown.
    void prepareOptions();

protected:
    void load() override;
    void unloaded() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void addMenus();
    void tick();
    void showSession();
    void prepareDetails();
    void chosen(const QString& key);
    void backUp(bool workingSet);
    void restore(const QString& backupNumber);
    [[nodiscard]] DocRecord document() const;

    EditSession m_session;
    QLabel *m_mode, *m_number, *m_sheet, *m_partNo, *m_title, *m_time;
    QTimer m_timer;
};
