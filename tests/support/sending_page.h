#pragma once

#include "transmittals/send/outgoing.h"

/// An outbound page that only notes what the send does to it.
struct NotingPage : SendingPage {
    void showTransId(const QString& drawn) override { id = drawn; }
    bool saveForSending() override {
        ++saves;
        return canSave;
    }
    void subSetActioned(const DocKey& document) override { sent += document.DWGNO; }
    [[nodiscard]] bool allEntriesActioned() const override { return sent.size() == entries; }
    void tickActioned() override { actioned = true; }

    int entries = 0, saves = 0;
    bool canSave = true, actioned = false;
    QString id;
    QSet<QString> sent;
};
