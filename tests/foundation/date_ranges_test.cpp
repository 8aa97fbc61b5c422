#include "foundation/date_ranges.h"

#include <gtest/gtest.h>

#include "platform/clock/clock.h"
#include "platform/values/failure.h"

namespace {

class DateRanges : public testing::Test {
protected:
    DateRanges() { clocks::hold(QDateTime({2024, 6, 20}, {9, 0})); }
    ~DateRanges() override { clocks::hold({}); }

    /// The days between which a date fits, as a text.
    static QString days(const QString& word) {
        const DateRange range = BuildDateRangeSQL(word, "Created");
        QString text = range.condition;
        for (const QVariant& value : range.values)
            text.replace(text.indexOf('?'), 1, value.toDateTime().toString("dd.MM"));
        return text;
    }
};

}  // namespace

TEST_F(DateRanges, WordsBecomeConditions) {
    EXPECT_EQ(days("In The Last 7 Days"), "BETWEEN 13.06 AND 25.06");
    EXPECT_EQ(days("IN THE LAST 2 WEEKS"), "BETWEEN 06.06 AND 25.06");
    EXPECT_EQ(days("In the last 1 Month"), days("In the Last Month"));
    EXPECT_EQ(days("In the Next 2 Days"), "BETWEEN 20.06 AND 22.06");
    EXPECT_EQ(days("Any time in the past"), "< 25.06");
    EXPECT_EQ(days("Any time in the future"), ">= 20.06");
    EXPECT_EQ(days("Today"), "BETWEEN 19.06 AND 20.06");  // it is still morning
    EXPECT_EQ(days("Do Not include") + days(""), "");
    EXPECT_THROW((void)days("soon"), Failure) << "to leave it out would find too much";
}

TEST_F(DateRanges, EveryWordOfferedWorks) {
    const QStringList words = LoadDateDefaults().mid(1) + LoadDateRangeChoices(DateDirection::Back) +
                              LoadDateRangeChoices(DateDirection::Forward);
    EXPECT_EQ(words.size(), 26);
    for (const QString& word : words) EXPECT_NE(days(word), "") << qPrintable(word);
}

TEST_F(DateRanges, CountWholeDaysWhereSummerTimeBeginsAtMidnight) {
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Africa/Cairo");
    const QDate today(2024, 4, 26);
    ASSERT_NE(today.startOfDay().time(), QTime(0, 0)) << "the machine knows no summer time of Cairo";
    clocks::hold(QDateTime(today, {9, 0}));
    for (const QString& word :
         LoadDateDefaults().mid(2) + LoadDateRangeChoices(DateDirection::Forward).mid(1))
        for (const QVariant& value : BuildDateRangeSQL(word, "Created").values)
            EXPECT_EQ(value.toDateTime(), value.toDate().startOfDay()) << qPrintable(word);
    qputenv("TZ", zone);
}
