#include "platform/windows/calendar.h"

#include <QTextCharFormat>

Calendar::Calendar(QWidget* parent) : QCalendarWidget(parent) {
    setVerticalHeaderFormat(NoVerticalHeader);
    QTextCharFormat weekend;
    weekend.setForeground(palette().link());
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday}) setWeekdayTextFormat(day, weekend);
}
