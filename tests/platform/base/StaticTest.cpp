#include "base/Static.h"

#include <gtest/gtest.h>
#include <string>

namespace {

struct Bell {
    inline static Static<std::string> TONE{"high"};
};

TEST(Static, begins_afresh_with_each_run)
{
    for (int run = 0; run < 2; ++run) {
        const ProgramRun one;
        EXPECT_EQ(*Bell::TONE, "high");
        Bell::TONE = "low";
        Bell::TONE.change() += "er";
        EXPECT_EQ(*Bell::TONE, "lower");
    }
}

} // namespace
