// Clicks and types in all windows as people do who know them by heart, and don't wait: all of it is there
// before the window follows, as on a slow line. It is to end as it does for somebody who waits after each
// step.

#include "program/windows/hands.h"

namespace {

class Hurry : public Hands {
protected:
    using Deeds = QList<Typist::Deed>;
    /// What fields and lists show, by their names.
    using Outcome = QMap<QString, QString>;

    void tryPage(const Way& way);

private:
    [[nodiscard]] QString textFor(const QString& window, const QString& field);
    [[nodiscard]] Deeds textsFor(const Typist::Sight& page);
    [[nodiscard]] std::optional<Outcome> outcomeOf(const Way& way, const Deeds& deeds, bool hurried);
    void compare(const Way& way, const Deeds& deeds);

    bool m_isInSight = false;
    QHash<QString, QString> m_texts;  ///< by window and field
};

/// A word, or an entry of the field's list. Nothing when it takes neither.
QString Hurry::textFor(const QString& window, const QString& field) {
    Typist::Sight now = person->look();
    if (now.window != window || !person->click(now, field)) return {};
    now = person->look();
    if (now.kind == u"popup") {
        QStringList entries = now.names("cell").replaceInStrings(QRegularExpression("^[^:]*: "), {});
        person->press("Escape");
        if (!field.contains(": ") && !person->look().typed) return {};  // nothing is typed there
        entries.removeIf([](const QString& entry) { return entry.startsWith('['); });  // asks for more
        return entries.contains("Mon") ? "05-Mar-2004" : entries.value(entries.size() - 1);
    }
    QStringList answers;
    const QString word = marker + QString::number(m_texts.size());
    person->type(word);
    now = person->backIn(window, answers);
    const bool isTaken = now.window == window && answers.isEmpty() && now.at == field && now.typed;
    return isTaken && now.typed->contains(word) ? word : QString();
}

/// For each field of the page that takes one.
Hurry::Deeds Hurry::textsFor(const Typist::Sight& page) {
    Deeds texts;
    for (const QString& list : page.lists()) person->click(page, list);
    for (const Typist::Thing& field : page.things) {
        if (!field.isField() || field.kind == u"button" || field.name.startsWith("Documents: ")) continue;
        const QString key = page.window + '|' + field.name;
        if (!m_texts.contains(key)) m_texts[key] = textFor(page.window, field.name);
        if (!m_texts[key].isEmpty()) texts += {.thing = field.name, .text = m_texts[key]};
    }
    return texts;
}

/// Nothing when a box or another window came up: it takes what is typed next.
std::optional<Hurry::Outcome> Hurry::outcomeOf(const Way& way, const Deeds& deeds, bool hurried) {
    if (!openAgain(way)) return {};
    Typist::Sight now = person->look();
    const QString window = now.window;
    for (qsizetype at = 0; at < deeds.size(); at += hurried ? deeds.size() : 1) {
        QStringList answers;
        m_isInSight = person->hurry(now, hurried ? deeds : deeds.mid(at, 1));
        if (!m_isInSight) return {};
        now = person->backIn(window, answers);
        if (now.window == window && answers.isEmpty()) continue;
        tell("    " + now.window + ": " + answers.join(" | ").left(200));
        return {};
    }
    static const QRegularExpression time("\\d\\d:\\d\\d:\\d\\d");
    Outcome shown = now.values();
    if (now.typed) shown[now.at] = *now.typed;
    if (person->look().kind != u"popup")
        for (const QString& list : now.lists()) shown[list] = person->read(now, list.chopped(2));
    for (QString& text : shown) text.remove(time);
    return shown;
}

void Hurry::compare(const Way& way, const Deeds& deeds) {
    QStringList texts;
    for (const auto& [thing, below, text] : deeds)
        texts += thing + (below ? ", the row below" : "") + (text.isEmpty() ? "" : " = " + text);
    m_deed = way.join(" > ") + ":\n        " + texts.join("\n        ");
    tell(m_deed);
    QStringList others;
    // What was done before may make a difference: then it counts in new offices only.
    for (const bool inNewOffices : {false, true}) {
        if (inNewOffices) openNewOffice();
        const auto calm = outcomeOf(way, deeds, false);
        if (!calm) return;
        if (inNewOffices) openNewOffice();
        const auto quick = outcomeOf(way, deeds, true);
        if (!m_isInSight) return tell("    not in sight together");
        others.clear();
        if (!quick) others += "It ends in another window";
        for (auto one = calm->begin(); quick && one != calm->end(); ++one)
            if (*one != quick->value(one.key(), *one))
                others += '"' + one.key() + "\" is \"" + quick->value(one.key()) + "\", not \"" + *one + '"';
        if (others.isEmpty()) return;
    }
    fault(others.join("\n    "));
}

/// All fields one after the other, and the first ones for each of two rows: those further down may scroll
/// away.
void Hurry::tryPage(const Way& way) {
    if (!openAgain(way)) return;
    const Typist::Sight page = person->look();
    QStringList lists = page.lists();
    if (!page.isDesk()) lists.removeAll("Documents: ");
    const Deeds texts = textsFor(page);

    if (texts.isEmpty()) return;
    const auto compareOnce = [&](const Deeds& deeds) {
        QString known = page.window;
        for (const Typist::Deed& deed : deeds) known += '|' + deed.thing;
        if (isNew(known)) compare(way, deeds);
    };
    for (qsizetype at = 0; at < texts.size(); at += 6) compareOnce(texts.mid(at, 6));
    for (const QString& list : std::as_const(lists))
        for (const Typist::Deed& field : texts.mid(0, 4)) {
            const Typist::Deed again{field.thing, 0, field.text.startsWith(marker) ? marker + "below" : ""};
            compareOnce(field.thing.startsWith(list)
                            ? Deeds{field, {field.thing, 1, again.text}, {field.thing}}
                            : Deeds{{list}, field, {list, 1}, again, {list}});
        }
}

TEST_F(Hurry, EndsAsForWhoWaits) {
    m_manyRows = true;
    findPages();
    // The fields of a received file take something only then.
    m_pages += {{"Tray 1", "Document", "Add Multiple Documents to Application",
                 "Inbound Document List: ", "Select files to import"},
                {}};
    for (const auto& [way, fields] : std::as_const(m_pages)) tryPage(way);
}

}  // namespace
