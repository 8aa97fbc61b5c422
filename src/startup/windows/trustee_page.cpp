#include "startup/windows/trustee_page.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "config/state.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/values/values.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/access_rights.h"
#include "startup/operations.h"
#include "startup/visible_projects.h"
#include "startup/windows/frm_people.h"

namespace {

enum Column { name, type, exist, supervise = 6 };

/// "ALL" stands for every trustee when they are removed. Names are found in any letter case, so a trustee who
/// has been given that name in another program is removed under "all".
QString oneTrustee(const QString& trustee) {
    return trustee == allTrustees ? trustee.toLower() : trustee;
}

QString letter(const Trustee& trustee) {
    return trustee.isGroup ? "G" : "P";
}

const QString documentHint =
    QStringLiteral("A document without trustees of its own has the rights of its project.");

FieldPanel* documentFields() {
    auto* fields = new FieldPanel(2);
    fields->add<ShownText>("Dwgno", "Doc No.");
    fields->add<ShownText>("Sheetno", "Sht");
    return fields;
}

FieldPanel* projectFields() {
    auto* fields = new FieldPanel;
    fields->add(new ChoiceBox("lstProject", ChoiceBox::Typing::ListOnly), "&Project");
    return fields;
}

}  // namespace

TrusteePage::TrusteePage(const QString& bannerTitle, FieldPanel* fields, const QString& gridName,
                         const QString& whileEmpty)
    : m_grid(new Grid(gridName)), m_hint(new QLabel(whileEmpty)), m_whileEmpty(whileEmpty) {
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(new Banner(bannerTitle, "LOCK"));
    rows->addWidget(fields);
    m_grid->setAccessibleName("Trustees");
    m_grid->setFormatText("Name|Type|Exist|View|Edit|Issue|Supervise|");
    m_grid->setColumnPictures(type, PictureList({"LOCK", "ADDUSER", "ADDGROUP"}));
    for (int right = exist; right <= supervise; ++right) m_grid->setColumnType(right, Grid::Type::Boolean);
    m_grid->setStretchColumn(supervise + 1);
    m_grid->setEditable(true);
    connect(m_grid, &Grid::beforeEdit, this, [](int, int column, bool& refuse) { refuse = column < exist; });
    connect(m_grid, &Grid::afterEdit, this, &TrusteePage::storeRow);
    auto* frame = new QVBoxLayout;
    frame->setContentsMargins(Theme::margin, 0, Theme::margin, Theme::margin);
    frame->setSpacing(Theme::gap);
    frame->addWidget(m_grid, 1);
    m_hint->setWordWrap(true);
    frame->addWidget(m_hint);
    rows->addLayout(frame, 1);
}

void TrusteePage::say(const QString& whileEmpty) {
    m_hint->setText(whileEmpty);
}

void TrusteePage::load() {
    m_grid->clearRows();
    m_shown.clear();
    attempt({}, [this] {
        m_shown = stored();
        for (const auto& [trustee, isGroup, rights] : std::as_const(m_shown)) {
            QStringList cells = {trustee, isGroup ? "2" : "1"};
            for (const bool right : {rights.Exist, rights.View, rights.Edit, rights.Issue, rights.Supervise})
                cells += values::text(right);
            m_grid->addRow(cells.join('\t'));
        }
    });
    m_grid->fitColumns();
}

void TrusteePage::storeRow(int row) {
    if (row < m_grid->firstRow()) return;
    const auto ticked = [&](int right) { return m_grid->isTicked(row, exist + right); };
    const Trustee changed{m_grid->text(row, name),
                          m_grid->text(row, type) == "2",
                          {ticked(0), ticked(1), ticked(2), ticked(3), ticked(4)}};
    // What could not be stored must not look as if it had been.
    if (!ready() || !isAsShown(changed.name) || !change([&] { store(changed); })) return load();
    std::ranges::replace(m_shown, changed.name, changed, &Trustee::name);
}

bool TrusteePage::isAsShown(const QString& trustee) const {
    const auto shown = std::ranges::find(m_shown, trustee, &Trustee::name);
    if (shown != m_shown.end() && stored().contains(*shown)) return true;
    ask::message("The rights of " + trustee + " have been changed by somebody else meanwhile",
                 ask::Icon::Exclamation);
    return false;
}

bool TrusteePage::ready() const {
    return m_leftByUser == std::pair(subject(), stored()) || mayChange();
}

bool TrusteePage::change(const std::function<void()>& work) {
    return attempt(
        {},
        [&] {
            work();
            m_leftByUser = {subject(), stored()};
        },
        ask::Icon::Critical);
}

void TrusteePage::add(QStringList names, bool isGroup) {
    const QList<Trustee> present = stored();
    names.removeIf([&](const QString& one) {
        return std::ranges::any_of(present, [&](const Trustee& he) { return values::same(he.name, one); });
    });
    if (!names.isEmpty() && ready() && mayClose())
        for (const QString& one : names) change([&] { store({one, isGroup, TrusteeRights::all()}); });
    load();
}

bool TrusteePage::mayClose() {
    if (!isSecured() || !stored().isEmpty()) return true;
    if (!ask::confirmed(subject() +
                            "\r\n\r\nhas no trustees yet. From now on only those who are listed here will "
                            "find it." +
                            staysOpen() + "\r\nAre you sure ?",
                        ask::Icon::Question, "Vellumark - Security", 2))
        return false;
    // Somebody else may have closed it meanwhile.
    if (!stored().isEmpty()) return ready();
    const QString user = glb_strUserName.trimmed();
    const bool mayDoEverything = glb_ServerSettings.DocumentSecurity && user == builtInManager;
    return mayDoEverything || change([&] { store({user, false, TrusteeRights::all()}); });
}

