// An office that draws, submits, signs, rejects and deletes at random, whatever the rules let each person do.
// However it goes, a drawing comes in force only after everybody on its own path has signed what is in force,
// and none is left that nobody can bring any further.

#include <QMap>
#include <random>

#include "lifecycle/gates.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/properties/properties.h"
#include "platform/clock/clock.h"
#include "register/save.h"
#include "startup/operations.h"
#include "support/desktop.h"
#include "workflow/actions.h"
#include "workflow/attachments.h"
#include "workflow/follow_up.h"
#include "workflow/lists.h"
#include "workflow/office.h"
#include "workflow/signed_by.h"
#include "workflow/start.h"

using namespace office;
using namespace workflow;

namespace {

const QStringList people = {"READER", "ENGINEER", "MANAGER"}, drawings = {"BR-300-A", "SC-100-A", "FR-100-A"},
                  projects = {"BRIDGE", "SCHOOL", "FREE"};

/// Agrees to everything, except to look at the workflow instead.
class Agreeable : public ask::Person {
public:
    Agreeable() { ask::answeredBy(this); }
    ~Agreeable() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        if (message.buttons == ask::Buttons::Ok) return ask::Answer::Ok;
        return message.text.contains("view the workflow") ? ask::Answer::No : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input& input) override { return input.value; }
    QStringList files(const ask::FileChoice&) override { return {}; }
};

class AnyOrder : public DesktopTest {
protected:
    AnyOrder() {
        setUpWorkflow();
        execute("INSERT INTO [WORKFLOWS] ([NAME],[Prepath]) VALUES ('Sketches','Light')");
        execute(
            "INSERT INTO [WORKFLOWPATHS] ([NAME],[StatePos],[StateName],[AutoUpstate]) VALUES "
            "('Light',1,?,?)",
            {creatorState, true});
        execute("UPDATE [WORKFLOWPATHS] SET [StateName] = ? WHERE [NAME] = 'Issue' AND [StatePos] = 1",
                {creatorState});
        execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Sketches' WHERE [PROJECT] = 'SCHOOL'");
        execute(
            "INSERT INTO [DRGTYPETBL] ([Drgtype],[Workflow]) VALUES ('Sketch','Sketches'), "
            "('Scheme','Approval'), ('Note','')");
        execute("UPDATE [NAMESTBL] SET [SecEditDoc] = ?, [SecIssue] = ?, [SecDel] = ?, [SecSuper] = ?",
                {true, true, true, true});
        DocRecord free = document("SC-100-A");
        free.DWGNO = "FR-100-A";
        free.PROJECT = "FREE";
        EXPECT_TRUE(fnSaveDoc(free, SaveMode::New));
        openDesktop("MANAGER");
    }
    ~AnyOrder() override { clocks::hold({}); }

    void live(unsigned seed, int steps);
    void finish();

private:
    using Deed = void (AnyOrder::*)();

    int below(qsizetype count) { return int(m_chance() % unsigned(count)); }
    const QString& any(const QStringList& list) { return list[below(list.size())]; }
    /// Sometimes as somebody has had it on his screen for a while.
    std::optional<WorkflowNote> anyNote() {
        if (!m_shown.isEmpty() && below(4) == 0) return m_shown[below(m_shown.size())];
        const auto notes = readWorkFlowDocs({}, "[DocId]");
        if (notes.isEmpty()) return {};
        m_shown.append(note(notes[below(notes.size())].DocId));
        return m_shown.last();
    }

