#pragma once

#include "transmittals/send/outgoing.h"

class QWidget;

/// Sends a transmittal: checks it, resolves its recipients, writes their transmittal documents, saves it and
/// shows the automatic-distribution window over the owner. Returns when that window has closed.
void fnSendMessages(QWidget* owner, Outgoing transmittal, SendingPage& page);
