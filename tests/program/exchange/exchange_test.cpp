// Two offices send each other drawings, remarks and parts lists for a year. What one has in force, and has
// sent, the other has in force, too.

#include <gtest/gtest.h>

#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "platform/clock/clock.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/values/values.h"
#include "program/exchange/two_offices.h"
#include "program/life/plots.h"
#include "register/doc_fields.h"
#include "register/read.h"
#include "support/new_seeds.h"

namespace {

using namespace exchange;

class Year {
public:
    explicit Year(quint64 seed) : m_offices(seed) {}

    /// Empty as long as all is as it should be.
    QString play() {
        constexpr int steps = 60;
        for (int step = 0; step < steps && m_fault.isEmpty(); ++step) {
            m_offices.letTimePass();
            if (chance.oneIn(3)) m_offices.goTo(chance.below(2));
            static constexpr void (Year::*deeds[])() = {
                &Year::make,   &Year::make,   &Year::edit, &Year::issue, &Year::issue,
                &Year::revise, &Year::remark, &Year::send, &Year::send,  &Year::consult};
            (this->*deeds[chance.below(std::size(deeds))])();
            checkPlots();
        }
        return m_fault.isEmpty() ? QString() : m_offices.story + m_fault;
    }

private:
    std::optional<DocRecord> pick(QList<DocRecord> drawings, Statuses statuses) {
        drawings.removeIf([&](const DocRecord& one) { return !statuses.testFlag(statusOf(one)); });
        return drawings.isEmpty() ? std::nullopt
                                  : std::optional(drawings[chance.below(int(drawings.size()))]);
    }
    std::optional<DocRecord> pickDraft() {
        return pick(m_offices.ownDrawings(), Status::Registered | Status::ReleasedForChange);
    }

    void make();
    void edit();
    void issue();
    void revise();
    void send();
    void remark();
    void consult() {
        m_fault += consultation(m_offices, [this] { workMeanwhile(); });
    }
    void workMeanwhile();
    void checkArrived(const DocRecord& sent, const QMap<QString, QByteArray>& files, bool tellsFields);
    void checkFields(const DocRecord& sent, const DocRecord& copy);
    void checkPlots();

