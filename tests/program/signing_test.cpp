// Notes wait for signatures while people join and leave, the paths of signatures change, and colleagues
// revise, move, archive and delete the drawings. However it goes, a drawing comes in force only after
// everybody on its own path has signed it as it is, and none is left that nobody can bring any further.

#include <gtest/gtest.h>

#include <QScopedValueRollback>

#include "config/settings.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/plans.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "program/life/chance.h"
#include "register/document_state.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "support/new_seeds.h"
#include "workflow/actions.h"
#include "workflow/attachments.h"
#include "workflow/follow_up.h"
#include "workflow/gates.h"
#include "workflow/lists.h"
#include "workflow/office.h"
#include "workflow/signed_by.h"
#include "workflow/start.h"
#include "workflow/title_keys.h"
#include "workflow/unsigned.h"

using namespace office;
using namespace workflow;

namespace {

/// Agrees to everything, and remembers what he was told.
struct Agreeable : ask::Person {
    Agreeable() { ask::answeredBy(this); }
    ~Agreeable() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        if (message.buttons == ask::Buttons::Ok) {
            told += message.text;
            return ask::Answer::Ok;
        }
        if (meanwhile) std::exchange(meanwhile, {})();
        return !issuesReceived && message.text.endsWith("as ISSUED") ? ask::Answer::No : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input& input) override { return input.value; }
    QStringList files(const ask::FileChoice&) override { return {}; }
    QStringList told;
    bool issuesReceived = false;      ///< what comes from outside needs no signatures then
    std::function<void()> meanwhile;  ///< what a colleague does while this one looks at a question
};

struct NoWindow : workflow::Gates {
    void showWorkflow(const QString&) override {}
};

const QString manager = "MANAGER", group = "CHECKERS";

class Signing {
public:
    explicit Signing(quint64 seed) : chance(seed) {
        setUpWorkflow();
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
        execute("INSERT INTO [WORKFLOWS] ([NAME],[Prepath],[Postpath]) VALUES ('Sketches','Light','Change')");
        addStates({{"Light", 1, creatorState, ""}});
        if (chance.oneIn(2))
            execute("UPDATE [WORKFLOWPATHS] SET [StateName] = ? WHERE [StatePos] = 1", {creatorState});
        execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Sketches', [ENABLED] = -1 WHERE [PROJECT] = 'SCHOOL'");
        execute(
            "INSERT INTO [DRGTYPETBL] ([Drgtype],[Workflow]) VALUES ('Sketch',''), ('Scheme','Approval')");
        execute("DELETE FROM [NEWMAIN]");
        data.databases.connection("ARCH").execute("DELETE FROM [NEWMAIN]");
        execute("DELETE FROM [NAMESTBL] WHERE [NAME] = 'READER'");
        files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
        files::writeLines(glb_strCentralPath + "\\REGS\\LETTERS.RSF", {"..Approved Section..", "1"});
        execute(
            "INSERT INTO [REGISTERENTRIES] ([NAME],[FieldNo],[Value],[Length]) VALUES "
            "('LETTERS',99,'Alpha',1)");
        files::createFolder("C:\\In");
        files::createFolder("C:\\Disc");
        glb_ServerSettings.DocumentSecurity = chance.oneIn(2);
        for (int person = 0; person < 3; ++person) join({});
        beginStep(manager);
        for (const QString& name : names) make(name);
    }
    ~Signing() { clocks::hold({}); }

