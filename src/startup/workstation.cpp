#include "startup/workstation.h"

#include <QCoreApplication>

#include "foundation/file_helpers.h"
#include "foundation/machine.h"
#include "foundation/report.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "startup/databases.h"
#include "startup/state.h"

namespace {

QString localFile(const QString& name) {
    return glb_strLocalPath.trimmed() + "\\" + name;
}

QString centralFile(const QString& name) {
    return glb_strCentralPath.trimmed() + "\\" + name;
}

QString kindOf(const QString& word) {
    if (word == "ADO-ACCESS" || word == "ADOACCESS") return "ADOACCESS";
    if (word == "ADO-SQL" || word == "ADO-SQLSERVER") return "ADOSQL";
    return "ACCESS";
}

LocalCfg readLocalCfg(const QString& file) {
    files::ValueReader reader(file);
    const auto more = [&reader] { return reader.atEnd() ? QString() : reader.next(); };
    LocalCfg config{reader.next(), reader.next(), reader.next(), reader.next(), more(), more(), more()};
    config.productType = config.productType.section(';', 0, 0);
    return config;
}

/// The kind of database must be one that the program knows; anything else is for the person to put right.
void requireKnownKind() {
    if (glb_strDbKind != "ACCESS") return;
    ask::message(
        "This version only supports ADO Connections\r\n"
        "Set your Database and Provider in Local Configuration",
        ask::Icon::Critical);
    throw EndProgram();
}

void requireFile(const QString& file) {
    QString reason;
    if (fnFileExists(file, &reason)) return;
    // One that can't be looked at just now holds where this workstation's office is.
    if (reason.isEmpty()) CreateDefaultLocalCfg();
    if (fnFileExists(file, &reason)) return;
    ask::message("Configuration File " + file + " Missing\r\n" + reason, ask::Icon::Exclamation,
                 "Warning !!!!");
    throw EndProgram();
}

void readConfig() {
    const QString file = localCfgFile();
    requireFile(file);
    const LocalCfg config = readLocalCfg(file);
    glb_strProgPath = files::system(QCoreApplication::applicationDirPath());
    glb_strLocalPath = config.local;
    glb_strCentralPath = config.central;
    glb_strDataPath = config.data;
    glb_strEdition = config.productType;
    glb_strTempPath = config.temp;
    glb_strDbKind = kindOf(config.databaseKind);

    const auto disc = FindCdromDrive();
    glb_strRemDrive = disc ? disc->letter : "A:";
    requireKnownKind();
    OpenDatabases();

    glb_blnPlinth = fnFileExists(centralFile("PLINTH.DAT"));
    ReadScreenLayout();
    ReadTreeRootDrive();
    glb_blnShowBanner = !fnFileExists(localFile("NOBAN.DAT"));
    glb_blnSolidEdge = fnFileExists(localFile("SolidEdge.DAT"));
}

}  // namespace

void ReadWorkstationConfig() {
    try {
        readConfig();
    } catch (const Failure& failure) {
        ask::message(
            "Unable to locate central server files (probably not logged in)\r\n" + failure.description(),
            ask::Icon::Critical, "Vellumark Error");
        throw EndProgram();
    }
}

QString localCfgFile() {
    const QString disk = qEnvironmentVariable("FOLDISK");
    return (disk.isEmpty() ? "C:" : disk) + "\\FOLPATW" + qEnvironmentVariable("FOLNUM") + ".CFG";
}

void CreateDefaultLocalCfg() {
    const QString program = files::system(QCoreApplication::applicationDirPath());
    SaveLocalCfg({program, program + "\\Central", program + "\\Central\\data", "VELLUMARK",
                  program + "\\TEMP", "D:", "ADO-ACCESS"});
}

void SaveLocalCfg(const LocalCfg& config) {
    QStringList lines = {config.local, config.central,        config.data,        config.productType,
                         config.temp,  config.removableDrive, config.databaseKind};
    // A comma would end the value when it is read again.
    for (QString& line : lines)
        if (line.contains(',')) line = '"' + line + '"';
    const own_settings::Writing own;
    files::writeLines(localCfgFile(), lines);
}

void ReadTreeRootDrive() {
    const QString file = centralFile("TREEDIR.DAT");
    glb_strTreeRootDrive = glb_strCentralPath.trimmed().left(2);
    // Nobody must be kept from his work by a file that somebody has damaged or keeps to himself.
    quietly([&] {
        QString reason;
        if (!fnFileExists(file, &reason) && reason.isEmpty()) files::writeLines(file, {glb_strTreeRootDrive});
        glb_strTreeRootDrive = files::readLines(file).value(0);
    });
}

void WriteUserFile() {
    quietly([] { files::writeLines(localFile("CUSER.DAT"), {glb_strUserName.trimmed().toUpper()}); });
}

QString ReadCurrentUserFile() {
    QString name;
    quietly([&] { name = files::ValueReader(localFile("CUSER.DAT")).next().trimmed().toUpper(); });
    return name;
}

void RemoveCurrentUserFile() {
    fnDeleteFile(localFile("CUSER.DAT"));
}

void WriteLastUserFile() {
    quietly([] { files::writeLines(localFile("LASTUSER.DAT"), {glb_strUserName.trimmed()}); });
}

QString ReadImageRefineSetting() {
    const QString file = localFile("VIEWSETTINGS.INI"), tag = "[IMAGEREFINE]";
    QString value;
    if (!fnFileExists(file)) return value;
    for (const QString& line : files::readLines(file)) {
        const QString setting = line.trimmed();
        if (!setting.startsWith('*') && setting.contains(tag)) value = setting.mid(tag.size() + 1);
    }
    return value;
}
