#include "foundation/provided.h"

#include <gtest/gtest.h>

TEST(Provided, TheLatestLeftAnswersInWhateverOrderTheyEnd) {
    struct Window {
        int number;
    } first{1}, second{2}, third{3};
    auto one = std::make_unique<Provided<Window>>(first);
    auto two = std::make_unique<Provided<Window>>(second);
    auto three = std::make_unique<Provided<Window>>(third);
    one.reset();
    EXPECT_EQ(provided<Window>()->number, 3);
    three.reset();
    EXPECT_EQ(provided<Window>()->number, 2);
    two.reset();
    EXPECT_EQ(provided<Window>(), nullptr);
}