    /// Empty as long as all is as it should be.
    QString play() {
        constexpr int steps = 120;
        for (int step = 0; step < steps && fault.isEmpty(); ++step) {
            beginStep(chance.oneIn(4) ? manager : chance.among(people()));
            const QList<DocRecord> before = drawings();
            if (chance.oneIn(4)) agreeable.meanwhile = [this] { playMeanwhile(); };
            playAny();
            agreeable.meanwhile = {};
            check(before);
        }
        if (fault.isEmpty()) finish();
        return fault.isEmpty() ? QString() : story + fault;
    }

private:
    // Who there is.
    static QStringList people() {
        QStringList found;
        auto row = BorrowedTable("NAMESTBL")
                       ->read("SELECT [NAME] FROM [NAMESTBL] WHERE [USERTYPE] = 'VMUSER' ORDER BY [NAME]");
        while (row.next()) found += row.text(0).trimmed();
        return found;
    }
    void beginStep(const QString& person) {
        constexpr int minutes = 10;
        time = time.addSecs(minutes * 60);
        clocks::hold(time);
        logOn(person);
        agreeable.told.clear();
    }
    void tell(const QString& deed, bool done = true) {
        story += glb_strUserName + ' ' + deed + (done ? "\n" : ", in vain\n");
    }

    void playAny() {
        using Deed = void (Signing::*)(const DocRecord&);
        static const QList<Deed> often = {&Signing::draw,        &Signing::issue,  &Signing::release,
                                          &Signing::attach,      &Signing::refuse, &Signing::resubmit,
                                          &Signing::askForChange},
                                 seldom = {&Signing::makeAgain,     &Signing::remove,   &Signing::archive,
                                           &Signing::move,          &Signing::retype,   &Signing::replaceFile,
                                           &Signing::receive,       &Signing::approve,  &Signing::relocate,
                                           &Signing::protect,       &Signing::detach,   &Signing::close,
                                           &Signing::drop,          &Signing::redirect, &Signing::leave,
                                           &Signing::join,          &Signing::regroup,  &Signing::changePath,
                                           &Signing::changeWorkflow};
        const QList<Deed>& deeds = chance.oneIn(4) ? seldom : often;
        const QList<DocRecord> all = drawings();
        const Deed deed = chance.oneIn(3) ? &Signing::sign : deeds[chance.below(int(deeds.size()))];
        if (all.isEmpty())
            make(names.first());
        else
            (this->*deed)(all[chance.below(int(all.size()))]);
    }
    void playMeanwhile() {
        const QScopedValueRollback meanwhile(isMeanwhile, true);
        const QString person = glb_strUserName;
        checkNotes();
        logOn(chance.among(people()));
        story += "meanwhile ";
        playAny();
        logOn(person);
    }

