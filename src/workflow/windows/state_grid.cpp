#include "workflow/windows/state_grid.h"

#include "foundation/windows/frm_question.h"
#include "platform/ask/ask.h"
#include "platform/windows/form.h"

using namespace workflow;

namespace {

enum Column { Number, State, SignBy, SignerType, SignDate, SignedCell, Comment, AutoUpstate, Notify };
constexpr int answerLimit = 255;

QString signedText(const WorkflowEntryRecord& entry) {
    return values::same(entry.Signed, u"False") ? pending : entry.Signed;
}

}  // namespace

StateGrid::StateGrid(const NoteContext& context) : Grid("grdState"), m_context(context) {
    setAccessibleName("Sign-Off Details");
    setFormatText("<No.|<State|<Sign By|<Type|<Sign Date|<Signed|Comment||");
    const char* keys[] = {"READONLY", "READONLY", "READONLY", "READONLY", "READONLY",
                          "SIGNOFF",  "TEXT",     "HIDDEN",   "HIDDEN"};
    for (int column = Number; column <= Notify; ++column) setColumnKey(column, keys[column]);
    setColumnHidden(AutoUpstate, true);
    setColumnHidden(Notify, true);
    setStretchColumn(Comment);
    fitRows(Comment);
    setEditable(true);

    Menus& menus = context.window.menus();
    menus.add({.key = "mnuOverRide",
               .caption = "Manager OverRides",
               .items = {{"mnuOverRideManagerSign", "Manager Sign"},
                         {"mnuOverRideManagerReject", "Manager Reject"}},
               .visible = false});
    connect(&menus["mnuOverRideManagerSign"], &Entry::clicked, this, [this] {
        m_context.run([this] {
            if (confirmOverride("Sign Off")) signOff(Acting::Override);
        });
    });
    connect(&menus["mnuOverRideManagerReject"], &Entry::clicked, this, [this] {
        m_context.run([this] {
            if (confirmOverride("reject")) reject(Acting::Override);
        });
    });
    connect(this, &Grid::currentRowChanged, this, [this] { m_context.setButtons(); });
    connect(this, &Grid::beforeEdit, this, &StateGrid::prepareEdit);
    connect(this, &Grid::afterEdit, this, &StateGrid::takeEdit);
    connect(this, &Grid::menuWanted, this, &StateGrid::offerOverride);
}

void StateGrid::subDisplayStates(const QList<WorkflowStateRecord>& path, const SeenFiles& seen) {
    m_path = path;
    m_seen = seen;
    clearRows();
    const WorkflowNote& note = m_context.note;
    const auto current = currentEntry(note);
    for (int at = 0; at < note.entries.size(); ++at) {
        const WorkflowEntryRecord& entry = note.entries[at];
        const WorkflowStateRecord state = stateOf(note, at, path);
        const int row = addRow(
            QStringList{QString::number(entry.Position), entry.StateName, entry.SignBy,
                        entry.SignByType == u"[FAILED]" ? QString("[EXTERNAL]") : entry.SignByType,
                        values::isUnset(entry.SignDate) ? QString("Not Signed")
                                                        : values::format(entry.SignDate, u"dd/mm/yyyy"),
                        signedText(entry), entry.Comment, values::text(state.AutoUpstate), state.Notify});
        const bool isCurrent = current == at;
        if (isCurrent || note.doc.isIn(entry.StateName)) setTextColour({row, Number, Comment}, Qt::blue);
        setBold(row, isCurrent);
        if (isCurrent) setCurrentCell(row, SignedCell);
    }
    fitColumns(Number, SignedCell, 16);
}

void StateGrid::signOff(Acting acting) {
    const int entry = selectedEntry();
    const WorkflowNote shown = m_context.note;
    if (!mayAct(shown, entry, acting)) return;
    setText(currentRow(), SignedCell, signedYes);
    if (!ask::confirmed("Are you sure you wish to Approve this workflow note ?")) return restoreCell(entry);
    const auto comment = AskQuestion(
        &m_context.window,
        {"You have chosen to Approve this workflow note\n\nIf you wish to make any comments do so now",
         "Sign Off Comment",
         {},
         commentWidth(acting),
         true,
         {},
         "No Comment"});
    if (!stateOf(shown, entry, m_path).AutoUpstate)
        ask::message(
            "It is no longer a possibility to allow Non-Auto Up-State\n"
            "To avoid seeing this message again ask your Administrator\n"
            "to change the status of the workpath " +
                shown.doc.WorkPath + "\nto Auto-Upstate",
            ask::Icon::Information);
    m_context.take(SignOff(shown, entry, comment.value_or(QString()), acting, m_seen));
}

void StateGrid::reject(Acting acting) {
    const int entry = selectedEntry();
    const WorkflowNote shown = m_context.note;
    if (!mayAct(shown, entry, acting)) return;
    setText(currentRow(), SignedCell, signedRejected);
    if (!ask::confirmed("Are you sure you wish to reject this workflow note ?")) return restoreCell(entry);
    std::optional<QString> reason;
    do {
        reason = AskQuestion(
            &m_context.window,
            {"You have chosen to reject this workflow note\n\nYou must state a reason for the rejection",
             "Vellumark Workflow",
             {},
             reasonWidth(shown.entries[entry], acting),
             true});
        if (!reason) return restoreCell(entry);
    } while (reason->trimmed().isEmpty());
    m_context.take(Reject(shown, entry, *reason, acting));
}

void StateGrid::restoreCell(int entry) {
    setText(entry + firstRow(), SignedCell, signedText(m_context.note.entries.value(entry)));
}

void StateGrid::prepareEdit(int row, int column, bool& refuse) {
    const WorkflowNote& note = m_context.note;
    if (mayGiveReason(note)) m_context.run([this] { askForReason(); });
    refuse = note.doc.ComApply.isEmpty() || column != SignedCell || !mayAct(note, row - firstRow());
    if (!refuse) setComboList("Pending|Yes|Rejected");
}

void StateGrid::askForReason() {
    const QString reason =
        AskQuestion(&m_context.window,
                    {"Please enter reason for this workflow note", "Vellumark Workflow", {}, answerLimit})
            .value_or(QString())
            .trimmed();
    if (reason.isEmpty())
        ask::message("There are no details so the document can't be worked on", ask::Icon::Information);
    else
        m_context.take(giveReason(m_context.note, reason));
}

void StateGrid::takeEdit(int row, int column) {
    const QString chosen = text(row, column);
    restoreCell(row - firstRow());
    setCurrentRow(row);
    m_context.run([&] {
        if (chosen == signedYes) signOff(Acting::Own);
        if (chosen == signedRejected) reject(Acting::Own);
    });
}

void StateGrid::offerOverride(int row, int column, QPoint place) {
    if (column == SignedCell && mayAct(m_context.note, row - firstRow(), Acting::Override))
        m_context.window.menus().popUp("mnuOverRide", place);
}

bool StateGrid::confirmOverride(const QString& verb) const {
    return mayAct(m_context.note, selectedEntry(), Acting::Override) &&
           ask::confirmed("Are you sure you wish to " + verb + " this document\nin the absence of " +
                              m_context.note.doc.Waiting + " ?",
                          ask::Icon::Question, "Vellumark - Manager Override");
}
