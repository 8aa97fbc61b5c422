#pragma once

#include "desktop/search/condition.h"
#include "foundation/text.h"

/// Searches that fill the tray on the screen. Whatever finds the documents, they go the same way: the person
/// is asked whether he wants them, those that he may not see are taken out, and the rest comes onto the tray,
/// in place of what lies there or, as the user's setting says, beside it. A search that fails, finds nothing
/// or is declined leaves the tray as it was; one that is stopped (glbInterrupt) offers what it has found
/// until then, unless the person is leaving the program.
///
/// Each search answers whether the tray has changed; the window then loads it anew (DeskContext::search).

struct FoundDocument {
    DocKey document;  ///< without a register it is looked for
    QString PARTNO{}, PROJECT{};
};

/// Goes through the registers of a scope word (MAIN, ARCH, SCAN, ACTIVE, MAINARCH, ARCHSCAN, ALL) for the
/// documents that fit a condition. What can't be searched is reported.
bool SQLSearchByADO(const QString& scope, const Condition& wanted);

enum class Accept { Ask, Unasked };
/// Takes documents that something else than a register has named: a log, a mail, a folder.
bool takeFound(const QList<FoundDocument>& documents, Accept accept = Accept::Ask);

/// Asks whether the documents shall come onto the desktop; tells that there are none.
[[nodiscard]] bool ConfirmSearchResults(qsizetype count);