    // Drawings.
    static QList<DocRecord> drawings(const QString& source = "MAIN") {
        const BorrowedTable table("NEWMAIN", source);
        auto row = table->read("SELECT * FROM " + table.quoted() + " ORDER BY [DWGNO]");
        QList<DocRecord> found;
        while (row.next()) found += documentOf(row, source);
        return found;
    }
    [[nodiscard]] static QString nameOf(const DocRecord& document) {
        return document.DWGNO + " (" + document.ISSUE + ", " + document.PROJECT + ')';
    }
    QString newFile(const QString& name) {
        const QString path = "C:\\In\\" + name + ".TXT";
        files::write(path, "State " + QByteArray::number(++states));
        return path;
    }
    void make(const QString& name) {
        DocRecord first{.DWGNO = name + "-A",
                        .TITLE = name,
                        .ISSUE = "REGISTERED",
                        .REV = 1,
                        .REVDESCRIPTION = "A",
                        .SHEETNO = "01",
                        .PROJECT = chance.oneIn(4) ? "SCHOOL" : "BRIDGE",
                        .DRAWNBY = glb_strUserName,
                        .SEEDFILE = newFile(name)};
        first.DRAWINGREGISTER = "LETTERS";
        first.USE = "NO";
        takeFileType(first, first.SEEDFILE);
        tell("makes " + nameOf(first), subRegisterDoc(first));
    }
    void makeAgain(const DocRecord&) {
        const QString name = chance.among(names);
        const QList<DocRecord> all = drawings() + drawings("ARCH");
        if (std::ranges::none_of(all, [&](const DocRecord& one) { return one.DWGNO.startsWith(name); }))
            make(name);
    }
    void draw(const DocRecord& one) {
        if (!objectionTo(Operation::Edit, one).isEmpty()) return;
        files::write(one.DWGFILE, "State " + QByteArray::number(++states));
        tell("draws " + nameOf(one));
    }
    void issue(const DocRecord& one) {
        DocRecord issued = one;
        if (!isIssued(one)) tell("issues " + nameOf(one), IssueDoc(issued, IssuedFrom::Desktop));
    }
    void release(const DocRecord& one) {
        auto next = statusOf(one) == Status::Issued ? PrepareRevision(one) : std::nullopt;
        if (!next) return;
        next->reason = "Wider";
        tell("releases " + nameOf(one), Releasedb(*next));
    }
    void replaceFile(const DocRecord& one) {
        DocRecord replaced = one;
        tell("replaces the file of " + nameOf(one),
             CollectFile(replaced, [this] { return newFile("Corrected"); }));
    }
    /// From its author outside.
    void receive(const DocRecord& one) {
        if (one.REVDESCRIPTION.isEmpty()) return;
        agreeable.issuesReceived = chance.oneIn(3);
        const QString file = newFile(one.DWGNO.chopped(1) + QChar(one.REVDESCRIPTION[0].unicode() + 1));
        const ImportPlan plan = planNextRevision(one, file, [&](const ImportStatus& found) {
            QStringList offered = found.solutions;
            offered.removeAll(solutions::nextSheet);
            return chance.among(offered);
        });
        if (plan.next != ImportPlan::Next::Register) return;
        DocRecord next = plan.record;
        const bool done = subRegisterDoc(next, {.predecessor = plan.predecessor, .original = plan.original});
        tell("receives " + nameOf(next) + " after " + nameOf(one), done);
    }
    void approve(const DocRecord& one) {
        DocRecord approved = one;
        if (isIssued(one)) tell("approves " + nameOf(one), approveDocument(approved));
    }
    void remove(const DocRecord& one) {
        tell("deletes " + nameOf(one),
             isUnderChange(one) ? subDeleteChangeDoc(one.DWGNO, "01") : subRecycleDoc(one));
    }
    void archive(const DocRecord& one) {
        tell("archives " + nameOf(one), chance.oneIn(2)
                                            ? ::relocate(one, {.operation = Relocation::MoveToArchive}).done
                                            : archiveInBatch(one).done);
    }
    /// To a disc, or back.
    void relocate(const DocRecord& one) {
        const bool goes = !isOffline(one);
        const RelocationOrder order{.operation = goes ? Relocation::TakeOffline : Relocation::BringOnline,
                                    .folder = "C:\\Disc",
                                    .note = "Disc 1"};
        tell((goes ? "takes away " : "brings back ") + nameOf(one), ::relocate(one, order).done);
    }
    void protect(const DocRecord& one) {
        const QString person = chance.among(people());
        const bool edits = chance.oneIn(2);
        SetDocTrustee(person, "P", one.DWGNO, "01", {true, true, edits, edits, edits});
        tell("makes " + person + " a trustee of " + nameOf(one) + (edits ? " who edits" : ""));
    }
    void move(const DocRecord& one) {
        const QString project = one.PROJECT == u"BRIDGE" ? "SCHOOL" : "BRIDGE";
        tell("moves " + nameOf(one), moveToProject(one, project).done);
    }
    void retype(const DocRecord& one) {
        if (!lockOnField(one, "DRGTYPE").isEmpty()) return;
        DocRecord wanted = one;
        wanted.DRGTYPE = one.DRGTYPE == u"Scheme" ? "Sketch" : "Scheme";
        tell("makes a " + wanted.DRGTYPE + " of " + nameOf(one), subSaveDocProperties(one, wanted));
    }

