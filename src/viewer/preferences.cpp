#include "viewer/preferences.h"

#include <cmath>

#include "foundation/logs.h"
#include "platform/ask/ask.h"
#include "platform/settings/registry.h"
#include "platform/values/values.h"

namespace {

const QString program = QStringLiteral("HKEY_CURRENT_USER\\Software\\Rasterex\\RxViewX");
const QString preferences = program + "\\Preferences", print = program + "\\Print";

/// A number, also one that is written as a text.
double numberOf(const QVariant& value) {
    bool isNumber = false;
    const double number = value.toString().trimmed().toDouble(&isNumber);
    if (!isNumber || !std::isfinite(number)) throw Failure("Not a number: " + value.toString());
    return number;
}

}  // namespace

struct clsRxPreferences::Preference {
    QString key;
    QStringList names;  ///< it is read under the first and stored under all of them
    int* whole = nullptr;
    double* number = nullptr;

    [[nodiscard]] double value() const { return whole ? *whole : *number; }
    void set(double value) const {
        if (whole)
            *whole = values::toInt16(value);
        else
            *number = value;
    }
};

QList<clsRxPreferences::Preference> clsRxPreferences::all() {
    return {{preferences, {"SnapTypeEnd"}, &SnapTypeEnd},
            {preferences, {"SnapTypeCenter"}, &SnapTypeCenter},
            {preferences, {"SnapTypeNearest"}, &SnapTypeNearest},
            {preferences, {"FillPolygons"}, &FillPolygons},
            {preferences, {"MonoDisplay"}, &MonoDisplay},
            {preferences, {"ShowExtents"}, &ShowExtents},
            {preferences, {"SnappOn"}, &SnappOn},
            {preferences, {"SnapTypeMiddle"}, &SnapTypeMiddle},
            {preferences, {"SnapColor", "nSnapColor"}, nullptr, &SnapColour},
            {preferences, {"SnapTolerance"}, &SnapTypeTolerance},
            {print, {"Portion"}, &PrintPortion}};
}

void clsRxPreferences::ReadFromRegistry() {
    m_stored.clear();
    for (const Preference& one : all()) {
        try {
            const QVariant value = settings::value(one.key, one.names.first());
            if (value.isValid()) one.set(numberOf(value));
        } catch (const Failure& failure) {
            WriteErrorLog("clsRxPreferences.ReadFromRegistry", failure, "Error reading Registry");
        }
        m_stored.append(one.value());
    }
}

void clsRxPreferences::SaveToRegistry() {
    PrintPortion = 2;
    bool failed = false;
    const QList<Preference> preferencesNow = all();
    m_stored.resize(preferencesNow.size());
    for (qsizetype i = 0; i < preferencesNow.size(); ++i) {
        const Preference& one = preferencesNow[i];
        if (one.value() == m_stored[i]) continue;
        try {
            for (const QString& name : one.names)
                settings::setValue(one.key, name, values::toInt32(one.value()));
            m_stored[i] = one.value();
        } catch (const Failure& failure) {
            failed = true;
            WriteErrorLog("clsRxPreferences.SaveToRegistry", failure, "Error saving to Registry");
        }
    }
    if (failed) ask::message("Couldnt Save some Viewer Preferences");
}
