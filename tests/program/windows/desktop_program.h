#pragma once

#include "support/running_program.h"

/// One run of the desktop program, and what everybody does in it.
class DesktopProgram : public RunningProgram {
public:
    explicit DesktopProgram(const QStringList& arguments = {})
        : RunningProgram("vlmarkdesk", arguments),
          desk(window(arguments.value(0).startsWith('/') ? "Vellumark Desktop (hosted)"
                                                         : "Vellumark - Desktop")) {}

    void logOn(const QString& user, const QString& password = {}) {
        login.pick("User Name", user);
        login.type(password.isEmpty() ? user.toLower() : password);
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

    /// Up to the button that registers it.
    void create(const QString& title, const QString& type, const QString& base, const QString& client = {}) {
        desk.choose("Create", "Document");
        window("Vellumark Document Registers").click("OK");
        const Window details = window("Vellumark - Create New Document");
        typeInto(details, "New Document Details", "Title", title);
        pickIn(details, "New Document Details", "Document Type", type);
        pickIn(details, "New Document Details", "Base Document", base);
        if (!client.isEmpty()) pickIn(details, "New Document Details", "Client", client);
        details.click("Register Document");
    }

    /// The selected document is of a project in which signatures are needed.
    void startSignOff() {
        desk.choose("Issue Control", "Issue Document");
        sees("You will need to start the process", "Yes");
        signOff();
        leaveWorkflow();
    }

    void signOff() {
        workflow.click("Sign Off Selected Document");
        sees("Are you sure you wish to Approve", "Yes");
        giveReason("Seen");
    }

    /// The last signature, of a note that comes up when its signer logs on.
    void approve() {
        openWhatWaits();
        signOff();
        sees("Documents Issued as part of Workflow Approval (1) of ( 1)");
        leaveWorkflow();
    }

    /// The selected document.
    void send(const QString& recipient) {
        desk.choose("Mail", "Send Document");
        centre.click("Add currently selected document");
        centre.fill("To", recipient);
        centre.click("Send Mail/Transmittal");
        sees("Transmittal/Email Saved");
        const Window distribution = window("Vellumark - Auto Distribution");
        distribution.click("Send Messages");
        distribution.click("Leave Automated Distribution");
        leaveCentre();
    }

    void leave(const QString& question = "Are you sure you wish to leave") {
        desk.choose("Desktop", "Exit");
        sees(question, "Yes");
        ends();
    }

    const Window login = window("Vellumark Login"), checkIn = window("Vellumark - Drawing Check-In");
    const Window desk;

protected:
    static void typeInto(const Window& window, const QString& sheet, const QString& label,
                         const QString& value) {
        window.click(sheet, label);
        window.type(value);
        window.press("Return");
    }
    static void pickIn(const Window& window, const QString& sheet, const QString& label,
                       const QString& entry) {
        window.click(sheet, label);
        window.click(entry);
    }
    void giveReason(const QString& text) {
        const Window question = window("Vellumark");
        question.type(text);
        question.click("OK");
    }
    void openWhatWaits() {
        workflow.click("Search Results", workflow.column("Search Results", "ID").value(0));
        workflow.press("Return");
    }
    void close(const Window& window, const QString& button) {
        window.click(button);
        desk.waitUntilFree();
    }
    void leaveCentre() { close(centre, "Leave Communications Centre"); }
    void leaveWorkflow() { close(workflow, "Leave Workflow"); }

    const Window centre = window("Vellumark Communications Center"),
                 workflow = window("Vellumark - Workflow");
};
