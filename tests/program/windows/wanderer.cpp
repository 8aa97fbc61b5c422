#include "program/windows/wanderer.h"

#include "program/windows/secret_document.h"
#include "register/folders.h"

namespace {

const QRegularExpression dropping("delet|remov|abandon|lost|replac|recycl|overwrit|supersed|restor|clear",
                                  QRegularExpression::CaseInsensitiveOption),
    everything("\\b(all|desktop documents)\\b", QRegularExpression::CaseInsensitiveOption),
    leaving(
        "^Leave Vellumark$|^Exit|Clear|Database|Reports$|Setup|Maintenance|Forum|Email Support|"
        "Toggle Desktop Detail|Report Generator|^(Depth|Format)$|^No Thanks");

}  // namespace

QString Act::told() const {
    switch (kind) {
        case Kind::Click:
            return "clicks " + what + " in " + window;
        case Kind::ClickTwice:
            return "clicks " + what + " twice in " + window;
        case Kind::OtherButton:
            return "opens the menu of " + what + " in " + window;
        case Kind::Drop:
            return "drops something from another program on " + what + " in " + window;
        case Kind::Paste:
            return "pastes something from another program in " + window;
        case Kind::Press:
            return "presses " + what + " in " + window;
        case Kind::Type:
            return "types " + what + " in " + window;
        case Kind::Close:
            return "closes " + window;
        case Kind::Colleague:
            return "(a colleague)";
        case Kind::Crash:
            return "starts again after a crash";
    }
    return {};
}

Wanderer::Wanderer(quint64 seed)
    : m_chance(seed), m_office(seed), m_isAlone(seed % 3 == 0 && m_office.others == life::Among::Ourselves) {
    begin();
    m_person->backToDesk();
    m_before.emplace(m_office.shared());
    m_lastWrites = lastWrites();
}

/// Whatever has run before ends as if it had crashed.
void Wanderer::begin() {
    m_person.emplace();
    m_person->logOn(m_office.person);
    if (m_office.person != u"MANAGER") m_person->unseen = secretWord;
    m_planned.clear();
    m_accepted.clear();
    m_about.clear();
    m_selected.clear();
    m_isStale = false;
}

Wandering Wanderer::wander(int steps) {
    return play(steps, [this](const Sight& front) { return choose(front); });
}

Wandering Wanderer::repeat(const QList<Act>& acts) {
    qsizetype at = 0;
    return play(int(acts.size()), [&](const Sight&) { return acts.value(at++); });
}

Wandering Wanderer::play(int steps, const std::function<std::optional<Act>(const Sight&)>& next) {
    constexpr int longest = 10'000;
    try {
        for (int step = 0; step <= steps && m_result.fault.isEmpty(); ++step) {
            QElapsedTimer clock;
            clock.start();
            const Sight front = m_person->look();  // once the program has done all that he asked for
            if (clock.elapsed() > longest)
                fault("the program answers soon", QString("It took %1 ms").arg(clock.elapsed()));
            lookAtRegister();
            look(front);
            const bool goesOn = m_result.fault.isEmpty() && step < steps;
            const std::optional<Act> one = goesOn ? next(front) : std::nullopt;
            if (!one || !act(*one, front)) continue;
            m_result.acts += *one;
        }
        if (m_result.fault.isEmpty()) goHome();
    } catch (const std::exception& failure) {
        fault("the program goes on", failure.what());
    }
    return m_result;
}

/// Unless an edit keeps him there.
void Wanderer::goHome() {
    m_person->backToDesk();
    tell("goes home");
    m_person->useCloseBox();
    try {
        while (!m_person->told().isEmpty()) continue;
    } catch (const std::exception& end) {
        if (!QString(end.what()).contains("ended with the code 0")) throw;
    }
}

void Wanderer::tell(const QString& what) {
    m_result.story += what;
    if (qEnvironmentVariableIsSet("WANDER")) std::cerr << qPrintable(what) << '\n';
}

/// Rather what he hasn't tried yet.
QString Wanderer::oneOf(const QStringList& things) {
    QString chosen = m_chance.among(things);
    for (int more = 0; more < 2; ++more)
        if (const QString other = m_chance.among(things); m_tried.value(other) < m_tried.value(chosen))
            chosen = other;
    ++m_tried[chosen];
    return chosen;
}

