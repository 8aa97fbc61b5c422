#pragma once

#include <QString>

class Folfound;

/// Puts the application files of a back-office reference on the current desk. A single one is selected and
/// opened in the large viewer. False when none reached a desk.
bool subDisplayBcDoc(Folfound& desktop, const QString& reference);

/// Lets other programs ask for that through the gateway, for as long as the window lives. Where the gateway
/// can't be used, the desktop does without.
void fnInitFlinkObject(Folfound& desktop);
