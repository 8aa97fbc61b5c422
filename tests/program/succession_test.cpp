// Whichever way a drawing gets its next revision, that has what belonged to the one before.

#include <gtest/gtest.h>

#include "config/settings.h"
#include "detail/distribution_list.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/plans.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/placed_items.h"
#include "lifecycle/properties/actions.h"
#include "maintenance/equipment.h"
#include "maintenance/item_changes.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "program/life/chance.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/trustees.h"
#include "startup/state.h"
#include "support/data_set.h"
#include "support/new_seeds.h"
#include "transmittals/inbound/delivery.h"

namespace {

struct SaysYes : ask::Person {
    SaysYes() { ask::answeredBy(this); }
    ~SaysYes() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        return message.buttons == ask::Buttons::YesNo ? ask::Answer::Yes : ask::Answer::Ok;
    }
    std::optional<QString> input(const ask::Input& input) override { return input.value; }
    QStringList files(const ask::FileChoice&) override { return {}; }
};

struct Items : PlacedItems {
    void move(const DocKey& from, const DocKey& to) override { moveItemsOfDrawing(from, to); }
};

/// What people have told of a drawing, whatever its revision is.
struct Drawing {
    QString item;                           ///< of equipment, that stands on it
    bool isPrivate = false;                 ///< it has trustees
    QMap<QString, QStringList> had{};       ///< the files that each person has been sent
    QMap<QString, QString> lastRevision{};  ///< that he has been sent
    QSet<QString> promisedTo{};
};

const DocKey folder{"BR-900-A", "01", "MAIN"};

/// Three drawings whose revisions are made here, or come from outside, are issued, deleted again, archived by
/// hand and sent to people.
class Succession {
public:
    explicit Succession(quint64 seed) : chance(seed) {
        LoadUserProfile("MANAGER");
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
        glb_blnPlinth = glb_blnSecUser3 = true;
        glb_ServerSettings.DocumentSecurity = true;
        glb_ServerSettings.RealNames = chance.oneIn(2);
        for (const char* source : {"MAIN", "ARCH"})
            data.databases.connection(source).execute("DELETE FROM [NEWMAIN]");
        files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
        files::createFolder("C:\\In");
        letTimePass();
        make("BR-900");
        for (const QString name : {"BR-101", "BR-102", "BR-103"}) {
            const DocKey first{name + "-A", "01", "MAIN"};
            const Drawing& drawing = drawings[name] = {"PUMP " + name, name == "BR-103"};
            make(name);
            addMaintItem({.ITEM = drawing.item});
            EXPECT_TRUE(placeOnDrawing(drawing.item, first) && Addtofold(folder, first));
            if (drawing.isPrivate) SetDocTrustee("MANAGER", "P", first.DWGNO, "01", TrusteeRights::all());
        }
    }
    ~Succession() {
        glb_blnPlinth = false;
        clocks::hold({});
    }

    /// Empty as long as all is as it should be.
    QString play() {
        constexpr int steps = 60;
        static constexpr void (Succession::*deeds[])(const DocRecord&) = {
            &Succession::issue,   &Succession::issue,   &Succession::issue,  &Succession::release,
            &Succession::release, &Succession::edit,    &Succession::remove, &Succession::archive,
            &Succession::receive, &Succession::receive, &Succession::move,   &Succession::promise,
            &Succession::receive, &Succession::send,    &Succession::send};
        for (int step = 0; step < steps && fault.isEmpty(); ++step) {
            letTimePass();
            const QList<DocRecord> all = revisions(chance.oneIn(4) ? "ARCH" : "MAIN");
            if (all.isEmpty()) continue;
            const DocRecord& one = all[chance.below(int(all.size()))];
            const auto deed = deeds[chance.below(int(std::size(deeds)))];
            // Of an archived one, only the next revision may still come.
            (this->*(isInRegister(one, u"ARCH") ? &Succession::receive : deed))(one);
            for (auto&& [name, drawing] : drawings.asKeyValueRange()) check(name, drawing);
        }
        return fault.isEmpty() ? QString() : story + fault;
    }

private:
    void letTimePass() {
        constexpr int hours = 10;
        now = now.addSecs(hours * 3600);
        clocks::hold(now);
    }

