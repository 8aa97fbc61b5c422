#pragma once

#include "transmittals/send/outgoing.h"

/// An outbound page that only notes what the send does to it.
struct NotingPage : SendingPage {
    void showTransId(const QString& drawn) override { id = drawn; }
    bool saveForSending() override {
        ++saves;
        return canSave;
    }
    void enterSent(const SendResult& result) override {
        for (const DocKey& document : result.documents) sent += document.DWGNO;
        reachedEverybody = result.reachedEverybody;
        to = result.to;
    }

    int saves = 0;
    bool canSave = true, reachedEverybody = false;
    QString id, to;
    QSet<QString> sent;
};