    // Notes. Sometimes as somebody has had one on his screen for a while.
    std::optional<WorkflowNote> pick(const std::function<bool(const WorkflowNote&)>& fits) {
        QList<WorkflowNote> found;
        for (const WorkflowDocRecord& doc : readWorkFlowDocs({}, "[DocId]"))
            if (const WorkflowNote one = note(doc.DocId); fits(one)) found += one;
        if (chance.oneIn(6)) found = shown;
        const WorkflowNote* one =
            chance.among(found, [](const WorkflowNote& each) { return each.doc.DocId; });
        if (!one) return {};
        shown += *one;
        return fits(*one) ? std::optional(*one) : std::nullopt;
    }
    static QString nameOf(const WorkflowNote& one) {
        return one.doc.DocId + " (" + one.doc.WorkflowState + ": " + one.doc.Document + ')';
    }
    void finish(const QString& deed, const WorkflowNote& one, const Stored& stored) {
        tell(deed + ' ' + nameOf(one), stored.has_value());
        if (!stored) return;
        announce(*stored);
        conclude(*stored);
        if (!stored->has(Effect::IssueDocuments)) return;
        const QString told = agreeable.told.join('\n');
        for (const DocKey& key : ParseDocList(one.doc.Document))
            if (const auto document = readAttached(key);
                document && !isIssued(*document) && !told.contains(key.DWGNO))
                fault += "Nobody is told that " + nameOf(*document) + " is not issued: " + told + '\n';
    }
    void attach(const DocRecord& document) {
        const auto one = pick([](const WorkflowNote& each) { return mayChangeAttachments(each.doc); });
        if (!one) return;
        const DocKeyList list = withDocuments(one->doc, {GetDocKey(document)});
        finish("attaches " + nameOf(document) + " to", *one, subSaveAttachList(*one, list));
    }
    void detach(const DocRecord&) {
        const auto one = pick([](const WorkflowNote& each) { return mayChangeAttachments(each.doc); });
        if (!one || one->doc.Document.isEmpty()) return;
        const DocKey first = ParseDocList(one->doc.Document).keys().first();
        finish("takes " + first.DWGNO + " off", *one,
               subSaveAttachList(*one, withoutDocument(one->doc, first)));
    }
    std::optional<WorkflowNote> pickWaiting(Acting acting) {
        return pick([&](const WorkflowNote& each) {
            const auto entry = currentEntry(each);
            return entry && mayAct(each, *entry, acting);
        });
    }
    Acting drawActing() { return chance.oneIn(4) ? Acting::Override : Acting::Own; }
    void sign(const DocRecord&) {
        const Acting acting = drawActing();
        if (const auto one = pickWaiting(acting)) signOff(*one, acting);
    }
    void signOff(const WorkflowNote& one, Acting acting) {
        const WorkflowEntryRecord& entry = one.entries[*currentEntry(one)];
        Given signature{glb_strUserName, acting == Acting::Override, {}};
        for (const DocKey& key : ParseDocList(one.doc.Document))
            if (const auto document = readAttached(key))
                signature.seen[document->DWGNO] = files::read(document->DWGFILE);
        Given& kept = given[{one.doc.DocId, entry.Position}];
        const Given before = std::exchange(kept, signature);
        const Stored stored = SignOff(one, *currentEntry(one), "Agreed", acting);
        if (!stored) kept = before;
        const QStringList signers = GetGroupMembers(entry.SignBy) + QStringList{entry.SignBy, manager};
        if (stored && !signers.contains(glb_strUserName))
            fault += glb_strUserName + " has signed for " + entry.SignBy + '\n';
        finish(acting == Acting::Override ? "signs in absence" : "signs", one, stored);
    }
    void refuse(const DocRecord&) {
        const Acting acting = drawActing();
        if (const auto one = pickWaiting(acting))
            finish("rejects", *one, Reject(*one, *currentEntry(*one), "No", acting));
    }
    void resubmit(const DocRecord&) {
        const auto one = pick([](const WorkflowNote& each) { return mayResubmit(each.doc); });
        if (one) finish("submits again", *one, Resubmit(*one, "Better"));
    }
    void close(const DocRecord&) {
        const auto one = pick([](const WorkflowNote& each) { return mayMarkComplete(each.doc); });
        if (one) finish("closes", *one, markComplete(*one));
    }
    void drop(const DocRecord&) {
        const auto one = pick([](const WorkflowNote& each) { return mayDelete(each.doc); });
        if (one) tell("deletes " + nameOf(*one), deleteNote(*one));
    }
    void redirect(const DocRecord&) {
        const auto one = pick([](const WorkflowNote& each) { return !waitingChoices(each.doc).isEmpty(); });
        if (!one) return;
        const QString party = chance.among(waitingChoices(one->doc));
        finish("lets wait for " + party, *one, changeWaiting(*one, party));
    }
    void askForChange(const DocRecord& one) {
        if (isIssued(one))
            tell("asks for a change of " + nameOf(one) + ' ' + raiseChangeRequest(GetDocKey(one), "Wider"));
    }

