#include <QCommandLineParser>
#include <QGuiApplication>
#include <cstdio>

#include "newdataset/data_set.h"
#include "newdataset/drawing/central_files.h"
#include "newdataset/password_prompt.h"
#include "newdataset/sample/sample.h"
#include "platform/values/failure.h"

namespace {

void make(const DataSet& set, const QString& password, const std::function<void(Databases&)>& fill) {
    createFolders(set);
    Databases databases(set);
    databases.create();
    fillStart(databases);
    addManager(databases, password);
    writeCentralFiles(set);
    fill(databases);
}

void run(const QCommandLineParser& options) {
    const QString folder = options.value("folder");
    const bool sample = options.isSet("sample");
    DataSet set = DataSet::in(folder, options.value("name"));
    if (!sample) {
        const QString password = askPassword("Password for the user MANAGER: ");
        make(set, password, [&](Databases& databases) { offerDataSet(databases, set); });
    } else {
        set.name = "Hollin & Marsh";
        make(set, "sample", [&](Databases& databases) {
            offerDataSet(databases, set);
            fillSample(databases, set);
        });
    }
    chooseDataSet(set, folder.left(2));
}

}  // namespace

int main(int argc, char** argv) {
    // It draws, but shows nothing.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication program(argc, argv);
    QCoreApplication::setApplicationVersion(VELLUMARK_VERSION);
    QCommandLineParser options;
    options.setApplicationDescription("Makes a data set and lets this workstation work with it.");
    options.addHelpOption();
    options.addVersionOption();
    options.addOptions({{"folder", "Where it goes.", "folder", "C:\\Vellumark"},
                        {"name", "What the log-on window calls it.", "name", "Documents"},
                        {"sample", "Fills it with an office's documents, for people to try."}});
    options.process(program);
    try {
        run(options);
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(failure.description()));
        return 1;
    }
    return 0;
}
