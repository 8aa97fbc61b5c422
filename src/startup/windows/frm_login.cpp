#include "startup/windows/frm_login.h"

#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QTimer>
#include <QVBoxLayout>

#include "config/pick_lists.h"
#include "config/state.h"
#include "foundation/report.h"
#include "platform/wait/busy.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/theme.h"
#include "startup/data_sets.h"
#include "startup/state.h"
#include "startup/user_profile.h"
#include "startup/windows/title_band.h"

using namespace std::chrono_literals;

namespace {

/// Another data set is opened at once, so the arrow keys must not run through them: they open the list.
class DataSetBox : public ChoiceBox {
public:
    DataSetBox() : ChoiceBox("Datasetlist", Typing::ListOnly, true) {}

protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool moves = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down ||
                           event->key() == Qt::Key_PageUp || event->key() == Qt::Key_PageDown ||
                           event->key() == Qt::Key_Home || event->key() == Qt::Key_End;
        if (moves || !event->text().trimmed().isEmpty())
            showPopup();
        else
            event->ignore();
    }
};

}  // namespace

FrmLogin::FrmLogin()
    : Form("frmLogin"),
      m_dataSets(new DataSetBox),
      m_users(new ChoiceBox("username", ChoiceBox::Typing::Allowed, true)),
      m_password(new QLineEdit),
      m_message(new QLabel("V " VELLUMARK_VERSION "  ")) {
    setWindowTitle("Vellumark Login");
    setBorder(Border::Fixed);
    setTitleButtons(false, false, false);

    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(new TitleBand("Vellumark", "Comprehensive Technical Document/Parts Management"));
    rows->addWidget(fields());
    rows->addWidget(buttons());
    page->setMinimumWidth(430);
    setCentralWidget(page);
}

QWidget* FrmLogin::fields() {
    m_password->setObjectName("Password");
    m_password->setEchoMode(QLineEdit::Password);
    auto* panel = new FieldPanel;
    panel->layout()->setContentsMargins(28, 24, 28, 12);
    panel->add(m_dataSets, "&Data Set");
    panel->add(m_users, "&User Name");
    panel->add(m_password, "&Password");
    connect(m_dataSets, &ChoiceBox::chosen, this, &FrmLogin::chooseDataSet);
    connect(m_users, &ChoiceBox::chosen, this, &FrmLogin::chooseUser);
    return panel;
}

QWidget* FrmLogin::buttons() {
    m_message->setObjectName("vers");
    m_message->setForegroundRole(QPalette::PlaceholderText);
    auto* login = new QPushButton("&Login");
    login->setObjectName("btnLogin");
    auto* exit = new QPushButton("E&xit");
    exit->setObjectName("btnExit");
    exit->setToolTip("Leave Vellumark");
    setDefaultButton(login);
    setCancelButton(exit);
    connect(login, &QPushButton::clicked, this, &FrmLogin::logOn);
    connect(exit, &QPushButton::clicked, this, [this] { end(LogOnWindow::End::Left); });

    auto* panel = new QWidget;
    auto* row = new QHBoxLayout(panel);
    row->setContentsMargins(28, 10, 28, 24);
    row->addWidget(m_message, 1);
    row->addWidget(login);
    row->addWidget(exit);
    return panel;
}

void FrmLogin::load() {
    m_dataSets->setItems(LoadDataSetList());
    m_dataSets->setText(FindDataSet(glb_strCentralPath, glb_strDataPath, glb_strDbKind));
    m_dataSets->setEnabled(m_dataSets->count() > 1);
    if (glb_ServerSettings.WindowsLogin)
        for (QWidget* box : {static_cast<QWidget*>(m_dataSets), static_cast<QWidget*>(m_users),
                             static_cast<QWidget*>(m_password)})
            box->setEnabled(false);
    else
        m_users->setItems(LoadUserList("VMUSER"));
    CentreForm(*this);
}

LogOnWindow::End FrmLogin::ask(const QString& user, const QString& password) {
    m_end.reset();
    m_users->setText(user.isEmpty() ? lastUser() : user);
    m_password->setText(password);
    show();
    bringToFront();
    m_users->setFocus();
    if (!glb_ServerSettings.WindowsLogin) chooseUser();
    // The account says who it is: the window only shows it.
    if (glb_ServerSettings.WindowsLogin)
        QTimer::singleShot(6s, this, [this] { end(LogOnWindow::End::LoggedOn); });

    const QPointer<FrmLogin> self(this);
    waits::until([&] { return !self || !isLoaded() || m_end; });
    return self && m_end ? *m_end : LogOnWindow::End::Left;
}

void FrmLogin::chooseUser() {
    const QString name = m_users->text().trimmed();
    if (name.isEmpty()) return;
    LoadUserProfile(name);  // tells when there is no such user
    m_password->setFocus();
}

bool FrmLogin::focusNextPrevChild(bool next) {
    const QString typed = m_users->text();
    if (next && focusWidget() == m_users && !typed.isEmpty()) {
        QStringList proposed = m_users->items();
        proposed.removeIf([&](const QString& name) { return !name.startsWith(typed, Qt::CaseInsensitive); });
        if (proposed.size() == 1) m_users->setText(proposed.first());
    }
    return Form::focusNextPrevChild(next);
}

void FrmLogin::chooseDataSet() {
    bool moved = false;
    attempt("Datasetlist_Click:", [&] { moved = moveToDataSet(m_dataSets->text()); });
    if (moved) return end(LogOnWindow::End::OtherDataSet);
    m_dataSets->setText(FindDataSet(glb_strCentralPath, glb_strDataPath, glb_strDbKind));
}

void FrmLogin::logOn() {
    if (glb_ServerSettings.WindowsLogin) return end(LogOnWindow::End::LoggedOn);
    // A name typed in another letter case becomes the one that the system knows.
    if (const int known = m_users->findText(m_users->text(), Qt::MatchFixedString); known >= 0)
        m_users->setText(m_users->itemText(known));
    const waits::Busy pointer;  // the window has its own from the end of this on
    // One that is copied from a mail often brings the end of its line.
    const QString password = m_password->text().remove('\r').remove('\n');
    bool right = false;
    attempt("btnLogin_Click:", [&] { right = logOnWith(m_users->text(), password); });
    if (right) return end(LogOnWindow::End::LoggedOn);
    m_password->setFocus();
    m_password->selectAll();
}

void FrmLogin::end(LogOnWindow::End how) {
    m_end = how;
    centralWidget()->setEnabled(false);
    setCursor(Qt::WaitCursor);
    if (how == LogOnWindow::End::Left) return;
    // No event runs until the desktop is there, and its data may come from far away.
    m_message->setText(how == LogOnWindow::End::LoggedOn ? "Opening the desktop ..."
                                                         : "Opening the data set ...");
    repaint();
}
