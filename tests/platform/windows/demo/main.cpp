// Every control of the windows in use, to be tried by mouse and keyboard and to be looked at. Started with
// the names of files, it shows those as drawings.
#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTimer>
#include <QVBoxLayout>

#include "drawing_demo.h"
#include "grid_demo.h"
#include "platform/windows/banner.h"
#include "platform/windows/boxes.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/file_chooser.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/panes.h"
#include "platform/windows/pictures.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "platform/windows/tree.h"
#include "report_demo.h"

namespace {

/// A small fixed dialog with a question in it.
class Question : public Form {
public:
    Question() : Form("Question"), answer(new QPlainTextEdit) {
        setWindowTitle("Vellumark");
        setBorder(Border::Fixed);
        setTitleButtons(false, false, false);
        auto* page = new QWidget;
        auto* layout = new QVBoxLayout(page);
        layout->setContentsMargins({});
        layout->addWidget(new Banner("Reason for Rejection", "REJECT"));
        auto* fields = new FieldPanel;
        answer->setObjectName("txtAnswer");
        answer->setTabChangesFocus(true);
        answer->setMinimumSize(360, 80);
        fields->add(answer, "&Answer");
        layout->addWidget(fields);
        auto* buttons = new QHBoxLayout;
        buttons->setContentsMargins(Theme::margin, 0, Theme::margin, Theme::margin);
        buttons->addStretch();
        auto* cancel = new QPushButton("Cancel");
        auto* ok = new QPushButton("OK");
        buttons->addWidget(cancel);
        buttons->addWidget(ok);
        layout->addLayout(buttons);
        setCentralWidget(page);
        setDefaultButton(ok);
        setCancelButton(cancel);
        connect(ok, &QPushButton::clicked, this, [this] { unload(); });
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
        answer->setFocus();
    }
    QPlainTextEdit* answer;

protected:
    void load() override {
        CentreForm(*this);
        setTopmost(true);
    }
};

class Controls : public Form {
public:
    Controls() : Form("Controls") {
        setWindowTitle("Vellumark - Desktop");
        addMenus();
        addToolBar(makeToolBar());
        setStatusBar(makeStatusBar());

        auto* panelDesktop = new Panes("PanelDesktop", Qt::Horizontal);
        auto* left = new Panes("PanelLeft", Qt::Vertical);
        left->add(makeSearch());
        left->add(makeInformation());
        panelDesktop->add(left);
        panelDesktop->add(makeTransmittal());
        setCentralWidget(panelDesktop);
        QTimer::singleShot(0, this, [=] {
            panelDesktop->setShare(0, 0.3);
            left->setShare(0, 0.45);
        });
        setPlace({0, 0, 20000, 11000});
    }

private:
    void say(const QString& text) { (*m_status)["MESSAGE"].setText(text); }

    void addMenus() {
        menus().add(
            {"mnuDeskTop",
             "&Desktop",
             "",
             {{"mnuDocRefresh", "Refresh", "F5"},
              {"mnuDesktopDetail", "Detail"},
              {"mnuSubitems", "Subitems", "", {{"mnuShowParts", "Parts"}, {"mnuShowRefs", "References"}}},
              MenuItem::line,
              {"mnuDesktopSelectAll", "Select All"},
              {"mnuDeskRemSel", "Remove Selected Items"},
              MenuItem::line,
              {"Finpull", "E&xit", "F12"}}});
        menus().add({"editpull",
                     "D&ocument",
                     "",
                     {{"editdrawpull", "&Edit/Open", "F2"},
                      {"mnuDocView", "View"},
                      {"Updatepull", "Properties", "Ctrl+E"},
                      {"mnuAsk", "Ask a Question", "Ctrl+D"},
                      {"mnuBox", "Show a Message"},
                      {"mnuInput", "Enter a Text"},
                      {"mnuFile", "Select a File"},
                      {"mnuReport", "Show a Report"}}});
        menus().add(
            {"mnuAdd",
             "Add",
             "",
             {{"MnuAddSel0", "Add Single"}, {"MnuAddSel1", "Add Selected"}, {"MnuAddSel2", "Add Desktop"}},
             false});
        menus()["mnuDesktopDetail"].setTicked(true);
        menus()["mnuShowParts"].setTicked(false);
        menus()["mnuShowRefs"].setTicked(true);
        menus()["mnuDocView"].setEnabled(false);
        connect(&menus(), &Menus::clicked, this, [this](const QString& key) {
            if (key == "Finpull") unload();
            if (key == "mnuAsk") Form::of<Question>().showAndWait(this);
            if (key == "mnuDesktopDetail") menus()[key].setTicked(!menus()[key].ticked());
            if (key == "mnuInput")
                say(ask::input({"Please Enter Description For Backup", "Vellumark Backup"})
                        .value_or("cancelled"));
            if (key == "mnuFile") chooseFile();
            if (key == "mnuReport") showReport(this);
            if (key == "mnuBox" &&
                ask::confirmed("Are you sure you want to make \r\nDwgNo AB-1204\r\nSht 01\r\nPublic",
                               ask::Icon::Question, "Vellumark - Security", 2))
                say("Yes");
        });
    }

