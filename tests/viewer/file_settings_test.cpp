#include "viewer/file_settings.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "platform/xml/xml.h"
#include "support/data_set.h"
#include "support/printing.h"

namespace {

using Values = clsRxViewSettings::Values;

class FileSettingsTest : public testing::Test {
protected:
    FileSettingsTest() { files::createFolder("C:\\Docs"); }
    static Values read(const QString& file) {
        clsRxViewSettings settings(file);
        settings.Read();
        return settings.values;
    }
    static void save(const QString& file, const Values& values) {
        clsRxViewSettings settings(file);
        settings.Read();
        settings.values = values;
        if (!files::exists(file)) files::write(file, "shown");
        settings.Save();
    }
    TestDataSet data;
};

}  // namespace

TEST_F(FileSettingsTest, AreSharedByFilesOfOneName) {
    const Values values{"m", "a <rod>", 270, 1, 3, 1, 2.5e-7, 49.75, "", "2=49.75"};
    save("C:\\Docs\\Plan.dwg", values);
    EXPECT_EQ(read("C:\\Docs\\Plan.tif"), values);
    EXPECT_EQ(clsRxViewSettings("C:\\Docs\\Plan.dwg").SettingsFileName(), "C:\\Docs\\PLAN.XML");

    QStringList elements;
    const QDomDocument file = xml::load("C:\\Docs\\PLAN.XML");
    for (auto one = file.documentElement().firstChildElement(); !one.isNull(); one = one.nextSiblingElement())
        elements += one.tagName() + ':' + one.attribute("Field_TYPE");
    EXPECT_EQ(elements.join(' '),
              "Version:INTEGER MeasureUnit:STRING CustomUnitName:STRING Rotation:LONG MeasurePrecision:LONG "
              "MeasureType:LONG MeasureUseFileDPI:LONG MeasureResolution:DOUBLE Calibration:DOUBLE "
              "CalibratedFile:STRING CalibratedPages:STRING");
}

TEST_F(FileSettingsTest, AreNotLeftWhereTheFileHasGone) {
    clsRxViewSettings("C:\\Docs\\Plan.dwg").Save();
    EXPECT_FALSE(files::exists("C:\\Docs\\PLAN.XML"));
}

TEST_F(FileSettingsTest, NeverReplaceADocument) {
    const QByteArray large = "<!--" + QByteArray(1 << 20, ' ') + "--><Vellumark_Viewer_Settings/>";
    for (const QByteArray& content :
         {QByteArray("<Invoice>12</Invoice>"), QByteArray("no XML at all"), QByteArray(), large})
        for (const char* shown : {"C:\\Docs\\Plan.pdf", "C:\\Docs\\Plan.xml"}) {
            files::write("C:\\Docs\\Plan.xml", content);
            save(shown, {.Rotation = 90});
            EXPECT_EQ(files::read("C:\\Docs\\Plan.xml"), content);
            EXPECT_EQ(read(shown).Rotation, 90);
            files::remove(glb_strCentralPath + "\\ViewSet\\PLAN.XML");
        }
}

TEST_F(FileSettingsTest, KeepTheDefaultsForWhatIsDamaged) {
    const std::pair<QByteArray, Values> cases[] = {
        {"<Rotation>90</Rota", {}},
        {"<Calibration>12,5</Calibration><Rotation>1e99</Rotation></Vellumark_Viewer_Settings>",
         {.Calibration = 12.5}},
    };
    for (const auto& [content, expected] : cases) {
        files::write("C:\\Docs\\PLAN.XML", "<Vellumark_Viewer_Settings>" + content);
        EXPECT_EQ(read("C:\\Docs\\Plan.pdf"), expected) << content.constData();
        save("C:\\Docs\\Plan.pdf", {.Rotation = 180});
        EXPECT_EQ(read("C:\\Docs\\Plan.pdf"), Values{.Rotation = 180});
    }
    EXPECT_TRUE(files::read(glb_strCentralPath + "\\ErrorLog.txt").contains("clsRxViewSettings.Read"));
}

TEST_F(FileSettingsTest, OneWindowDoesNotUndoAnother) {
    clsRxViewSettings turned("C:\\Docs\\Plan.pdf");
    turned.Read();
    save("C:\\Docs\\Plan.pdf", {.Calibration = 50});
    turned.values.Rotation = 90;
    turned.Save();
    EXPECT_EQ(read("C:\\Docs\\Plan.pdf"), (Values{.Rotation = 90, .Calibration = 50}));
}

/// A new plot of a drawing may have another scale.
TEST_F(FileSettingsTest, ACalibrationHoldsForTheFileThatWasCalibrated) {
    const QString file = "C:\\Docs\\Plan.pdf", settings = "C:\\Docs\\PLAN.XML";
    constexpr int calibrated = clsRxViewSettings::calibrated, outdated = clsRxViewSettings::outdated;
    const auto calibrate = [&] {
        Values values = read(file);
        values.MeasureType = calibrated;
        values.Calibration = 50;
        save(file, values);
    };
    const auto setDate = [](const QString& path, int hours) {
        QFile changed(files::native(path));
        ASSERT_TRUE(changed.open(QFile::ReadWrite));
        ASSERT_TRUE(changed.setFileTime(QDateTime::currentDateTime().addSecs(hours * 3600),
                                        QFile::FileModificationTime));
    };
    files::write(file, "1:50");
    calibrate();
    EXPECT_EQ(read(file).MeasureType, calibrated);
    setDate(file, -1);
    EXPECT_EQ(read(file).MeasureType, outdated);
    save(file, [&] {
        Values turned = read(file);
        turned.Rotation = 90;
        return turned;
    }());
    EXPECT_EQ(read(file).MeasureType, outdated) << "though something else was stored";
    calibrate();
    EXPECT_EQ(read(file).MeasureType, calibrated) << "with the same figure";

    // Earlier versions didn't keep what was calibrated.
    const QByteArray content = files::read(settings);
    const qsizetype from = content.indexOf("<CalibratedFile"), to = content.indexOf("</CalibratedFile>") + 17;
    ASSERT_GT(from, 0);
    files::write(settings, QByteArray(content).remove(from, to - from));
    EXPECT_EQ(read(file).MeasureType, calibrated);
    setDate(file, 1);
    EXPECT_EQ(read(file).MeasureType, outdated);
}