    void draw() {
        const QString number = any(drawings);
        if (objectionTo(Operation::Edit, document(number)).isEmpty()) say("draws", number), ++m_drawn[number];
    }
    void issue() {
        DocRecord drawing = document(any(drawings));
        say("issues", drawing.DWGNO);
        (void)IssueDoc(drawing, IssuedFrom::Desktop);
    }
    void attach() {
        const auto shown = anyNote();
        if (!shown || !mayChangeAttachments(shown->doc)) return;
        const DocKey key{any(drawings), "01", "MAIN"};
        say("attaches to " + shown->doc.DocId, key.DWGNO);
        (void)subSaveAttachList(*shown, withDocuments(shown->doc, {key}));
    }
    void sign() {
        const auto shown = anyNote();
        const auto entry = shown ? currentEntry(*shown) : std::nullopt;
        if (entry) signAt(*shown, *entry, below(4) == 0 ? Acting::Override : Acting::Own);
    }
    void signAt(const WorkflowNote& shown, int entry, Acting acting);
    void reject() {
        const auto shown = anyNote();
        const auto entry = shown ? currentEntry(*shown) : std::nullopt;
        if (!entry || !mayAct(*shown, *entry)) return;
        say("rejects", shown->doc.DocId);
        if (const Stored stored = Reject(*shown, *entry, "No")) conclude(*stored);
    }
    void resubmit() {
        const auto shown = anyNote();
        if (!shown || !mayResubmit(shown->doc)) return;
        say("submits again", shown->doc.DocId);
        (void)Resubmit(*shown, "Better");
    }
    void close() {
        const auto shown = anyNote();
        if (!shown || !mayMarkComplete(shown->doc)) return;
        say("closes", shown->doc.DocId);
        (void)markComplete(*shown);
    }
    void drop() {
        const auto shown = anyNote();
        if (!shown || !mayDelete(shown->doc)) return;
        say("deletes", shown->doc.DocId);
        (void)deleteNote(*shown);
    }
    /// Another drawing gets the number of one that has been recycled.
    void replace() {
        const QString number = any(drawings);
        const DocRecord old = document(number);
        // A supervisor may archive it first, and recycle it there.
        if (!objectionTo(Operation::Recycle, old).isEmpty() &&
            !objectionTo(Operation::Archive, old).isEmpty())
            return;
        say("gives a new drawing the number", number);
        ++m_drawn[number];
        execute("UPDATE [NEWMAIN] SET [ISSUE] = 'REGISTERED' WHERE [DWGNO] = ?", {number});
    }
    void move() {
        const DocRecord drawing = document(any(drawings));
        if (!objectionTo(Operation::MoveFiles, drawing).isEmpty() || isIssued(drawing)) return;
        DocRecord moved = drawing;
        moved.PROJECT = any(projects);
        if (!objectionToNewWorkflow(drawing, moved).isEmpty()) return;
        say("moves to " + moved.PROJECT, drawing.DWGNO);
        execute("UPDATE [NEWMAIN] SET [PROJECT] = ? WHERE [DWGNO] = ?", {moved.PROJECT, drawing.DWGNO});
        checkPath(drawing);
    }
    void retype() {
        const DocRecord drawing = document(any(drawings));
        DocRecord wanted = drawing;
        wanted.DRGTYPE = any({"Sketch", "Scheme", "Note"});
        if (isIssued(drawing) || !lockOnField(drawing, "DRGTYPE").isEmpty()) return;
        say("makes a " + wanted.DRGTYPE + " of", drawing.DWGNO);
        (void)subSaveDocProperties(drawing, wanted);
        checkPath(drawing);
    }
    /// Who has applied for signatures can't make the document one that needs others.
    void checkPath(const DocRecord& before) const {
        const auto path = issuePathOf(before);
        for (const WorkflowDocRecord& note : GetDocWorkFlowDocs(GetDocKey(before)))
            if (note.is(issueNote) && !note.Complete && path && note.WorkPath == *path &&
                std::ranges::none_of(vmReadWorkFlowEntries(note.DocId), &WorkflowEntryRecord::isSigned)) {
                ASSERT_EQ(issuePathOf(document(before.DWGNO)), path) << m_story.join('\n').toStdString();
            }
    }

    void say(const QString& deed, const QString& object) {
        m_story.append(glb_strUserName + ' ' + deed + ' ' + object);
    }
    [[nodiscard]] bool isSignedAsItIs(const DocRecord& drawing) const;
    void check(const QMap<QString, QString>& before);
    [[nodiscard]] static QMap<QString, QString> statuses() {
        QMap<QString, QString> found;
        for (const QString& number : drawings) found[number] = document(number).ISSUE;
        return found;
    }

    Agreeable m_person;
    std::mt19937 m_chance;
    QStringList m_story;
    QList<WorkflowNote> m_shown;
    QMap<QString, int> m_drawn;                                ///< how often each was drawn
    QMap<std::pair<QString, int>, QMap<QString, int>> m_seen;  ///< what the signer of an entry had before him
};

