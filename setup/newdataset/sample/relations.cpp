#include "newdataset/sample/relations.h"

#include "platform/clock/clock.h"

namespace {

const QString dayFirst = QStringLiteral("dd-MM-yyyy");

QString aliasOf(const DocRecord& document) {
    return document.DBSOURCE == "MAIN" ? QStringLiteral("CRVDB") : document.DBSOURCE + "DB";
}

QString key(const DocRecord& document) {
    return document.DWGNO + ',' + document.SHEETNO + ',' + document.DBSOURCE;
}

}  // namespace

Relations::Relations(Databases& databases, const QList<Planned>& documents)
    : m_databases(databases), m_documents(documents) {
    for (const Planned& document : documents)
        if (!m_projects.contains(document.record.PROJECT)) m_projects.append(document.record.PROJECT);
}

void Relations::insert() {
    Dice dice(1);
    for (const Planned& document : m_documents) {
        history(document);
        activity(document, dice);
    }
    recentActivity(dice);
    references(dice);
    folders(dice);
    treeFolders();
    transmittals(dice);
    messages(dice);
    trustees();
    desks(dice);
}

QList<const Planned*> Relations::find(const QString& project, const QStringList& types,
                                      const QString& status) const {
    QList<const Planned*> found;
    for (const Planned& document : m_documents)
        if (document.current && document.record.DBSOURCE == "MAIN" &&
            (project.isEmpty() || document.record.PROJECT == project) &&
            (types.isEmpty() || types.contains(document.record.DRGTYPE)) &&
            (status.isEmpty() || document.record.ISSUE == status))
            found.append(&document);
    return found;
}

void Relations::history(const Planned& document) {
    const DocRecord& record = document.record;
    if (record.DBSOURCE == "SCAN") return;
    QString before = "0";
    for (qsizetype n = 0; n < document.steps.size(); ++n) {
        const Step& step = document.steps[n];
        // A first revision enters the history when it is issued, a later one when it is begun.
        if (n > 0 || document.steps.size() > 1 || record.ISSUE == "ISSUED")
            m_databases.insert(aliasOf(record), "HISTORY",
                               {"Dwgno", "Sheetno", "Revfrom", "Revto", "revDate", "Revby", "reason", "WfId"},
                               {record.DWGNO, record.SHEETNO, before, step.legend,
                                step.date.toString(dayFirst), step.by, step.reason, ""});
        before = step.legend;
    }
    for (int n = 1; n <= record.IREV; ++n)
        m_databases.insert("CRVDB", "DEVHISTORY",
                           {"Dwgno", "Sheetno", "Revfrom", "revDate", "revtime", "Revby", "reason"},
                           {record.DWGNO, record.SHEETNO, QString::number(n),
                            record.DATE.addDays(n - record.IREV).toString(dayFirst),
                            record.DATE.toString("hh:mm:ss"), record.DRAWNBY,
                            n == 1   ? "Set out"
                            : n == 2 ? "Figures added"
                                     : "Checked against the survey"});
}

void Relations::log(const DocRecord& document, const QString& user, const QDateTime& when,
                    const QString& reason, const QString& operation, double days) {
    m_databases.insert(
        "LOGDB", "LOGTBL", {"DWGNO", "SHEETNO", "PARTNO", "USER", "ETIME", "REASON", "OPERATION", "DURATION"},
        {document.DWGNO, document.SHEETNO, document.PARTNO, user, when, reason, operation, days});
}

void Relations::activity(const Planned& document, Dice& dice) {
    const DocRecord& record = document.record;
    if (record.DBSOURCE == "SCAN") return;
    QDateTime when = record.DATE.addDays(-dice.pick(3, 20));
    log(record, record.DRAWNBY, when, "Document Registered", "None");
    for (int session = dice.pick(1, 3); session > 0; --session) {
        when = when.addSecs(dice.pick(2, 40) * 3600);
        const double days = dice.between(0.01, 0.2);
        log(record, record.DRAWNBY, when, "Checked Out", "EDIT Access");
        log(record, record.DRAWNBY, when.addSecs(qint64(days * 86400)), "Checked In", "TIMING", days);
    }
    if (record.ISSUE == "ISSUED") log(record, record.ISSUEBY, record.ISSDATE, "Issued", "Issued");
    if (record.ISSUE == "ISSUED_")
        log(record, record.ISSUEBY, record.ISSDATE, "Released for change", "NEW REVISION BEGUN");
}

void Relations::recentActivity(Dice& dice) {
    const auto documents = find({}, {});
    for (const char* user : {"MANAGER", "ENGINEER", "READER", "CHECKER", "ARCHITECT", "SURVEYOR", "DRAUGHTS"})
        for (int n = 0; n < 14; ++n) {
            const QDateTime when = clocks::now().addSecs(-qint64(n) * 23000 - dice.pick(600, 20000));
            log(dice.one(documents)->record, user, when, "Checked Out", "VIEW Access");
        }
}

