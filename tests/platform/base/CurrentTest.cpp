#include "base/Current.h"

#include <gtest/gtest.h>
#include <memory>

namespace {

struct Service : Current<Service> {};

TEST(Current, returns_the_newest_object_that_still_exists)
{
    auto first = std::make_unique<Service>();
    auto second = std::make_unique<Service>(); // as in `member = make<Service>()`, which creates the new object before
                                               // it deletes the old one
    first.reset();
    EXPECT_EQ(&Service::current(), second.get());
    second.reset();
    EXPECT_FALSE(Service::exists());
}

} // namespace
