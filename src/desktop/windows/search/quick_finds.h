#pragma once

struct DeskContext;

/// The searches that stand in menus: by number, by part number, previous versions, and the documents of
/// received messages.
void addQuickFinds(const DeskContext& desk);
