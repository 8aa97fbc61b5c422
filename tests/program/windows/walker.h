#pragma once

#include <QSet>

#include "program/windows/desktop_program.h"

/// Somebody who presses everything there is to press, without knowing what it is for: each menu entry,
/// button, tab, row and field of the desktop, and of whatever opens then. He says Yes, types and picks
/// something, and accepts what a window offers before he leaves it.
class Walker : public DesktopProgram {
public:
    /// What he walks with. The desktop may lose or change it, so this is asked before each step there.
    struct Errand {
        virtual ~Errand() = default;
        /// Whether the document, or the one in this row, is still what it was.
        virtual bool isSelected(const QString& row) = 0;
        /// Puts it, or another like it, into the trays.
        virtual void renew() = 0;
        /// What was pressed on the desktop, and in all that came of it.
        virtual void done(const QString& pressed) = 0;
    };

    /// Presses what hasn't been pressed under this name yet. Fields and rows of other windows than the
    /// desktop's are tried once, whatever the name.
    void walk(const QString& name, Errand& errand) {
        m_name = name;
        if (m_firstName.isEmpty()) m_firstName = name;
        m_errand = &errand;
        m_surfaces.clear();
        while (step())
            if (++m_steps > 15'000) fail("The walk comes to no end: " + m_pressed);
    }

    QString fileToChoose, folderToChoose;
    QString unseen;                ///< a word that he is not to read anywhere
    QMap<QString, QString> found;  ///< where he has, and what he had pressed

private:
    struct Thing {
        /// Fields come first, then what works on them, what accepts it and what drops it; then the next page.
        enum Turn { First, Soon, Then, Accepting, Leaving, NextPage };

        Thing(int at, const QJsonObject& seen)
            : number(at), name(seen["name"].toString()), kind(seen["kind"].toString()) {
            static const QRegularExpression accepting(
                "^(OK|Save|Accept|Apply|Register|Finish|Go|Start|Send)\\b",
                QRegularExpression::CaseInsensitiveOption),
                leaving("^(Close|Cancel|Exit|Leave|Quit|Abort|Abandon)\\b");
            if (kind == u"tab")
                turn = NextPage;
            else if (kind == u"button" || kind == u"entry" || kind == u"menu")
                turn = leaving.match(name).hasMatch()     ? Leaving
                       : accepting.match(name).hasMatch() ? Accepting
                                                          : Then;
        }
        [[nodiscard]] bool accepts() const { return turn == Accepting || turn == Soon; }

        int number;
        QString name, kind, key;
        Turn turn = First;
        bool leads = false;  ///< stands for its list: the end of the first row, which begins with a tick
    };
    /// What lies in front: see things.h of the plug-in.
    struct Sight {
        explicit Sight(const QJsonObject& seen)
            : window(seen["window"].toString()),
              kind(seen["kind"].toString()),
              text(seen["text"].toString()),
              pages(seen["pages"].toString()),
              row(seen["rows"]["Documents"].toString()),
              takesText(seen.contains("focus")) {
            QHash<QString, int> leading;
            for (const QJsonValue& thing : seen["things"].toArray()) {
                things += Thing(int(things.size()), thing.toObject());
                const Thing& last = things.last();
                const QString list = last.name.section(": ", 0, 0);
                if (last.kind == u"cell" && (last.name.endsWith(" of row 1") || !leading.contains(list)))
                    leading[list] = last.number;
            }
            for (const int number : std::as_const(leading)) things[number].leads = true;
        }
        [[nodiscard]] bool isDesk() const { return kind == u"window" && window == deskTitle; }
        [[nodiscard]] const Thing* find(const std::function<bool(const Thing&)>& wanted) const {
            const auto found = std::ranges::find_if(things, wanted);
            return found == things.end() ? nullptr : &*found;
        }
        QString window, kind, text, pages, row;
        bool takesText;
        QList<Thing> things;
    };
    /// A window or a menu that has come up, in front of those before it.
    struct Surface {
        QString name, opener;
        bool isWhole = true;  ///< everything in it has been pressed
        int leaving = 0;
    };

    static inline const QString deskTitle = "Vellumark - Desktop";

    Sight look() {
        if (unseen.isEmpty()) return Sight(ask({{"look", true}}).toObject());
        const QJsonObject seen = ask({{"look", true}, {"unseen", unseen}}).toObject();
        for (const QJsonValue& place : seen["found"].toArray())
            if (!found.contains(place.toString())) found[place.toString()] = m_name + ": " + m_pressed;
        return Sight(seen);
    }
    bool click(const Thing& thing, const QString& with = {}) {
        return ask({{"thing", thing.number}, {"with", with}}).toBool();
    }
    void press(const QString& key) { ask({{"press", key}}); }
    void type(const QString& text) { ask({{"press", "Ctrl+A"}, {"type", text}}); }

    /// False when nothing is left on the desktop.
    bool step() {
        const Sight now = look();
        if (now.kind == u"box") return answerBox(now), true;
        if (now.kind == u"input") return type(textFor(now.text)), press("Return"), true;
        if (now.kind == u"files" || now.kind == u"printer" || now.kind == u"popup") return choose(now), true;

        Surface& surface = enter(now);
        if (now.isDesk()) {
            if (!m_pressed.isEmpty()) m_errand->done(std::exchange(m_pressed, {}));
            if (!m_errand->isSelected(now.row)) return putOnDesk(now), true;
        }
        QList<Thing> left;
        for (Thing thing : now.things)
            if (isLeft(thing, now)) left += thing;
        surface.isWhole = left.size() <= 1;
        if (!left.isEmpty()) return tryOut(*std::ranges::min_element(left, {}, &Thing::turn), now), true;
        if (now.isDesk()) return false;
        return leaveSurface(now, surface), true;
    }

    /// What has gone before everything in it was pressed is opened again.
    Surface& enter(const Sight& now) {
        QString name = now.window;
        if (now.kind == u"menu")
            for (const Thing& thing : now.things) name += '|' + thing.name;
        if (std::ranges::find(m_surfaces, name, &Surface::name) == m_surfaces.end())
            m_surfaces += {name, m_lastKey};
        while (m_surfaces.last().name != name) {
            const Surface gone = m_surfaces.takeLast();
            if (!gone.isWhole) m_tried.remove(gone.opener);
            m_surfaces.last().leaving = 0;
        }
        return m_surfaces.last();
    }

    /// Whether it is still to be pressed. What accepts a window is first pressed at once, too.
    bool isLeft(Thing& thing, const Sight& now) const {
        thing.key = keyOf(thing, now);
        if (!thing.accepts() || now.isDesk() || m_name != m_firstName) return !m_tried.contains(thing.key);
        if (!m_tried.contains(thing.key)) thing.turn = Thing::Soon;
        if (thing.turn != Thing::Soon) thing.key += " again";
        return !m_tried.contains(thing.key);
    }

    QString keyOf(const Thing& thing, const Sight& now) const {
        const QString name = now.window + '/' + thing.kind + ' ' + thing.name;
        if (now.isDesk() || now.kind == u"menu") return m_name + '/' + name;
        // Fields come up empty, and what is chosen in a list is for whoever opened the window.
        if (thing.kind == u"field" || thing.kind == u"choice" || thing.leads)
            return m_surfaces.last().opener + " > " + name;
        if (thing.turn == Thing::First) return name;
        // What accepts a window does another job for each command that opens it.
        if (thing.accepts()) return m_surfaces.last().opener + " > " + name;
        // A button may do something else on each page. To try that once is enough, too.
        return m_name + '/' + (thing.kind == u"button" && m_name == m_firstName ? now.pages : "") + name;
    }

    void tryOut(const Thing& thing, const Sight& now) {
        m_lastKey = thing.key;
        m_tried += m_lastKey;
        m_pressed += (m_pressed.isEmpty() ? "" : " > ") + thing.name;
        const bool isRow = thing.kind == u"cell" && thing.name.contains(" of row ");
        if (thing.accepts() && now.kind == u"window" && !now.isDesk()) pickRow(now);
        if (!click(thing, thing.kind == u"context" ? "the other button" : isRow ? "twice" : "")) return;
        if (thing.kind != u"field" && thing.kind != u"cell") return;
        const Sight then = look();
        if (then.kind != now.kind || then.window != now.window || !then.takesText) return;
        type(textFor(thing.name));
        press(thing.kind == u"field" ? "Tab" : "Return");
    }

    /// In its last column: the first may be a tick.
    void pickRow(const Sight& now) {
        const Thing* last = nullptr;
        for (const Thing& thing : now.things)
            if (thing.name.endsWith(" of row 1")) last = &thing;
        if (last) click(*last);
    }

    void answerBox(const Sight& box) {
        m_sameBox = box.text == std::exchange(m_box, box.text) ? m_sameBox + 1 : 0;
        const QStringList yes{"Yes", "OK", "Ignore"}, no{"No", "Cancel", "Abort", "OK"};
        for (const QString& answer : m_sameBox > 5 || box.text.contains("wish to leave") ? no : yes)
            if (const Thing* button = box.find([&](const Thing& thing) { return thing.name == answer; }))
                return void(click(*button));
        press("Escape");
    }

    /// A file, a printer, or an entry of a list: another one each time. What isn't accepted is left.
    void choose(const Sight& now) {
        if (std::exchange(m_chosenFor, m_pressed) == m_pressed) return press("Escape");
        if (now.kind == u"files") {
            type(now.text == u"folder" ? folderToChoose : fileToChoose);
            return press("Return");
        }
        const Thing* thing = now.find([](const Thing& one) { return one.accepts(); });
        QList<Thing> entries = now.things;
        entries.removeIf([](const Thing& one) { return one.kind == u"context"; });
        if (now.kind == u"popup" && !entries.isEmpty())
            thing = &entries.at(++m_choices[m_lastKey.section(" > ", -1)] % entries.size());
        if (!thing || !click(*thing)) press("Escape");
    }

    void leaveSurface(const Sight& now, Surface& surface) {
        if (now.kind == u"menu") return press("Escape");
        if (++surface.leaving > 6) fail('"' + now.window + "\" can't be left");
        if (surface.leaving % 2) return void(ask({{"close", true}}));
        if (const Thing* button = now.find([](const Thing& thing) { return thing.turn == Thing::Leaving; }))
            click(*button);
        else
            press("Escape");
    }

    void putOnDesk(const Sight& now) {
        m_errand->renew();
        if (const Thing* button =
                now.find([](const Thing& thing) { return thing.name == u"Reload Desktop"; }))
            click(*button);
        const Sight then = look();
        // Another tray may be in front, of parts or items.
        const bool hasDocuments = then.pages.contains("Tray ") || then.pages.contains("Recent/");
        const Thing* thing = then.find([&](const Thing& one) {
            return hasDocuments && one.kind == u"cell" && one.name.startsWith("Documents: ");
        });
        if (!thing) thing = then.find([](const Thing& one) { return one.name == u"Tray 1"; });
        if (thing) click(*thing);
    }

    static QString textFor(const QString& question) {
        return question.contains("date", Qt::CaseInsensitive) ? "01-02-2026"
               : question.contains("Path")                    ? "C:\\In"
               : question.contains("Part No.")                ? "BOLT"
               : question.contains("prefix")                  ? "BR"
                                                              : "7";
    }

    Errand* m_errand = nullptr;
    QSet<QString> m_tried;
    QHash<QString, int> m_choices;
    QList<Surface> m_surfaces;
    QString m_name, m_firstName, m_lastKey, m_pressed, m_box, m_chosenFor;
    int m_steps = 0, m_sameBox = 0;
};
