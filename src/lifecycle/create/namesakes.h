#pragma once

#include "lifecycle/create/arriving_files.h"

/// Every office has a MANAGER: remarks that come from outside under the name of somebody here look like his.

/// What the person must be told of those among these files, or nothing. Those that lie beside this base name
/// already are our own, which come back: call it before any are copied there.
[[nodiscard]] QString noteOnNamesakes(const QList<ArrivingFile>& arriving, const QString& base);

/// While there is one, that is kept for the end of a whole delivery.
class NamesakesOfAll {
public:
    NamesakesOfAll();
    ~NamesakesOfAll();
    NamesakesOfAll(const NamesakesOfAll&) = delete;
    NamesakesOfAll& operator=(const NamesakesOfAll&) = delete;

    void tell() const;

private:
    QStringList m_names;
    QStringList* const m_before;
};
