#include "work/Workers.h"

#include "codec/Amf3.h"
#include "codec/Json.h"
#include "codec/Value.h"

#include <gtest/gtest.h>
#include <string>

namespace {

struct WorkersTest : testing::Test {
    Workers workers;
    Owner owner;
    std::string ended;

    void finish()
    {
        while (workers.isBusy()) {
            workers.update();
            std::this_thread::yield();
        }
    }
};

TEST_F(WorkersTest, hand_results_over_on_the_threads_own_turn_in_the_order_given)
{
    const auto gameThread = std::this_thread::get_id();
    std::atomic<bool> isSecondDone = false;
    workers.run(
        owner,
        [&] {
            isSecondDone.wait(false);
            return std::make_unique<std::thread::id>(std::this_thread::get_id());
        },
        [&](std::unique_ptr<std::thread::id> worker) {
            EXPECT_NE(*worker, gameThread);
            EXPECT_EQ(std::this_thread::get_id(), gameThread);
            ended += "1";
            workers.run(
                owner, [] {}, [&] { ended += "3"; });
        });
    workers.run(
        owner,
        [&] {
            isSecondDone = true;
            isSecondDone.notify_all();
        },
        [&] { ended += "2"; });
    EXPECT_EQ(ended, "");
    finish();
    EXPECT_EQ(ended, "123");
}

TEST_F(WorkersTest, call_nobody_who_has_ended)
{
    auto view = std::make_unique<Owner>();
    workers.run(
        *view, [] { return 1; }, [&](int) { ended += "view"; });
    workers.run(
        owner, [] { return 2; }, [&](int) { ended += "owner"; });
    view.reset();
    finish();
    EXPECT_EQ(ended, "owner");
}

TEST(Workers, may_end_with_work_in_flight)
{
    std::atomic<int> done = 0;
    Owner owner;
    {
        Workers workers(2);
        for (int i = 0; i < 100; ++i)
            workers.run(
                owner, [&] { ++done; }, [] { FAIL() << "nobody updates any more"; });
    }
    const int atTheEnd = done;
    std::this_thread::yield();
    EXPECT_EQ(done, atTheEnd);
}

/// Values count their holders without care for threads. The thread sanitizer sees if two threads have the same one.
TEST_F(WorkersTest, whatever_they_decode_is_the_game_threads_alone)
{
    const std::string json = R"({"levels": [1, 2, {"name": "bay"}], "name": "bay"})";
    const std::string packed = Amf3::write(Json::read(json).value());
    std::vector<Value> kept;
    for (int i = 0; i < 200; ++i)
        workers.run(
            owner, [=] { return i % 2 == 0 ? *Json::read(json) : *Amf3::read(packed); },
            [&](Value&& value) {
                value.set("copy", value["levels"].copy());
                kept.push_back(value);
                if (kept.size() > 10)
                    kept.erase(kept.begin());
            });
    finish();
    EXPECT_EQ(kept.back()["copy"][2]["name"], "bay");
}

} // namespace
