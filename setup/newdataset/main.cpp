#include <QCommandLineParser>
#include <QCoreApplication>
#include <cstdio>

#include "newdataset/data_set.h"
#include "newdataset/password_prompt.h"
#include "platform/values/failure.h"

namespace {

void make(const QCommandLineParser& options) {
    const QString folder = options.value("folder");
    const DataSet set = DataSet::in(folder, options.value("name"));
    const QString password = askPassword("Password for the user MANAGER: ");
    createFolders(set);
    Databases databases(set);
    databases.create();
    fillStart(databases);
    addManager(databases, password);
    offerDataSet(databases, set);
    chooseDataSet(set, folder.left(2));
}

}  // namespace

int main(int argc, char** argv) {
    QCoreApplication program(argc, argv);
    QCoreApplication::setApplicationVersion(VELLUMARK_VERSION);
    QCommandLineParser options;
    options.setApplicationDescription("Makes a data set and lets this workstation work with it.");
    options.addHelpOption();
    options.addVersionOption();
    options.addOptions({{"folder", "Where it goes.", "folder", "C:\\Vellumark"},
                        {"name", "What the log-on window calls it.", "name", "Documents"}});
    options.process(program);
    try {
        make(options);
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(failure.description()));
        return 1;
    }
    return 0;
}
