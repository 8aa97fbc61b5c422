#pragma once

class Folfound;

/// Gives the desktop's detail panel its pages, which follow the current document, and adds Quick Print.
void addDetailTabs(Folfound& desktop);

/// Loads the tab that is shown again, for whoever has changed what it lists or has selected an equipment
/// item. Without a desktop nothing happens.
void ShowtabDetail();
