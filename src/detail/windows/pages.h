#pragma once

class DetailPage;
class ItemTabs;

/// The pages of the detail panel; the panel owns them.
[[nodiscard]] DetailPage* makeDistributionPage();
[[nodiscard]] DetailPage* makeHistoryPage();
[[nodiscard]] DetailPage* makePartsListPage();
[[nodiscard]] DetailPage* makeActivityPage();
[[nodiscard]] DetailPage* makeDrawingItemsPage(ItemTabs& items);
[[nodiscard]] DetailPage* makeInspectionPage(ItemTabs& items);
