#include "newdataset/sample/planned.h"

#include "newdataset/documents.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"

struct Plan::Series {
    QString project, reg, title, type, look, scale, size, ext;
    int number = 0, sheets = 1;
    QStringList items;
};

/// What happened to a document so far.
struct Plan::Fate {
    QList<Step> steps;
    QString status, drawnBy, checkedBy;
};

namespace {

/// Who draws for a register.
QStringList authors(const QString& reg) {
    return QMap<QString, QStringList>{{"ARCHITECTURAL", {"ARCHITECT", "ARCHITECT", "DRAUGHTS"}},
                                      {"STRUCTURAL", {"ENGINEER", "DRAUGHTS", "CHECKER"}},
                                      {"CIVIL", {"ENGINEER", "SURVEYOR", "DRAUGHTS"}},
                                      {"SERVICES", {"ENGINEER", "DRAUGHTS"}}}
        .value(reg, {"ENGINEER", "ARCHITECT", "CHECKER"});
}

QString partNumber(const QString& look, quint32 seed) {
    if (look == "steel" && seed % 3 == 0)
        return seed % 2 ? QStringLiteral("BP-301") : QStringLiteral("BP-302");
    if (look == "pipes" && seed % 2 == 0) return QStringLiteral("PB-201");
    if (look == "quay" && seed % 3 == 0) return QStringLiteral("FD-402");
    return {};
}

QString legend(const QString& reg, int step) {
    if (reg == "SERVICES") return QStringList{"P1", "P2", "C1", "C2"}.value(step);
    if (reg == "ARCHITECTURAL" || reg == "STRUCTURAL") return QString(QChar('A' + step));
    return QStringLiteral("%1").arg(step + 1, 2, 10, QLatin1Char('0'));
}

QString discipline(const QString& reg) {
    return QMap<QString, QString>{{"ARCHITECTURAL", "Architecture"},
                                  {"STRUCTURAL", "Structure"},
                                  {"SERVICES", "Services"},
                                  {"CIVIL", "Civil"}}
        .value(reg, "General");
}

QString buildingPart(const QString& title) {
    const QPair<const char*, const char*> words[] = {{"ground floor", "Ground Floor"},
                                                     {"foundation", "Foundations"},
                                                     {"beam", "Foundations"},
                                                     {"roof", "Roof"},
                                                     {"eaves", "Roof"},
                                                     {"floor", "Upper Floors"},
                                                     {"gallery", "Upper Floors"}};
    for (const auto& [word, part] : words)
        if (title.contains(QLatin1String(word), Qt::CaseInsensitive)) return QString::fromLatin1(part);
    return QStringLiteral("Whole Site");
}

QString application(const QString& ext) {
    return QMap<QString, QString>{{".PDF", "PDF"},     {".SVG", "DRAWING"}, {".DXF", "DXF"},
                                  {".PNG", "PICTURE"}, {".JPG", "PHOTO"},   {".TIF", "SCAN"},
                                  {".TXT", "NOTE"}}
        .value(ext);
}

}  // namespace

Plan::Plan(const DataSet& set, const QMap<QString, Project>& projects, const QMap<QString, QString>& names)
    : m_set(set), m_projects(projects), m_people(names) {}

QList<Planned> Plan::documents(const QString& project) {
    m_documents.clear();
    for (const rows::Table& table : rows::read("sample/documents"))
        for (const QStringList& row : table.rows) {
            const Series series{row[0], row[1],  row[3],         row[6],         row[7],           row[8],
                                row[9], row[10], row[2].toInt(), row[5].toInt(), row[4].split(';')};
            if (!project.isEmpty() && series.project != project) continue;
            int number = series.number;
            for (const QString& item : series.items)
                add(series, item.trimmed(), number++, table.name == "SCANS");
        }
    return m_documents;
}

