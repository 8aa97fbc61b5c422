#include <QTimer>

#include "foundation/report.h"
#include "platform/database/reach.h"
#include "platform/database/server/session.h"
#include "platform/database/silence.h"
#include "platform/wait/wait.h"
#include "support/broken_line.h"
#include "support/desktop.h"
#include "support/edit_sessions.h"
#include "transmittals/inbox.h"

using namespace std::chrono_literals;

namespace {

/// Agrees to everything, so that commands come as far as they can.
struct Willing : ScriptedPerson {
    ask::Answer message(const ask::Message& message) override {
        messages.append(message);
        switch (message.buttons) {
            case ask::Buttons::YesNo:
            case ask::Buttons::YesNoCancel:
                return ask::Answer::Yes;
            case ask::Buttons::RetryCancel:
            case ask::Buttons::AbortRetryIgnore:
                return ask::Answer::Cancel;
            default:
                return ask::Answer::Ok;
        }
    }
    std::optional<QString> input(const ask::Input& input) override {
        inputs.append(input);
        return "1";
    }
};

class WithoutItsServer : public DesktopTest {
protected:
    ~WithoutItsServer() override {
        line.mend();
        EXPECT_EQ(untilAnswered(), waits::End::Done);
        Form::unloadAll({"Folfound"});
        database::server::timeLimit = limit;
    }
    static waits::End untilAnswered() {
        return waits::until([] { return !database::silence::lasts(); }, 10s);
    }
    static qint64 timeOf(const std::function<void()>& work) {
        QElapsedTimer timer;
        timer.start();
        work();
        return timer.elapsed();
    }

    const std::chrono::seconds limit = database::server::timeLimit;

    std::optional<MovedToServer> server{std::in_place, data};
    BrokenLine line{data, server};
};

}  // namespace

TEST_F(WithoutItsServer, EachCommandTellsOnceThatTheDatabaseCantBeReachedAndNothingAfterThat) {
    Folfound& desktop = openDesktop();
    const DeskContext& context = desktop.context();
    QTimer closer;  // of the windows that commands wait for
    QObject::connect(&closer, &QTimer::timeout, [] {
        for (Form* form : Form::all())
            if (form->objectName() != u"Folfound" && form->isVisible()) form->unload();
    });
    closer.start(20);
    const QStringList ends = {"Finpull", "mnuConfigExit"};
    int told = 0;
    for (const desk::Command& command : context.commands.all()) {
        line.mend();
        selectDocument("BR-300-A");
        const desk::State state = context.commands.state(command.name, context.situation());
        if (!state.visible || !state.enabled || ends.contains(command.name)) continue;
        line.cut();
        Willing willing;
        context.run(command.name);
        for (qsizetype at = 0; at < willing.messages.size(); ++at) {
            if (!willing.messages[at].text.startsWith(database::outOfReach.trimmed())) continue;
            ++told;
            EXPECT_EQ(at + 1, willing.messages.size())
                << command.name.toStdString() << ": " << willing.messages.last().text.toStdString();
        }
    }
    EXPECT_GT(told, 30);
}

TEST_F(WithoutItsServer, ASilentServerIsWaitedForOnceAndThenAskedBehindTheWindow) {
    database::server::timeLimit = 2s;
    Folfound& desktop = openDesktop();
    const DocKey deck{"BR-100-B", "01", "MAIN"};
    selectDocument(deck.DWGNO);
    line.fallSilent();
    EXPECT_GT(timeOf([&] { EXPECT_FALSE(desktop.context().document.readAgain()); }), 1000);
    for (const char* command : {"editdrawpull", "mnuDocWhereUsed1", "Releasepull", "Updatepull"}) {
        Willing willing;
        EXPECT_LT(timeOf([&] { (void)desktop.context().run(command); }), 1000) << command;
        EXPECT_EQ(willing.messages.size(), 1) << command;
    }
    // Whoever wants to try again may have to wait for the answer.
    bool painted = false;
    QTimer::singleShot(100ms, [&] {
        painted = true;
        line.mend();
    });
    ScriptedPerson patient;
    patient.answers = {ask::Answer::Retry};
    (void)ask::message({.text = database::outOfReach, .buttons = ask::Buttons::RetryCancel});
    EXPECT_TRUE(painted && !database::silence::lasts());
    patient.messages.clear();
    EXPECT_TRUE(desktop.context().document.readAgain());
    EXPECT_TRUE(patient.messages.isEmpty());
}

TEST_F(WithoutItsServer, AnUntouchedDesktopNoticesASilentServerAndNeverWaitsForIt) {
    database::server::timeLimit = 2s;
    MailLook mail;
    std::optional<bool> found;
    qint64 longest = 0;
    const auto look = [&] {
        longest = std::max(longest, timeOf([&] { quietly([&] { found = mail.next("ENGINEER"); }); }));
        return found.has_value();
    };
    EXPECT_EQ(waits::until(look, 10s), waits::End::Done);
    EXPECT_EQ(found, false);
    line.fallSilent();
    const auto notices = [&] { return look(), database::silence::lasts(); };
    EXPECT_EQ(waits::until(notices, 10s), waits::End::Done);
    line.mend();
    found.reset();
    EXPECT_EQ(waits::until(look, 15s), waits::End::Done);
    EXPECT_LT(longest, 200);
}
