#pragma once

#include <gtest/gtest.h>

#include <QTimer>
#include <functional>

#include "platform/windows/form.h"

/// Does something in the window of that name once it is up; for windows that the code under test waits for.
template <typename Act>
void whenOpen(const char* name, Act act) {
    QTimer::singleShot(std::chrono::milliseconds(20), [=] {
        Form* form = Form::find(name);
        ASSERT_NE(form, nullptr) << name;
        act(*form);
    });
}

/// The same for a window that opens only later, such as after a program has run. Waits as long as its owner
/// lives.
inline void onceOpen(QObject& owner, const char* name, const std::function<void(Form&)>& act) {
    auto* timer = new QTimer(&owner);
    QObject::connect(timer, &QTimer::timeout, timer, [=] {
        Form* form = Form::find(name);
        if (!form || !form->isVisible()) return;
        timer->stop();
        act(*form);
    });
    timer->start(10);
}
