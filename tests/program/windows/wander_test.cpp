// Somebody who uses the real windows without a plan: he selects, types, tabs, opens menus and further
// windows, accepts and cancels, all at random, while a colleague changes documents, too. What he types may
// only be stored for the document that he had before him, in the column of the field in which he typed it;
// what the colleague has typed stays; and the desktop shows what is stored. A fault is told with its seed and
// the last steps. WANDER_MINUTES=10 plays new seeds, beginning with WANDER_SEED, and WANDER="" tells each
// step.

#include <QDeadlineTimer>
#include <QRandomGenerator>

#include "program/life/chance.h"
#include "program/windows/office_site.h"
#include "program/windows/typist.h"
#include "register/read.h"
#include "register/trays.h"
#include "support/shared_state.h"

namespace {

const QStringList documents{"BR-300-A", "SC-100-A", "BR-200-B", "BR-100-B"};
const QRegularExpression typedWord("ZQ\\d+Q"), colleaguesWord("COL\\d+L");

class Wanderer {
public:
    explicit Wanderer(quint64 seed) : m_chance(seed) {
        m_site.allowEverything();
        editTextsWith(R"(echo edited >> "$1")");
        fillTray();
        files::write("C:\\Outside.TXT", "From outside");
        m_person.emplace();
        m_person->fileToChoose = files::native("C:\\Outside.TXT");
        m_person->logOn("MANAGER");
        m_person->backToDesk();
        m_before.emplace(m_site.data);
    }

    /// What is wrong, with the way there.
    QString run(int steps) {
        try {
            while (m_fault.isEmpty() && m_told.size() < steps) step();
        } catch (const std::exception& failure) {
            m_fault = failure.what();
        }
        return m_fault.isEmpty()
                   ? QString()
                   : m_told.mid(std::max<qsizetype>(0, m_told.size() - 40)).join('\n') + '\n' + m_fault;
    }

private:
    using Sight = Typist::Sight;
    using Thing = Typist::Thing;
    struct Word {
        QString document, window, field;
        bool isStored = false;
    };

    void fillTray();
    void step();
    void compareWithRegister(const Sight& now);
    void answer(const Sight& now);
    void pressSomething(const Sight& now);
    void typeInto(const Sight& now, const Thing& field);
    void letColleagueType();
    void check();
    void tell(const QString& deed) {
        m_told += deed;
        if (qEnvironmentVariableIsSet("WANDER")) std::cerr << qPrintable(deed) << '\n';
    }

