#include "program/authority/office.h"

#include <QRegularExpression>

#include "config/settings.h"
#include "docfiles/application_papers.h"
#include "foundation/db_access.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "submissions/applications.h"
#include "submissions/general_settings.h"

namespace authority {

ask::Answer Officer::message(const ask::Message& message) {
    told += message.text.simplified();
    if (message.buttons == ask::Buttons::Ok) return ask::Answer::Ok;
    // It would stay on the web site under its earlier reference. And no other program opens here. What has
    // been replaced stays public until somebody withdraws it.
    static const QRegularExpression unwanted(
        "was to be taken off the web site under|in explorer \\?|Later revisions have replaced");
    return message.text.contains(unwanted) ? ask::Answer::No : ask::Answer::Yes;
}

Office::Office(quint64 seed) {
    clocks::hold(QDateTime(QDate(2026, 3, 5), QTime(9, 0)));
    chance = life::Chance(seed);
    LoadDataFields();
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
    m_data.databases.connection("MAIN").execute(
        "UPDATE [NAMESTBL] SET [SecIssue] = -1 WHERE [NAME] = 'ENGINEER'");
    logOn("MANAGER");
    LoadGeneralSettings();
    glb_blnTesser = true;
    glb_ServerSettings.RealNames = !chance.oneIn(4);
    glb_ServerSettings.DocumentSecurity = true;
    files::writeLines(glb_strCentralPath + "\\REGS\\PAPERS.RSF", {"..Approved Section..", "1"});
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        m_data.databases.connection(source).execute("DELETE FROM [NEWMAIN]");
}

Office::~Office() {
    glb_blnTesser = false;
    glb_strSubIDField = glb_strBcIDField = {};
    clocks::hold({});
}

void Office::logOn(const QString& person) {
    glb_strUserName = person;
    LoadUserProfile(person);
}

QList<Document> Office::all(const Fits& fits) const {
    QList<Document> found = registered();
    found.removeIf([&](const Document& one) { return !fits(one); });
    return found;
}

std::optional<Document> Office::pick(const Fits& fits) {
    const QList<Document> found = all([&](const Document& one) {
        return !one.paper.name.startsWith(amended) && mayKnowOf(one.record) && fits(one);
    });
    const Document* one = chance.among(found, [](const Document& each) { return each.paper.text(); });
    return one ? std::optional(*one) : std::nullopt;
}

std::optional<Document> Office::holderOf(const QString& application, const QList<Document>& documents) {
    const bool isOverview = application.endsWith("/0");
    std::optional<Document> holder;
    for (const Document& one : documents)
        if (one.paper.application == application && !one.isDraft() &&
            (isOverview ? one.paper.isOverview() : one.paper.isForm()) &&
            (!holder || one.paper.revision > holder->paper.revision))
            holder = one;
    return holder;
}

QString Office::fileOf(const Paper& paper) {
    const QString folder = "C:\\In\\" + QString::number(++m_files);
    files::createFolder(folder);
    const QString path = folder + '\\' + paper.name + (paper.isOverview() ? ".XLS" : ".PDF");
    paper.write(path);
    return path;
}

Paper Office::nextOf(Paper paper) const {
    do ++paper.revision;
    while (everKept.contains(paper.text()));
    return paper;
}

void Office::keep(const Paper& paper) {
    kept += paper.text();
    everKept += paper.text();
}

void Office::goesOn(const Paper& was, const Paper& now) {
    takeBackRequest(was);
    kept.remove(was.text());
    keep(now);
    setOff(now, staysOff(was));
    if (withdrawnToday.remove(was.text())) withdrawnToday += now.text();
    before[now.text()] = before.take(was.text()) + QStringList(was.text());
}

void Office::publish(const Paper& paper, const QString& reference) {
    unpublish(paper);
    published[paper.text()] = reference;
}

void Office::unpublish(const Paper& paper) {
    for (const QString& text : before.value(paper.text()) + QStringList(paper.text())) published.remove(text);
}

void Office::takeBackRequest(const Paper& paper) {
    const QString reference = published.take(paper.text());
    if (reference.isEmpty() || withdrawnToday.contains(paper.text())) return;
    const QSet<QString> shown = site.shown();
    for (const QString& text : before.value(paper.text()) + QStringList(paper.text()))
        if (shown.contains(text + " under " + reference)) published[text] = reference;
}

bool Office::staysOff(const Paper& paper) const {
    const QMap<int, bool> decided = takenOff.value(paper.drawing());
    const auto later = decided.upperBound(paper.revision);
    return later != decided.begin() && *std::prev(later);
}

void Office::passNight() {
    site.update();
    withdrawnToday.clear();
}

DataSetRecord Office::laptop() const {
    offerDataSet(m_data.databases, m_laptop.set);
    return LoadDataset(m_laptop.set.name);
}

QString Office::fault() const {
    if (!blamed.isEmpty()) return blamed;
    const QList<Document> documents = registered();
    for (const QString& fault : {faultOfRegister(documents), faultOfFolders(documents), faultOfSite()})
        if (!fault.isEmpty()) return fault;
    return {};
}

QString Office::faultOfRegister(const QList<Document>& documents) const {
    QSet<QString> lost = kept;
    QMap<QString, QString> inForce;
    for (const Document& one : documents) {
        const QString name = sheetName(one.record), text = one.paper.text();
        if (!lost.remove(text)) return "Neither kept nor alone: " + name + " is " + text;
        if (const QString theirs = one.record.FILEDESC + remarks;
            files::exists(theirs) && files::read(theirs) != one.paper.application.toUtf8())
            return "Another application's remarks: " + name;
        const QString drawing = one.paper.drawing();
        if (restricted.contains(drawing) && one.paper.revision >= restricted[drawing] &&
            GetDocRights(one.record, "ENGINEER").Exist)
            return "Open to everybody: " + name;
        if (one.isArchived() || one.isDraft()) continue;
        if (inForce.contains(drawing)) return "Two in force: " + name + " and " + inForce[drawing];
        inForce[drawing] = name;
        const QString reference = backOfficeIdOf(one.record);
        if (!reference.isEmpty() && withoutReference.contains(drawing) &&
            one.paper.revision >= withoutReference[drawing])
            return "The reference is there again: " + name;
        if (!reference.isEmpty() && reference != references.value(one.paper.application))
            return "Another application's reference: " + name + " has " + reference;
    }
    return lost.isEmpty() ? QString() : "Lost: " + *lost.begin();
}

QString Office::faultOfFolders(const QList<Document>& documents) const {
    QMap<QString, QString> texts;
    const auto idOf = [](const DocKey& key) { return key.DWGNO + ' ' + key.SHEETNO + ' ' + key.DBSOURCE; };
    for (const Document& one : documents) texts[idOf(one.key())] = one.paper.text();
    QSet<QString> applications;
    for (const Document& one : documents) applications += one.paper.application;
    for (const QString& application : std::as_const(applications)) {
        const auto holder = holderOf(application, documents);
        if (!holder) continue;
        QSet<QString> filed;
        for (const DocKey& key : ReturnFolderSubEntries(holder->key())) filed += texts.value(idOf(key));
        for (const Document& one : documents) {
            const Paper& paper = one.paper;
            const bool isForm = paper.isForm() && paper.submission() == holder->paper.submission();
            const bool belongs = holder->paper.isOverview()
                                     ? isForm || (paper.application == application && !paper.isOverview())
                                     : paper.application == application && !isForm;
            const QString where = sheetName(one.record) + ", and the folder of " + application;
            if (filed.contains(paper.text()) && !belongs && !examples.contains(application, paper.drawing()))
                return "Filed with another application: " + where;
            if (belongs && !one.isArchived() && !one.isDraft() && !filed.contains(paper.text()))
                return "Not filed with its application: " + where;
        }
    }
    return {};
}

QString Office::faultOfSite() const {
    const QSet<QString> shown = site.shownTomorrow();
    QSet<QString> wanted;
    for (const auto& [paper, reference] : published.asKeyValueRange())
        wanted += paper + " under " + reference;
    for (const QString& one : shown)
        if (!wanted.contains(one)) return "Public, and nobody wants that: " + one;
    for (const QString& one : wanted)
        if (!shown.contains(one)) return "Published, and not public: " + one;
    return {};
}

}  // namespace authority
