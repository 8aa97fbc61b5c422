#pragma once

#include <QDate>
#include <QPoint>
#include <optional>

class QWidget;

/// Lets the user pick a date from a calendar that opens at a place on the screen; without a date to begin
/// with, at today. Nothing when that is cancelled. A date in a grid is picked in its cell: Grid::setDateList.
[[nodiscard]] std::optional<QDate> PickDate(QWidget* owner, const QDate& date, const QPoint& place);
