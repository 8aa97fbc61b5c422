#pragma once

#include <QString>

class LogOnWindow;

/// What the start needs of the rooms above this one. The front door fills in those that there are; what only
/// prepares for a room that isn't there does nothing, and what a person asked for is told to be missing.

/// The desktop window.
class Desktop {
public:
    virtual ~Desktop() = default;
    /// Brings the window up and returns. A building-control reference shows its documents.
    virtual void show(const QString& reference) = 0;
    [[nodiscard]] virtual bool isOpen() const = 0;
};

/// The drawing viewer's preferences.
class ViewerPreferences {
public:
    virtual ~ViewerPreferences() = default;
    virtual void ReadFromRegistry() = 0;
    virtual void SaveToRegistry() = 0;

    int SnapTypeTolerance = 0;
    int PrintPortion = 0;
};

/// Electronic submissions and the mail that goes with them.
class Submissions {
public:
    virtual ~Submissions() = default;
    virtual void LoadGeneralSettings() = 0;
    virtual void LoadMailClientSettings() = 0;
    virtual void CreatePublishTagTable(const QString& name) = 0;
};

struct Rooms {
    LogOnWindow& logOn;
    Desktop* desktop = nullptr;
    ViewerPreferences* viewer = nullptr;
    Submissions* submissions = nullptr;
};
