#pragma once

#include <QStringList>

/// The programs of this computer's applications and utilities, with the scripts and parameter files that
/// those name: whoever could replace one from the share would have it run at the next plot. What lies at the
/// office is a document, and everybody fills in the parameter files on a share. A utility may also name what
/// it works on, or makes: a plot is to be FOLIANT.PDF.
[[nodiscard]] QStringList programsInUse();
