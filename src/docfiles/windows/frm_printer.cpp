#include "docfiles/windows/frm_printer.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QVBoxLayout>

#include "config/state.h"
#include "foundation/report.h"
#include "platform/wait/busy.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/report_view.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"

namespace {

class FrmPrinter : public Form {
public:
    FrmPrinter()
        : Form("frmPrinter"),
          m_facts(new QHBoxLayout),
          m_view(new ReportView("VmPrinter")),
          m_status(new StatusBar("StatusBar1")) {
        setWindowTitle("Vellumark - Print Preview");
        auto* tools = new ToolBar("tlbrPrint");
        tools->setAccessibleName("Print Preview Toolbar");
        tools->addAll(
            {{.key = "SAVE", .toolTip = "Save Preview as a file", .caption = "Save"},
             {.key = "REGISTER", .toolTip = "Register Document as Vellumark Document", .caption = "Register"},
             {.key = "EXIT", .toolTip = "Leave Print Preview", .caption = "Close"}});
        connect(tools, &ToolBar::clicked, this, &FrmPrinter::run);

        auto* banner = new Banner("Vellumark Print Preview", "PREVIEW");
        banner->setObjectName("DetailBanner");
        banner->addControl(tools);
        auto* page = new QWidget;
        auto* rows = new QVBoxLayout(page);
        rows->setContentsMargins({});
        rows->setSpacing(0);
        rows->addWidget(banner);
        m_facts->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::gap);
        m_facts->setSpacing(Theme::gap);
        rows->addLayout(m_facts);
        rows->addWidget(m_view, 1);
        setCentralWidget(page);
        m_status->add("MESSAGE", {}, true);
        setStatusBar(m_status);
        resize(900, 700);
    }

    void show(QWidget* owner, const report::Document& report, const ReportSubject& about) {
        m_about = about;
        addFact("lblFormat", "File Format", glb_ServerSettings.InternalDocFormat);
        addFact("lblStyle", "Dct.Type", about.style);
        addFact("lblDwgNo", "Doc No.", about.DWGNO);
        addFact("lblSht", "Sht", about.SHEETNO);
        m_facts->addStretch();
        m_view->setDocument(report);
        m_view->setFocus();
        showAndWait(owner);
    }

protected:
    void load() override { CentreForm(*this); }

    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Escape)
            unload(CloseReason::User);
        else
            Form::keyPressEvent(event);
    }

private:
    void addFact(const QString& name, const QString& tag, const QString& text) {
        if (text.isEmpty()) return;
        auto* title = new QLabel(tag);
        title->setForegroundRole(QPalette::PlaceholderText);
        auto* fact = new QLabel(text);
        fact->setObjectName(name);
        fact->setTextFormat(Qt::PlainText);
        fact->setAccessibleName(tag + " " + text);
        m_facts->addWidget(title);
        m_facts->addWidget(fact);
        m_facts->addSpacing(2 * Theme::margin);
    }

    void run(const QString& key) {
        if (key == "EXIT") return void(unload(CloseReason::User));
        const waits::Command command("frmPrinter");
        if (!command) return;
        attempt(
            {},
            [&] {
                if (key == "REGISTER") return RegisterPreview(m_view->document(), m_about);
                const QString path = SavePreview(m_view->document(), m_about);
                if (!path.isEmpty()) (*m_status)["MESSAGE"].setText("Saved as " + path);
            },
            ask::Icon::Critical);
    }

    ReportSubject m_about;
    QHBoxLayout* m_facts;
    ReportView* m_view;
    StatusBar* m_status;
};

}  // namespace

void ShowPreview(QWidget* owner, const report::Document& report, const ReportSubject& about) {
    Form::of<FrmPrinter>().show(owner, report, about);
}
