#include "time/Timers.h"

#include "time/Clock.h"
#include "time/Random.h"

#include <gtest/gtest.h>

namespace {

struct TimersTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Timers timers;
    std::vector<int64_t> ticks; // when they came
    Timer steered;

    void tick() { ticks.push_back(clock.now()); }

    void pass(double seconds, double frame = 1 / 60.0)
    {
        for (const double end = clock.seconds() + seconds - 1e-6; clock.seconds() < end;) {
            clock.advance(std::min(frame, end + 1e-6 - clock.seconds()));
            timers.update();
        }
    }
};

} // namespace

TEST_F(TimersTest, keep_their_rhythm_whatever_the_frames_are)
{
    for (const double frame : {1 / 240.0, 1 / 60.0, 1 / 30.0, 0.09}) {
        ticks.clear();
        Timer timer = repeat(20ms, &TimersTest::tick);
        pass(1, frame);
        EXPECT_EQ(ticks.size(), 50u) << frame;
        timer.stop();
    }
}

TEST_F(TimersTest, tick_once_after_a_stall_and_then_in_the_old_rhythm)
{
    repeat(100ms, &TimersTest::tick);
    pass(0.25, 0.05);
    pass(10, 10);
    pass(0.1, 0.05);
    EXPECT_EQ(ticks, (std::vector<int64_t>{100, 200, 10250, 10300}));
}

TEST_F(TimersTest, a_call_after_no_time_comes_after_the_running_event)
{
    timer(0ms, [this] {
        tick();
        timer(0ms, &TimersTest::tick);
        EXPECT_EQ(ticks.size(), 1u);
    });
    EXPECT_TRUE(ticks.empty());
    timers.update();
    EXPECT_EQ(ticks.size(), 1u);
    timers.update();
    EXPECT_EQ(ticks.size(), 2u);
    pass(1);
    EXPECT_EQ(ticks.size(), 2u);
}

TEST_F(TimersTest, are_called_in_the_order_in_which_they_are_due)
{
    std::string order;
    const auto note = [&order](char which) { order += which; };
    timer(30ms, note, 'c');
    timer(10ms, note, 'a');
    timer(20ms, note, 'b');
    timer(30ms, note, 'd');
    repeat(15ms, note, '.');
    pass(0.031, 0.031);
    EXPECT_EQ(order, "a.bcd.");
}

TEST_F(TimersTest, count_before_they_call_and_stop_at_their_limit)
{
    std::vector<int> counts;
    steered = repeat(1s, [&] { counts.push_back(steered.count()); });
    steered.setLimit(3);
    pass(10);
    EXPECT_EQ(counts, (std::vector{1, 2, 3}));
    EXPECT_FALSE(steered.isRunning());

    steered.start(); // still at its limit
    EXPECT_FALSE(steered.isRunning());
    steered.setLimit(2'000'000'000);
    EXPECT_EQ(steered.limit(), Timer::LARGEST_LIMIT);
    steered.start();
    pass(1.5);
    steered.stop();
    pass(5);
    EXPECT_EQ(steered.count(), 4);
    steered.start(); // a whole interval again
    pass(0.9);
    EXPECT_EQ(steered.count(), 4);
    pass(0.2);
    EXPECT_EQ(steered.count(), 5);
    steered.reset();
    EXPECT_EQ(steered.count(), 0);
    EXPECT_FALSE(steered.isRunning());
}

TEST_F(TimersTest, end_with_their_owner_and_may_end_it_themselves)
{
    struct View : Owner {
        int& calls;
        explicit View(int& calls) : calls(calls) { repeat(10ms, &View::tick), repeat(10ms, &View::tick); }
        void tick()
        {
            ++calls;
            delete this;
        }
    };
    int calls = 0;
    new View(calls);
    pass(1);
    EXPECT_EQ(calls, 1);
}

TEST(RandomTest, a_seed_gives_the_same_numbers_spread_from_0_to_1)
{
    Random random(7);
    const double first = random.next();
    int low = 0;
    for (int i = 0; i < 10000; ++i) {
        const double number = random.next();
        ASSERT_TRUE(number >= 0 && number < 1);
        low += number < 0.25;
    }
    EXPECT_NEAR(low, 2500, 200);
    Random::current().seed(7);
    EXPECT_EQ(random.next(), first);
}