void Relations::refer(const Planned& from, const Planned& to) {
    m_databases.insert(aliasOf(from.record), "REFERENCE",
                       {"DWGNO", "SHEETNO", "DBSOURCE", "REFDWGNO", "REFSHEETNO", "REFDBSOURCE"},
                       {from.record.DWGNO, from.record.SHEETNO, from.record.DBSOURCE, to.record.DWGNO,
                        to.record.SHEETNO, to.record.DBSOURCE});
}

void Relations::references(Dice& dice) {
    for (const QString& project : m_projects) {
        const auto plans = find(project, {"Plan", "Site Plan"});
        const auto texts = find(project, {"Specification"});
        QList<const Planned*> scans;
        for (const Planned& document : m_documents)
            if (document.record.DBSOURCE == "SCAN" && document.record.PROJECT == project)
                scans.append(&document);
        for (const Planned* one : find(project, {"Section", "Elevation", "Detail", "Schedule"})) {
            if (!plans.isEmpty()) refer(*one, *plans.first());
            if (plans.size() > 2) refer(*one, *plans[1 + dice.pick(0, int(plans.size()) - 2)]);
            if (!texts.isEmpty() && dice.chance(40)) refer(*one, *texts.first());
            if (!scans.isEmpty() && dice.chance(30)) refer(*one, *dice.one(scans));
        }
    }
}

void Relations::folders(Dice& dice) {
    const QStringList columns = {"FDWGNO", "FSHEETNO", "FPROJECT", "FDBSOURCE",
                                 "CDWGNO", "CSHEETNO", "CDBSOURCE"};
    const auto file = [&](const DocRecord& folder, const DocRecord& member, const QString& project) {
        m_databases.insert("CRVDB", "FOLDERTBL", columns,
                           {folder.DWGNO, folder.SHEETNO, project, folder.DBSOURCE, member.DWGNO,
                            member.SHEETNO, member.DBSOURCE});
    };
    // A project's specification and its first letter hold what was sent out with them.
    for (const QString& project : m_projects) {
        QList<const Planned*> heads =
            find(project, {"Specification"}).mid(0, 1) + find(project, {"Letter"}).mid(0, 1);
        const auto members = find(project, {"Plan", "Section", "Elevation", "Schedule", "Detail"});
        for (const Planned* head : heads) {
            file(head->record, head->record, project);
            for (const Planned* member : members)
                if (dice.chance(head->record.DRGTYPE == "Letter" ? 20 : 55))
                    file(head->record, member->record, {});
        }
    }
}

void Relations::treeFolders() {
    const auto file = [&](const QList<const Planned*>& documents, const QString& container,
                          const QString& word = {}) {
        for (const Planned* document : documents)
            if (document->record.TITLE.contains(word, Qt::CaseInsensitive))
                m_databases.insert("CRVDB", "TREEGROUP", {"Dwgno", "Sheetno", "Container"},
                                   {document->record.DWGNO, document->record.SHEETNO, container});
    };
    file(find({}, {"Detail"}), "DETAILS");
    file(find({}, {"Specification", "Minutes"}), "TEXTS");
    file(find({}, {"Site Plan"}), "BUILDINGS");
    file(find({}, {"Plan"}), "PLANS");
    file(find({}, {"Detail"}), "WALLS", "wall");
    file(find({}, {"Detail"}), "STEEL", "connection");
    file(find({}, {"Detail"}), "STEEL", "plate");
    file(find({}, {"Specification"}), "SPECS");
    file(find({}, {"Plan"}), "GROUND", "ground floor");
    file(find({}, {"Elevation", "Picture"}), "VIEWS");
}

void Relations::transmittals(Dice& dice) {
    const QMap<QString, QString> recipients = {
        {"BOROUGH", "ALDERTON"}, {"HARBOUR", "PENROW"}, {"RIVER", "SALTER"}};
    int count = 0;
    for (const QString& project : m_projects) {
        const auto issued = find(project, {}, "ISSUED");
        for (int sent = 0; sent < 3 && issued.size() > 4; ++sent) {
            const QString id = "TR" + QString::number(++count);
            const QString name =
                sent == 1 ? "DUNNOCK" : recipients.value(issued.first()->record.CUSTOMER, "DUNNOCK");
            const QDateTime when = clocks::now().addDays(-dice.pick(2, 200));
            m_databases.insert(
                "CRVDB", "TRANSTBL",
                {"Transid", "Company", "FAO", "Date", "By", "Comments1", "Comments2", "Commited"},
                {id, name == u"DUNNOCK" ? name : recipients.key(name), name, when,
                 sent == 1 ? "CHECKER" : "ENGINEER", project + ": drawings for you",
                 "Please find the drawings listed. They replace earlier ones of the same number.", true});
            for (const Planned* document : issued) {
                if (!dice.chance(30)) continue;
                const DocRecord& record = document->record;
                m_databases.insert(
                    "CRVDB", "TRANSENTRIES",
                    {"Transid", "Dwgno", "Sheetno", "dbSource", "Rev", "title", "Copies", "Doctype",
                     "Comment", "Commited", "SendMethod", "SendFormat", "Compression"},
                    {id, record.DWGNO, record.SHEETNO, "MAIN", record.REVDESCRIPTION, record.TITLE, 1,
                     record.APP, "", true, "Auto", "Auto", "Auto"});
                m_databases.insert(
                    "CRVDB", "DISTRIBUTION",
                    {"Dwgno", "Sheetno", "Name", "Date", "Comment", "Returned", "Actioned", "TransID"},
                    {record.DWGNO, record.SHEETNO, name, when.toString("dd/MM/yyyy"),
                     "Sent by RavoZoro on Tranmittal " + id, dice.chance(20), true, id});
            }
        }
    }
    m_databases.connection("CRVDB").execute(
        "UPDATE " + m_databases.table("CRVDB", "COUNTERTBL") + " SET [TransCount] = ?", {count});
}

