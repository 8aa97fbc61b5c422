#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QTest>
#include <QThread>
#include <QTimer>

#include "desktop/windows/folfound.h"
#include "platform/ask/ask.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/tool_bar.h"
#include "program/windows/run.h"
#include "support/printing.h"

/// Somebody who starts the whole program, logs on and works in its windows. Commands wait for their windows
/// and boxes, so what is to be done in those is said first:
///     user.in("Folrevnt", [](QWidget& window) { ... });
///     user.sees("New version created");
///     user.choose("Releasepull");
/// A box that wasn't announced fails the test, and so does a box or window that doesn't come.
class ProgramUser : public ask::Person {
public:
    using Act = std::function<void(QWidget& window)>;

    ProgramUser() { ask::answeredBy(this); }
    ~ProgramUser() override { ask::answeredBy(nullptr); }

    /// An ordinary run of the program: the work is done on the desktop, which is then left.
    void logsOn(const QString& name, const std::function<void()>& work) {
        in("Folfound", [=, this](QWidget&) {
            work();
            sees("Are you sure you wish to leave");
            choose("Finpull");
        });
        starts(name, {});
    }

    /// One run of the program. Nothing happens once the test has failed: each run builds on the one before.
    void starts(const QString& name, const QString& commandLine) {
        if (testing::Test::HasFailure()) return;
        in("frmLogin", [=](QWidget& window) {
            control<ChoiceBox>(window, "username").setText(name);
            QTest::keyClicks(&control(window, "Password"), name.toLower());
            QTest::keyClick(&control(window, "Password"), Qt::Key_Return);
        });
        QObject run;
        QTimer::singleShot(0, &run, [&] {
            for (Visit& visit : m_visits) visit.level = loopLevel();
            m_idle.start();
            watch(run);
            runDesktopProgram(commandLine);
            QCoreApplication::exit();
        });
        QApplication::exec();
        expectNothingPending(name + "'s work");
    }

    /// Acts once in the window of that name, when the program waits for it.
    void in(const QString& window, const Act& act) { m_visits.append({window, act, loopLevel()}); }
    /// The next message box has this in its text. A question gets the answer.
    void sees(const QString& text, ask::Answer answer = ask::Answer::Yes) { m_boxes.append({text, answer}); }
    /// Into the next input box.
    void types(const QString& text) { m_texts.append(text); }

    /// Chooses an entry of the desktop's menus, and returns when its command has run.
    void choose(const QString& command) {
        click(Form::of<Folfound>().menus()[command]);
        expectNothingPending(command);
    }

    static void press(QWidget& window, const QString& bar, const QString& key) {
        click(control<ToolBar>(window, bar)[key]);
    }

    template <class Control = QLineEdit>
    static Control& control(QWidget& window, const QString& name = {}) {
        auto* found = window.findChild<Control*>(name);
        require(found, window.objectName() + " has no control " + name);
        return *found;
    }

    /// Ends the run when the work can't go on.
    static void require(bool holds, const QString& otherwise) {
        if (!holds) throw std::runtime_error(otherwise.toStdString());
    }

    ask::Answer message(const ask::Message& message) override {
        const bool announced = !m_boxes.isEmpty() && message.text.contains(m_boxes.first().first);
        EXPECT_TRUE(announced) << "Unexpected box: " << message.text.toStdString();
        const ask::Answer answer = announced ? m_boxes.takeFirst().second : ask::Answer::Yes;
        return message.buttons == ask::Buttons::Ok ? ask::Answer::Ok : answer;
    }
    std::optional<QString> input(const ask::Input& input) override {
        if (!m_texts.isEmpty()) return m_texts.takeFirst();
        giveUp("Unexpected input box: " + input.title);
        return {};
    }
    QStringList files(const ask::FileChoice&) override {
        giveUp("Unexpected choice of files");
        return {};
    }

private:
    struct Visit {
        QString window;
        Act act;
        int level;  ///< of nested event loops when it was announced
    };

    static constexpr int patienceMs = 60'000;

    static int loopLevel() { return QThread::currentThread()->loopLevel(); }

    static void click(Entry& entry) {
        require(entry.action()->isVisible() && entry.action()->isEnabled(), entry.key() + " is not offered");
        entry.click();
    }

    /// Each look has a timer of its own, since a timer doesn't fire again while its act waits for a window.
    void watch(QObject& run) {
        QTimer::singleShot(5, &run, [this, &run] {
            watch(run);
            try {
                visitWaitingWindow();
            } catch (const std::exception& error) {
                giveUp(error.what());
            }
        });
    }

    void visitWaitingWindow() {
        QStringList shown;
        for (QWidget* window : QApplication::topLevelWidgets()) {
            if (!window->isVisible()) continue;
            shown += window->objectName();
            if (const auto* form = qobject_cast<Form*>(window); form && form->isBlocked()) continue;
            // A window that is still being filled lets events run, too, but in no loop of its own.
            for (qsizetype n = 0; n < m_visits.size(); ++n)
                if (m_visits[n].window == window->objectName() && m_visits[n].level < loopLevel()) {
                    m_idle.start();
                    return m_visits.takeAt(n).act(*window);
                }
        }
        require(!m_idle.hasExpired(patienceMs), "Nothing goes on in the windows " + shown.join(", "));
    }

    void expectNothingPending(const QString& after) {
        m_idle.start();
        for (const Visit& visit : std::exchange(m_visits, {}))
            ADD_FAILURE() << qPrintable(after + " did not show the window " + visit.window);
        for (const auto& box : std::exchange(m_boxes, {}))
            ADD_FAILURE() << qPrintable(after + " did not say: " + box.first);
    }

    static void giveUp(const QString& why) {
        ADD_FAILURE() << why.toStdString();
        QCoreApplication::exit();
    }

    QList<Visit> m_visits;
    QList<std::pair<QString, ask::Answer>> m_boxes;
    QStringList m_texts;
    QElapsedTimer m_idle;
};