void Plan::add(const Series& series, const QString& item, int number, bool scanned) {
    const QString stem = scanned ? QStringLiteral("%1-S%2")
                                       .arg(m_projects[series.project].code)
                                       .arg(number, 2, 10, QLatin1Char('0'))
                                 : m_projects[series.project].code + '-' + QString::number(number);
    const QString title = QString(series.title).replace('%', item);
    Dice dice(seedOf(stem));
    const Fate life = fate(series, number, dice, scanned);
    const int last = int(life.steps.size()) - 1;
    // The last two revisions before the current one are still there.
    for (int step = qMax(0, last - 2); step <= last; ++step)
        for (int sheet = 1; sheet <= (scanned ? 1 : series.sheets); ++sheet) {
            Planned document = planned(series, title, stem, life, step, sheet);
            document.drawing.seed = seedOf(stem) + quint32(sheet);
            if (scanned) document.drawing.pages = series.sheets;
            m_documents.append(document);
        }
}

Plan::Fate Plan::fate(const Series& series, int number, Dice& dice, bool scanned) const {
    const QDate today = clocks::now().date();
    Fate life;
    life.drawnBy = dice.one(authors(series.reg));
    life.checkedBy = life.drawnBy == "CHECKER" ? QStringLiteral("ENGINEER") : QStringLiteral("CHECKER");
    if (scanned) {
        life.steps = {
            {"01", "Drawn", QDate(dice.pick(1934, 1988), dice.pick(1, 12), dice.pick(1, 28)), "SURVEYOR"}};
        life.status = "SCANNED";
        return life;
    }
    const bool text = series.size == "A4";
    const int luck = dice.pick(1, 100);
    int revisions = text ? 1 : dice.pick(1, 4);
    if (series.look == "diary" && series.items.size() == 1) {
        life.status = "REGISTERED";  // a project's first diary is still being written
    } else if (text || luck <= 58) {
        life.status = "ISSUED";
    } else if (luck <= 72) {
        life.status = luck % 2 ? "RELEASED_FOR_CHANGE" : "READY_FOR_REISSUE";
        revisions = qMax(2, revisions);
    } else {
        revisions = 1;
        life.status =
            dice.one(QStringList{"REGISTERED", "20%-COMPLETE", "40%-COMPLETE", "60%-COMPLETE", "80%-COMPLETE",
                                 "100%-COMPLETE", "READY_FOR_CHECKING", "READY_FOR_CHECKING"});
    }
    const char* reasons[] = {
        "DOORS AND WINDOWS REVISED", "CLIENT'S REMARKS INCLUDED", "LEVELS CHANGED AFTER SURVEY",
        "COORDINATED WITH SERVICES", "DIMENSIONS ADDED",          "FOUNDATIONS DEEPENED"};
    // Letters and minutes follow one another month by month.
    const int after = series.number + int(series.items.size()) - 1 - number;
    const int since = text                      ? after * 28 + dice.pick(2, 20)
                      : life.status == "ISSUED" ? dice.pick(0, 240)
                                                : dice.pick(0, 25);
    QDate date = today.addDays(-since);
    for (int step = revisions - 1; step >= 0; --step) {
        life.steps.prepend({legend(series.reg, step),
                            step == 0 ? QStringLiteral("First Issue") : dice.one(reasons), date,
                            dice.chance(60) ? life.checkedBy : QStringLiteral("ENGINEER")});
        date = date.addDays(-dice.pick(35, 190));
    }
    return life;
}

