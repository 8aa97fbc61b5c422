#include "foundation/logs.h"

#include "foundation/machine.h"
#include "foundation/state.h"
#include "platform/clock/clock.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"

namespace {

void writeLine(QStringList entries) {
    const QString folder = glb_strCentralPath.trimmed();
    if (folder.isEmpty() || values::same(folder, u"C:")) return;
    // One line an entry, whatever the texts hold.
    for (QString& entry : entries) entry.replace("\r\n", " ").replace('\n', ' ').replace('\r', ' ');
    try {
        files::appendLine(folder + "\\ErrorLog.txt", "'" + entries.join("','") + "'");
    } catch (const Failure&) {
        // Nobody is helped by an error about an error.
    }
}

QStringList begun(const QString& routine, const QString& text) {
    return {values::format(clocks::now(), u"dd/mm/yy hh:nn:ss"), fnComputerName(), routine, text};
}

}  // namespace

void WriteErrorLog(const QString& routine, const Failure& failure, const QString& text) {
    writeLine(begun(routine, text) + QStringList{QString::number(failure.number()), failure.description()});
}

void WriteErrorLog(const QString& routine, const QString& text) {
    writeLine(begun(routine, text) + QStringList{"0", "Not an error"});
}

void WriteSQLLog(const QString& source, const QString& statement, const QString& alias) {
    files::appendLine(glb_strCentralPath.trimmed() + "\\SQL-Log.txt", source + "," + alias + "," + statement);
}
