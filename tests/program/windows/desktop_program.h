#pragma once

#include "support/running_program.h"

/// One run of the desktop program, and what everybody does in it.
class DesktopProgram : public RunningProgram {
public:
    explicit DesktopProgram(const QStringList& arguments = {})
        : RunningProgram("vlmarkdesk", arguments),
          desk(window(arguments.value(0).startsWith('/') ? "Vellumark Desktop (hosted)"
                                                         : "Vellumark - Desktop")) {}

    void logOn(const QString& user) {
        login.pick("User Name", user);
        login.type(user.toLower());
        login.press("Return");
    }

    void select(const QString& number) { desk.click("Documents", number); }

    void search(const QString& prefix, int expected) {
        desk.choose("Search", "Main By Dwgno");
        answer("Document Number prefix", prefix);
        sees(QString("found Approx..%1 item").arg(expected), "Yes");
    }

    void find(const QString& number) {
        search(number, 1);
        select(number);
    }

    void leave(const QString& question = "Are you sure you wish to leave") {
        desk.choose("Desktop", "Exit");
        sees(question, "Yes");
        ends();
    }

    const Window login = window("Vellumark Login"), checkIn = window("Vellumark - Drawing Check-In");
    const Window desk;
};