Planned Plan::planned(const Series& series, const QString& title, const QString& stem, const Fate& life,
                      int step, int sheet) const {
    const int last = int(life.steps.size()) - 1;
    const bool beingChanged = life.status == "RELEASED_FOR_CHANGE" || life.status == "READY_FOR_REISSUE";
    Planned document;
    document.current = step == last;
    document.steps = life.steps.mid(0, step + 1);
    const Step& now = life.steps[step];

    DocRecord& record = document.record;
    record.DWGNO = stem + '-' + now.legend;
    record.SHEETNO = QStringLiteral("%1").arg(sheet, 2, 10, QLatin1Char('0'));
    record.REVDESCRIPTION = now.legend;
    record.REV = qint16(step + 1);
    record.TITLE = title;
    record.NOSHEET = qint16(series.sheets);
    record.PROJECT = series.project;
    record.CUSTOMER = m_projects[series.project].customer;
    record.DRAWINGREGISTER = series.reg;
    record.DRGTYPE = series.type;
    record.DSIZE = series.size == "A4" || series.ext != ".SVG" ? QStringLiteral("[EXTERNAL]") : series.size;
    record.SCALE = series.scale;
    record.EXT = series.ext;
    record.APP = application(series.ext);
    record.PARTNO = partNumber(series.look, seedOf(stem));
    record.DRAWNBY = life.drawnBy;
    record.DATE = now.date.startOfDay().addSecs(9 * 3600 + int(seedOf(stem) % 28000));
    record.VMUSER1 = discipline(series.reg);
    record.VMUSER2 = buildingPart(title);
    record.VMUSER3 = life.status == "SCANNED" ? "Archive Room" : series.size == "A1" ? "Plan Chest" : "None";
    if (step > 0) record.TMPOS = stem + '-' + life.steps[step - 1].legend;

    if (life.status == "SCANNED")
        record.DBSOURCE = "SCAN";
    else if (step == last || (step == last - 1 && beingChanged))
        record.DBSOURCE = "MAIN";
    else
        record.DBSOURCE = "ARCH";
    record.ISSUE = step == last ? life.status : record.DBSOURCE == "ARCH" ? "ARCHIVED" : "ISSUED_";
    if (step < last || life.status == "ISSUED") {
        record.ISSUEBY = now.by;
        record.ISSDATE = record.DATE.addDays(1);
        if (record.ISSDATE > clocks::now()) record.ISSDATE = record.DATE;
        if (seedOf(stem) % 7 == 0) record.APPROVED = "Approved by " + life.checkedBy;
    } else if (record.DBSOURCE == "MAIN" && life.status != "REGISTERED") {
        record.IREV = qint16(1 + seedOf(stem) % 3);
        if (seedOf(stem) % 5 == 0) record.CHECKED = life.drawnBy;
        if (seedOf(stem) % 13 == 0) record.USE = "BY " + life.drawnBy;
    }
    documents::complete(record, m_set, m_projects[series.project].folder);

    document.drawing.look = series.look;
    document.drawing.size = series.size;
    document.drawing.title = titleBlock(document, series);
    return document;
}

TitleBlock Plan::titleBlock(const Planned& document, const Series& series) const {
    const DocRecord& record = document.record;
    const auto shortName = [&](const QString& user) {
        const QString full = m_people.value(user, user);
        return full.left(1) + ". " + full.section(' ', 1);
    };
    const auto initials = [&](const QString& user) {
        const QString full = m_people.value(user, user);
        return full.left(1) + full.section(' ', 1).left(1);
    };
    TitleBlock title;
    title.number = record.DWGNO;
    title.sheet = record.SHEETNO;
    title.sheets = record.NOSHEET;
    title.revision = record.REVDESCRIPTION;
    title.title = record.TITLE;
    title.project = record.PROJECT;
    title.client = m_projects[record.PROJECT].client;
    title.scale = series.scale.isEmpty() ? QStringLiteral("–") : series.scale;
    title.drawn = shortName(record.DRAWNBY);
    title.date = document.steps.last().date;
    title.type = record.DRGTYPE;
    const bool old = record.DBSOURCE == "SCAN";
    title.office = old ? QStringLiteral("Borough Surveyor") : QStringLiteral("Hollin & Marsh");
    if (!old) title.checked = shortName(document.steps.last().by);
    if (!old && record.ISSUE != "REGISTERED")
        title.status = record.IREV > 0 ? QStringLiteral("DRAFT") : QStringLiteral("ISSUED");
    for (const Step& step : document.steps)
        title.revisions.append(
            {step.legend, step.reason.left(1) + step.reason.mid(1).toLower(), initials(step.by), step.date});
    const double smaller = series.size == "A3" ? 0.5 : series.size == "A2" ? 0.70710678 : 1;
    const double scale = series.scale.section(':', 1).toDouble();
    if (scale > 0) title.metre = 1000 / scale / smaller;
    return title;
}