    TwoOffices m_offices;
    life::Chance& chance = m_offices.chance;
    int m_made = 0;
    QSet<QString> m_known;  ///< drawings that the other office has got
    QString m_fault;
};

void Year::make() {
    const struct {
        QString number, legend, drawingRegister;
    } ways[] = {{"%1-10%2-", "A", "LETTERS"},        {"1234-%1-0%2-", "A", "LETTERS"},
                {"%1_P_%2-", "A", "LETTERS"},        {"%1/%2/", "1", "NUMBERS"},
                {"%1.%2-", "A", "LETTERS"},          {"%1-E-0%2-", "A", "LETTERS"},
                {"S\u00fcd %1 %2-", "A", "LETTERS"}, {"%1-C01-%2-", "A", "LETTERS"},
                {"%1-%2-", "P01", "STAGES"},         {"%1 +%2-", "A", "LETTERS"}};
    const auto& [number, legend, drawingRegister] = ways[chance.below(int(std::size(ways)))];
    const QString name =
        QString("C:\\Work\\%1").arg(++m_made) + chance.among(QStringList{".TXT", ".DWG", ".pdf"});
    files::createFolder("C:\\Work");
    files::write(name, m_offices.newLine());
    DocRecord record{.DWGNO = number.arg(m_offices.ownCode()).arg(m_made) + legend,
                     .TITLE = chance.among(
                         QStringList{"Deck, plan 1:50", "O'Neill's \"Quay\"", "\u00dcnter \u0438", "DWGNO"}),
                     .ISSUE = "REGISTERED",
                     .REV = 1,
                     .REVDESCRIPTION = legend,
                     .DRAWINGREGISTER = m_offices.ownCode() + drawingRegister,
                     .SHEETNO = chance.among(QStringList{"01", "02", "1"}),
                     .DATE = clocks::now(),
                     .PROJECT = "BRIDGE",
                     .DRAWNBY = "ENGINEER",
                     .CUSTOMER = "TOWN",
                     .DRGTYPE = "Plan",
                     .SCALE = chance.among(QStringList{"1:50", "N.T.S."}),
                     .SEEDFILE = name,
                     .VMUSER1 = chance.among(QStringList{"0012", "1,5", "true"})};
    takeFileType(record, name);
    m_offices.say("makes " + record.DWGNO + (subRegisterDoc(record) ? "" : ", which fails"));
}

void Year::edit() {
    const auto draft = pickDraft();
    if (!draft) return;
    m_offices.say("works on " + sheetName(*draft));
    outdatePlot(draft->DWGFILE, {});
    files::write(draft->DWGFILE, m_offices.newLine());
    if (chance.oneIn(2))
        files::write(draft->FILEDESC + ".PLO", "1,P-100," + QByteArray::number(chance.below(9)));
    if (chance.oneIn(2)) files::write(draft->FILEDESC + ".BAK", "Before the last save");
    if (chance.oneIn(2)) m_offices.drawRemark(draft->FILEDESC + chance.among(QStringList{".001", ".XCM"}));
    if (draft->EXT == ".DWG" && chance.oneIn(2))
        files::write(draft->FILEDESC + ".PDF", life::asPlotted(files::read(draft->DWGFILE)));
}

void Year::issue() {
    auto draft = pickDraft();
    if (draft)
        m_offices.say("issues " + sheetName(*draft) +
                      (IssueDoc(*draft, IssuedFrom::Workflow) ? "" : " in vain"));
}

void Year::revise() {
    const auto drawing = pick(m_offices.ownDrawings(), Status::Issued);
    auto next = drawing ? PrepareRevision(*drawing) : std::nullopt;
    if (!next) return;
    next->reason = "Wider";
    m_offices.say("begins " + next->number + (Releasedb(*next) ? "" : " in vain"));
}

void Year::workMeanwhile() {
    static constexpr void (Year::*deeds[])() = {&Year::edit, &Year::issue, &Year::revise};
    if (chance.oneIn(3)) (this->*deeds[chance.below(std::size(deeds))])();
}

void Year::send() {
    QList<DocRecord> documents;
    for (int number = 1 + chance.below(3); number > 0; --number)
        if (const auto one =
                pick(m_offices.ownDrawings(), chance.oneIn(4) ? Status::ReleasedForChange : Status::Issued);
            one && std::ranges::none_of(documents, [&](const DocRecord& other) {
                return GetDocKey(other) == GetDocKey(*one);
            }))
            documents += *one;
    if (documents.isEmpty()) return;
    // Files alone don't tell that they are drafts.
    const int forms = std::ranges::all_of(documents, isIssued) ? Parcel::forms : Parcel::Zips;
    const auto meanwhile = [this] { workMeanwhile(); };
    const Parcel parcel = chance.oneIn(5) ? m_offices.post.sendAgain(meanwhile)
                                          : m_offices.post.send(documents, Parcel::Form(chance.below(forms)),
                                                                chance.oneIn(2), meanwhile);
    m_fault += m_offices.post.fault;
    m_offices.letTimePass();
    m_offices.goTo(1 - m_offices.here());
    m_offices.receive(parcel);
    for (qsizetype at = 0; at < parcel.documents.size(); ++at)  // earlier remarks are on the receiver's own
        if (const DocRecord& sent = parcel.documents[at]; !sent.DWGNO.contains(m_offices.ownCode()))
            checkArrived(sent, parcel.contents[at], parcel.tellsFields());
}

void Year::checkArrived(const DocRecord& sent, const QMap<QString, QByteArray>& files, bool tellsFields) {
    std::optional<DocRecord> copy;
    QStringList inForce;
    for (const DocRecord& one : m_offices.receivedDrawings()) {
        if (drawingOf(one) != drawingOf(sent)) continue;
        if (isIssued(one)) inForce += one.DWGNO;
        if (values::same(one.REVDESCRIPTION, sent.REVDESCRIPTION)) copy = one;
    }
    if (inForce.size() > 1) m_fault += "These are in force together: " + inForce.join(", ") + '\n';
    if (!copy) {
        m_fault += sheetName(sent) + " hasn't arrived\n";
        return;
    }
    // What takes a received draft's place waits until it is issued here, and the person is told.
    if (isIssued(sent) && !isIssued(*copy) && !isUnderChange(*copy))
        m_fault += copy->DWGNO + " isn't in force\n";
    for (const auto& [extension, content] : files.asKeyValueRange()) {
        const QString there = copy->FILEDESC + extension;
        const bool isThere = files::exists(there), isMarkup = isThere && drawing::isMarkupFile(there);
        // A file is told by its sender's name, or by that under which it was sent.
        const QString base = MakeRealFileName({}, sent.DWGNO, sent.SHEETNO, sent.REVDESCRIPTION);
        if (!isThere &&
            std::ranges::any_of(QStringList{copy->FILEDESC, sent.FILEDESC, base},
                                [&](const QString& name) { return m_offices.isLeftOut(name + extension); }))
            continue;
        if (!isThere || (isMarkup ? !remarksIn(there).contains(remarksIn(content))  // others' stay, too
                                  : files::read(there) != content))
            m_fault += there + " isn't what was sent\n";
    }
    if (!m_known.contains(drawingOf(sent)) && tellsFields) checkFields(sent, *copy);
    m_known += drawingOf(sent);
}

void Year::checkFields(const DocRecord& sent, const DocRecord& copy) {
    for (const QString name : {"DWGNO", "TITLE", "DRGTYPE", "SCALE", "VMUSER1", "DRAWNBY", "CUSTOMER",
                               "DRAWINGREGISTER", "ISSUEBY"}) {
        const QString before = docField(name)->value(sent).toString(),
                      now = docField(name)->value(copy).toString();
        if (before != now)
            m_fault += QString("The %1 of %2 was %3, and is %4\n").arg(name, sent.DWGNO, before, now);
    }
    if (isIssued(sent) && sent.ISSDATE.date() != copy.ISSDATE.date())
        m_fault += sent.DWGNO + " has another day of issue\n";
}

/// What people see in the place of a drawing is that as it is, without anybody's remarks.
void Year::checkPlots() {
    for (const DocRecord& one : m_offices.ownDrawings() + m_offices.receivedDrawings())
        if (one.EXT == ".DWG" && files::exists(one.DWGFILE) && life::plottedAt(one).isMisleading())
            m_fault += "The .PDF beside " + one.DWGFILE + " doesn't show it\n";
}

/// What they draw on ours comes back, and changes nothing else.
void Year::remark() {
    const auto drawing = pick(m_offices.receivedDrawings(), Status::Issued);
    if (!drawing) return;
    const QString own = drawing->FILEDESC + ".XCM";
    m_offices.drawRemark(own);
    const QSet<QString> remarks = remarksIn(own);
    const Parcel parcel =
        m_offices.post.send({*drawing}, Parcel::Form(chance.below(Parcel::Files)), true, [] {});
    m_fault += m_offices.post.fault;
    m_offices.letTimePass();
    m_offices.goTo(1 - m_offices.here());
    const auto state = [&] {
        QStringList drawings;
        for (const DocRecord& one : m_offices.ownDrawings())
            drawings +=
                QStringList{sheetName(one), one.ISSUE, one.ISSUEBY, one.TITLE, files::read(one.DWGFILE)}.join(
                    '|');
        return drawings;
    };
    const QStringList before = state();
    QMap<QString, QSet<QString>> remarksBefore;
    for (const DocRecord& one : m_offices.ownDrawings())
        remarksBefore[one.FILEDESC + ".XCM"] = remarksIn(one.FILEDESC + ".XCM");
    m_offices.receive(parcel);
    if (state() != before)
        m_fault += "The remarks on " + drawing->DWGNO + " have changed\n" + before.join('\n') + "\nto\n" +
                   state().join('\n');
    for (const DocRecord& one : m_offices.ownDrawings())
        if (drawingOf(one) == drawingOf(*drawing) && statusOf(one) != Status::IssuedUnderChange &&
            !remarksIn(one.FILEDESC + ".XCM").contains(remarks))
            m_fault += "The remarks on " + one.DWGNO + " haven't arrived\n";
    for (const auto& [file, ids] : remarksBefore.asKeyValueRange())
        if (!remarksIn(file).contains(ids)) m_fault += "Remarks of " + file + " are gone\n";
}

}  // namespace

TEST(TwoOffices, HaveTheSameDrawings) {
    const FilesInMemory files;
    for (quint64 seed = 0; seed < 4; ++seed) playWith<Year>(seed);
}

TEST(NewLife, GoesOnBetweenTwoOffices) {
    playNewSeeds(playWith<Year>);
}