void AnyOrder::signAt(const WorkflowNote& shown, int entry, Acting acting) {
    if (!mayAct(shown, entry, acting)) return;
    say("signs", shown.doc.DocId + " at " + QString::number(entry));
    QMap<QString, int> seen;
    for (const DocKey& key : ParseDocList(shown.doc.Document)) seen[key.DWGNO] = m_drawn.value(key.DWGNO);
    const auto earlier = m_seen.value({shown.doc.DocId, entry});
    m_seen[{shown.doc.DocId, entry}] = seen;
    if (const Stored stored = SignOff(shown, entry, {}, acting)) {
        announce(*stored);
        conclude(*stored);
    } else {
        m_seen[{shown.doc.DocId, entry}] = earlier;
    }
}

bool AnyOrder::isSignedAsItIs(const DocRecord& drawing) const {
    const auto path = issuePathOf(drawing);
    if (!path) return true;
    const qsizetype states = vmReadWorkFlowPath(*path).size();
    for (const WorkflowDocRecord& note : GetDocWorkFlowDocs(GetDocKey(drawing))) {
        bool all = note.WorkPath == *path;
        for (int entry = 0; entry < states; ++entry)
            all &= m_seen.value({note.DocId, entry}).value(drawing.DWGNO, -1) == m_drawn.value(drawing.DWGNO);
        if (all) return true;
    }
    return false;
}

void AnyOrder::check(const QMap<QString, QString>& before) {
    for (const QString& number : drawings) {
        const DocRecord now = document(number);
        if (now.ISSUE != u"ISSUED" || before[number] == u"ISSUED") continue;
        ASSERT_TRUE(isSignedAsItIs(now)) << number.toStdString() << '\n' << m_story.join('\n').toStdString();
    }
}

void AnyOrder::live(unsigned seed, int steps) {
    m_chance.seed(seed);
    const QList<Deed> deeds = {&AnyOrder::draw,   &AnyOrder::issue,   &AnyOrder::issue,    &AnyOrder::attach,
                               &AnyOrder::attach, &AnyOrder::sign,    &AnyOrder::sign,     &AnyOrder::sign,
                               &AnyOrder::sign,   &AnyOrder::reject,  &AnyOrder::resubmit, &AnyOrder::close,
                               &AnyOrder::drop,   &AnyOrder::replace, &AnyOrder::move,     &AnyOrder::retype};
    for (int step = 0; step < steps && !HasFatalFailure(); ++step) {
        logOn(any(people));
        clocks::hold(clocks::now().addSecs(60));
        const auto before = statuses();
        (this->*deeds[below(deeds.size())])();
        check(before);
    }
}

/// Everybody does what he is asked for, until all drawings are issued.
void AnyOrder::finish() {
    for (const QString& number : drawings) {
        for (int round = 0; round < 12 && !isIssued(document(number)) && !HasFatalFailure(); ++round) {
            logOn("MANAGER");
            clocks::hold(clocks::now().addSecs(60));
            DocRecord drawing = document(number);
            const auto before = statuses();
            say("finally issues", number);
            (void)IssueDoc(drawing, IssuedFrom::Desktop);
            const ActiveWorkflow active = ReturnActiveWorkFlow(document(number), issueNote);
            if (!isIssued(document(number)) && active.note) {
                const WorkflowNote shown = note(active.note->DocId);
                if (mayResubmit(shown.doc)) (void)Resubmit(shown, "At last");
                for (const QString& one : people) {
                    logOn(one);
                    const WorkflowNote now = note(shown.doc.DocId);
                    if (const auto entry = currentEntry(now)) signAt(now, *entry, Acting::Own);
                }
            }
            check(before);
        }
        ASSERT_TRUE(isIssued(document(number))) << number.toStdString() << " can't be issued\n"
                                                << m_story.join('\n').toStdString();
    }
}

}  // namespace

TEST_F(AnyOrder, NothingComesInForceThatItsOwnPathHasNotSigned) {
    const unsigned first = qEnvironmentVariableIntValue("VELLUMARK_SEED");
    live(first, 150);
    if (!HasFatalFailure()) finish();
}