Act Wanderer::choose(const Sight& front) {
    if (!m_planned.isEmpty() && m_planned.first().window == front.window) return m_planned.takeFirst();
    m_planned.clear();
    if (!m_isAlone && m_chance.oneIn(10))
        return {Act::Kind::Colleague, {}, m_chance.oneIn(4) ? QString() : m_selected, m_chance.next()};
    if (m_chance.oneIn(front.window.contains("Check-In") ? 3 : 60)) return {Act::Kind::Crash, {}};
    if (front.kind != u"window") return answer(front);
    m_stepsThere = front.isDesk() ? 0 : m_stepsThere + 1;
    if (!front.others.isEmpty() && m_chance.oneIn(3))
        return pressSomething(m_person->lookAt(m_chance.among(front.others)));
    if (!front.isDesk() && (m_stepsThere > 15 || m_chance.oneIn(15))) {
        if (m_stepsThere % 3 == 1) return {Act::Kind::Press, front.window, "Escape"};
        if (m_stepsThere % 3 == 2 && front.find("Abandon"))
            return {Act::Kind::Click, front.window, "Abandon"};
        return {Act::Kind::Close, front.window};
    }
    return pressSomething(front);
}

Act Wanderer::answer(const Sight& now) {
    using enum Act::Kind;
    if (now.kind == u"box") {
        const QStringList buttons = now.names("button");
        const bool isOwn = now.text.contains("on this computer alone") ||
                           now.text.contains("links to other folders") ||
                           now.text.contains("outside its own folder");
        const QString button = now.text.contains("wish to leave") ? "No"
                               : isOwn                            ? buttons.value(buttons.indexOf("No"))
                               : m_chance.oneIn(4)                ? m_chance.among(buttons)
                                                                  : buttons.value(0);
        return {Click, now.window, button};
    }
    if (now.kind == u"menu" || now.kind == u"popup") {
        QStringList entries = now.names("entry") + now.names("menu") + now.names("cell");
        entries.removeIf([](const QString& one) { return one.contains(leaving); });
        if (entries.value(0).startsWith("qt_calendar")) return {Press, now.window, "Return"};
        if (entries.isEmpty() || m_chance.oneIn(8)) return {Press, now.window, "Escape"};
        return {Click, now.window, oneOf(entries)};
    }
    if (now.kind == u"files" && m_chance.oneIn(3)) {
        plan(now, Press, "Return");
        return {Type, now.window, m_office.fileFromOutside()};
    }
    return {Press, now.window, now.kind != u"printer" && !m_chance.oneIn(4) ? "Return" : "Escape"};
}

Act Wanderer::pressSomething(const Sight& now) {
    using enum Act::Kind;
    static const QRegularExpression forItems("Schedule|Inspection");
    QMap<QString, QStringList> kinds;
    for (const Thing& thing : now.things) {
        const bool isRow = thing.name.contains(" of row ");
        const QString kind = thing.name.startsWith("Search: ")      ? "search"
                             : thing.kind == u"context"             ? "context"
                             : thing.name.startsWith("Documents: ") ? "document"
                             : thing.value.startsWith('[')          ? "tick"
                             : thing.kind == u"button" && now.isDesk() && thing.name.contains(forItems)
                                 ? "items"
                             : thing.isField() && (!isRow || !now.isDesk()) ? "field"
                                                                            : thing.kind;
        if (!thing.name.contains(leaving)) kinds[kind] += thing.name;
    }
    static const QStringList onDesk{"document", "document", "document", "document", "key",     "key",
                                    "key",      "menu",     "menu",     "menu",     "menu",    "field",
                                    "tab",      "tab",      "button",   "search",   "context", "items"},
        elsewhere{"field", "field", "field", "field",  "field", "field", "button",
                  "tab",   "tick",  "main",  "button", "main",  "cell",  "context"};
    QStringList usual = now.isDesk() ? onDesk : elsewhere;
    usual.removeIf([&](const QString& one) {
        return one == u"main" ? now.mainButton().isEmpty() : one != u"key" && !kinds.contains(one);
    });
    if (usual.isEmpty()) return {Close, now.window};
    const QString kind = usual[m_chance.below(int(usual.size()))];
    if (kind == u"main") return {Click, now.window, now.mainButton()};
    if (kind == u"key")
        return {Press, now.window,
                m_chance.among(QStringList{"Ctrl+E", "F2", "F5", "Ctrl+F5", "F6", "F7", "F9", "Ctrl+F",
                                           "Ctrl+M", "Ctrl+Ins", "Ctrl+Z", "Down", "Up", "Delete"})};
    QString thing = kind == u"document" ? m_chance.among(kinds[kind]) : oneOf(kinds[kind]);
    if (kind == u"field") {
        static const QRegularExpression panelEnds(",| \\| ");
        const QString missing = now.status.section("Still to be filled in: ", 1).section(panelEnds, 0, 0);
        for (const QString& field : kinds[kind])
            if (!missing.isEmpty() && field.endsWith(": " + missing) && !m_chance.oneIn(3)) thing = field;
        m_planned += Act{m_chance.oneIn(5) ? Paste : Type, now.window,
                         QString("ZQ%1Q").arg(m_chance.below(1'000'000)), m_chance.next()};
        const QString key = m_chance.among(QStringList{"Tab", "Return", "", "Escape", "Ctrl+Z"});
        if (!key.isEmpty()) plan(now, Press, key);
        if (!now.isDesk() && m_chance.oneIn(2) && !now.mainButton().isEmpty())
            plan(now, Click, now.mainButton());
    }
    const bool drops = m_chance.oneIn(kind == u"context" ? 2 : kind == u"document" ? 8 : 20);
    return {drops                                      ? Drop
            : kind == u"context"                       ? OtherButton
            : kind == u"document" && m_chance.oneIn(6) ? ClickTwice
                                                       : Click,
            now.window, thing, m_chance.next()};
}

