#include <QTimer>

#include "platform/database/reach.h"
#include "support/broken_line.h"
#include "support/desktop.h"
#include "support/edit_sessions.h"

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
        Form::unloadAll({"Folfound"});
    }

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
