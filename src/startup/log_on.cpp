#include "startup/log_on.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QUuid>

#include "config/state.h"
#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/machine.h"
#include "foundation/passwords.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "startup/data_sets.h"
#include "startup/state.h"

namespace {

LogOn outcome(LogOnWindow::End end) {
    if (end == LogOnWindow::End::Left) throw EndProgram();
    return end == LogOnWindow::End::OtherDataSet ? LogOn::OtherDataSet : LogOn::Done;
}

LogOn logOnByAccount(LogOnWindow& window, const QString& user) {
    glb_strWinLogin = accountName();
    const AccountOwner owner = FindWindowsLoginUser(glb_strWinLogin);
    if (owner.name.isEmpty()) {
        ask::message("Vellumark has no matching Windows(TM) user for: " + glb_strWinLogin +
                         "\r\nPlease contact you system administrator to resolve this problem",
                     ask::Icon::Critical, "Vellumark - Security");
        return LogOn::Refused;
    }
    LogOn result = LogOn::Done;
    if (glb_strSwitch.isEmpty()) result = outcome(window.ask(user.isEmpty() ? owner.name : user, {}));
    glb_strUserName = owner.name;
    return result;
}

QString openedId;          ///< of the data set; empty when it can't keep one
QStringList openedPlaces;  ///< where its folders really were then

QString realPlace(const QString& folder) {
    const QString path = files::native(folder.trimmed()), real = QFileInfo(path).canonicalFilePath();
    return real.isEmpty() ? path : real;
}

QString storedId() {
    const database::Column column{"DataSetId", database::Type::Text, 40};
    fnDoesFieldExist("MAIN", "SERVERSETTINGS", column, true);
    const BorrowedTable settings("SERVERSETTINGS", "CRVDB");
    const auto read = [&] {
        return fnSafeTrim(settings->value("SELECT [DataSetId] FROM " + settings.quoted()).toString());
    };
    if (QString id = read(); !id.isEmpty()) return id;
    // Of several first starts at a time one gives the id, and all take that.
    settings->execute(
        "UPDATE " + settings.quoted() + " SET [DataSetId] = ? WHERE [DataSetId] IS NULL OR [DataSetId] = ''",
        {QUuid::createUuid().toString(QUuid::WithoutBraces)});
    return read();
}

/// The id alone would not do: a copy of a data set has it, too, and a link can lead to either. A digest,
/// since a connection string may hold a password.
QString dataSetDigest() {
    const QStringList parts = openedPlaces + QStringList{openedId, singleDatabase() ? glb_strProvider : ""};
    return QString::fromLatin1(
        QCryptographicHash::hash(parts.join('\n').toUtf8(), QCryptographicHash::Sha256).toHex());
}

}  // namespace

void noteDataSet() {
    openedId.clear();
    openedPlaces = {realPlace(glb_strCentralPath), realPlace(glb_strDataPath)};
    quietly([] { openedId = storedId(); });
}

QString answerToOtherCopies(const QString& user) {
    return dataSetDigest() + ' ' + user;
}

QString userOfOtherCopy(const QString& answer) {
    return !openedId.isEmpty() && answer.section(' ', 0, 0) == dataSetDigest() ? answer.section(' ', 1)
                                                                               : QString();
}

LogOn LogOnUser(LogOnWindow& window, const QString& user, const QString& password,
                const QString& userOfRunningCopy) {
    if (glb_ServerSettings.WindowsLogin) return logOnByAccount(window, user);
    if (!glb_strSwitch.isEmpty() && !userOfRunningCopy.isEmpty()) {
        glb_strUserName = userOfRunningCopy;
        return LogOn::Done;
    }
    return outcome(window.ask(user, password));
}

AccountOwner FindWindowsLoginUser(const QString& account) {
    if (account.isEmpty()) return {};
    const BorrowedTable names("NAMESTBL");
    auto row = names->read("SELECT [NAME], [FULL NAME] FROM " + names.quoted() + " WHERE [WINDOWSLOGIN] = ?",
                           {account});
    if (!row.next()) return {};
    return {fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1))};
}

bool logOnWith(const QString& user, const QString& password) {
    const QString name = fnSafeTrim(user);
    if (name.isEmpty()) return false;
    // Groups and mere recipients have rows too, mostly without a password.
    const BorrowedTable names("NAMESTBL");
    auto row = names->read(
        "SELECT [PASSWORD],[NAME] FROM " + names.quoted() + " WHERE [NAME] = ? AND [USERTYPE] = 'VMUSER'",
        {name});
    if (!row.next() || fnSafeTrim(fnUnscramblePassword(fnSafeTrim(row.text(0)))) != fnSafeTrim(password))
        return false;
    glb_strUserName = fnSafeTrim(row.text(1));  // as the row has it, however it was typed
    return true;
}

bool moveToDataSet(const QString& name) {
    const QString chosen = fnSafeTrim(name);
    if (values::same(chosen, FindDataSet(glb_strCentralPath, glb_strDataPath, glb_strDbKind))) return false;
    const DataSetRecord dataSet = LoadDataset(chosen);
    if (!dataSet.error.isEmpty() || dataSet.DATAPATH.isEmpty()) return false;
    UseDataSet(dataSet);
    return true;
}

QString lastUser() {
    const QString file = glb_strLocalPath.trimmed() + "\\LASTUSER.DAT";
    return fnFileExists(file) ? files::readLines(file).value(0) : QString();
}
