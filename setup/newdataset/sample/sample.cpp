#include "newdataset/sample/sample.h"

#include <QThreadPool>
#include <list>
#include <mutex>

#include "newdataset/documents.h"
#include "newdataset/sample/relations.h"
#include "newdataset/sample/share.h"
#include "platform/clock/clock.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"

namespace {

/// Draws every document's file. They are many and independent, so all processors help.
void drawFiles(const QList<Planned>& documents) {
    for (const Planned& document : documents)
        files::createFolder(document.record.FILEDESC.left(document.record.FILEDESC.lastIndexOf('\\')));
    QThreadPool pool;
    std::mutex guard;
    QString problem;
    for (const Planned& document : documents) {
        // The same office on another kind of database shares its files.
        if (files::exists(document.record.DWGFILE)) continue;
        pool.start([&] {
            try {
                files::write(document.record.DWGFILE, drawFile(document.drawing, document.record.EXT));
            } catch (const Failure& failure) {
                const std::lock_guard hold(guard);
                problem = failure.description();
            }
        });
    }
    pool.waitForDone();
    if (!problem.isEmpty()) throw Failure(problem);
}

/// What the checker thinks of a quay section that is being worked on: one in the first tray, if any is.
void drawMarkups(Databases& databases, const QList<Planned>& documents) {
    using drawing::Markup;
    const Planned* found = nullptr;
    for (const Planned& one : documents) {
        const DocRecord& record = one.record;
        if (!one.current || one.drawing.look != "quay" || record.EXT != ".PDF" ||
            record.ISSUE.startsWith("ISSUED"))
            continue;
        const bool inTray = databases.connection("DESKTOP")
                                .value("SELECT count(*) FROM [DESKTABLE0] WHERE [DWGNO] = ?", {record.DWGNO})
                                .toInt() > 0;
        if (!found || inTray) found = &one;
    }
    if (!found) return;
    Markup cloud{.id = "capping-beam",
                 .shape = Markup::Shape::Cloud,
                 .from = {870, 430},
                 .to = {1180, 670},
                 .width = 2,
                 .colour = QColor(0, 128, 0),
                 .layer = 1,
                 .author = "CHECKER",
                 .drawn = clocks::now().addDays(-1)};
    Markup arrow = cloud, text = cloud;
    arrow.id = "capping-beam-arrow";
    arrow.shape = Markup::Shape::Arrow;
    arrow.from = {760, 250};
    arrow.to = {880, 420};
    text.id = "capping-beam-text";
    text.shape = Markup::Shape::Text;
    text.from = {170, 120};
    text.height = 64;
    text.text = "Beam 100 wider than on\nthe site plan: which is right?";
    drawing::MarkupFile file(found->record.DWGFILE, "002");
    if (files::exists(file.path())) return;
    files::write(file.path(), drawing::written({cloud, arrow, text}));
}

/// The register definitions that lie in files: how revisions go on, and which one an approved document takes.
void writeRegisterFiles(const DataSet& set) {
    files::writeLines(set.centralPath + "\\REGS\\SERVICES.RSF",
                      {"P1", "P2", "P3", "P4", "", "..Approved Section..", "C1", "C2", "C3", "C4"});
    files::writeLines(set.centralPath + "\\REGS\\ARCHITECTURAL.RSF",
                      {"..Approved Section..", "T1", "T2", "T3"});
}

std::map<QString, SampleShare::Fill>& shares() {
    static std::map<QString, SampleShare::Fill> all;
    return all;
}

}  // namespace

SampleShare::SampleShare(const QString& name, Fill fill) {
    shares().emplace(name, fill);
}

void fillSample(Databases& databases, const DataSet& set, const QString& project) {
    std::list<database::Transaction> transactions;
    for (const QString& alias : Databases::aliases()) transactions.emplace_back(databases.connection(alias));
    for (const rows::Table& table : rows::readAll("sample")) {
        // A second data set of the workstation finds the user's own database filled already.
        if (table.name == u"DOCUMENTS" || table.name == u"SCANS" ||
            (table.database == u"DESKTOP" && !project.isEmpty()))
            continue;
        databases.insert(table.database, table);
    }
    writeRegisterFiles(set);

    database::Connection& main = databases.connection("CRVDB");
    main.execute("UPDATE " + databases.table("CRVDB", "SERVERSETTINGS") + " SET [PartsEnabled] = ?", {true});
    QMap<QString, Project> projects;
    QMap<QString, QString> people;
    {
        auto rows =
            main.read("SELECT p.[PROJECT], p.[CODE], p.[PATH], p.[CUSTOMER], c.[FullName] FROM " +
                      databases.table("CRVDB", "PROJECTBL") + " AS p LEFT JOIN " +
                      databases.table("CRVDB", "CUSTOMERTBL") + " AS c ON c.[CUSTOMER] = p.[CUSTOMER]");
        while (rows.next())
            projects.insert(rows.text(0),
                            {rows.text(0), rows.text(1), rows.text(2), rows.text(3), rows.text(4)});
        auto names = main.read("SELECT [Name], [Full Name] FROM " + databases.table("CRVDB", "NAMESTBL"));
        while (names.next()) people.insert(names.text(0), names.text(1));
    }
    const QList<Planned> documents = Plan(set, projects, people).documents(project);
    for (const Planned& document : documents) documents::insert(databases, document.record);
    Relations(databases, documents).insert();
    drawFiles(documents);
    drawMarkups(databases, documents);
    for (const auto& [name, fill] : shares()) fill({databases, set, documents, !project.isEmpty()});
    for (database::Transaction& transaction : transactions) transaction.commit();
}
