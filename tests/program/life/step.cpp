#include "program/life/step.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QLockFile>

#include "foundation/paths.h"
#include "foundation/user.h"
#include "platform/files/file_set.h"
#include "platform/values/values.h"
#include "platform/wait/no_events.h"
#include "program/life/mischief.h"
#include "program/life/trouble.h"
#include "register/read.h"
#include "startup/access_rights.h"

namespace life {

namespace {

QString nameOf(const DocRecord& document) {
    return document.DBSOURCE + ' ' + document.DWGNO + ' ' + document.SHEETNO;
}

}  // namespace

QString sendingOf(const DocKey& document, const QString& person) {
    return document.DWGNO + " Sht. " + document.SHEETNO + " to " + person;
}

void AnybodysAnswers::think() {
    if (!isWhenFileIsInUse && meanwhile && answersBefore-- <= 0) std::exchange(meanwhile, {})();
}

void AnybodysAnswers::noteLocks(const QString& moment, bool asks) {
    // Once a colleague has answered his own boxes, what was to be told after the work is told at once.
    if (isWhenFileIsInUse && !meanwhile) return;
    if (waits::inTransaction()) locks += "A transaction was open: " + moment;
    // For the name of a new file, which is kept during a question about another, nobody else waits.
    QDirIterator found(
        files::native(glb_strCentralPath), {"*.lock"}, QDir::Files | QDir::Hidden,
        asks || whileAnotherIsAsked ? QDirIterator::NoIteratorFlags : QDirIterator::Subdirectories);
    while (found.hasNext()) {
        const QString path = found.next();
        qint64 holder = 0;
        if (found.fileInfo().isFile() && QLockFile(path).getLockInfo(&holder, nullptr, nullptr) &&
            holder == QCoreApplication::applicationPid())
            locks += found.fileName() + " was held: " + moment.simplified();
    }
}

ask::Answer AnybodysAnswers::message(const ask::Message& message) {
    // Each start of the program asks that once, and each history has to go the same way again.
    if (message.text.contains("is on this computer alone"))
        return message.text.contains(medium) ? ask::Answer::Yes : ask::Answer::No;
    noteLocks(message.text, message.buttons != ask::Buttons::Ok);
    if (message.buttons != ask::Buttons::Ok) think();
    if (isWhenFileIsInUse && meanwhile && message.buttons == ask::Buttons::RetryCancel) {
        told += message.text.simplified() + " - Retry";
        std::exchange(meanwhile, {})();
        return ask::Answer::Retry;
    }
    using enum ask::Answer;
    using ask::Buttons;
    static const QMap<Buttons, QList<ask::Answer>> offered = {{Buttons::Ok, {Ok}},
                                                              {Buttons::OkCancel, {Ok, Cancel}},
                                                              {Buttons::AbortRetryIgnore, {Ignore, Abort}},
                                                              {Buttons::YesNoCancel, {Yes, No, Cancel}},
                                                              {Buttons::YesNo, {Yes, No}},
                                                              {Buttons::RetryCancel, {Cancel}}};
    static const QMap<ask::Answer, QString> words = {{Yes, "Yes"}, {No, "No"},         {Cancel, "Cancel"},
                                                     {Ok, "OK"},   {Ignore, "Ignore"}, {Abort, "Abort"}};
    const QList<ask::Answer>& all = offered[message.buttons];
    ask::Answer answer = m_chance.oneIn(6) ? all[m_chance.below(int(all.size()))] : all.first();
    if (agrees) answer = all.first();
    // Everybody knows where his own laptop keeps its documents, and wants nothing that he hasn't been sent.
    // Nor does he show his colleagues what somebody has scribbled on.
    if (message.text.contains("outside its own folder") || message.text.contains("links to other folders") ||
        message.text.contains("may hold remarks"))
        answer = all.contains(No) ? No : answer;
    // Other programs would really open.
    if (message.text.contains("in explorer ?") || message.text.startsWith("Connect to ")) answer = No;
    told += message.text.simplified() + (all.size() > 1 ? " - " + words[answer] : QString());
    return answer;
}

std::optional<QString> AnybodysAnswers::input(const ask::Input& input) {
    noteLocks(input.text, true);
    think();
    if (typed) {
        told += input.text.simplified() + " - " + *typed;
        return std::exchange(*typed, QString());
    }
    QString answer = input.value.isEmpty() ? "As agreed" : input.value;
    if (m_chance.oneIn(8)) answer = Mischief(m_chance).text(answer);
    told += input.text.simplified() + " - " + answer.left(60);
    return answer;
}

QStringList AnybodysAnswers::files(const ask::FileChoice&) {
    return chosenFile.isEmpty() ? QStringList() : QStringList(chosenFile);
}

std::optional<DocRecord> Step::pick(Operation operation, const std::function<bool(const DocRecord&)>& fits) {
    const Rights rights = Rights::ofUser();
    const bool anotherWay = chance.oneIn(10);
    const auto picked = pickAny([&](const DocRecord& document) {
        return (anotherWay || isOffered(operation, rights, document)) && (!fits || fits(document));
    });
    if (picked) {
        m_picked = {operation, GetDocKey(*picked)};
        objection = objectionTo(operation, *picked);
    }
    return picked;
}

void Step::askAgain() {
    for (const DocRecord& document : std::exchange(m_withoutMarkups, {})) givesUpMarkupsOf(document);
    for (const DocRecord& document : std::exchange(m_overwritten, {})) overwritesFilesOf(document);
    if (!m_picked) return;
    if (goesInParts) return objection.clear();  // it may be about several
    const auto& [operation, key] = *m_picked;
    auto now = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    // What a colleague has moved to another project meanwhile, he may still finish.
    if (const DocRecord* read = before.find(key); now && read) now->PROJECT = read->PROJECT;
    objection = now ? objectionTo(operation, *now) : key.DWGNO + " isn't there any more";
}

std::optional<DocRecord> Step::pickAny(const std::function<bool(const DocRecord&)>& fits) {
    QList<DocRecord> known;
    for (const DocRecord& document : before.documents)
        if ((!fits || fits(document)) && GetDocRights(document, glb_strUserName).Exist)
            known.append(document);
    const auto isPreferred = [&](const DocRecord& document) { return preferred.contains(sheetOf(document)); };
    if (std::ranges::any_of(known, isPreferred)) known.removeIf(std::not_fn(isPreferred));
    const DocRecord* one = chance.among(known, nameOf);
    if (!one) return {};
    isAbout(*one);
    return *one;
}

void Step::isAbout(const DocRecord& document) {
    QSet<QString> alike = {sheetOf(document)};
    // Somebody outside may give the same number another revision, and somebody here any number to a change.
    for (const DocRecord& known : before.documents)
        if (values::same(known.DWGNO, document.DWGNO) ||
            (!document.TMPOS.isEmpty() && values::same(known.DWGNO, document.TMPOS)))
            alike.insert(sheetOf(known));
    sheets += alike;
    if (!receives) return;
    retyped += alike;
    stored += alike;
}

Outcome Step::playWithin(const Deed& deed, const State& state) {
    Outcome outcome = Outcome::NotOffered;
    {
        Step inner(office, state, chance.next());
        outcome = deed.play(inner);
        sentences += inner.sentences;
        answers.told += inner.answers.told;
        answers.locks += inner.answers.locks;
        givenUp += inner.givenUp;
        misled += inner.misled;
        sentMisleading += inner.sentMisleading;
    }
    ask::answeredBy(&answers);
    return outcome;
}

QString Step::words(const QString& usual) {
    return chance.oneIn(5) ? Mischief(chance).text(usual) : usual;
}

void Step::givesUp(const QString& path) {
    const trouble::Calm calm;
    if (!files::exists(path)) return;
    for (const QByteArray& line : files::read(path).split('\n')) givenUp.insert(line);
}

void Step::givesUpFilesOf(const DocRecord& document) {
    const trouble::Calm calm;
    for (const QString& file : files::set(document.FILEDESC)) givesUp(file);
}

void Step::overwritesFilesOf(const DocRecord& document) {
    m_overwritten += document;
    givesUpFilesOf(document);
}

void Step::givesUpMarkupsOf(const DocRecord& document) {
    m_withoutMarkups += document;
    for (const QString& file : files::set(document.FILEDESC))
        if (!values::same(file, document.DWGFILE)) givesUp(file);
}

const QList<Deed>& allDeeds() {
    static const QList<Deed> all = deedsAtADesk() + deedsOnLaptops() + deedsOfAdministration();
    return all;
}

const QList<Deed>& deedsAtADesk() {
    static const QList<Deed> all = deedsOnDrawings() + deedsOnRevisions() + deedsOnNotes() + deedsOnPlaces() +
                                   deedsOnLinks() + deedsOnParts() + deedsOnDesks() + deedsOnSearches() +
                                   deedsOnEquipment() + deedsOnDeliveries() + deedsOnTransmittals() +
                                   deedsOnApplications();
    return all;
}

const QList<Deed>& deedsAmong(Among others) {
    static const QMap<Among, QList<Deed>> deeds = {
        {Among::Ourselves, allDeeds()},
        {Among::Clients, deedsOnDrawings() + deedsOnRevisions() + deedsOnDeliveries() +
                             deedsOnTransmittals() + deedsOnLaptops()},
        {Among::Travellers, deedsOnDrawings() + deedsOnRevisions() + deedsOnTransmittals() +
                                deedsOnLaptops() + deedsOnLaptops() + deedsOnLaptops()},
        {Among::Applicants, deedsOnApplications() + deedsOnApplications() + deedsOnApplications() +
                                deedsOnRevisions() + deedsOnDeliveries() + deedsOnTransmittals()},
        {Among::Strangers, deedsOfStrangers() + allDeeds()},
        {Among::Careless, deedsOfCareless() + allDeeds()},
        {Among::Spies, deedsOfSpies() + allDeeds()}};
    return *deeds.find(others);
}

const Deed& drawDeed(Chance& chance, const QList<Deed>& offered) {
    int all = 0;
    for (const Deed& deed : offered) all += deed.weight;
    int at = chance.below(all);
    return *std::ranges::find_if(offered, [&](const Deed& deed) { return (at -= deed.weight) < 0; });
}

const Deed* deedNamed(const QString& name) {
    static const QList<Deed> all = deedsOfCareless() + deedsOfSpies() + deedsAmong(Among::Strangers);
    const auto found =
        std::ranges::find_if(all, [&](const Deed& deed) { return name == QLatin1String(deed.name); });
    return found == all.end() ? nullptr : &*found;
}

}  // namespace life
