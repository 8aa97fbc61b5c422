#pragma once

#include <QStringList>

/// Shows files of this machine as drawings, each in a tab.
void showDrawings(const QStringList& files);
