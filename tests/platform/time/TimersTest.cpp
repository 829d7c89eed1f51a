/*
 * Checks timers and random numbers without waiting for real time. advance() moves a held clock
 * frame by frame and updates the timers after each step, so each call happens at a time that the
 * test has chosen.
 */
#include "time/Timers.h"

#include "time/Clock.h"
#include "time/Random.h"

#include <gtest/gtest.h>

namespace {

struct TimersTest : testing::Test, Owner {
    Clock clock{Clock::Kind::HELD};
    Timers timers;
    std::vector<int64_t> ticks; // when `tick` was called, in milliseconds
    Timer limited;

    void tick() { ticks.push_back(clock.now()); }

    void advance(double seconds, double frame = 1 / 60.0)
    {
        // The end lies a microsecond early, so that rounding errors cannot add a tiny extra frame.
        // The last frame is cut to the time that is left: 1 second in frames of 0.09 gives 11 of
        // them and one of 0.01.
        for (const double end = clock.seconds() + seconds - 1e-6; clock.seconds() < end;) {
            clock.advance(std::min(frame, end + 1e-6 - clock.seconds()));
            timers.update();
        }
    }
};

} // namespace

TEST_F(TimersTest, keep_their_interval_at_every_frame_rate)
{
    // A frame of 0.09 s contains four or five intervals of 20 ms, and all of these calls must be
    // made up for.
    for (const double frame : {1 / 240.0, 1 / 60.0, 1 / 30.0, 0.09}) {
        ticks.clear();
        Timer timer = repeat(20ms, &TimersTest::tick);
        advance(1, frame);
        EXPECT_EQ(ticks.size(), 50u) << frame;
        // Otherwise this timer would go on ticking during the next frame rate.
        timer.stop();
    }
}

TEST_F(TimersTest, are_called_only_once_after_a_long_frame)
{
    repeat(100ms, &TimersTest::tick);
    advance(0.25, 0.05);
    // One frame of 10 seconds gives a single call at 10250, not a hundred. The next comes at
    // 10300, since the timer keeps to multiples of its interval.
    advance(10, 10);
    advance(0.1, 0.05);
    EXPECT_EQ(ticks, (std::vector<int64_t>{100, 200, 10250, 10300}));
}

TEST_F(TimersTest, a_delay_of_0_calls_in_the_next_update)
{
    timer(0ms, [this] {
        tick();
        // A timer that is started during an update must wait for the next one, even with a delay
        // of 0.
        timer(0ms, &TimersTest::tick);
        EXPECT_EQ(ticks.size(), 1u);
    });
    EXPECT_TRUE(ticks.empty());
    timers.update();
    EXPECT_EQ(ticks.size(), 1u);
    timers.update();
    EXPECT_EQ(ticks.size(), 2u);
    advance(1);
    EXPECT_EQ(ticks.size(), 2u);
}

TEST_F(TimersTest, are_called_in_the_order_of_their_times)
{
    std::string order;
    const auto note = [&order](char which) { order += which; };
    timer(30ms, note, 'c');
    timer(10ms, note, 'a');
    timer(20ms, note, 'b');
    timer(30ms, note, 'd');
    repeat(15ms, note, '.');
    // All timers are due within this one frame. The repeated one comes at 15 and 30 ms, and those
    // due at 30 ms are called in the order in which they were started.
    advance(0.031, 0.031);
    EXPECT_EQ(order, "a.bcd.");
}

TEST_F(TimersTest, count_their_calls_and_stop_at_their_limit)
{
    std::vector<int> counts;
    limited = repeat(1s, [&] { counts.push_back(limited.count()); });
    limited.setTickLimit(3);
    advance(10);
    EXPECT_EQ(counts, (std::vector{1, 2, 3}));
    EXPECT_FALSE(limited.isRunning());

    limited.start(); // does nothing, because the timer has reached its limit of ticks
    EXPECT_FALSE(limited.isRunning());
    // Limits above the maximum are reduced to it.
    limited.setTickLimit(2'000'000'000);
    EXPECT_EQ(limited.tickLimit(), Timer::MAX_TICK_LIMIT);
    limited.start();
    advance(1.5);
    limited.stop();
    advance(5);
    EXPECT_EQ(limited.count(), 4);
    // The half second that had passed before the stop does not count, so the fifth call comes
    // after a full second.
    limited.start(); // begins a new interval
    advance(0.9);
    EXPECT_EQ(limited.count(), 4);
    advance(0.2);
    EXPECT_EQ(limited.count(), 5);
    limited.reset();
    EXPECT_EQ(limited.count(), 0);
    EXPECT_FALSE(limited.isRunning());
}

TEST_F(TimersTest, stop_when_their_owner_is_deleted_even_by_themselves)
{
    struct View : Owner {
        int& calls;
        // Both timers are due in the same update, but the first call deletes the view, so the
        // second must not happen.
        explicit View(int& calls) : calls(calls) { repeat(10ms, &View::tick), repeat(10ms, &View::tick); }
        void tick()
        {
            ++calls;
            delete this;
        }
    };
    int calls = 0;
    new View(calls);
    advance(1);
    EXPECT_EQ(calls, 1);
}

TEST(RandomTest, the_same_seed_gives_the_same_numbers_from_0_to_1)
{
    Random random(7);
    const double first = random.next();
    int low = 0;
    for (int i = 0; i < 10000; ++i) {
        const double number = random.next();
        ASSERT_TRUE(number >= 0 && number < 1);
        low += number < 0.25;
    }
    // A quarter of 10000 numbers is 2500; the seed is fixed, so the result is the same in each
    // run.
    EXPECT_NEAR(low, 2500, 200);
    // The generator created above has become the current one, so seeding that one restarts
    // `random`.
    Random::current().seed(7);
    EXPECT_EQ(random.next(), first);
}
