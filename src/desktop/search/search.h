#pragma once

#include <functional>
#include <optional>

#include "config/condition.h"
#include "foundation/doc_key.h"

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

/// How a search deals with the person and his tray.
struct Manner {
    bool asks = true;                  ///< whether the documents shall come onto the tray
    std::function<void()> tellNone{};  ///< if it doesn't ask; without it there is silence
    bool keepsTray = false;            ///< what lies there stays, whatever the setting says
    std::optional<int> tray{};         ///< another one than that on the screen
    QString order{};  ///< columns such as "[DATE] DESC": who takes only some of many gets the first
};

/// Goes through the registers of a scope word (MAIN, ARCH, SCAN, ACTIVE, MAINARCH, ARCHSCAN, ALL) for the
/// documents that fit a condition. What can't be searched is reported.
bool SQLSearchByADO(const QString& scope, const Condition& wanted, const Manner& manner = {});

/// Takes documents that something else than a register has named: a log, a mail, a folder.
bool takeFound(const QList<FoundDocument>& documents, const Manner& manner = {});

/// Asks whether the documents shall come onto the desktop; tells that there are none.
[[nodiscard]] bool ConfirmSearchResults(qsizetype count);

/// Some people find issued documents only, and none that is in a workflow, which may still lie in their
/// trays. Every search through a register heeds it; lists that are made from one should, too.
[[nodiscard]] Condition mayBeShown();
