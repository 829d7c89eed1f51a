// Plays while the device is rotated, put in the background and suspended for hours at random moments: on the maps of
// live events, in reward panels, in the store and at the slot machine.
#include "Interruptions.h"

#include "LevelMonitor.h"
#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "controller/AutoPopController.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "time/Random.h"
#include "view/panels/events/ExampleEvents.h"

namespace {

/// KELMARA_SEED=7 plays with other random numbers.
struct InterruptionsTest : GameTest {
    // The same number starts the interruptions, the game's own random numbers and the random taps.
    // Failure messages contain it, so setting it again repeats the run.
    const unsigned seed = static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 1));
    // The first of two layers around the run: it reports each step to the monitor. `interruptions`
    // is the outer layer and plays through this one, so the monitor also watches what happens
    // around an interruption.
    LevelPlayer levelPlayer{[this](double seconds) { run->play(seconds); }};
    Interruptions interruptions{[this](double seconds) { levelPlayer.play(seconds); }, seed};
    std::unique_ptr<LevelMonitor> monitor;

    void SetUp() override
    {
        GameTest::SetUp();
        constexpr int LEVELS = 12;
        // Stars follow 1 + level % 3, that is 2, 3, 1, 2 and so on, so that the map has levels
        // with each number of stars.
        for (int level = 1; level <= LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1 + level % 3});
        run->play(1);
        start();
        // Has to follow start(); otherwise random numbers drawn during the start would change what
        // the seed stands for.
        Random::current().seed(seed);
        run->tap("Just play");
        run->play(6);
        run->loadPanelAssets();
        closeAll();
        // Set up last, after the panels have been closed, so that only the test itself is
        // monitored.
        monitor = std::make_unique<LevelMonitor>();
        levelPlayer.onStep = [this](double seconds) { monitor->check(seconds); };
    }
    // The step callback uses the monitor without a check, so nothing may play through
    // `levelPlayer` after this.
    void TearDown() override { monitor.reset(); }
    // Runs at least 5 rounds, because a panel can still be about to open when none is visible, and
    // at most MAX_PANELS, so that panels that keep opening cannot hang the test. With 3 seconds a
    // round, that is between 15 and 60 seconds.
    void closeAll()
    {
        constexpr int MAX_PANELS = 20; // another panel may open when one closes
        const PopUpManager& panels = PopUpManager::current();
        for (int closed = 0; closed < 5 || (panels.lockingPanelsNo() > 0 && closed < MAX_PANELS);
             ++closed, run->play(3))
            PopUpManager::current().closeAllPanels();
    }
    // Adds every open panel to the name of the screen, so that a failure message shows what
    // covered the game.
    static std::string describeState()
    {
        std::string text = GameRun::screenName();
        for (const std::string_view name : EventsMap::panelNames())
            if (EventsMap::isPanelOpen(name))
                text += ", " + std::string(name);
        return text;
    }
};

TEST_F(InterruptionsTest, every_event_can_be_played_on)
{
    // The goal is ATTEMPTS sessions for each event; STEPS and MAX_RESTS only bound the effort, so
    // that an event in which nothing moves fails instead of running on forever.
    constexpr int ATTEMPTS = 4, STEPS = 3000, MAX_RESTS = 100;
    for (const auto& [name, event, level] : ExampleEvents::MAPS) {
        const int before = GameModel::current().gameSessionsCounter;
        // The session counter is not reset between events, hence the comparison with its earlier
        // value: 7 before means done at 11.
        const auto hasPlayed = [before] { return GameModel::current().gameSessionsCounter >= before + ATTEMPTS; };
        const auto hasNoLives = [] { return LivesModel::current().fullLives() == 0; };
        // An event that has ended during an absence leads back to the map.
        const auto isOver = [] { return GameRun::screenName() == ScreensMap::MAP_SCREEN; };
        // Only the playing itself is interrupted. Opening the event and waiting for lives use
        // run->play(), which keeps those steps predictable.
        MapPlayer player([this](double seconds) { interruptions.play(seconds); });
        for (int rests = 0; rests < MAX_RESTS && !hasPlayed(); ++rests) {
            // Running out of lives leaves the player inside the event, so the next round continues
            // it. Only the first round and a return to the map need a new start.
            if (rests == 0 || isOver()) {
                closeAll();
                ExampleEvents::startEvent(event, level);
                LiveOpsModel::current().openEvent(event);
                run->play(6);
            }
            // Once this gives up, more rounds are not tried; the assertion below fails if the
            // sessions are still too few.
            if (!player.playUntil([&] { return hasPlayed() || hasNoLives() || isOver(); }, STEPS))
                break;
            LivesModel::current().getLives(); // asks the server how many lives have grown back
            run->play(1);
        }
        // ASSERT leaves the whole test, so the remaining events are skipped after a failure. The
        // monitor's fault counts even if all attempts were played.
        ASSERT_TRUE(hasPlayed() && monitor->fault().empty())
            << monitor->fault() << "\n"
            << name << ", seed " << seed << ": " << describeState() << "\n"
            << interruptions.log() << "\n"
            << player.log();
    }
}

