#include "platform/windows/calendar.h"

#include <QMenu>
#include <QTextCharFormat>
#include <QToolButton>

#include "platform/windows/pictures.h"

Calendar::Calendar(QWidget* parent) : QCalendarWidget(parent) {
    setVerticalHeaderFormat(NoVerticalHeader);
    QTextCharFormat weekend;
    weekend.setForeground(palette().link());
    for (const Qt::DayOfWeek day : {Qt::Saturday, Qt::Sunday}) setWeekdayTextFormat(day, weekend);

    // The toolkit's arrows are drawn for a light ground, and its sign for a menu looks like a comma.
    const std::pair<const char*, const char*> arrows[] = {{"qt_calendar_prevmonth", "PREVIOUS"},
                                                          {"qt_calendar_nextmonth", "NEXT"}};
    for (const auto& [name, picture] : arrows) {
        auto* button = findChild<QToolButton*>(name);
        if (button) button->setIcon(pictures::icon(picture).pixmap(button->iconSize(), QIcon::Selected));
    }
    auto* month = findChild<QToolButton*>("qt_calendar_monthbutton");
    if (QMenu* months = month ? month->menu() : nullptr) {
        month->setMenu(nullptr);
        connect(month, &QToolButton::clicked, months,
                [=] { months->popup(month->mapToGlobal(month->rect().bottomLeft())); });
    }
}
