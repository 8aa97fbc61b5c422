#pragma once

#include "transmittals/send/outgoing.h"

/// An outbound page that only notes what the send does to it.
struct NotingPage : SendingPage {
    void showTransId(const QString& drawn) override { id = drawn; }
    bool saveForSending() override {
        ++saves;
        return canSave;
    }
    void enterSent(const QList<DocKey>& documents, bool everybody) override {
        for (const DocKey& document : documents) sent += document.DWGNO;
        reachedEverybody = everybody;
    }

    int saves = 0;
    bool canSave = true, reachedEverybody = false;
    QString id;
    QSet<QString> sent;
};
