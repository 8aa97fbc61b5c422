#include "desktop/search/search.h"

#include <QHash>
#include <QScopeGuard>
#include <optional>

#include "config/state.h"
#include "desktop/search/tray_filling.h"
#include "desktop/state.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "platform/database/background_read.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "startup/access_rights.h"
#include "startup/state.h"

namespace {

/// In the order in which they are searched: a document that is in two of them is found in the first.
QStringList registersOf(const QString& scope) {
    static const QHash<QString, QStringList> registers = {{"", {"MAIN"}},
                                                          {"MAIN", {"MAIN"}},
                                                          {"ARCH", {"ARCH"}},
                                                          {"SCAN", {"SCAN"}},
                                                          {"ACTIVE", {"MAIN", "SCAN"}},
                                                          {"MAINARCH", {"MAIN", "ARCH"}},
                                                          {"ARCHSCAN", {"SCAN", "ARCH"}},
                                                          {"ALL", {"MAIN", "SCAN", "ARCH"}}};
    const auto found = registers.constFind(scope);
    if (found == registers.constEnd()) throw Failure("There is no register \"" + scope + '"');
    return *found;
}

/// The values stand behind the statement, in its order.
void log(const QString& statement, const database::Values& values, const QString& source) {
    QStringList texts;
    for (const QVariant& value : values) texts.append("'" + values::text(value) + "'");
    quietly([&] {
        WriteSQLLog("SQLSearchByADO", texts.isEmpty() ? statement : statement + " (" + texts.join(", ") + ")",
                    source);
    });
}

/// What the desktop shows of a search.
class Progress {
public:
    Progress() { showStatus("Searching for Matching entries"); }
    ~Progress() {
        endProgress();
        showStatus({});
    }
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    void found(qsizetype documents) {
        if (documents == m_found) return;
        m_found = documents;
        showStatus(QString("Adding approx %1 Matches to Desktop").arg(documents));
        ChangeWaitMessage("Adding Matches to Desktop");
    }

private:
    qsizetype m_found = 0;
};

/// Counts found documents before the rights to each are checked: numbers must not tell of any that the person
/// may not know of. For many of them all trustees are read at once; one that he may see by trustees of its
/// own, but not its project, then counts only later.
class Countable {
public:
    qsizetype among(const QList<FoundDocument>& found) {
        while (m_seen < std::min(found.size(), few)) count(found.mid(m_seen, atOnce));
        if (m_seen < found.size() && !m_read) read();
        for (; m_seen < found.size(); ++m_seen) {
            const auto& [document, partNo, project] = found[m_seen];
            if (!m_projects.contains(matchKey(project)) &&
                !m_sheets.contains(matchKey(document.DWGNO, document.SHEETNO)))
                ++m_count;
        }
        return m_count;
    }
    /// How many have come that weren't counted yet.
    [[nodiscard]] qsizetype missing(const QList<FoundDocument>& found) const { return found.size() - m_seen; }

    static constexpr qsizetype atOnce = 1000;

private:
    static constexpr qsizetype few = 5 * atOnce;

    void count(const QList<FoundDocument>& some) {
        QList<ProjectSheet> sheets;
        for (const auto& [document, partNo, project] : some)
            sheets.append({document.DWGNO, document.SHEETNO, project});
        for (const TrusteeRights& rights : GetDocRights(sheets, glb_strUserName.trimmed()))
            m_count += rights.Exist;
        m_seen += some.size();
    }
    void read() {
        const Hidden hidden = hiddenFrom(glb_strUserName.trimmed());
        for (const QString& project : hidden.projects) m_projects.insert(matchKey(project));
        for (const ProjectSheet& sheet : hidden.sheets) m_sheets.insert(matchKey(sheet.DWGNO, sheet.SHEETNO));
        m_read = true;
    }

    QSet<QString> m_projects, m_sheets;
    qsizetype m_seen = 0, m_count = 0;
    bool m_read = false;
};

/// One search through the registers.
class Search {
public:
    Search(const Condition& wanted, const QString& order) : m_wanted(wanted), m_order(order) {}

