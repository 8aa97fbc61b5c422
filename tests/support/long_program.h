#pragma once

#include <QCoreApplication>

#include "platform/programs/program.h"

/// A program that takes 20 seconds, unless the test's own process ends before.
inline programs::Command longProgram() {
    const QString test = QString::number(QCoreApplication::applicationPid());
    return {"timeout", {"20", "tail", "--pid", test, "-s", "0.02", "-f", "/dev/null"}};
}