    /// Of one drawing, or of all three.
    static QList<DocRecord> revisions(const QString& source, const QString& drawing = "BR-10") {
        const BorrowedTable table("NEWMAIN", source);
        auto row = table->read("SELECT * FROM " + table.quoted() + " WHERE [DWGNO] LIKE ? ORDER BY [DWGNO]",
                               {drawing + '%'});
        QList<DocRecord> found;
        while (row.next()) found += documentOf(row, source);
        return found;
    }
    static QString drawingOf(const DocRecord& one) { return one.DWGNO.section('-', 0, 1); }
    Drawing& meant(const DocRecord& one) { return drawings[drawingOf(one)]; }

    QString newFile(const QString& name) {
        const QString path = "C:\\In\\" + name + ".TXT";
        files::write(path, "State " + QByteArray::number(++states));
        return path;
    }
    void tell(const QString& deed, const DocRecord& one, bool done = true) {
        story += deed + ' ' + one.DWGNO + " (" + one.ISSUE + (done ? ")\n" : "), in vain\n");
    }

    void make(const QString& name) {
        DocRecord first{.DWGNO = name + "-A",
                        .TITLE = name,
                        .ISSUE = "ISSUED",
                        .REV = 1,
                        .REVDESCRIPTION = "A",
                        .SHEETNO = "01",
                        .PROJECT = "BRIDGE",
                        .SEEDFILE = newFile(name)};
        takeFileType(first, first.SEEDFILE);
        EXPECT_TRUE(subRegisterDoc(first));
    }
    void issue(const DocRecord& one) {
        DocRecord issued = one;
        if (!isIssued(one)) tell("issues", one, IssueDoc(issued, IssuedFrom::Desktop));
    }
    void release(const DocRecord& one) {
        auto next = statusOf(one) == Status::Issued ? PrepareRevision(one) : std::nullopt;
        if (!next) return;
        next->reason = "Wider";
        tell("releases", one, Releasedb(*next));
    }
    void edit(const DocRecord& one) {
        if (isIssued(one)) return;
        files::write(one.DWGFILE, "State " + QByteArray::number(++states));
        tell("edits", one);
    }
    /// By mistake, or because the change isn't wanted any more.
    void remove(const DocRecord& one) {
        tell("deletes", one, isUnderChange(one) ? subDeleteChangeDoc(one.DWGNO, "01") : subRecycleDoc(one));
    }
    void archive(const DocRecord& one) {
        if (!isIssued(one)) return;
        const bool isAlone = chance.oneIn(2);
        const BatchOutcome outcome =
            isAlone ? relocate(one, {.operation = Relocation::MoveToArchive}) : archiveInBatch(one);
        tell(isAlone ? "archives alone" : "archives", one, outcome.done);
    }
    void move(const DocRecord& one) {
        tell("moves", one, moveToProject(one, one.PROJECT == u"BRIDGE" ? "SCHOOL" : "BRIDGE").done);
    }

    /// The next revision from its author outside, or the last one again.
    void receive(const DocRecord& one) {
        QChar last = u'A';
        for (const char* source : {"MAIN", "ARCH"})
            for (const DocRecord& other : revisions(source, drawingOf(one)))
                last = std::max(last, other.REVDESCRIPTION[0]);
        if (last == u'Z') return;
        const QChar revision(last.unicode() + (chance.oneIn(4) ? 0 : 1));
        const QString file = newFile(drawingOf(one) + '_' + revision),
                      status = chance.oneIn(4) ? "REGISTERED" : "ISSUED";
        QString solution;
        const auto choose = [&](QStringList offered) {
            for (const QString& other : {solutions::cancel, solutions::markUps, solutions::nextSheet})
                offered.removeAll(other);
            return solution = chance.among(offered);
        };
        const bool done =
            chance.oneIn(3) ? drop(one, file, status, choose) : import(one, file, status, choose);
        tell(QString("receives %1 as %2 (%3) beside").arg(revision, status, solution), one, done);
    }
    using Choose = std::function<QString(const QStringList&)>;
    static bool import(const DocRecord& one, const QString& file, const QString& status,
                       const Choose& choose) {
        Delivery delivery;
        if (!delivery.fnCreateInboundTransmittal("Architect")) return false;
        delivery.SetTransInValue("PROJECT", one.PROJECT);
        delivery.SetTransInValue("ISSUE", status);
        delivery.receive({file});
        if (!delivery.SelectInXmitDocRow(0)) return false;
        if (const QString chosen = choose(delivery.selected()->solutions); !chosen.isEmpty())
            delivery.chooseSolution(chosen);
        return delivery.RunImport().imported == 1;
    }
    static bool drop(const DocRecord& one, const QString& file, const QString& status, const Choose& choose) {
        const QString revision = RemoveExtension(file).last(1);
        DocRecord record{.DWGNO = drawingOf(one) + '-' + revision,
                         .TITLE = one.TITLE,
                         .ISSUE = status,
                         .REVDESCRIPTION = revision,
                         .SHEETNO = "01",
                         .PROJECT = one.PROJECT,
                         .SEEDFILE = file};
        takeFileType(record, file);
        ImportPlan plan =
            planImport(record, [&](const ImportStatus& found) { return choose(found.solutions); });
        if (plan.next != ImportPlan::Next::Register) return plan.next == ImportPlan::Next::Finished;
        return subRegisterDoc(plan.record, {.predecessor = plan.predecessor, .original = plan.original});
    }

