#pragma once

#include <QtGlobal>

/// Documents that a person has open for editing, each in a program that this one waits for.
extern qint16 glb_intEditSessions;