    // What whoever runs the office does, as the README says.
    void join(const DocRecord&) {
        const QString name = "P" + QString::number(++joined);
        const auto may = [this] { return chance.oneIn(3) ? 0 : -1; };
        execute(
            "INSERT INTO [NAMESTBL] ([NAME],[USERTYPE],[SecViewDoc],[SecEditDoc],[SecCreateDoc],[SecIssue],"
            "[SecRelease],[SecDel]) VALUES (?,'VMUSER',-1,?,-1,?,?,?)",
            {name, may(), may(), may(), may()});
        if (chance.oneIn(2)) execute("INSERT INTO [GROUPTABLE] VALUES (?,?)", {group, name});
        tell("lets " + name + " join");
    }
    void leave(const DocRecord&) {
        const QString name = chance.among(people());
        if (name == manager) return;
        execute("DELETE FROM [NAMESTBL] WHERE [NAME] = ?", {name});
        execute("DELETE FROM [GROUPTABLE] WHERE [GroupMember] = ?", {name});
        execute("UPDATE [WORKFLOWPATHS] SET [StateSignGroup] = ? WHERE [StateSignGroup] = ?",
                {chance.among(people()), name});
        tell("lets " + name + " go");
    }
    void regroup(const DocRecord&) {
        const QString name = chance.among(people());
        const bool isMember = GetGroupMembers(group).contains(name);
        execute(isMember ? "DELETE FROM [GROUPTABLE] WHERE [GroupName] = ? AND [GroupMember] = ?"
                         : "INSERT INTO [GROUPTABLE] ([GroupName],[GroupMember]) VALUES (?,?)",
                {group, name});
        tell((isMember ? "takes " : "puts ") + name + (isMember ? " out of " : " into ") + group);
    }
    void changePath(const DocRecord&) {
        const QString path = chance.among(QStringList{"Issue", "Light"}),
                      party = chance.among(people() + QStringList{group, ""});
        const QList<WorkflowStateRecord> signers = vmReadWorkFlowPath(path);
        const int last = signers.last().StatePos;
        const int way = chance.below(3);
        if (way == 0) {
            addStates({{path, last + 1, QString("State %1").arg(last + 1), party}});
        } else if (way == 1 && signers.size() > 1) {
            execute("DELETE FROM [WORKFLOWPATHS] WHERE [NAME] = ? AND [StatePos] = ?",
                    {path, signers[chance.below(int(signers.size()))].StatePos});
        } else {
            execute("UPDATE [WORKFLOWPATHS] SET [StateSignGroup] = ? WHERE [NAME] = ? AND [StatePos] = ?",
                    {party, path, last});
        }
        tell("changes the path " + path + " for " + party);
    }
    void changeWorkflow(const DocRecord&) {
        if (isMeanwhile) return;  // whoever was just asked may not know of it
        const QString project = chance.among(QStringList{"BRIDGE", "SCHOOL"}),
                      workflow = chance.among(QStringList{"Approval", "Approval", "Sketches", ""});
        execute("UPDATE [PROJECTBL] SET [WORKFLOW] = ? WHERE [PROJECT] = ?", {workflow, project});
        isReorganised = true;
        tell("gives " + project + " the workflow \"" + workflow + '"');
    }

    void check(const QList<DocRecord>& before);
    void checkNotes();
    void checkIssued(const DocRecord& now, const DocRecord& was);
    void finish();

