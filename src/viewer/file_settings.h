#pragma once

#include <QString>

/// How a file is turned and measured, kept in a small XML file beside it. Files that differ only in their
/// extension share one. Failures go to the error log and nowhere else.
class clsRxViewSettings {
public:
    /// Values of MeasureType.
    static constexpr int byFile = 2, calibrated = 3;
    /// The same as byFile, since the file that was calibrated has changed. It is never stored.
    static constexpr int outdated = -1;

    struct Values {
        QString MeasureUnit{}, CustomUnitName = "meter";
        int Rotation = 0, MeasurePrecision = 4, MeasureType = byFile, MeasureUseFileDPI = 0;
        double MeasureResolution = 0.0001;
        /// Once calibrated: true millimetres for each millimetre that the file says or, where it says no
        /// size, for each of its units.
        double Calibration = 0.0001;
        QString CalibratedFile{};  ///< its size and date; empty if it was calibrated by an earlier version
        /// Each page that is calibrated with its own Calibration, "1=100 3=50"; empty if an earlier version
        /// has calibrated them all at once.
        QString CalibratedPages{};
        bool operator==(const Values&) const = default;
    } values;

    enum class Of { Document, FileFromOutside };
    /// For the file that is shown. Those of XML documents and of files on removable drives lie in the central
    /// folder ViewSet, and so they do where another file has their name. What lies beside a file from outside
    /// is its sender's: nobody's plan is measured by that.
    explicit clsRxViewSettings(const QString& ViewFileName = {}, Of of = Of::Document)
        : m_viewFile(ViewFileName), m_of(of) {}
    /// Empty without a file to show.
    [[nodiscard]] QString SettingsFileName() const;

    /// What is missing or damaged leaves the values that are here.
    void Read();
    /// Writes what has changed here since it was read, or a first file. So a window in which nothing was done
    /// doesn't undo what was done in another.
    void Save();

private:
    [[nodiscard]] bool isOutdated(const QString& path) const;

    QString m_viewFile;
    Of m_of;
    QString m_shown;  ///< size and date of the file when it was read
    Values m_stored;
};

/// Whether a file holds such settings. Whoever looks at a document may leave them beside it.
[[nodiscard]] bool isViewerSettings(const QString& path);
