#include "platform/ask/ask.h"

#include <QScopedValueRollback>
#include <cstdio>

#include "platform/ask/afterwards.h"
#include "platform/ask/saving.h"
#include "platform/ask/told_once.h"
#include "platform/wait/no_events.h"

namespace {

ask::Person* present = nullptr;
QList<ask::Message>* toldLater = nullptr;
std::function<bool(const QString&)> isKeptFromSaving;
int shownSoFar = 0;

ask::ToldOnce& toldOnce() {
    static auto& only = *new ask::ToldOnce;  // may be asked until the very end of the program
    return only;
}

/// The answer that closing a box without choosing means.
ask::Answer dismissed(ask::Buttons buttons) {
    switch (buttons) {
        case ask::Buttons::Ok:
            return ask::Answer::Ok;
        case ask::Buttons::YesNo:
            return ask::Answer::No;
        case ask::Buttons::AbortRetryIgnore:
            return ask::Answer::Abort;
        case ask::Buttons::OkCancel:
        case ask::Buttons::YesNoCancel:
        case ask::Buttons::RetryCancel:
            break;
    }
    return ask::Answer::Cancel;
}

}  // namespace

void ask::answeredBy(Person* person) {
    present = person;
    toldLater = nullptr;  // that was for the one before him
    toldOnce().forget();
}

ask::Answer ask::message(const Message& message) {
    if (toldLater && message.buttons == Buttons::Ok) {
        toldLater->append(message);
        return Answer::Ok;
    }
    waits::mayRunEvents(qUtf8Printable("the box: " + message.text));
    ++shownSoFar;
    return toldOnce().show(message, [](const Message& shown) {
        if (present) return present->message(shown);
        std::fprintf(stderr, "%s: %s\n", qUtf8Printable(shown.title), qUtf8Printable(shown.text));
        return dismissed(shown.buttons);
    });
}

bool ask::tellAfterwards(const std::function<bool()>& work) {
    if (toldLater) return work();
    QList<Message> messages;
    const auto tell = [&] {
        toldLater = nullptr;
        for (const Message& one : std::as_const(messages)) (void)message(one);
    };
    toldLater = &messages;
    try {
        const bool done = work();
        tell();
        return done;
    } catch (...) {
        if (toldLater) tell();
        throw;
    }
}

QList<ask::Message> ask::toldBy(const std::function<void()>& work) {
    QList<Message> messages;
    const QScopedValueRollback later(toldLater, toldLater ? toldLater : &messages);
    work();
    return messages;
}

void ask::tellTogether(const QList<Message>& messages) {
    constexpr qsizetype mostBoxes = 5;
    if (messages.size() <= mostBoxes) {
        for (const Message& one : messages) (void)message(one);
        return;
    }
    QStringList texts;
    for (const Message& one : messages) texts += one.text;
    Message all = messages.first();
    all.text = texts.join("\r\n\r\n");
    (void)message(all);
}

std::optional<QString> ask::input(const Input& input) {
    waits::mayRunEvents("an input box");
    ++shownSoFar;
    return present ? present->input(input) : std::nullopt;
}

int ask::boxesShown() {
    return shownSoFar;
}

QStringList ask::files(const FileChoice& choice) {
    waits::mayRunEvents("a file chooser");
    ++shownSoFar;
    const QStringList chosen = present ? present->files(choice) : QStringList();
    if (choice.kind != FileChoice::Kind::Save || chosen.isEmpty()) return chosen;
    const QString against = objectionToSaving(chosen.first());
    if (against.isEmpty()) return chosen;
    (void)message(against, Icon::Exclamation);
    return {};
}

void ask::keepFromSaving(std::function<bool(const QString& path)> isKept) {
    isKeptFromSaving = std::move(isKept);
}

QString ask::objectionToSaving(const QString& path) {
    if (!isKeptFromSaving || !isKeptFromSaving(path)) return {};
    return path.section('\\', -1) + " belongs to a document. Save under another name.";
}
