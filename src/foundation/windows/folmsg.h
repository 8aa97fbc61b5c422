#pragma once

#include "foundation/please_wait.h"

/// The please-wait window. It is there while a long operation has something to say.
class PleaseWaitForm : public PleaseWait {
public:
    void show(const QString& message, const QString& animation) override;
    void progress(int value, int maximum) override;
    void close() override;
    [[nodiscard]] bool stopWanted() override;

private:
    Provided<PleaseWait> m_provided{*this};
};
