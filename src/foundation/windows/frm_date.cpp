#include "foundation/windows/frm_date.h"

#include <QHBoxLayout>
#include <QVBoxLayout>

#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/windows/calendar.h"
#include "platform/windows/form.h"
#include "platform/windows/pictures.h"
#include "platform/windows/theme.h"
#include "platform/windows/twips.h"

namespace {

QPushButton* pictureButton(const QString& name, const QString& toolTip, const QString& picture) {
    auto* button = new QPushButton(pictures::icon(picture), {});
    button->setObjectName(name);
    button->setToolTip(toolTip);
    button->setAccessibleName(toolTip);
    return button;
}

class FrmDate : public Form {
public:
    FrmDate()
        : Form("FrmDate"),
          m_calendar(new Calendar),
          m_accept(pictureButton("btnAccept", "Accept", "ACCEPT")) {
        setWindowTitle(ask::productName);
        setBorder(Border::Fixed);
        setTitleButtons(false, false);
        m_calendar->setObjectName("MonthView1");
        m_calendar->setAccessibleName("Please Select Date");
        auto* cancel = pictureButton("btnCancel", "Cancel", "ABORT");
        auto* page = new QWidget;
        auto* rows = new QVBoxLayout(page);
        rows->setContentsMargins(Theme::gap, Theme::gap, Theme::gap, Theme::gap);
        rows->addWidget(m_calendar);
        auto* row = new QHBoxLayout;
        row->addWidget(cancel);
        row->addStretch();
        row->addWidget(m_accept);
        rows->addLayout(row);
        setCentralWidget(page);
        setDefaultButton(m_accept);
        setCancelButton(cancel);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
    }

    [[nodiscard]] std::optional<QDate> pick(QWidget* owner, const QDate& date, const QPoint& place) {
        m_calendar->setSelectedDate(date.isValid() && date.year() >= 1900 ? date : clocks::now().date());
        m_calendar->setFocus();
        std::optional<QDate> picked;
        const auto accept = [&] {
            picked = m_calendar->selectedDate();
            unload();
        };
        connect(m_accept, &QPushButton::clicked, this, accept);
        connect(m_calendar, &QCalendarWidget::activated, this, accept);
        layout()->activate();
        setPlace(QRect(twips::fromPixels(QRect(place, sizeHint()))));
        showAndWait(owner);
        return picked;
    }

private:
    QCalendarWidget* m_calendar;
    QPushButton* m_accept;
};

}  // namespace

std::optional<QDate> PickDate(QWidget* owner, const QDate& date, const QPoint& place) {
    return Form::of<FrmDate>().pick(owner, date, place);
}
