// Somebody who comes back after days: the game was closed, or lay asleep all the time. A tap or two, and he is on his
// map.
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "model/LiveOpsModel.h"
#include "single/GameTest.h"

namespace {

constexpr int64_t HOUR = 3600, DAY = 24 * HOUR, WEEK = 7 * DAY;

struct ReturnTest : GameTest {
    enum class Absence { CLOSED, ASLEEP };
    using Panels = std::vector<std::string>;

    void SetUp() override
    {
        GameTest::SetUp();
        constexpr int WON = 30; // levels
        for (int level = 1; level <= WON; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
        run->play(2);
    }
    void startAfter(int64_t seconds)
    {
        serverTime = serverTime + seconds;
        start();
        run->tap("Just play");
    }
    /// In the first week of the calendar of events, which begins anew every seven weeks. 0 is a Sunday.
    void startOn(int weekday)
    {
        const int64_t cycle = 7 * WEEK, day = 3 * DAY + weekday * DAY + 8 * HOUR;
        startAfter(cycle - (serverTime - day) % cycle);
    }
    void beAway(Absence absence, int64_t seconds)
    {
        if (absence == Absence::ASLEEP)
            run->freeze(seconds);
        else
            startAfter(seconds);
    }
    /// What he has to close until he is on his map, in its order.
    Panels closeAll()
    {
        constexpr int QUIET = 6; // seconds
        Panels closed;
        for (int quiet = 0; quiet < QUIET; ++quiet) {
            run->play(1);
            for (const std::string_view name : EventsMap::names())
                if (EventsMap::isOpen(name)) {
                    closed.emplace_back(name);
                    EXPECT_TRUE(run->tap("closeButton") || run->tap("Continue")) << name;
                    quiet = 0;
                    break;
                }
        }
        EXPECT_EQ(GameRun::screen(), ScreensMap::MAP_SCREEN);
        return closed;
    }
};

TEST_F(ReturnTest, a_tap_or_two_lead_to_the_map_whether_the_game_was_closed_or_asleep)
{
    const std::string bonus(OpenPanelEvent::DAILY_BONUS_PANEL.name), merchant(OpenPanelEvent::MAP_MERCHANT_PANEL.name),
        fair(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name);
    for (const Absence absence : {Absence::CLOSED, Absence::ASLEEP}) {
        SCOPED_TRACE(absence == Absence::ASLEEP ? "asleep" : "closed");
        startOn(2); // the merchant is here
        closeAll();
        beAway(absence, 3 * DAY);
        EXPECT_EQ(closeAll(), (Panels{bonus, fair})) << "which has begun meanwhile";
        beAway(absence, 3 * WEEK - 3 * DAY);
        EXPECT_EQ(closeAll(), (Panels{bonus, merchant})) << "nobody asks what ended weeks ago";
        beAway(absence, HOUR);
        EXPECT_EQ(closeAll(), Panels{});
    }
}

} // namespace