    struct Given {
        QString by;
        bool inAbsence = false;
        QMap<QString, QByteArray> seen{};  ///< what the drawings were
    };
    static inline const QStringList names = {"BR-101", "BR-102", "BR-103"};
    NoWindow gates;
    const Provided<WorkflowGates> providedGates{gates};
    workflow::Unsigned notes;
    const Provided<UnsignedNotes> providedNotes{notes};
    TestDataSet data;
    Agreeable agreeable;
    life::Chance chance;
    QDateTime time{QDate(2026, 3, 2), QTime(8, 0)};
    int states = 0, joined = 0;
    bool isMeanwhile = false;    ///< somebody else has been asked something
    bool isReorganised = false;  ///< what one path has begun, another one may go on with
    QString story, fault;
    QList<WorkflowNote> shown;
    QMap<QString, QStringList> paths;  ///< of each note's path, when it was begun
    QMap<std::pair<QString, int>, Given> given;
};

/// Who has signed is on record, and the steps are those of the path.
void Signing::checkNotes() {
    for (const WorkflowDocRecord& doc : readWorkFlowDocs({}, "[DateSubMit],[DocId]")) {
        const WorkflowNote one = note(doc.DocId);
        QStringList has;
        for (const WorkflowEntryRecord& entry : one.entries) has += entry.StateName;
        if (!paths.contains(doc.DocId)) {
            QStringList wanted;
            for (const WorkflowStateRecord& state : vmReadWorkFlowPath(doc.WorkPath))
                wanted += state.StateName;
            // What is submitted again goes the same way.
            const bool isAgain = paths.contains(doc.LinkDoc) && note(doc.LinkDoc).doc.Type == doc.Type;
            paths[doc.DocId] = isAgain ? paths.value(doc.LinkDoc) : wanted;
        }
        if (has != paths[doc.DocId])
            fault += doc.DocId + " has the steps " + has.join(", ") + " instead of " +
                     paths[doc.DocId].join(", ") + '\n';
        if (doc.is(changeNote)) continue;
        for (const WorkflowEntryRecord& entry : one.entries) {
            const Given signature = given.value({doc.DocId, entry.Position});
            if (entry.isSigned() != !signature.by.isEmpty() ||
                (entry.isSigned() && (entry.SignBy != signature.by ||
                                      entry.Comment.startsWith("Manager Override:") != signature.inAbsence)))
                fault += QString("%1 at %2 is signed by \"%3\" (%4), and was by \"%5\"\n")
                             .arg(doc.DocId, entry.StateName, entry.SignBy, entry.Signed, signature.by);
        }
    }
}

/// By one note on its path, for which everybody has seen it as it is.
void Signing::checkIssued(const DocRecord& now, const DocRecord& was) {
    const auto path = issuePathOf(was);
    if (!path) return;
    const QByteArray content = files::read(now.DWGFILE);
    const QStringList title = workflowTitleLines(now, true);
    bool isSigned = false, isTold = false;
    for (const WorkflowDocRecord& doc : GetDocWorkFlowDocs(GetDocKey(now))) {
        if (!doc.is(issueNote) || !doc.Complete || doc.Rejected || !runsOn(doc, path)) continue;
        bool all = true, inTitle = true;
        const auto entries = vmReadWorkFlowEntries(doc.DocId);
        for (qsizetype slot = 0; slot < entries.size(); ++slot) {
            all &= given.value({doc.DocId, entries[slot].Position}).seen.value(now.DWGNO) == content;
            inTitle &= title.value(title.indexOf("WFBY" + QString::number(slot)) + 1) == entries[slot].SignBy;
        }
        isSigned |= all;
        isTold |= all && inTitle;
    }
    if (!isSigned)
        fault += nameOf(now) + " is in force, and not all have signed it\n";
    else if (!isTold)
        fault += nameOf(now) + " doesn't name who has signed it: " + title.join('|') + '\n';
}

