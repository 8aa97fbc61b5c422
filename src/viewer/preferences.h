#pragma once

#include "startup/services.h"

/// The drawing view's preferences, which all programs of this user share: what a measuring pointer snaps to,
/// and how drawings are displayed and printed.
class clsRxPreferences : public ViewerPreferences {
public:
    int SnapTypeEnd = 0, SnapTypeCenter = 0, SnapTypeMiddle = 0, SnapTypeNearest = 0;
    int MonoDisplay = 0, FillPolygons = 0, ShowExtents = 0, SnappOn = 0;
    double SnapColour = 0;

    /// A value that isn't there, or can't be a preference, leaves the one that is here.
    void ReadFromRegistry() override;
    /// Stores what was changed here since it was read. What people set in the view meanwhile stays.
    void SaveToRegistry() override;

private:
    struct Preference;
    [[nodiscard]] QList<Preference> all();

    QList<double> m_stored;  ///< in the order of all()
};
