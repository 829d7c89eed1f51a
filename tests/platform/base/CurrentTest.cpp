#include "base/Current.h"

#include <gtest/gtest.h>
#include <memory>

namespace {

struct Lamp : Current<Lamp> {};

TEST(Current, is_the_newest_that_is_still_there)
{
    auto first = std::make_unique<Lamp>();
    auto second = std::make_unique<Lamp>(); // `member = make<Lamp>()` makes the new one before the old one goes
    first.reset();
    EXPECT_EQ(&Lamp::current(), second.get());
    second.reset();
    EXPECT_FALSE(Lamp::exists());
}

} // namespace
