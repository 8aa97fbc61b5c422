// Files that a stranger has damaged, or made to do harm. Each reader gets samples of its format with values
// exchanged, cut out and repeated. It may refuse them, but not end the program, nor take long.

#include <gtest/gtest.h>

#include <ctime>
#include <random>

#include "foundation/paths.h"
#include "foundation/user.h"
#include "parts/side_files.h"
#include "platform/drawing/formats.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "register/read.h"
#include "register/references.h"
#include "support/data_set.h"
#include "support/scripted_person.h"
#include "transmittals/inbound/delivery.h"
#include "viewer/markups.h"
#include "viewer/measuring.h"

namespace {

DocRecord document() {
    return findDocument("BR-300-A", "01", "MAIN").value();
}

bool show(const QString& path) {
    const QString file = files::native(path);
    const auto opened = drawing::formatOf(file, GetExtension(path))->open(file, {});
    QImage picture(90, 60, QImage::Format_RGB32);
    opened->draw(0, {{}, opened->page(0).size}, {}, picture, {});
    return true;
}

bool receive(const QString& path) {
    files::write(RemoveExtension(path) + ".PDF", "%PDF-1.4");
    Delivery delivery;
    (void)delivery.fnCreateInboundTransmittal("Stranger");
    delivery.receive({RemoveExtension(path) + ".PDF"});
    return delivery.SelectInXmitDocRow(0) && delivery.selected()->record.DWGNO == "A-1-B";
}

bool measure(const QString& path) {
    clsRxViewSettings settings(RemoveExtension(path) + ".PDF");
    settings.Read();
    const Ruler ruler({.size = {595, 842}}, 0, settings.values);
    return ruler.text(ruler.length({{0, 0}, {9, 9}})).endsWith(" m") && ruler.basis() == "Calibrated, 1:100";
}

/// What lies beside a document, or is one. The reader gets its path, and says whether it has taken what the
/// sample says.
const struct {
    const char* extension;
    QByteArray sample;
    bool (*read)(const QString& path);
} readers[] = {
    {".V_I",
     "Title File\nDWGNO\nA-1-B\nTITLE\nPlan\nREV\n2\nDATE\n01-02-2026\nPARTNO\nP-1\nSHEETNO\n01\nREVD\nB\n"
     "ISSUE\nISSUED\n",
     receive},
    {".PLO", "1,BOLT,4\n2,\"NUT, M8\",3\n,ROD,1\n",
     [](const QString&) { return ExtractPloPartsList(document())->size() == 3; }},
    {".MPF", "\n\n\n\n1\t4\tBOLT\t\n2\t3\tNUT\t\n",
     [](const QString&) { return ExtractMpfPartsList(document())->size() == 2; }},
    {".RFA", "BR-100-B,01,MAIN\nSITE PLAN,02\nC:\\X\\Y.DWG\n",
     [](const QString&) {
         return ImportRfaReferences(document()) && ReturnRefs(GetDocKey(document())).size() == 3;
     }},
    {".XML",
     "<Vellumark_Viewer_Settings>\n<MeasureUnit>\nm</MeasureUnit><MeasurePrecision>\n4</MeasurePrecision>"
     "<MeasureType>\n3</MeasureType><Calibration>\n2</Calibration><CalibratedPages>\n1=100 3=50"
     "</CalibratedPages></Vellumark_Viewer_Settings>",
     measure},
    {".002",
     "VELLUMARK MARKUPS 1\n{\"author\":\"A\",\"colour\":\"#008000\",\"drawn\":\"2026-03-02T09:30:00Z\","
     "\"from\":[120,80],\"to\":[200,120],\"id\":\"a\",\"layer\":0,\"page\":1,\"shape\":\"cloud\",\"width\":1}"
     "\n"
     "END\n",
     [](const QString& path) { return otherMarkups(RemoveExtension(path) + ".PDF").markups.size() == 1; }},
    {".EML",
     "From: =?utf-8?Q?Gr=C3=BC=C3=9Fe?= <a@b.example>\nSubject: Plan\nContent-Type: multipart/mixed; "
     "boundary=x\n"
     "\n--x\nContent-Type: text/html; charset=gb2312\n\n<p>a<br>b<table><tr><td>c\n&uuml;<!-- c -->\n--x\n"
     "Content-Disposition: attachment; filename*0*=utf-8''Gr%C3%BC; filename*1=x.pdf\n\nAAAA\n--x--\n",
     show},
    // Packed in a way whose library ends the program when the packed data claim to be 100,000 dots wide.
    {".TIF",
     QByteArray::fromHex("49492a002600000000000100000186a0000249f0000249f0000000080000000000000000ff02"
                         "0a000001040001000000e80300000101040001000000e8030000020103000100000001000000"
                         "0301030001000000658700000601030001000000000000001101040001000000080000001501"
                         "030001000000010000001601040001000000e803000017010400010000001e00000053010300"
                         "010000000200000000000000"),
     show},
};

void spoil(QByteArray& content, std::mt19937& dice) {
    const auto pick = [&](qsizetype below) {
        return qsizetype(dice() % quint32(std::max<qsizetype>(below, 1)));
    };
    static const QByteArray strange[] = {"",
                                         "-1",
                                         "1e300",
                                         "nan",
                                         "99999999999",
                                         "\"",
                                         "\t,",
                                         "\xff",
                                         QByteArray(1, '\0'),
                                         QByteArray(60'000, 'x'),
                                         "e" + QByteArray("\xCC\x81").repeated(20'000)};
    QList<QByteArray> lines = content.split('\n');
    const qsizetype at = pick(lines.size()), other = pick(lines.size());
    switch (pick(5)) {
        case 0:
            lines[at] = strange[pick(std::size(strange))];
            break;
        case 1:
            lines[at].insert(pick(lines[at].size()), strange[pick(std::size(strange))]);
            break;
        case 2:
            lines.insert(other, pick(8) == 0 ? 10'000 : 1, lines[at]);
            break;
        case 3:
            lines.remove(at, std::min<qsizetype>(1 + pick(3), lines.size() - at));
            break;
        default:
            if (!lines[at].isEmpty()) lines[at][pick(lines[at].size())] = char(pick(256));
    }
    content = lines.join('\n');
}

}  // namespace

TEST(HostileFiles, EndNothingAndTakeNoTime) {
    const TestDataSet data;
    glb_blnSecViewMarkup = true;
    glb_strRedlineExt = "001";
    std::mt19937 dice(5);
    for (const auto& reader : readers)
        for (int round = 0; round < 60; ++round) {
            ScriptedPerson person;
            QByteArray content = reader.sample;
            for (int changes = round % 5; changes > 0; --changes) spoil(content, dice);
            const QString path = document().FILEDESC.trimmed() + reader.extension;
            files::write(path, content);
            const std::clock_t start = std::clock();  // of this program alone
            try {
                const bool isTaken = reader.read(path);
                EXPECT_TRUE(isTaken || round % 5 > 0) << reader.extension;
            } catch (const Failure& failure) {
                EXPECT_FALSE(failure.description().isEmpty());
            }
            EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC) << reader.extension << ", round " << round;
        }
}
