#pragma once

#include <QCalendarWidget>

/// A month to pick a date from, whose weekends can be read in every theme.
class Calendar : public QCalendarWidget {
public:
    explicit Calendar(QWidget* parent = nullptr);
};