    /// Goes on until the person stops it, or has all that he wants.
    void run(const QStringList& registers) {
        Progress progress;
        for (qsizetype i = 0; i < registers.size() && !glbInterrupt && m_truncates != true; ++i) {
            showProgress(int(100 * i / registers.size()));
            search(registers[i], progress);
            if (!m_truncates) offerToTruncate(progress);
        }
    }
    [[nodiscard]] const QList<FoundDocument>& found() const { return m_found; }
    /// Whether the person wants no more than a list loads without asking; nothing if it wasn't asked.
    [[nodiscard]] std::optional<bool> truncates() const { return m_truncates; }

private:
    void search(const QString& source, Progress& progress);
    void offerToTruncate(Progress& progress);

    const Condition& m_wanted;
    const QString& m_order;
    QList<FoundDocument> m_found;
    Countable m_countable;
    std::optional<bool> m_truncates;
};

void Search::search(const QString& source, Progress& progress) {
    const waits::Busy busy;
    const BorrowedTable table("NEWMAIN", source);
    for (const QString& column : m_wanted.columns)
        if (!table->catalogue().column(table.name(), column))
            throw Failure("The register has no field \"" + column + '"');
    QString statement = "SELECT [DWGNO],[SHEETNO],[PARTNO],[PROJECT] FROM " + table.quoted();
    if (!m_wanted.isEmpty()) statement += " WHERE " + m_wanted.text;
    if (!m_order.isEmpty()) statement += " ORDER BY " + m_order;
    if (glb_blnSQLLog) log(statement, m_wanted.values, source);

    const auto visit = [&](const database::Values& row) {
        const auto text = [&](int column) { return row[column].toString().trimmed(); };
        if (const QString number = text(0); !number.isEmpty())
            m_found.append({{number, text(1), source}, text(2), text(3)});
    };
    const bool all = database::readInBackground(*table, statement, m_wanted.values, visit, [&] {
        if (m_countable.missing(m_found) >= Countable::atOnce) progress.found(m_countable.among(m_found));
        return glbInterrupt;
    });
    if (!all) glbInterrupt = true;  // also when the program ends
}

void Search::offerToTruncate(Progress& progress) {
    const int most = glb_UserDeskSettings.Truncate;
    if (m_found.size() <= most || glb_blnClosing) return;
    const qsizetype count = m_countable.among(m_found);
    if (count <= most) return;
    progress.found(count);
    const QString question = QString(
                                 "Your search would return at least %1 documents.\r\n(NB:may be many "
                                 "more)\r\nWould you like to truncate this to %2")
                                 .arg(count)
                                 .arg(most);
    m_truncates = ask::confirmed(question, ask::Icon::Information, "Search Results High", 2);
    glb_blnWholeList = !*m_truncates;
}

bool SQLSearch(const QStringList& registers, const Condition& wanted, const Manner& manner) {
    Search search(wanted, manner.order);
    search.run(registers);
    if (glb_blnClosing) return false;
    if (!search.truncates()) return takeFound(search.found(), manner);
    const qsizetype most = *search.truncates() ? glb_UserDeskSettings.Truncate : search.found().size();
    return takeFirst(search.found(), most, manner);
}

}  // namespace

Condition mayBeShown() {
    return glb_blnSecIssuedDocOnly ? columnIsOneOf("ISSUE", {"ISSUED", "ISSUED_"}) : Condition();
}

bool SQLSearchByADO(const QString& scope, const Condition& wanted, const Manner& manner) {
    glbInterrupt = false;
    const auto over = qScopeGuard([] { showStatus({}); });
    try {
        return SQLSearch(registersOf(scope), wanted && mayBeShown(), manner);
    } catch (const Failure& failure) {
        if (failure.number() == database::errors::wrongType)
            ask::message("The date format of your data set may be wrong\r\nPlease run Workstation Config",
                         ask::Icon::Information);
        else if (failure.number() == database::errors::pathNotValid)
            ask::message(failure.description(), ask::Icon::Exclamation);
        else
            ask::message("The query you tried to perform is Invalid\r\n" + failure.description());
    }
    return false;
}
