// Three applications as the submission server leaves them: an overview that holds the form, the drawings
// filed under the form, and the server's log rows.
#include "newdataset/documents.h"
#include "newdataset/sample/draw_file.h"
#include "newdataset/sample/share.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

struct Sheet {
    QString title, type, look;
};

struct Application {
    QString kind, proposal, applicant, address;
    QString reference;  ///< empty until the back office has registered it
    bool drawingsCarryReference;
    int daysAgo;
    QList<Sheet> drawings;
};

const Application applications[] = {
    {"Householder",
     "Rear extension, 14 Rope Walk",
     "Joan Askew",
     "j.askew@home.example",
     "26/0141",
     true,
     24,
     {{"Ground floor plan", "Plan", "plan"}, {"Rear elevation", "Elevation", "elevation"}}},
    {"Full Plans",
     "Loft conversion, 3 Chapel Street",
     "Imran Dale",
     "imran@dale-build.example",
     "26/0152",
     false,
     11,
     {{"Section through the roof", "Section", "section"}}},
    {"ListedBuilding",
     "New shop front, Corn Exchange",
     "Wren and Daughter",
     "office@wren.example",
     "",
     false,
     2,
     {{"Site plan", "Plan", "site"}}}};

class Submission {
public:
    Submission(const Sample& sample, const Application& application, int number)
        : m_sample(sample),
          m_application(application),
          m_number(number),
          m_id("SUB" + QString::number(number)),
          m_received(clocks::now().addDays(-application.daysAgo)) {}

    void add() {
        const DocRecord overview = addOverview();
        const DocRecord form = addSheet(1, {"Application form", m_application.kind, "letter"}, true);
        for (const DocRecord* folder : {&overview, &form}) file(*folder, *folder);
        file(overview, form);
        int place = 1;
        for (const Sheet& sheet : m_application.drawings)
            file(form, addSheet(++place, sheet, m_application.drawingsCarryReference));
        m_sample.databases.insert(
            "TESSERDB", "SUBMISSIONLOG",
            {"SUBID", "BCREF", "MAILFROM", "MAILDATE", "MAILSUBJECT", "MAILADDRESS", "NUMDOCS",
             "SubComplete"},
            {m_id, m_application.reference, m_application.applicant, m_received, m_application.proposal,
             QString("SMTP:" + m_application.address), place, true});
    }

private:
    DocRecord addRecord(const QString& number, const Sheet& sheet, const QString& extension,
                        bool withReference) {
        DocRecord record;
        record.DWGNO = number;
        record.SHEETNO = "01";
        record.REV = 1;
        record.REVDESCRIPTION = "A";
        record.TITLE = sheet.title + ": " + m_application.proposal;
        record.ISSUE = "REGISTERED";
        record.PROJECT = "Applications";
        record.CUSTOMER = "BOROUGH";
        record.DRGTYPE = sheet.type;
        record.DRAWNBY = "PLANNER";
        record.DSIZE = "[IMPORT]";
        record.DATE = m_received;
        record.EXT = extension;
        record.APP = extension.mid(1);
        record.VMUSER9 = m_id;
        if (withReference) record.VMUSER10 = m_application.reference;
        const QString folder = m_sample.set.centralPath + "\\Projects\\AP";
        files::createFolder(folder);
        documents::complete(record, m_sample.set, folder);
        documents::insert(m_sample.databases, record);
        return record;
    }

    /// A table of text, which spreadsheet programs open.
    DocRecord addOverview() {
        const DocRecord record =
            addRecord(m_id + "/PP-A", {"Overview", "Application Overview", {}}, ".XLS", false);
        files::writeLines(record.DWGFILE,
                          {"Submission\t" + m_id, "Kind\t" + m_application.kind,
                           "Proposal\t" + m_application.proposal, "Applicant\t" + m_application.applicant});
        return record;
    }

    DocRecord addSheet(int place, const Sheet& sheet, bool withReference) {
        const DocRecord record =
            addRecord(QString("%1-%2-1/A").arg(m_id).arg(place), sheet, ".PDF", withReference);
        const TitleBlock title{.number = record.DWGNO,
                               .sheet = "01",
                               .revision = "A",
                               .title = sheet.title,
                               .project = m_application.proposal,
                               .client = m_application.applicant,
                               .scale = "1:100",
                               .drawn = m_application.applicant,
                               .checked = {},
                               .status = "For approval",
                               .type = sheet.type,
                               .office = m_application.applicant,
                               .date = m_received.date(),
                               .revisions = {{"A", "Submitted", m_application.applicant, m_received.date()}}};
        const QString size = sheet.look == u"letter" ? "A4" : "A1";
        files::write(record.DWGFILE,
                     drawFile({title, sheet.look, size, quint32(10 * m_number + place)}, ".PDF"));
        return record;
    }

    void file(const DocRecord& folder, const DocRecord& member) {
        m_sample.databases.insert(
            "CRVDB", "FOLDERTBL",
            {"FDWGNO", "FSHEETNO", "FPROJECT", "FDBSOURCE", "CDWGNO", "CSHEETNO", "CDBSOURCE"},
            {folder.DWGNO, folder.SHEETNO, folder.PROJECT, "MAIN", member.DWGNO, member.SHEETNO, "MAIN"});
    }

    const Sample& m_sample;
    const Application& m_application;
    const int m_number;
    const QString m_id;
    const QDateTime m_received;
};

void fill(const Sample& sample) {
    if (sample.small) return;
    int number = 0;
    for (const Application& application : applications) Submission(sample, application, ++number).add();
    Databases& databases = sample.databases;
    databases.insert("TESSERDB", "ERRORLOG",
                     {"ERRORID", "SUBID", "ERRORTYPE", "ERRORDESCRIPTION", "ERRORTIME"},
                     {"ERR1", "NA", "SUBCHECK", "Submissions Check Complete", clocks::now().addDays(-2)});
    databases.connection("TESSERDB")
        .execute("UPDATE " + databases.table("TESSERDB", "COUNTERS") + " SET [SUBID] = ?, [ERRORID] = 1",
                 {number});
}

const SampleShare share("submissions", fill);

}  // namespace
