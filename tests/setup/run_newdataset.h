#pragma once

#include <QCoreApplication>
#include <QProcess>

#include "newdataset/data_set.h"

inline QString newDataSetProgram() {
    return QCoreApplication::applicationDirPath() + "/../setup/newdataset/newdataset";
}

/// Runs the program that makes data sets. Gives why it failed, nothing when it didn't.
inline QString run(const QStringList& arguments, const QByteArray& typed = {}, QString* told = nullptr) {
    QProcess program;
    program.start(newDataSetProgram(), arguments);
    program.write(typed);
    program.closeWriteChannel();
    program.waitForFinished(100'000);
    if (told) *told = QString::fromUtf8(program.readAllStandardOutput());
    return program.exitCode() == 0 ? QString() : QString::fromUtf8(program.readAllStandardError());
}

inline int count(Databases& databases, const QString& alias, const QString& statement) {
    return databases.connection(alias).value(statement).toInt();
}
