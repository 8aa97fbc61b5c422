#pragma once

#include <QHash>
#include <concepts>
#include <functional>

#include "desktop/command_rules.h"
#include "desktop/current_document.h"

namespace desk {

/// The work of a command. One that takes a document is handed its own copy of the selected one: another may
/// be selected while the work waits.
class Work {
public:
    Work() = default;
    template <std::invocable Function>
    Work(Function work) : m_work([work](const DocRecord&) { work(); }) {}
    template <std::invocable<const DocRecord&> Function>
    Work(Function work) : m_work(std::move(work)) {}

    void operator()(DocRecord document) const { m_work(document); }
    explicit operator bool() const { return bool(m_work); }

private:
    std::function<void(const DocRecord&)> m_work;
};

/// What one command does. The desktop's menu table says under which name it is called, where it stands and
/// which key starts it; a name that nobody has added is in no menu and on no tool bar.
struct Command {
    /// The selected document is read anew before a command that works on it. One that has gone is told, and
    /// the command doesn't run. What can't be undone is done only to a file that the person has been shown.
    enum class Needs { Nothing, Document, DocumentAsShown, DocumentIfAny };

    QString name;  ///< of the menu entry, such as "ClearJob"
    Rule rule;
    Work run;
    Needs needs = Needs::Nothing;
    /// It may be started again while it waits, and guards itself: people view a second document while the
    /// first is being edited.
    bool reentrant = false;

    /// Only for a command that the menu table doesn't have: the key of the menu at whose end it stands.
    QString menu, caption;
};

/// The commands of all subsystems. Each adds its own when the desktop window is loaded.
class Commands {
public:
    explicit Commands(CurrentDocument& document) : m_document(document) {}

    /// A command without a rule or without work, and a name that is taken, are a Failure.
    void add(Command command);
    [[nodiscard]] QList<Command> all() const;
    /// By the command's own rule; one that nobody has added is neither visible nor enabled.
    [[nodiscard]] State state(const QString& name, const Situation& now) const;
    [[nodiscard]] bool has(const QString& name) const { return m_commands.contains(name); }

    /// Runs a command if the person may use it now. One guard for all: shown, enabled, not running already,
    /// and its document still there and still one for this command. False when it did not run.
    bool run(const QString& name, const std::function<Situation()>& situation);

private:
    [[nodiscard]] bool hasWhatItNeeds(const Command& command);

    CurrentDocument& m_document;
    QHash<QString, Command> m_commands;
    QStringList m_order;
};

/// The menu entry behind a tool-bar button, a colour-key button or a letter typed in the list; empty when
/// there is none.
[[nodiscard]] QString commandOfKey(const QString& key);
[[nodiscard]] bool hasButton(const QString& command);

}  // namespace desk