void Signing::check(const QList<DocRecord>& before) {
    checkNotes();
    int issued = 0;
    for (const DocRecord& one : drawings()) {
        const auto was = std::ranges::find(before, one.DWGNO, &DocRecord::DWGNO);
        if (was != before.end() && isIssued(one) && !isIssued(*was)) {
            ++issued;
            checkIssued(one, *was);
        }
        if (statusOf(one) == Status::InWorkflow) {
            const auto holder = vmReadWorkFlowDoc(holderOf(one));
            if (!holder || holder->Rejected)
                fault += nameOf(one) + " is held by " + (holder ? holder->DocId : QString("nothing")) + '\n';
        }
        // Whoever has applied for signatures can't make the document one that needs others.
        const auto path = issuePathOf(one), former = was == before.end() ? path : issuePathOf(*was);
        QStringList signing;
        for (const WorkflowDocRecord& doc : GetDocWorkFlowDocs(GetDocKey(one))) {
            if (!doc.is(issueNote) || doc.Complete || isIssued(one)) continue;
            const bool isBegun =
                std::ranges::any_of(vmReadWorkFlowEntries(doc.DocId), &WorkflowEntryRecord::isSigned);
            if (isBegun && !doc.Rejected && runsOn(doc, path)) signing += doc.DocId;
            if (!isBegun && former && former != path && runsOn(doc, former))
                fault += nameOf(one) + " has left the path of " + doc.DocId + '\n';
        }
        if (!isReorganised && statusOf(one) == Status::InWorkflow && signing.size() > 1)
            fault += nameOf(one) + " is signed on " + signing.join(" and ") + '\n';
    }
    for (const QString& text : agreeable.told)
        if (text.startsWith("Documents Issued as part") && !text.contains(QString("(%1)").arg(issued)))
            fault += QString("%1 were issued, and it said: %2\n").arg(issued).arg(text);
}

/// The manager can bring everything to its end, whoever has left.
void Signing::finish() {
    constexpr int rounds = 12;
    for (const QString& name : names)
        for (int round = 0; round < rounds && fault.isEmpty(); ++round) {
            beginStep(manager);
            const QList<DocRecord> before = drawings();
            const auto one = std::ranges::find_if(before, [&](const DocRecord& each) {
                return each.DWGNO.startsWith(name) && !isIssued(each);
            });
            if (one == before.end()) break;
            SetDocTrustee(manager, "P", one->DWGNO, "01", TrusteeRights::all());
            if (isOffline(*one)) (void)::relocate(*one, {.operation = Relocation::BringOnline});
            if (!objectionOfRevisions(Operation::Issue, *one).isEmpty()) {
                tell("finally archives " + nameOf(*one),
                     ::relocate(*one, {.operation = Relocation::MoveToArchive}).done);
                continue;
            }
            DocRecord document = findDocument(one->DWGNO, "01", "MAIN").value();
            tell("finally issues " + nameOf(*one), IssueDoc(document, IssuedFrom::Desktop));
            const ActiveWorkflow active = ReturnActiveWorkFlow(document, issueNote);
            if (!isIssued(document) && active.note) {
                WorkflowNote waiting = note(active.note->DocId);
                if (mayChangeAttachments(waiting.doc)) {  // the others may be signed on another one
                    (void)subSaveAttachList(waiting, DocKeyList({GetDocKey(document)}));
                    waiting = note(waiting.doc.DocId);
                }
                if (mayResubmit(waiting.doc)) finish("submits again", waiting, Resubmit(waiting, "At last"));
                if (currentEntry(waiting)) signOff(waiting, Acting::Override);
            }
            check(before);
            if (round == rounds - 1)
                fault += "Nobody can issue " + nameOf(*one) + ": " + agreeable.told.join('|') + '\n';
        }
}

}  // namespace

TEST(Signing, GoesOnWhileTheOfficeChanges) {
    const FilesInMemory files;
    // In these more happens than in others.
    for (const quint64 seed : {2, 9, 10, 73, 103, 119}) playWith<Signing>(seed);
}

TEST(NewLife, SignsWhileTheOfficeChanges) {
    playNewSeeds(playWith<Signing>);
}
