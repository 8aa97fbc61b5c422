#pragma once

#include "program/windows/desktop_program.h"

/// Somebody who types quickly: he knows no window, and finds its fields and its main button by himself.
class Typist : public DesktopProgram {
public:
    struct Thing {
        int number;
        QString name, kind, value;
        [[nodiscard]] bool isField() const {
            return kind == u"field" || kind == u"choice" || kind == u"cell" || value.startsWith(u'[');
        }
    };
    /// What lies in front.
    struct Sight {
        explicit Sight(const QJsonObject& seen)
            : window(seen["window"].toString()),
              kind(seen["kind"].toString()),
              text(seen["text"].toString()),
              status(seen["status"].toString().simplified()),
              at(seen["at"].toString()),
              pages(seen["pages"].toString()),
              document(seen["rows"]["Documents"].toString()) {
            if (seen.contains("focus")) typed = seen["focus"]["text"].toString();
            for (const QJsonValue& title : seen["others"].toArray()) others += title.toString();
            others.removeAll("Vellumark Login");  // it stays until the desktop has come up, out of use
            for (const QJsonValue& title : seen["locked"].toArray()) locked += title.toString();
            for (const QJsonValue& place : seen["found"].toArray()) secrets += place.toString();
            for (const QJsonValue& thing : seen["things"].toArray())
                things += {int(things.size()), thing["name"].toString(), thing["kind"].toString(),
                           thing["value"].toString()};
        }
        [[nodiscard]] bool isDesk() const { return kind == u"window" && window == deskTitle; }
        /// "List: " stands for the list's first cell.
        [[nodiscard]] const Thing* find(const QString& name) const {
            const auto found = std::ranges::find_if(things, [&](const Thing& thing) {
                return thing.name == name || (name.endsWith(": ") && thing.name.startsWith(name));
            });
            return found == things.end() ? nullptr : &*found;
        }
        [[nodiscard]] QStringList names(const QString& ofKind) const {
            QStringList found;
            for (const Thing& thing : things)
                if (thing.kind == ofKind) found += thing.name;
            return found;
        }
        /// The lists that have rows, as find() knows them.
        [[nodiscard]] QStringList lists() const {
            QStringList found;
            for (const Thing& thing : things)
                if (thing.kind == u"cell" && thing.name.endsWith(" of row 1"))
                    if (const QString list = thing.name.section(": ", 0, 0) + ": "; !found.contains(list))
                        found += list;
            return found;
        }
        /// What its fields show, by their names.
        [[nodiscard]] QMap<QString, QString> values() const {
            QMap<QString, QString> shown;
            for (const Thing& thing : things)
                if (thing.isField()) shown[thing.name] = thing.value;
            return shown;
        }
        /// What saves, registers or sends; nothing while it is grey.
        [[nodiscard]] QString mainButton() const {
            static const QStringList main{"Register Document", "Check In", "Save", "OK", "Accept", "Apply",
                                          "Send Messages",     "Search"};
            for (const QString& wanted : main)
                for (const QString& name : names("button"))
                    if (name == wanted || name.startsWith(wanted + ' ')) return name;
            return {};
        }

        QString window, kind, text, status, at, pages;
        QString document;              ///< the selected row of the desktop
        std::optional<QString> typed;  ///< in the field that has the keys, if that takes any
        QList<Thing> things;
        QStringList secrets;  ///< where it shows what is not to be seen
        QStringList others;   ///< windows that take input, too
        QStringList locked;   ///< those that take none, though nothing is in their way
    };

