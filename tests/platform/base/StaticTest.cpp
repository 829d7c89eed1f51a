/*
 * Checks that a `Static` has its initial value "high" again in a new `ProgramRun`, although the
 * first pass left "lower".
 */
#include "base/Static.h"

#include <gtest/gtest.h>
#include <string>

namespace {

struct Settings {
    inline static Static<std::string> VALUE{"high"};
};

TEST(Static, has_its_initial_value_in_each_run)
{
    for (int run = 0; run < 2; ++run) {
        const ProgramRun one;
        EXPECT_EQ(*Settings::VALUE, "high");
        Settings::VALUE = "low";
        Settings::VALUE.change() += "er";
        EXPECT_EQ(*Settings::VALUE, "lower");
    }
}

} // namespace
