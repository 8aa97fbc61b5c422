#pragma once

#include <gtest/gtest.h>

#include <QTimer>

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