    void chooseFile() {
        FileChooser chooser(
            {.title = "Select File", .filter = "Drawing Files (*.DWG) |*.DWG|All Files(*.*)|*.*"}, this);
        auto* fields = new FieldPanel(2, this);
        fields->add<QLineEdit>("txtDwgNo", "Doc.No");
        fields->add<QLineEdit>("txtRevD", "Rev.");
        fields->add<QLineEdit>("txtTitle", "Title/Desc", true);
        auto* preview = new QLabel("Preview", this);
        preview->setMinimumWidth(220);
        preview->setAlignment(Qt::AlignCenter);
        chooser.addFields(fields);
        chooser.addPreview(preview);
        connect(&chooser, &FileChooser::browsed, preview, &QLabel::setText);
        say(chooser.run().join(", "));
        delete fields;
        delete preview;
    }

    QToolBar* makeToolBar() {
        using Kind = ToolItem::Kind;
        m_tools = new ToolBar("Toolbarmain");
        m_tools->setAccessibleName("Main Toolbar");
        m_tools->addAll({{"NEW", "Create New Documents"},
                         {"SEARCH", "Search for Documents"},
                         {"VIEW", "View Selected Document"},
                         {"OPEN", "Open Selected document"},
                         {"", "", Kind::Line},
                         {"SEND", "Send Mail"},
                         {"MAILIN", "View Mail In"},
                         {"UPDATE", "Refresh Desktop"},
                         {"DETAIL", "Toggle Desktop Detail", Kind::TwoState},
                         {"REPORTS", "Vellumark Report Generator"},
                         {"TRANSMIT", "View/Create transmittals"},
                         {"WORKFLOW", "View currently outstanding workflow documents"},
                         {"ADDOTHER", "Add File to Transmittal", Kind::Button, "ADD"}});
        m_tools->addEntry("ADDOTHER", "ADDREF", "References");
        m_tools->addEntry("ADDOTHER", "ADDPARTS", "Add Parts");
        auto* panel = new QWidget;
        auto* row = new QHBoxLayout(panel);
        row->setContentsMargins(8, 0, 8, 0);
        row->addWidget(new QCheckBox("Restrict Access"));
        row->addWidget(new QCheckBox("Own Document"));
        m_tools->addPanel("ACCESSHOLDER", panel);
        m_tools->add({"EXIT", "Leave Vellumark"});
        (*m_tools)["OPEN"].setEnabled(false);
        (*m_tools)["DETAIL"].setTicked(true);
        connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) { say(key); });
        connect(m_tools, &ToolBar::entryClicked, this,
                [this](const QString& button, const QString& key) { say(button + " " + key); });
        return m_tools;
    }

    QStatusBar* makeStatusBar() {
        m_status = new StatusBar("StatusBar1");
        m_status->add("MESSAGE", "", true).setText("Vellumark Desktop");
        m_status->add("DATASET", "Current Data-Set").setText("Head Office");
        m_status->add("MAIL", "Mail Status").setPicture("YESMAIL");
        m_status->add("DOCUMENTS", "Items on desktop").setText("214");
        m_status->add("ONLINE", "File status").setPicture("ONLINE");
        m_status->add("USER", "Name of Logged In User").setText("MANAGER");
        (*m_status)["MESSAGE"].setPicture("TIP");
        (*m_status)["DATASET"].setPicture("DATABANK");
        (*m_status)["DOCUMENTS"].setPicture("DOCS");
        (*m_status)["DOCUMENTS"].setClickable(true);
        (*m_status)["USER"].setPicture("SMALLPERSON");
        auto* progress = new ProgressPanel("Progressbar");
        progress->setAccessibleName("Progress of Operation");
        progress->setToolTip("Progress of Operation");
        progress->setFixedWidth(160);
        progress->setFill(62);
        progress->setCaption("62 %");
        m_status->addControl(progress);
        connect(progress, &ProgressPanel::clicked, this, [this] { say("Stopped"); });
        connect(m_status, &StatusBar::clicked, this, [this](const QString& key) { say("Reloading " + key); });
        return m_status;
    }

    QWidget* makeSearch() {
        auto* tabs = new TabStrip("tabQuery");
        auto* tree = new Tree("Maintree");
        tree->setAccessibleName("Search Tree");
        tree->add("", {"PERSONAL", "Personal", "SMALLPERSON"});
        tree->add("PERSONAL", {"LASTMAIL", "Mail In", "SMALLMAIL"});
        tree->add("PERSONAL", {"LAST5", "Last 5", "SMALLCLOCK"});
        tree->add("PERSONAL", {"LASTWFIN", "Workflow docs waiting for me", "WFIN"});
        tree->add("PERSONAL", {"LASTWFOUT", "My workflow docs", "WFOUT"});
        tree->add("", {"SEARCH", "Search", "SMALLSEARCHES"});
        tree->add("SEARCH", {"D1", "Project", "PROJECTS"});
        for (const QString& project : QStringList{"Harbour Bridge", "Mill Lane School", "Ward Block C"})
            tree->add("D1", {"PROJECT\t" + project, project, "PROJECT"});
        tree->add("SEARCH", {"D2", "Register", "PROJECTS"});
        tree->add("D2", {"REGISTER\t1\tDrawings", "Drawings", "SMALLREGISTER"});
        tree->expandAll();
        connect(tree, &Tree::nodeClicked, this, &Controls::say);
        connect(tree, &Tree::menuWanted, this,
                [this](const QString&, const QPoint& place) { menus().popUp("mnuAdd", place); });
        tabs->addTab("Search", tree);
        tabs->addTab("View", new QLabel("View"));
        tabs->addTab("Query", criteriaGrid());
        tabs->addTab("Tree", new QLabel("Tree"));
        tabs->setOffered(1, false);
        connect(tabs, &TabStrip::switching, this, [this](int, int to, bool& refuse) {
            refuse = to == 3;
            if (refuse) say("This tab can't be chosen now");
        });
        return tabs;
    }

    QWidget* makeInformation() {
        auto* page = new QWidget;
        auto* layout = new QVBoxLayout(page);
        layout->setContentsMargins({});
        layout->setSpacing(0);
        auto* banner = new Banner("Document Details", "DRAW");
        banner->setPictureTip("Reload Desktop");
        connect(banner, &Banner::pictureClicked, this, [this] { say("Reload Desktop"); });
        layout->addWidget(banner);
        auto* fields = new FieldPanel;
        auto* app = new ChoiceBox("lstApp", ChoiceBox::Typing::Allowed, true);
        app->setItems({"Word processor", "Drawing board", "Spreadsheet"});
        app->setText("Drawing board");
        fields->add(app, "&Application");
        auto* type = new ChoiceBox("lstIssue", ChoiceBox::Typing::ListOnly);
        type->setItems({"REGISTERED", "ISSUED", "READY_FOR_REISSUE"});
        type->setText("ISSUED");
        fields->add(type, "&Issue Status");
        auto* list = new ListBox("Issuelist");
        list->setItems({"PRELIMINARY", "FOR APPROVAL", "FOR CONSTRUCTION", "AS BUILT"});
        list->setText("FOR APPROVAL");
        fields->add(list, "Issue &Levels");
        layout->addWidget(fields, 1);
        return page;
    }

    QWidget* makeTransmittal() {
        auto* tabs = new TabStrip("szToolBar", nullptr, TabStrip::Side::Left);
        auto* page = new QWidget;
        auto* layout = new QVBoxLayout(page);
        layout->setContentsMargins({});
        layout->addWidget(new Banner("Outbound Mail / Transmittals", "TRANSMIT"));
        auto* fields = new FieldPanel(2);
        fields->add<QLineEdit>("txtTransID", "Trans Id")->setText("T-000482");
        fields->findChild<QLineEdit*>("txtTransID")->setEnabled(false);
        fields->add<QLineEdit>("lblDate", "Date")->setText("14-03-2024");
        fields->add<QLineEdit>("txtMailTo", "&To", true)->setText("Site office; J. Smith, Harbour Board");
        fields->add<QLineEdit>("txtMailSubject", "&Subject/Title", true)->setText("Pile caps, revision C");
        fields->add<QPlainTextEdit>("txtMailMessage", "&Message", true)
            ->setPlainText(
                "Please find the revised pile cap drawings.\nSheets 03 and 04 replace those of 2 March.");
        fields->add<ShownText>("lblCreatedby", "Created By")->setText("MANAGER");
        fields->add<QLineEdit>("txtEmpty", "Reference")->setPlaceholderText("optional");
        fields->add<QCheckBox>("chkActioned", "&Actioned");
        layout->addWidget(fields, 1);
        auto* row = new QHBoxLayout;
        row->setContentsMargins(Theme::margin, 0, Theme::margin, Theme::margin);
        row->addStretch();
        auto* off = new QPushButton("Start Transfer");
        off->setEnabled(false);
        row->addWidget(off);
        row->addWidget(new QPushButton("&Change"));
        auto* send = new QPushButton("S&end");
        row->addWidget(send);
        setDefaultButton(send);
        connect(send, &QPushButton::clicked, this, [this] { say("Sent"); });
        layout->addLayout(row);
        tabs->addTab("Outbound\nTransmittals", page);
        tabs->addTab("Search\nOutbound\nTransmittals", makeList());
        tabs->addTab("Documents", deskGrid());
        tabs->addTab("Inbox", new QLabel("Inbox"));
        tabs->addTab("Remote Working", new QLabel("Remote"));
        return tabs;
    }

    QWidget* makeList() {
        auto* grid = new Grid("Transsearchgrid");
        grid->setAccessibleName("Matching Transmittals");
        grid->setFormatText("<ID|<To|<Created|^Actioned|<Subject|");
        grid->setColumnType(3, Grid::Type::Boolean);
        for (int i = 1; i <= 60; ++i)
            grid->addRow(QString("T-%1\tHarbour Board\t%2-03-2024\t%3\tPile caps, sheet %4")
                             .arg(480 + i, 6, 10, QChar('0'))
                             .arg(1 + i % 28, 2, 10, QChar('0'))
                             .arg(i % 3 ? "True" : "False")
                             .arg(i));
        grid->fitColumns();
        grid->setStretchColumn(4);
        grid->setCurrentRow(3);
        return grid;
    }

    ToolBar* m_tools = nullptr;
    StatusBar* m_status = nullptr;
};

}  // namespace

int main(int argc, char** argv) {
    QApplication program(argc, argv);
    Theme::apply();
    Boxes boxes;
    ask::answeredBy(&boxes);
    QTimer::singleShot(0, &program, [] {
        if (const QStringList files = QApplication::arguments().mid(1); !files.isEmpty())
            showDrawings(files);
        else
            Form::of<Controls>().showAndWait(nullptr);
        QCoreApplication::exit();
    });
    return QApplication::exec();
}
