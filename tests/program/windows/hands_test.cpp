// Types into the fields of all windows as quick people do, and looks whether each text is where it was typed,
// and nowhere else. HANDS="" tells each step, and HANDS="Document > Properties" does so there alone.
// It doesn't reach what lies in the panels of the desktop itself (a part, an item of equipment with its
// schedules), nor windows that open only by a button that isn't their first one's main button, such as a new
// trustee.

#include "program/windows/office_site.h"
#include "program/windows/typist.h"
#include "register/trays.h"
#include "support/shared_state.h"

namespace {

const QString marker = "ZQ";  ///< in each word that is typed, and in no other text

const QString wanted = qEnvironmentVariable("HANDS");

class Hands : public testing::Test {
protected:
    /// How the first field is left, and what becomes of the second one.
    enum class By { Tab, Enter, TabThenEscape };
    /// The steps from the desktop to a window, or to one of its pages.
    using Way = QStringList;

    Hands();

    void fillTrays();
    void findWindows();
    void typeEverywhere(By by);

private:
    void enter(const Way& way, int depth = 0);
    [[nodiscard]] bool selectDocument();
    [[nodiscard]] bool open(const Way& way);
    void fillIn();
    [[nodiscard]] QString wordFor(const QString& field);
    void typeIn(const QString& field);
    [[nodiscard]] bool fillTwoFields(const QString& field, By by);
    void tryOut(const Way& way, const QString& field, By by);
    void checkShown(const Typist::Sight& now, bool isSearch);
    void checkStored();
    static void tell(const QString& what) {
        if (qEnvironmentVariableIsSet("HANDS")) std::cerr << qPrintable(what) << '\n';
    }
    void fault(const QString& what) { ADD_FAILURE() << qPrintable(m_deed) << "\n    " << qPrintable(what); }
    void execute(const QString& statement, const database::Values& values = {}) {
        site.data.databases.connection("CRVDB").execute(statement, values);
    }

    OfficeSite site{false};
    std::optional<Typist> person;
    QList<Way> m_ways;
    QSet<QString> m_known;  ///< windows and their pages
    /// Typed so far, with window and field; some are stored later.
    QHash<QString, std::pair<QString, QString>> m_words;
    QHash<QString, QString> m_columns;  ///< which field of a window is stored there
    std::optional<SharedState> m_before;
    int m_count = 0;