void Relations::messages(Dice& dice) {
    struct Message {
        const char *to, *from, *subject, *text;
    };
    const Message messages[] = {
        {"CHECKER", "ENGINEER", "Ready for you", "These are done. Could you look at them before Thursday?"},
        {"ENGINEER", "CHECKER", "Two remarks", "The levels on the second sheet don't agree with the survey."},
        {"MANAGER", "ARCHITECT", "New bricks",
         "The client has chosen the darker brick. I'll change the views."},
        {"ENGINEER", "MANAGER", "Site meeting", "Please bring prints of these to the meeting."},
        {"ARCHITECT", "SURVEYOR", "Old drawings found",
         "The attached sheets were in the cellar and are scanned now."},
        {"MANAGER", "CHECKER", "Issued", "The set is issued and on its way to the client."},
        {"READER", "ENGINEER", "For your file", "As you asked: the plans in force."},
        {"DRAUGHTS", "ARCHITECT", "Doors", "Could you add the door numbers on these plans?"}};
    const auto documents = find({}, {"Plan", "Section", "Elevation", "Detail"});
    int count = 0;
    for (const Message& message : messages) {
        QStringList attached;
        for (int n = dice.pick(1, 4); n > 0 && !documents.isEmpty(); --n) {
            const QString one = key(dice.one(documents)->record);
            if (!attached.contains(one)) attached.append(one);
        }
        ++count;
        m_databases.insert("CRVDB", "MAILTBL",
                           {"ID", "TO", "CC", "From", "urgency", "TimeSent", "Subject", "Message",
                            "Attachment", "Read", "Sent"},
                           {"M" + QString::number(count), message.to, "", message.from,
                            count == 2 ? "URGENT" : "NORMAL", clocks::now().addSecs(-count * 31000),
                            message.subject, message.text, attached.join(';'), count > 5, true});
    }
    m_databases.connection("CRVDB").execute(
        "UPDATE " + m_databases.table("CRVDB", "COUNTERTBL") + " SET [MailCount] = ?", {count});
}

void Relations::trustees() {
    // Letters about money are for a few people only.
    for (const Planned& document : m_documents) {
        const DocRecord& record = document.record;
        if (!record.TITLE.contains("Fee") && !record.TITLE.contains("Cost")) continue;
        const auto trust = [&](const QString& name, const QString& type, bool all) {
            m_databases.insert(
                "CRVDB", "SECURITYTBL",
                {"Dwgno", "Sheetno", "Person", "Type", "exist", "View", "Edit", "issue", "supervise"},
                {record.DWGNO, record.SHEETNO, name, type, true, true, all, all, all});
        };
        trust("ENGINEER", "P", true);
        trust("CHECKERS", "G", false);
    }
    for (const Planned* document : find({}, {"Plan", "Elevation"}, "ISSUED"))
        m_databases.insert("CRVDB", "PublishTag", {"DWGNO", "SHEETNO", "DBSOURCE"},
                           {document->record.DWGNO, document->record.SHEETNO, document->record.DBSOURCE});
}

void Relations::desks(Dice& dice) {
    if (m_databases.connection("DESKTOP").value("SELECT count(*) FROM [DESKTABLE0]").toInt() > 0) return;
    const auto put = [&](const QString& tray, const QList<const Planned*>& documents, int most) {
        QStringList there;
        for (int n = 0; n < most && !documents.isEmpty(); ++n) {
            const DocRecord& record = dice.one(documents)->record;
            if (there.contains(key(record))) continue;
            there.append(key(record));
            m_databases.insert(
                "DESKTOP", tray,
                {"DWGNO", "SHEETNO", "PARTNO", "DBSOURCE", "PROJECT", "SELECTED", "DISPLAY", "ACCESS"},
                {record.DWGNO, record.SHEETNO, record.PARTNO, record.DBSOURCE, record.PROJECT, false, true,
                 1});
        }
    };
    put("DESKTABLE0", find({}, {"Plan", "Section", "Elevation", "Site Plan", "Picture", "Detail", "Diagram"}),
        20);
    put("DESKTABLE1", find({}, {}, "READY_FOR_CHECKING"), 8);
    put("DESKTABLE2", find("Mill Lane School", {"Minutes", "Letter", "Specification"}), 8);
}
