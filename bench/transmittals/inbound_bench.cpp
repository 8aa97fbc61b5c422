#include <QElapsedTimer>
#include <QFile>

#include "bench.h"
#include "config/settings.h"
#include "platform/files/files.h"
#include "support/data_set.h"
#include "transmittals/inbound/delivery.h"

namespace {

/// Milliseconds for receiving a folder of that many files, every second one with a side file.
double stageAndCheck(int count) {
    TestDataSet data;
    LoadDataFields();
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired &= field.FieldName != u"DRGTYPE";
    files::createFolder("C:\\In");
    const auto write = [folder = files::native("C:\\In")](const QString& name, const QByteArray& content) {
        QFile file(folder + '/' + name);
        if (!file.open(QFile::WriteOnly) || file.write(content) < 0) throw std::runtime_error("no file");
    };
    QStringList paths;
    for (int n = 0; n < count; ++n) {
        const QString base = QString("IN-%1_01_A").arg(10'000 + n);
        write(base + ".PDF", "drawing");
        if (n % 2) write(base + ".V_I", "Vellumark Title File\r\nTITLE\r\nPump house\r\n");
        paths += "C:\\In\\" + base + ".PDF";
    }
    Delivery delivery;
    if (!delivery.fnCreateInboundTransmittal("Contractor")) throw std::runtime_error("no transmittal");
    delivery.SetTransInValue("PROJECT", "BRIDGE");

    QElapsedTimer timer;
    timer.start();
    delivery.receive(paths);
    const auto took = double(timer.nsecsElapsed()) / 1e6;
    if (std::ranges::count(delivery.rows(), true, &ImportFileRecord::COMPLIANT) != count)
        throw std::runtime_error("a file did not pass the check");
    return took;
}

}  // namespace

BENCH("Staging and checking 2,000 files, against 200", 12) {
    return stageAndCheck(2000) / stageAndCheck(200);
}