    QString somebody() { return chance.among(QStringList{"CLIENT", "READER", "ENGINEER"}); }
    void send(const DocRecord& one) {
        const QString name = somebody();
        tell("sends " + name, one);
        EXPECT_TRUE(AddDistributionItems({GetDocKey(one)}, {.Name = name, .Actioned = true}));
        meant(one).had[name] += files::read(one.DWGFILE);
        meant(one).lastRevision[name] = one.REVDESCRIPTION;
    }
    void promise(const DocRecord& one) {
        const QString name = somebody();
        tell("promises " + name, one);
        EXPECT_TRUE(addRecipients(one, {name}));
        meant(one).promisedTo += name;
    }

    void check(const QString& name, Drawing& drawing) {
        const QList<DocRecord> here = revisions("MAIN", name), all = here + revisions("ARCH", name);
        if (all.isEmpty()) drawing = {};  // another one may get its number
        for (const DocRecord& one : all)
            if (drawing.isPrivate && docTrustees(one.DWGNO, "01").isEmpty())
                fault += "Everybody sees " + one.DWGNO + '\n';
        QList<DocRecord> inForce = here;
        inForce.removeIf(std::not_fn(isIssued));
        if (inForce.size() > 1) fault += "Several revisions of " + name + " are in force\n";
        if (inForce.isEmpty()) return;
        const DocKey valid = GetDocKey(inForce.first());
        if (!ReturnFolderSubEntries(folder).contains(valid)) fault += valid.DWGNO + " isn't in its folder\n";
        if (const auto item = findItem(drawing.item); item && !findDocument(item->DWGNO, "01", "MAIN"))
            fault += drawing.item + " stands on \"" + item->DWGNO + "\" instead of " + valid.DWGNO + '\n';
        checkRecipients(drawing, here, inForce.first());
    }

    /// Whoever was sent a drawing, or is to get it, has what is in force or waits for it.
    void checkRecipients(const Drawing& drawing, const QList<DocRecord>& here, const DocRecord& valid) {
        QSet<QString> waiting, getDrafts;
        for (const DocRecord& one : here)
            for (const DistributionItem& item : LoadDistributionList(GetDocKey(one)))
                if (!isIssued(one))
                    getDrafts += item.Name;
                else if (!item.Actioned)
                    waiting += item.Name;
        const QString content = files::read(valid.DWGFILE);
        for (const QString& name :
             drawing.promisedTo + QSet<QString>(drawing.had.keyBegin(), drawing.had.keyEnd())) {
            // Whoever has a draft, or nothing so far, gets that once it is issued.
            const QString last = drawing.lastRevision.value(name);
            const bool getsLater =
                getDrafts.contains(name) && (last.isEmpty() || last > valid.REVDESCRIPTION);
            if (!drawing.had.value(name).contains(content) && !waiting.contains(name) && !getsLater)
                fault += name + " neither has " + valid.DWGNO + " nor waits for it\n";
        }
    }

    Items items;
    const Provided<PlacedItems> providedItems{items};
    TestDataSet data;
    const SaysYes person;
    life::Chance chance;
    QDateTime now{QDate(2026, 3, 2), QTime(8, 0)};
    QMap<QString, Drawing> drawings;
    int states = 0;
    QString story, fault;
};

}  // namespace

TEST(Succession, LeavesNothingBehind) {
    const FilesInMemory files;
    for (quint64 seed = 0; seed < 6; ++seed) playWith<Succession>(seed);
}

TEST(NewLife, GoesOnFromRevisionToRevision) {
    playNewSeeds(playWith<Succession>);
}
