#include "foundation/passwords.h"

#include <gtest/gtest.h>

TEST(Passwords, TheStoredFormTurnsBackAndShowsNothing) {
    QString every;
    for (int code = 0x20; code < 0x17F; ++code) every += QChar(code);
    for (const QString& plain : {QStringLiteral("sample"), QStringLiteral("A b'c;\"~!"), QString(100, 'a'),
                                 QStringLiteral("Grüße €5 Привет \U0001F511"), every, QString()}) {
        const QString stored = fnScramblePassword(plain);
        EXPECT_EQ(fnUnscramblePassword(stored), plain);
        ASSERT_EQ(stored.size(), plain.size());
        for (qsizetype at = 0; at < plain.size(); ++at)
            EXPECT_TRUE(stored[at] != plain[at] || !plain[at].isLetterOrNumber()) << at;
        // A column may lose blanks at its ends.
        EXPECT_EQ(stored.trimmed().size(), plain.trimmed().size());
    }
}