TEST_F(InterruptionsTest, all_rewards_and_purchases_arrive)
{
    constexpr int TAPS_PER_PANEL = 12;
    // Another LevelPlayer on top of the interruptions. A tap's time runs from here through
    // `interruptions` and `levelPlayer` to the run, so the monitor stays in use.
    LevelPlayer player([this](double seconds) { interruptions.play(seconds); });
    RandomPlayer random(player, seed);
    const std::string_view panels[] = {OpenPanelEvent::DAILY_BONUS_PANEL.name,
                                       OpenPanelEvent::PURCHASE_PANEL.name,
                                       OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name,
                                       OpenPanelEvent::TREASURE_REWARD_PANEL.name,
                                       OpenPanelEvent::MAP_MERCHANT_PANEL.name,
                                       OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL.name,
                                       OpenPanelEvent::CHESTS_PANEL.name,
                                       OpenPanelEvent::DEALS_PANEL.name,
                                       OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name,
                                       OpenPanelEvent::EGL_LEVEL_START_PANEL.name,
                                       OpenPanelEvent::GIFTS_PANEL.name,
                                       OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL.name};
    // Changing to the map can bring up panels of its own, which would cover the panel under test;
    // therefore they are closed before anything else.
    const auto openMap = [this] {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(6);
        closeAll();
    };
    for (const std::string_view name : panels)
        for (const auto& [example, seconds] : EventsMap::panelExamples(name)) {
            // Adds the panel, its example and the seed to every failure in this round, including
            // those inside called methods.
            SCOPED_TRACE(std::string(name) + " " + example + ", seed " + std::to_string(seed));
            if (GameRun::screenName() != ScreensMap::MAP_SCREEN) // the last taps have led to another screen
                openMap();
            run->loadPanelAssets(); // the other screen has released the panels' assets
            EventsMap::current().open(name, example);
            interruptions.play(seconds);
            // Twelve taps with pauses of 0.1 or 2 seconds: quick ones reach a panel in the middle
            // of an animation, slow ones let it finish.
            for (int tap = 0; tap < TAPS_PER_PANEL; ++tap) {
                random.tapAnything();
                interruptions.play(random.randomBool(0.3) ? 2 : 0.1);
            }
            // No interruptions from here on. The checks below compare final states, and a new
            // absence would set things in motion again.
            run->play(20); // until everything that flies has landed
            closeAll();
            if (name == OpenPanelEvent::CHESTS_PANEL.name || GameRun::screenName() != ScreensMap::MAP_SCREEN)
                openMap(); // only the map updates the bars for rewards of other screens
            // A locking panel that remains after closeAll() would keep the player from using the
            // map.
            EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << describeState();
            if (!SubscriptionModel::current().showAwarding) { // the subscription's next gift is only shown on the map
                // The bar may show fewer coins than the player owns while some are flying. Once
                // they have landed, a difference means that a reward was lost or shown twice.
                EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
                EXPECT_FALSE(LivesModel::current().hasLivesToLand());
            }
            // Ends at the first example that fails, so that the logs end with the taps and
            // interruptions that caused it.
            if (HasFailure())
                FAIL() << random.log() << "\n" << interruptions.log();
        }
}

} // namespace
