#include "platform/programs/single_copy.h"

#include <gtest/gtest.h>

#include "platform/wait/wait.h"
#include "support/printing.h"
#include "support/test_drives.h"

using namespace std::chrono_literals;
using programs::SingleCopy;

TEST(SingleCopy, IsFoundAndAnswersUntilAnotherTakesOver) {
    const TestDrives drives;
    const auto answers = [](const char* text) { return [text] { return QString(text); }; };
    auto first = std::make_unique<SingleCopy>("C:\\Local", answers("SMITH"));
    EXPECT_FALSE(first->anotherRuns());
    EXPECT_FALSE(SingleCopy("C:\\Elsewhere", answers("")).anotherRuns());

    SingleCopy second("c:\\local", answers("JONES"));
    EXPECT_TRUE(second.anotherRuns());
    EXPECT_EQ(second.answerOfOther(), "SMITH");

    first.reset();
    EXPECT_EQ(waits::until([&] { return !second.anotherRuns(); }, 5s), waits::End::Done);
    EXPECT_EQ(SingleCopy("C:\\Local", answers("")).answerOfOther(), "JONES");
}
