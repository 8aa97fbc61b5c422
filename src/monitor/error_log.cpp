#include "monitor/error_log.h"

#include <QCoreApplication>
#include <QLocale>

#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"

ErrorTexts ErrorTexts::of(const Failure& failure, const QString& procedure) {
    const QDateTime now = clocks::now();
    const QLocale system = QLocale::system();
    return {system.toString(now.date(), QLocale::ShortFormat),
            system.toString(now.time(), QLocale::ShortFormat), QString::number(failure.number()),
            failure.description(), procedure};
}

bool CErrorLog::WriteError(const ErrorTexts& error) const {
    const QStringList lines = {"Error Date =" + error.date,
                               "Error Time =" + error.time,
                               "Error Value =" + error.value,
                               "Error Description =" + error.description,
                               "Error Procedure =" + error.procedure,
                               {},
                               {}};
    try {
        files::append(LogFilePath(), files::toWindows1252(lines.join("\r\n")));
        return true;
    } catch (const Failure&) {
        return false;
    }
}

bool CErrorLog::Delete() const {
    try {
        files::remove(LogFilePath());
        return true;
    } catch (const Failure&) {
        return false;
    }
}

QString CErrorLog::LogFilePath() const {
    const QString folder = QCoreApplication::applicationDirPath();
    return folder.isEmpty() ? QString() : files::system(folder) + "\\Error.log";
}

void LogRoutineError(const QString& procedure, const Failure& failure) {
    CErrorLog().WriteError(ErrorTexts::of(failure, procedure));
}

qint32 CentreCoordinate(qint32 container, qint32 item, bool clip) {
    if (clip && item > container) return 0;
    try {
        return values::toInt32(values::toInt32(double(container) - item) / 2.0);
    } catch (const Failure& failure) {
        LogRoutineError("GeneralRoutinesCentreCoordinate", failure);
        return 0;
    }
}