    life::Chance m_chance;
    OfficeSite m_site{false};
    std::optional<Typist> m_person;
    std::optional<SharedState> m_before;
    QString m_document;  ///< that he has before him
    QStringList m_told;
    QSet<QString> m_colleagues;  ///< documents that somebody else has changed
    QSet<QString> m_chosen;      ///< from lists
    QString m_fault;
    QString m_window;
    int m_stepsThere = 0;
    QMap<QString, Word> m_words;
    QMap<QString, QString> m_columns;  ///< which field of a window is stored there
};

void Wanderer::fillTray() {
    desktopDb().execute("DELETE FROM [DESKTABLE0]");
    for (const QString& number : documents)
        desktopDb().execute(
            "INSERT INTO [DESKTABLE0] ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]) "
            "VALUES (?,'01','MAIN',?,0,-1,-1)",
            {number, number.startsWith("SC") ? "SCHOOL" : "BRIDGE"});
}

void Wanderer::step() {
    if (m_chance.oneIn(10)) letColleagueType();
    const Sight now = m_person->look();
    if (now.isDesk() && !now.find("Documents: ") && m_chance.oneIn(3)) {
        fillTray();
        for (const char* button : {"Tray 1", "Reload Desktop"}) m_person->click(m_person->look(), button);
    }
    m_stepsThere = now.window == m_window ? m_stepsThere + 1 : 0;
    m_window = now.window;
    if (now.isDesk() && !now.document.isEmpty()) {
        compareWithRegister(now);
    } else if (now.kind == u"window") {
        for (const Thing& thing : now.things)
            if (thing.name.endsWith(": Document No.") && !thing.value.isEmpty()) m_document = thing.value;
    }
    if (now.kind != u"window")
        answer(now);
    else if (!now.isDesk() && (m_stepsThere > 25 || m_chance.oneIn(12))) {
        tell("leaves " + now.window);
        m_person->leave(now, m_stepsThere);
    } else
        pressSomething(now);
    check();
}

/// What the desktop tells of the selected document, unless a colleague has changed it since.
void Wanderer::compareWithRegister(const Sight& now) {
    const QStringList row = now.document.split('|').mid(5);
    enum { Number, Sheet, Revision, Title, Status, Project };
    if (row.size() <= Project || !row[Number].contains('-')) return;  // a part or an item
    m_document = row[Number];
    const Thing* shown = now.find("Information: Document No.");
    if (shown && !shown->value.isEmpty() && shown->value != m_document)
        m_fault = "The row is of " + m_document + ", and the details are of " + shown->value;
    if (m_colleagues.contains(m_document)) return;
    QStringList stored;
    for (const char* source : {"MAIN", "ARCH", "SCAN"})
        if (const auto document = findDocument(m_document, row[Sheet], source))
            stored += document->TITLE + '|' + document->ISSUE + '|' + document->PROJECT;
    if (!stored.contains(row[Title] + '|' + row[Status] + '|' + row[Project]))
        m_fault = "The row says " + row.join('|') + ", and the register " + stored.join(" or ");
}

void Wanderer::answer(const Sight& now) {
    if (now.kind == u"box") {
        const QStringList buttons = now.names("button");
        QString button = m_chance.oneIn(4) ? m_chance.among(buttons) : buttons.value(0);
        if (now.text.contains("wish to leave")) button = "No";
        tell("\"" + now.text.simplified().left(200) + "\" - " + button);
        if (!m_person->click(now, button)) m_person->press("Escape");
    } else if (now.kind == u"menu" || now.kind == u"popup") {
        static const QRegularExpression leaves(
            "Exit|Clear|Database|Reports$|Setup|Maintenance|Forum|Email Support");
        QStringList entries = now.names("entry") + now.names("menu") + now.names("cell");
        entries.removeIf([](const QString& one) { return one.contains(leaves); });
        if (entries.value(0).startsWith("qt_calendar")) {
            tell("  takes the date");
            return m_person->press("Return");
        }
        const QString entry = m_chance.oneIn(8) ? QString() : m_chance.among(entries);
        tell("  chooses " + entry);
        m_chosen += entry.section(": ", 1);
        if (entry.isEmpty() || !m_person->click(now, entry)) m_person->press("Escape");
    } else if (now.kind == u"files" && m_chance.oneIn(2)) {
        tell("chooses a file");
        m_person->type(m_person->fileToChoose);
        m_person->press("Return");
    } else if (now.kind == u"input" && !m_chance.oneIn(4)) {
        tell("answers " + now.text.simplified().left(100));
        m_person->press("Return");
    } else {
        tell("drops " + now.kind + ' ' + now.text.simplified().left(100));
        m_person->press("Escape");
    }
}

void Wanderer::pressSomething(const Sight& now) {
    static const QRegularExpression leaves(
        "^Leave Vellumark$|^Exit|Toggle Desktop Detail|Report Generator|Markups$|^(Depth|Format)$");
    QMap<QString, QList<const Thing*>> kinds;
    for (const Thing& thing : now.things) {
        const bool isRow = thing.name.contains(" of row ");
        const QString kind = thing.name.startsWith("Search: ")              ? "search"
                             : thing.name.startsWith("Documents: ")         ? "document"
                             : thing.value.startsWith('[')                  ? "tick"
                             : thing.isField() && (!isRow || !now.isDesk()) ? "field"
                                                                            : thing.kind;
        if (!thing.name.contains(leaves)) kinds[kind] += &thing;
    }
    static const QStringList onDesk{"document", "document", "document", "key", "key",    "key",   "menu",
                                    "menu",     "menu",     "field",    "tab", "button", "search"},
        elsewhere{"field",  "field", "field", "field", "field", "field",
                  "button", "tab",   "tick",  "main",  "main",  "cell"};
    const QStringList& usual = now.isDesk() ? onDesk : elsewhere;
    const bool hasTyped =
        !m_words.isEmpty() && m_words.last().window == now.window && !m_words.last().isStored;
    const QString kind = hasTyped && m_chance.oneIn(3) ? "main" : usual[m_chance.below(int(usual.size()))];
    if (const QString main = now.mainButton(); kind == u"main" && !main.isEmpty()) {
        tell("presses " + main + " in " + now.window);
        return void(m_person->click(now, main));
    }
    if (kind == u"key") {
        const QString key = m_chance.among(QStringList{"Ctrl+E", "Ctrl+E ", " Ctrl+E", " Ctrl+E ", "F2", "F6",
                                                       "F7", "F9", "F5", "Ctrl+F", "Ctrl+M", "Ctrl+Ins"});
        tell("presses " + key);
        return m_person->press(key.trimmed());
    }
    const QList<const Thing*> some = kinds.value(kind);
    if (some.isEmpty()) return;
    const Thing& thing = *some[m_chance.below(int(some.size()))];
    if (kind == u"field") return typeInto(now, thing);
    tell("presses " + thing.name + " in " + now.window);
    (void)m_person->click(now, thing.name);
}

void Wanderer::letColleagueType() {
    static const QStringList columns{"TITLE", "NOTES", "CUSTOMER", "VMUSER10", "SCALE"};
    // What the desktop shows of the others must be as it is stored.
    const QString column = m_chance.among(columns), word = QString("COL%1L").arg(m_told.size());
    const QString number = documents[m_chance.below(2)];
    m_colleagues += number;
    tell("    (A colleague gives " + number + " the " + column + ' ' + word + ')');
    m_site.data.databases.connection("CRVDB").execute(
        "UPDATE [NEWMAIN] SET [" + column + "] = ? WHERE [DWGNO] = ?", {word, number});
    m_before.emplace(m_site.data);
}

void Wanderer::typeInto(const Sight& now, const Thing& field) {
    if (!m_person->click(now, field.name)) return;
    const Sight then = m_person->look();
    if (then.window != now.window || then.kind != u"window" || !then.typed)
        return tell("clicks " + field.name);
    const QString word = QString("ZQ%1Q").arg(m_words.size() + 100);
    const QString key = m_chance.among(QStringList{"Tab", "Return", "", "Escape"});
    m_words[word] = {m_document, now.window, then.at};
    tell("types " + word + " into " + then.at + " of " + now.window + " (" + m_document + ") " + key);
    m_person->press("Ctrl+A");
    m_person->type(word);
    if (!key.isEmpty()) m_person->press(key);
}

void Wanderer::check() {
    SharedState now(m_site.data);
    const QList<SharedState::Change> changes = now.since(*m_before);
    m_before = std::move(now);
    for (const SharedState::Change& change : changes)
        for (const QString& name : change.changed()) {
            const QString theirs = colleaguesWord.match(change.was(name)).captured();
            if (!theirs.isEmpty() && !change.isGone() && !change.field(name).contains(typedWord) &&
                !m_chosen.contains(change.field(name)))
                m_fault = change.text() + ": a colleague's word has gone";
            const QString found = typedWord.match(change.field(name)).captured();
            if (found.isEmpty() || !m_words.contains(found) || std::exchange(m_words[found].isStored, true))
                continue;
            const Word& word = m_words[found];
            const QString column = change.where + '.' + name, number = change.field("DWGNO");
            tell("    " + column + " of " + number + " = " + change.field(name));
            if (!number.isEmpty() && !change.isNew() && number != word.document)
                m_fault =
                    column + " of " + number + " holds " + found + ", which was typed for " + word.document;
            static const QRegularExpression row(" of row \\d+");
            const QString field = QString(word.field).remove(row);
            QString& owner = m_columns[word.window + '|' + column];
            if (owner.isEmpty()) owner = field;
            if (owner != field) m_fault = column + " holds what was typed in " + field + ", not in " + owner;
        }
}

}  // namespace

TEST(Wander, StoresWordsWhereTheyWereTyped) {
    const int minutes = qEnvironmentVariableIntValue("WANDER_MINUTES");
    if (minutes == 0) GTEST_SKIP() << "WANDER_MINUTES=10 plays new seeds";
    constexpr int steps = 250;
    quint64 seed = qEnvironmentVariableIsSet("WANDER_SEED") ? qgetenv("WANDER_SEED").toULongLong()
                                                            : QRandomGenerator::global()->generate();
    for (const QDeadlineTimer end(std::chrono::minutes{minutes}); !end.hasExpired(); ++seed)
        if (const QString fault = Wanderer(seed).run(steps); !fault.isEmpty())
            ADD_FAILURE() << "WANDER_SEED=" << seed << " leads there:\n" << qPrintable(fault);
}