    Sight look() {
        QJsonObject request{{"look", true}};
        if (!unseen.isEmpty()) request["unseen"] = unseen;
        return Sight(ask(request).toObject());
    }
    /// Below a list that has dropped down.
    Sight lookAt(const QString& window) {
        return Sight(ask({{"window", window}, {"look", true}}).toObject());
    }
    /// With the other button, or "twice".
    bool click(const Sight& seen, const QString& name, const QString& with = {}) {
        const Thing* thing = seen.find(name);
        if (!thing) return false;
        QJsonObject request{{"thing", thing->number}, {"with", with}};
        if (seen.kind == u"window") request["window"] = seen.window;  // a list may hang over it
        return ask(request).toBool();
    }
    /// What somebody clicks, perhaps some rows below, and types there.
    struct Deed {
        QString thing;
        int below = 0;
        QString text{};
    };
    /// Does all of this without waiting for the program. False when some of it is out of sight.
    bool hurry(const Sight& seen, const QList<Deed>& deeds) {
        QJsonArray all;
        for (const Deed& deed : deeds) {
            const Thing* thing = seen.find(deed.thing);
            if (!thing) return false;
            all += QJsonObject{{"thing", thing->number}, {"below", deed.below}, {"type", deed.text}};
        }
        return ask({{"window", seen.window}, {"hurry", all}}).toBool();
    }
    /// All rows of a list.
    QString read(const Sight& seen, const QString& list) {
        const QJsonValue rows = ask({{"window", seen.window}, {"read", list}, {"kind", "QAbstractItemView"}});
        return QJsonDocument(rows.toArray()).toJson(QJsonDocument::Compact);
    }
    /// Its cells by their headings, and its ticks under "[x]".
    using Row = QMap<QString, QString>;
    QList<Row> rows(const QString& window, const QString& list) {
        QList<Row> all;
        for (const QJsonValue& row :
             ask({{"window", window}, {"read", list}, {"kind", "QAbstractItemView"}}).toArray()) {
            all.emplace_back();
            for (const QString& heading : row.toObject().keys())
                all.last()[heading] = row[heading].toString();
        }
        return all;
    }
    /// Perhaps "twice". The rows count from 0.
    void click(const QString& window, const QString& list, int row, const QString& heading,
               const QString& with = {}) {
        ask({{"window", window}, {"list", list}, {"cell", QJsonArray{row, heading}}, {"with", with}});
    }
    /// What another program gives, by its types. There may be nothing to drop it on.
    bool drop(const Sight& seen, const QString& name, const QJsonObject& given) {
        const Thing* thing = seen.find(name);
        if (!thing) return false;
        QJsonObject request{{"thing", thing->number}, {"drop", given}};
        if (seen.kind == u"window") request["window"] = seen.window;
        return ask(request).toBool();
    }
    void paste(const QJsonObject& given) { ask({{"paste", given}}); }
    void useCloseBox() { ask({{"close", true}}); }
    void press(const QString& key) { ask({{"press", key}}); }
    void type(const QString& text) { ask({{"type", text}}); }

    /// What the program has said meanwhile, and was answered.
    QStringList told(const QStringList& answers = {"Yes", "OK", "No", "Cancel"}) {
        QStringList texts;
        while (texts.size() < 20) {
            const Sight seen = look();
            if (seen.kind != u"box" && seen.kind != u"input" && seen.kind != u"files" &&
                seen.kind != u"menu" && seen.kind != u"printer")
                break;
            const bool isNewChoice =
                seen.kind == u"files" && seen.text != u"folder" && texts.value(texts.size() - 1) != seen.text;
            texts += seen.text;
            const auto answer =
                std::ranges::find_if(answers, [&](const QString& one) { return seen.find(one); });
            if (seen.kind == u"box" && answer != answers.end())
                click(seen, *answer);
            else if (isNewChoice)
                type(seen.text == u"files" ? fileToChoose + moreFiles : fileToChoose), press("Return");
            else
                press("Escape");
        }
        return texts;
    }

    /// Answers what has come up meanwhile, and leaves what a field has opened to choose from. A list that has
    /// dropped down stays. What is in front if the window has gone.
    Sight backIn(const QString& window, QStringList& texts) {
        for (int step = 0; step < 10; ++step) {
            texts += told();
            const Sight seen = look();
            if (seen.kind == u"popup") return lookAt(window);
            if (seen.window == window || seen.isDesk()) return seen;
            texts += seen.window;
            leave(seen, step);
        }
        return look();
    }

    /// Leaves whatever is open without saving.
    void backToDesk() {
        QString last;
        for (int step = 0; step < 40; ++step) {
            (void)told();
            const Sight seen = look();
            if (seen.isDesk()) return;
            leave(seen, step);
            last = seen.window + ' ' + seen.status;
        }
        fail("The way back to the desktop isn't found from " + last);
    }

    /// Some windows have no close box, but take Escape, or have a button that drops what they are about.
    void leave(const Sight& seen, int attempt) {
        if (seen.kind == u"popup" || attempt % 3 == 1)
            press("Escape");
        else if (attempt % 3 == 0 || !click(seen, "Abandon"))
            useCloseBox();
    }

    /// Goes through menus, tabs, buttons and windows, and fills in a field by "Name = text". False when a
    /// step is missing.
    bool go(const QStringList& way) {
        wasAsked = false;
        for (const QString& step : way) {
            if (!click(look(), step.section(" = ", 0, 0))) return false;
            if (step.contains(" = ")) type(step.section(" = ", 1));
            if (look().kind != u"menu" && !told().isEmpty()) wasAsked = true;
        }
        return true;
    }

    QString fileToChoose, moreFiles;  ///< the others only where several can be chosen
    QString unseen;                   ///< a word that he is not to read anywhere
    bool wasAsked = false;            ///< on the last way
    static inline const QString deskTitle = "Vellumark - Desktop";
};
