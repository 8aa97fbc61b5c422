#pragma once

#include <QTest>

#include "desktop/windows/detail_panel.h"
#include "platform/report/pages.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/report_view.h"
#include "platform/windows/tool_bar.h"
#include "support/desktop.h"

/// The desktop, worked in its detail panel.
class DetailDesktop : public DesktopTest {
protected:
    static TabStrip& tabs() { return Form::of<Folfound>().detail().tabs(); }

    template <class Control>
    static Control& onTab(const QString& name) {
        return *tabs().findChild<Control*>(name + QString::number(tabs().current()));
    }
    static Grid& list() { return onTab<Grid>("DetailGrid"); }
    static Entry& tool(const QString& key) { return onTab<ToolBar>("DetailToolBar")[key]; }

    static void pick(ChoiceBox& box, const QString& text) {
        box.setText(text);
        Q_EMIT box.chosen(text);
    }

    static QStringList columnOf(const Grid& grid, int column) {
        QStringList texts;
        for (int row = grid.firstRow(); row <= grid.lastRow(); ++row) texts.append(grid.text(row, column));
        return texts;
    }

    /// Runs a command, and does something in the window that it waits for. False when that never came up.
    static bool inWindow(const QString& name, const std::function<void()>& command,
                         const std::function<void(Form&)>& act) {
        bool seen = false;
        QTimer watch;
        QObject::connect(&watch, &QTimer::timeout, [&] {
            Form* form = Form::find(name);
            if (!form || !form->isVisible() || std::exchange(seen, true)) return;
            act(*form);
            if (form->isLoaded()) form->unload();
        });
        watch.start(5);
        command();
        return seen;
    }

    /// The first page of the report that a command shows; empty when it shows none.
    static QString printedBy(const std::function<void()>& command) {
        QString text;
        inWindow("frmPrinter", command, [&](Form& preview) {
            text = report::Pages(preview.findChild<ReportView*>()->document()).text(0);
        });
        return text;
    }
};
