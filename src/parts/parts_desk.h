#pragma once

#include <functional>

#include "desktop/search/criteria.h"
#include "foundation/doc_key.h"
#include "parts/part.h"

/// The parts desk: the user's own working list of parts.

/// Puts a part on the desk, once.
void AddToPartSearch(const QString& partNo, const QString& source = "MAIN");

struct PartDeskRow {
    PartRec part;     ///< its number and description
    DocKey document;  ///< that details the part; without a number when there is none for this user
    bool ticked = false;
};

/// Loads the desk in the order of the part numbers, some hundred rows at a time, as LoadDesktop() does a
/// tray. A part that is gone leaves the desk; when the databases can't be read, that is told and all stay.
void LoadPartDesktop(const std::function<void(const QList<PartDeskRow>&)>& add);
/// The row of one part of the desk as it is now; nothing when the user may not see it.
[[nodiscard]] std::optional<PartDeskRow> partDeskRow(const QString& partNo);

/// The document that details a part; without a number when the user may know of none.
[[nodiscard]] DocKey visibleDrawingOf(const QString& partNo);

/// The fields that the site searches parts by, still without values.
[[nodiscard]] QList<Criterion> LoadPartSearchFields();
/// Adds every part that fits to the desk. Says whether there was any.
bool PartQuerySearch(const QList<Criterion>& criteria, const QString& source = "MAIN");
[[nodiscard]] CriteriaSet partCriteria();

/// Whoever shows parts on the desktop.
class PartsDisplay {
public:
    virtual ~PartsDisplay() = default;
    virtual void partSaved(const QString& partNo) = 0;
};