bool Wanderer::act(const Act& act, const Sight& front) {
    using enum Act::Kind;
    QString told = act.told();
    if (act.kind == Colleague) {
        const QString deed = m_office.letColleagueWork(act.what, act.seed);
        if (deed.isEmpty()) return false;
        m_isStale = true;
        told = "    (" + deed + ')';
    } else if (act.kind == Crash) {
        begin();
    } else {
        const bool isFront = act.window == front.window;
        if (!isFront && (act.kind >= Press || !front.others.contains(act.window))) return false;
        if (front.kind == u"box" && isFront)
            told = '"' + front.text.simplified().left(200) + "\" - " + act.what;
        const Sight now = isFront ? front : m_person->lookAt(act.window);
        if ((front.text + act.what).contains(dropping)) m_drops = true;
        if (act.what.contains(everything))
            for (const DocRecord& document : m_office.state().documents) m_concerned += document.DWGNO;
        if (act.what == u"Folder")  // all that it holds is published together
            for (const DocRecord& document : m_office.state().documents)
                if (document.DWGNO == m_selected)
                    for (const DocKey& entry : ReturnFolderSubEntries(GetDocKey(document)))
                        m_concerned += entry.DWGNO;
        if (now.kind == u"window") m_accepted.clear();
        // A question hands its answer on to who has asked.
        if (now.kind == u"window" && now.window != u"Vellumark" && act.kind == Click &&
            act.what == now.mainButton() && act.what != u"Search")
            for (const Thing& thing : now.things)  // the field that is being edited still shows its old text
                m_accepted +=
                    wordTyped.match(thing.name == now.at ? now.typed.value_or(thing.value) : thing.value)
                        .captured();
        if (act.kind == Press)
            m_person->press(act.what);
        else if (act.kind == Close)
            m_person->useCloseBox();
        else if (act.kind == Type && !type(act.what, now))
            return false;
        else if ((act.kind == Paste || act.kind == Drop) && !giveTo(act, now))
            return false;
        else if (act.kind < Drop && !m_person->click(now, act.what,
                                                     act.kind == ClickTwice    ? "twice"
                                                     : act.kind == OtherButton ? "the other button"
                                                                               : ""))
            return false;
        if (act.what == u"F5") m_isStale = false;
    }
    tell(told);
    return true;
}

/// Over what the field holds, if it takes any text.
bool Wanderer::type(const QString& text, const Sight& now) {
    if (now.kind != u"files" && !now.typed) return false;
    note(text, now, now.at);
    m_person->press("Ctrl+A");
    m_person->type(text);
    return true;
}

void Wanderer::note(const QString& text, const Sight& now, const QString& field) {
    if (!text.contains(wordTyped)) return;
    const QString document = now.isDesk() ? m_selected : m_about.value(now.window, m_selected);
    m_words[text] = {document, now.kind == u"input" ? field : now.window, field};
}

/// As another program gives it.
bool Wanderer::giveTo(const Act& act, const Sight& now) {
    const QString word = act.kind == Act::Kind::Paste ? act.what : QString("ZQ%1Q").arg(act.seed % 1'000'000);
    const QJsonObject given = m_office.fromOtherProgram(act.seed, word);
    if (act.kind == Act::Kind::Drop) {
        if (!m_person->drop(now, act.what, given)) return false;
    } else if (now.typed) {
        m_person->press("Ctrl+A");
        m_person->paste(given);
    } else {
        return false;
    }
    note(word, now, act.kind == Act::Kind::Drop ? act.what : now.at);
    tell("    (" + QJsonDocument(given).toJson(QJsonDocument::Compact) + ')');
    return true;
}
