#include "platform/values/values.h"

#include <gtest/gtest.h>

#include "platform/clock/clock.h"
#include "support/failure_of.h"

namespace {

QDateTime at(int year, int month, int day, int hour = 0, int minute = 0, int second = 0) {
    return QDateTime(QDate(year, month, day), QTime(hour, minute, second));
}

}  // namespace

TEST(Values, ReadTheNumberAtTheStartOfAText) {
    const std::pair<QString, double> cases[] = {
        {"", 0},           {"A1", 0},
        {"12A", 12},       {" 1 2.5 m", 12.5},
        {"-.5", -.5},      {"1,5", 1},
        {"1.2.3", 1.2},    {"3E", 3},
        {"2e3", 2000},     {"&H80FF80", 0x80FF80},
        {"&hFFFF", 65535}, {"&H8000000F", -2147483633.0},
        {"&O17", 15},      {"+7", 7},
        {"- 3", -3},
    };
    for (const auto& [text, number] : cases) EXPECT_EQ(values::number(text), number) << qPrintable(text);
    EXPECT_EQ(failureOf([] { (void)values::number(u"1E999"); }), failures::overflow);
}

TEST(Values, RoundHalvesToEvenAndRefuseWhatDoesNotFit) {
    EXPECT_EQ(values::toInt16(2.5), 2);
    EXPECT_EQ(values::toInt16(3.5), 4);
    EXPECT_EQ(values::toInt16(-0.5), 0);
    EXPECT_EQ(values::toInt16(-1.5), -2);
    EXPECT_EQ(values::toInt16(32767.4), 32767);
    EXPECT_EQ(values::toInt32(-2147483648.0), std::numeric_limits<qint32>::min());
    for (const double value : {32767.5, 1e300, std::nan("")})
        EXPECT_EQ(failureOf([&] { (void)values::toInt16(value); }), failures::overflow) << value;
    EXPECT_EQ(failureOf([] { (void)values::toInt32(2147483648.0); }), failures::overflow);
}

TEST(Values, WriteNumbersByPattern) {
    const std::tuple<double, QString, QString> cases[] = {
        {7, "00", "07"},
        {123, "00", "123"},
        {0, "0", "0"},
        {2.5, "0", "3"},
        {1.005, "0.00", "1.01"},
        {999.995, "0.00", "1000.00"},
        {0.07, "#.#", ".1"},
        {1.234, "#.#", "1.2"},
        {2, "#.#", "2."},
        {0, ".###", "."},
        {0.05, ".###", ".05"},
        {1234567.5, "#,##0.00", "1,234,567.50"},
        {-1234, "#,##0", "-1,234"},
        {-0.001, "0.00", "0.00"},
        {0.256, "0%", "26%"},
        {0.0004, "0.000", "0.000"},
        {12, "0 Kb", "12 Kb"},
    };
    for (const auto& [value, pattern, text] : cases)
        EXPECT_EQ(values::format(value, pattern), text) << value << " " << qPrintable(pattern);
}

TEST(Values, WriteDatesByPattern) {
    const QDateTime when = at(2024, 3, 9, 7, 5, 2);
    const std::pair<QString, QString> cases[] = {
        {"dd/mm/yyyy hh:nn:ss", "09/03/2024 07:05:02"},
        {"hh:mm:ss dd-mm-yyyy", "07:05:02 09-03-2024"},
        {"dd-mmm-yyyy", "09-Mar-2024"},
        {"ddmmyy-hhnn", "090324-0705"},
        {"DD:MM:YYYY hh:nn:ss", "09:03:2024 07:05:02"},
        {"d/m/yy h:n", "9/3/24 7:5"},
        {"dddd d mmmm", "Saturday 9 March"},
    };
    for (const auto& [pattern, text] : cases) EXPECT_EQ(values::format(when, pattern), text);
    EXPECT_EQ(values::format(QDateTime(), u"dd/mm/yyyy"), "");
}

TEST(Values, ReadDatesInOneOrderOnly) {
    EXPECT_EQ(values::date(u"10-03-2024"), at(2024, 3, 10));
    EXPECT_EQ(values::date(u" 1/2/98 7:05 "), at(1998, 2, 1, 7, 5));
    EXPECT_EQ(values::date(u"29-feb-2024 23:59:58"), at(2024, 2, 29, 23, 59, 58));
    for (const auto& [now, typed, meant] : {std::tuple{2026, u"5/3/29", 2029},
                                            {2026, u"5/3/30", 1930},
                                            {2030, u"5/3/30", 2030},
                                            {2030, u"5/3/31", 2031},
                                            {2030, u"5/3/32", 1932}}) {
        clocks::hold(at(now, 12, 30));
        EXPECT_EQ(values::date(typed), at(meant, 3, 5)) << "typed in " << now;
    }
    clocks::hold({});
    for (const QString text : {"", "03-13-2024", "31-04-2024", "29-02-2023", "2024-03-10", "10-03/2024",
                               "10-03-2024 24:00", "10-03-2024x", "10-Mai-2024"})
        EXPECT_FALSE(values::date(text).isValid()) << qPrintable(text);
}

TEST(Values, KnowAnUnsetDate) {
    EXPECT_EQ(values::format(values::unsetDate(), u"dd-mm-yyyy"), "01-01-1900");
    EXPECT_TRUE(values::isUnset(values::unsetDate()));
    EXPECT_TRUE(values::isUnset(at(1901, 1, 1)));
    EXPECT_TRUE(values::isUnset(QDateTime()));
    EXPECT_FALSE(values::isUnset(at(1901, 1, 2)));
}

TEST(Values, TurnIntoTextsAndBack) {
    EXPECT_EQ(values::text(QVariant()), "");
    EXPECT_EQ(values::text(QVariant(true)), "True");
    EXPECT_EQ(values::text(QVariant(0.1 + 0.2)), "0.3");
    EXPECT_EQ(values::text(QVariant(at(2024, 3, 9))), "09/03/2024");
    EXPECT_TRUE(values::boolean(u"TRUE"));
    EXPECT_TRUE(values::boolean(u"-1"));
    EXPECT_FALSE(values::boolean(u"0"));
    for (const QString text : {"", "yes"})
        EXPECT_EQ(failureOf([&] { (void)values::boolean(text); }), failures::typeMismatch);
    EXPECT_EQ(values::trimmed(u"  a b  "), "a b");
    EXPECT_EQ(values::trimmed(QString("ab") + QChar(0)), "");
}