void TrusteePage::addPeople() {
    add(PickPeople(this, PeopleMode::People).names, false);
}

void TrusteePage::addGroup() {
    add(PickPeople(this, PeopleMode::Groups).groups, true);
}

bool TrusteePage::mayOpen() const {
    return !isSecured() || stored().size() != 1 ||
           ask::confirmed(subject() + "\r\n\r\nhas no other trustee. " + m_whileEmpty + "\r\nAre you sure ?",
                          ask::Icon::Question, "Vellumark - Security", 2);
}

void TrusteePage::removeCurrent() {
    const int row = m_grid->currentRow();
    if (row < m_grid->firstRow() || !ready() || !mayOpen() || !ready()) return;
    if (change([&] { remove(oneTrustee(m_grid->text(row, name))); })) m_grid->removeRow(row);
}

void TrusteePage::removeAll() {
    if (ready()) change([this] { remove(allTrustees); });
}

DocumentTrustees::DocumentTrustees()
    : TrusteePage("Trustees of the Document", documentFields(), "grdDwgTrust", documentHint),
      m_number(findChild<ShownText*>("Dwgno")),
      m_sheet(findChild<ShownText*>("Sheetno")) {}

void DocumentTrustees::show(const DocKey& document) {
    m_document = document;
    m_number->setText(document.DWGNO.trimmed());
    m_sheet->setText(document.SHEETNO.trimmed());
    m_changes.clear();
    attempt({}, [this] {
        m_read = findDocument(m_document.DWGNO, m_document.SHEETNO, m_document.DBSOURCE);
        m_changes = revisionsProtectedAlike(m_number->text(), m_sheet->text()).join(", ");
    });
    say(m_changes.isEmpty() ? documentHint
                            : documentHint + "\nWhat you change here is changed on " + m_changes +
                                  ", too, which is to replace this one.");
    load();
}

bool DocumentTrustees::mayChange() const {
    const auto now = findDocument(m_document.DWGNO, m_document.SHEETNO, m_document.DBSOURCE);
    if (now && m_read && refused(objectionToAnother(*m_read, *now))) return false;
    return !refused(now ? objectionTo(Operation::AlterTrustees, *now)
                        : "This document has been archived, renumbered or deleted meanwhile");
}

bool DocumentTrustees::isSecured() const {
    return glb_ServerSettings.DocumentSecurity;
}

QString DocumentTrustees::subject() const {
    return "DwgNo " + m_number->text() + "\r\nSht " + m_sheet->text() +
           (m_changes.isEmpty() ? "" : "\r\nand its next revision " + m_changes);
}

QList<Trustee> DocumentTrustees::stored() const {
    return docTrustees(m_number->text(), m_sheet->text());
}

void DocumentTrustees::store(const Trustee& trustee) {
    SetDocTrustee(trustee.name, letter(trustee), m_number->text(), m_sheet->text(), trustee.rights);
}

void DocumentTrustees::remove(const QString& trustee) {
    RemoveDocTrustees(trustee, m_number->text(), m_sheet->text());
}

QString DocumentTrustees::staysOpen() const {
    QStringList open;
    for (const DocRecord& other : m_read ? otherRevisionsOf(*m_read) : QList<DocRecord>())
        if (isInRegister(other, u"ARCH") && docTrustees(other.DWGNO, other.SHEETNO).isEmpty())
            open += sheetName(other);
    return open.isEmpty() ? QString()
                          : "\r\nIts revisions in the archive stay open until they get trustees, too:\r\n" +
                                firstOf(open).join("\r\n") + "\r\n";
}

ProjectTrustees::ProjectTrustees()
    : TrusteePage("Trustees of a Project", projectFields(), "grdProjectTrust",
                  "A project without trustees is open to everybody."),
      m_projects(findChild<ChoiceBox*>("lstProject")) {
    connect(m_projects, &ChoiceBox::chosen, this, [this] { load(); });
}

void ProjectTrustees::showProjects() {
    // A project that nobody may see any more can still be opened by the one who lets people in again.
    const bool isManager = glb_strUserName.trimmed() == builtInManager;
    m_projects->setItems(isManager ? projectNames(Entries::All) : LoadProjectList(Entries::All));
    m_projects->setText({});
    load();
}

bool ProjectTrustees::mayChange() const {
    if (m_projects->text().isEmpty()) {
        ask::message("You need to select a project first", ask::Icon::Exclamation);
        return false;
    }
    if (mayChangeProjectTrustees(m_projects->text(), glb_strUserName.trimmed())) return true;
    ask::message("Insufficient rights to alter trustees", ask::Icon::Exclamation, "Security Insufficient");
    return false;
}

bool ProjectTrustees::isSecured() const {
    return glb_ServerSettings.ProjectSecurity;
}

QString ProjectTrustees::subject() const {
    return "Project " + m_projects->text();
}

QList<Trustee> ProjectTrustees::stored() const {
    return projectTrustees(m_projects->text());
}

void ProjectTrustees::store(const Trustee& trustee) {
    SetProjectTrustee(trustee.name, letter(trustee), m_projects->text(), trustee.rights);
}

void ProjectTrustees::remove(const QString& trustee) {
    RemoveProjectTrustees(trustee, m_projects->text());
}
