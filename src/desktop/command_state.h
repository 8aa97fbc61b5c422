#pragma once

#include <functional>

#include "register/doc_record.h"
#include "startup/rights.h"

/// What the desktop offers: the one place that decides which menu entries, tool-bar buttons and tabs a
/// person sees and may use. Facts go in, states come out; nothing is remembered between two questions.
namespace desk {

struct Situation {
    Rights rights;

    // The site and the start of the program.
    bool workflow = false;    ///< the workflow feature is on
    bool parts = false;       ///< the parts feature is on
    bool equipment = false;   ///< the equipment register is on
    bool references = false;  ///< the user works with references
    bool hosted = false;      ///< started by another program, with a switch

    // What is on the screen.
    QString deskKind;  ///< DRAWING or MAINT; empty counts as DRAWING
    int desk = 0;      ///< a tray, recentTray, partsDesk or itemsDesk

    bool mailWaiting = false;
    // The selected document.
    bool selected = false;
    DocRecord document;
    bool greyed = false;
    bool publishable = false;

    // The ticks of the Toolbars menu.
    bool toolKey = true, toolUser = true, toolUtility = true, toolOther = true;
    bool replaceDesktop = true;  ///< a search replaces the list

    /// As it is at this moment.
    [[nodiscard]] static Situation now();
};

struct State {
    bool visible = true;
    bool enabled = true;
    bool ticked = false;  ///< for entries and buttons whose tick this page decides
};

using Facts = const Situation&;

/// When a command is visible, enabled and, if it can be, ticked.
struct Rule {
    std::function<bool(Facts)> visible, enabled, ticked;

    [[nodiscard]] State operator()(Facts now) const;
};

/// What a menu ("Createhead") or a button ("OPEN") asks beyond the rules of its commands.
[[nodiscard]] State menuState(const QString& name, const Situation& now);
[[nodiscard]] State buttonState(const QString& key, const Situation& now);

struct DetailTabs {
    enum Tab { Distribution, History, PartsList, Activity, Items, Inspection };
};
struct QueryTabs {
    enum Tab { Search, View, Query, RegisterTree };
};
struct InformationTabs {
    enum Tab { Details, PartInfo, FileDetail, Item };
};

enum class Strip { Title, Detail, Query, Information };
/// Whether a tab can be chosen.
[[nodiscard]] bool tabOffered(Strip strip, int tab, const Situation& now);
/// The tab to show when the desk changes: the current one while it is offered, else the one that suits.
[[nodiscard]] int suitableTab(Strip strip, int current, const Situation& now);

}  // namespace desk