    // What is being done.
    QString m_deed, m_window;
    QMap<QString, QString> m_shown, m_typed;  ///< by the names of the fields
    QStringList m_answers;                    ///< what the program has said to it
};

/// Commands may have emptied them.
void Hands::fillTrays() {
    for (int tray = 0; tray <= recentTray; ++tray) {
        const QString table = '[' + deskTable(tray) + ']';
        desktopDb().execute("DELETE FROM " + table);
        desktopDb().execute("INSERT INTO " + table +
                            " ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]) VALUES "
                            "('BR-300-A','01','MAIN','BRIDGE',-1,-1,-1)");
    }
}

Hands::Hands() {
    fillTrays();
    site.allowEverything();
    execute("UPDATE [NEWMAIN] SET [DSIZE] = 'Frame'");  // it must be filled in
    execute("UPDATE [DSIZETBL] SET [Filename] = 'FRAME.DWG'");
    person.emplace();
    person->logOn("MANAGER");
}

/// With the document selected, unless the way leads through other trays.
bool Hands::open(const Way& way) {
    person->backToDesk();
    if (way.first() != u"Parts" && way.first() != u"Items") {
        person->click(person->look(), "Tray 1");
        if (!selectDocument()) {
            fillTrays();
            person->click(person->look(), "Reload Desktop");
            (void)person->told();
            person->click(person->look(), "Tray 1");
            if (!selectDocument()) fault("The document can't be selected");
        }
    }
    return person->go(way);
}

bool Hands::selectDocument() {
    const Typist::Sight desk = person->look();
    for (const Typist::Thing& thing : desk.things)
        if (thing.kind == u"cell" && thing.name.startsWith("Documents: ")) {
            person->click(desk, thing.name);
            (void)person->told();
            return true;
        }
    return false;
}

void Hands::enter(const Way& way, int depth) {
    const QString path = way.join(" > ");
    if (!path.startsWith(wanted) && !wanted.startsWith(path)) return;
    if (!open(way)) return;
    const Typist::Sight seen = person->look();
    if (seen.kind == u"menu") {
        static const QRegularExpression takesAway("Exit|Select|selections|Remove|Recycle|Line$|Publish");
        const Typist::Sight menu = seen;
        for (const Typist::Thing& entry : menu.things)
            if (!takesAway.match(entry.name).hasMatch()) enter(way + QStringList(entry.name), depth);
        return;
    }
    if (seen.kind != u"window" || seen.isDesk()) return;
    const QString page = seen.window + '/' + seen.pages;
    if (m_known.contains(page)) return;
    m_known += page;
    m_ways += way;
    tell(path + ": " + page.simplified() + " by " + seen.mainButton());
    for (const QString& tab : seen.names("tab"))
        if (!m_known.contains(seen.window + '|' + tab)) {
            m_known += seen.window + '|' + tab;
            enter(way + QStringList(tab), depth);
        }
    if (depth < 2 && !seen.mainButton().isEmpty() && seen.mainButton() != u"Search")
        enter(way + QStringList(seen.mainButton()), depth + 1);
}

void Hands::findWindows() {
    person->backToDesk();
    for (const QString& menu : person->look().names("menu")) enter({menu});
    for (const char* tray : {"Tray 1", "Parts", "Items"})
        if (wanted.isEmpty()) m_ways += Way{tray, "Query"};
    person->backToDesk();
    m_before.emplace(site.data);
}

/// What the status bar says is still missing.
void Hands::fillIn() {
    static const QRegularExpression panelEnds(",| \\| ");
    for (int step = 0; step < 12; ++step) {
        const Typist::Sight seen = person->look();
        const QString missing = seen.status.section("Still to be filled in: ", 1).section(panelEnds, 0, 0);
        if (missing.isEmpty()) return;
        for (const Typist::Thing& thing : seen.things)
            if (thing.name.endsWith(": " + missing)) person->click(seen, thing.name);
        if (person->look().kind == u"popup")
            person->press("Down");
        else
            person->type("Plan");
        person->press("Return");
        (void)person->told();
    }
}

/// A word that begins as another field's value does.
QString Hands::wordFor(const QString& field) {
    QString begin = "T";
    for (auto one = m_shown.begin(); one != m_shown.end(); ++one)
        if (one.key() != field && !one->isEmpty() && one->front().isLetter()) begin = one->left(2).toUpper();
    return begin + marker + QString::number(++m_count);
}

void Hands::typeIn(const QString& field) {
    const QString word = wordFor(field);
    person->type(word);
    const Typist::Sight now = person->backIn(m_window, m_answers);
    m_deed += (m_typed.isEmpty() ? " " : ", then ") + word + " in " + field;
    if (!now.typed) return;  // locked, a tick, or a list that is searched
    if (now.typed->isEmpty() || !word.startsWith(*now.typed)) fault("It says \"" + *now.typed + '"');
    m_typed[field] = *now.typed;
    m_words[*now.typed] = {m_window, field};
}

/// False when there is nothing more to be done in the window.
bool Hands::fillTwoFields(const QString& field, By by) {
    typeIn(field);
    person->press(by == By::Enter ? "Return" : "Tab");
    const Typist::Sight now = person->backIn(m_window, m_answers);
    if (now.window != m_window || by == By::Enter || now.at == field) return true;
    typeIn(now.at);
    if (by == By::Tab) return true;
    person->press("Escape");
    m_words.remove(m_typed.take(now.at));
    return person->told({"No", "Cancel", "OK"}).isEmpty() && person->look().window == m_window;
}

void Hands::tryOut(const Way& way, const QString& field, By by) {
    if (!open(way)) return;
    fillIn();
    const Typist::Sight before = person->look();
    m_window = before.window;
    m_shown = before.values();
    m_deed = way.join(" > ") + ": " + field;
    m_typed.clear();
    m_answers.clear();
    if (before.at != field && !person->click(before, field)) return;
    if (person->backIn(m_window, m_answers).window != m_window || !fillTwoFields(field, by)) return;

    Typist::Sight now = person->backIn(m_window, m_answers);
    bool isSearch = false;
    if (now.window == m_window) {
        const QString button = now.mainButton();
        if (button.isEmpty()) {
            if (!before.mainButton().isEmpty() && now.pages == before.pages)
                fault("The main button is grey. " + now.status);
            return;
        }
        isSearch = button == u"Search";
        if (!person->click(now, button)) return;  // once
        const QStringList answers = person->told();
        m_answers += answers;
        if (!answers.filter("Please choose one from it").isEmpty() &&
            !SharedState(site.data).since(*m_before).isEmpty())
            fault("It was refused, and something is stored all the same");
        now = person->look();
    }
    if (now.window == m_window) {
        checkShown(now, isSearch);
        if (now.status != before.status && !now.status.contains("saved")) m_answers += now.status;
    }
    // A search stores nothing, and some windows hand on to another one.
    if (isSearch || (now.window != m_window && !now.isDesk())) m_typed.clear();
    checkStored();
}

void Hands::checkShown(const Typist::Sight& now, bool isSearch) {
    const QMap<QString, QString> after = now.values();
    for (auto one = after.begin(); one != after.end(); ++one) {
        const QString was = m_shown.value(one.key());
        if (*one == was || one->trimmed() == m_typed.value(one.key()).trimmed()) continue;
        if (isSearch && !one.key().startsWith("Search Criteria: ")) continue;  // what was found
        if (m_typed.contains(one.key()) && !one->contains(marker)) continue;   // a value of the field's kind
        fault('"' + one.key() + "\" was \"" + was + "\" and is \"" + *one + '"');
    }
}

/// Each word that is stored is whole, and a column holds the words of one field only.
void Hands::checkStored() {
    SharedState now(site.data);
    const QList<SharedState::Change> changes = now.since(*m_before);
    m_before = std::move(now);
    static const QRegularExpression nameOfStep("^\\w+:\\S");
    for (const QString& text : std::as_const(m_answers)) {
        tell("    \"" + text.simplified().left(150) + '"');
        if (nameOfStep.match(text).hasMatch()) fault("It was told in no sentence: " + text);
    }
    QStringList stored;
    for (const SharedState::Change& change : changes)
        for (const QString& name : change.changed()) {
            const QString value = change.field(name), column = change.where + '.' + name;
            stored += value;
            if (!value.contains(marker, Qt::CaseInsensitive)) continue;
            tell("    " + column + " = " + value.left(60));
            const auto word = m_words.constFind(value);
            if (word == m_words.cend()) {
                fault(column + " holds \"" + value + '"');
                continue;
            }
            const auto& [window, field] = *word;
            QString& owner = m_columns[window + '|' + column];
            if (owner.isEmpty()) owner = field;
            if (owner != field) fault(column + " holds what was typed in " + field + ", not in " + owner);
        }
    for (auto one = m_typed.begin(); one != m_typed.end(); ++one)
        if (!stored.contains(*one) && m_answers.isEmpty())
            fault('"' + *one + "\" isn't stored, and nothing was said");
}

void Hands::typeEverywhere(By by) {
    for (const Way& way : std::as_const(m_ways)) {
        if (!open(way)) continue;
        const Typist::Sight seen = person->look();
        for (const Typist::Thing& thing : seen.things) {
            if (!thing.isField() || thing.kind == u"button") continue;
            if (seen.isDesk() && !thing.name.startsWith("Search Criteria")) continue;
            tell(way.join(" > ") + ": " + thing.name);
            tryOut(way, thing.name, by);
        }
    }
}

TEST_F(Hands, StoreWhatIsTypedWhereItIsTyped) {
    findWindows();
    for (const By by : {By::Tab, By::Enter, By::TabThenEscape}) typeEverywhere(by);
}

}  // namespace
