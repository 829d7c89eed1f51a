// Somebody whose device is turned, put away and forgotten for hours at any moment: on the maps of events, in rewards,
// in the store, at the slot machine.
#include "Interruptions.h"
#include "LevelWitness.h"
#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "time/Random.h"
#include "view/panels/events/ExampleEvents.h"

namespace {

/// KELMARA_SEED=7 makes it another life.
struct InterruptedTest : GameTest {
    // Feeds the interruptions, the game's random numbers and the random taps, so a failure can be
    // repeated with the seed that its message prints.
    const unsigned seed = static_cast<unsigned>(setting("KELMARA_SEED", 1));
    // Time is passed down a chain: `life` interrupts and calls `fingers`, which calls the run.
    // Calling run->play() directly lets time pass without interruptions or the witness.
    LevelPlayer fingers{[this](double seconds) { run->play(seconds); }};
    Interruptions life{[this](double seconds) { fingers.play(seconds); }, seed};
    std::unique_ptr<LevelWitness> witness;

    void SetUp() override
    {
        GameTest::SetUp();
        constexpr int LEVELS = 12;
        // Gives 2, 3 and 1 stars in turn: level 1 gets 1 + 1 = 2, level 2 gets 3, level 3 gets 1.
        for (int level = 1; level <= LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1 + level % 3});
        run->play(1);
        start();
        // Seeded after the start, so that random numbers used up while starting do not shift those
        // of the test.
        Random::current().seed(seed);
        run->tap("Just play");
        run->play(6);
        run->loadPanels();
        closeAll();
        // Created only when the greetings are gone, so it sees nothing of the preparations.
        witness = std::make_unique<LevelWitness>();
        fingers.onMoment = [this](double seconds) { witness->look(seconds); };
    }
    // After this `fingers` must not play any more, because its onMoment would use the empty
    // pointer.
    void TearDown() override { witness.reset(); }
    // Closes panels in rounds of 3 seconds. Five rounds always take place, even with nothing open,
    // as a panel may come up late; further rounds follow only while a panel locks the screen, up
    // to 20 rounds or one minute.
    void closeAll()
    {
        constexpr int MOST = 20; // greetings, of which one may follow the other
        const PopUpManager& panels = PopUpManager::current();
        for (int closed = 0; closed < 5 || (panels.lockingPanelsNo() > 0 && closed < MOST); ++closed, run->play(3))
            PopUpManager::current().closeAllPanels();
    }
    // The screen followed by the names of all open panels, separated by commas, for failure
    // messages.
    static std::string situation()
    {
        std::string text = GameRun::screen();
        for (const std::string_view name : EventsMap::names())
            if (EventsMap::isOpen(name))
                text += ", " + std::string(name);
        return text;
    }
};

TEST_F(InterruptedTest, every_event_goes_on)
{
    constexpr int ATTEMPTS = 4, STEPS = 3000, MOST_RESTS = 100;
    for (const auto& [name, event, level] : ExampleEvents::MAPS) {
        const int before = GameModel::current().gameSessionsCounter;
        // Measured against the counter at the start of this event, since it goes on counting
        // across events: from 10, the goal is reached at 14.
        const auto hasPlayed = [before] { return GameModel::current().gameSessionsCounter >= before + ATTEMPTS; };
        const auto isTired = [] { return LivesModel::current().fullLives() == 0; };
        const auto isOver = [] { return GameRun::screen() == ScreensMap::MAP_SCREEN; }; // it ended while he was away
        // Plays through `life`, so an interruption can fall into any of its steps. The run->play()
        // calls around it are the quiet parts.
        MapPlayer player([this](double seconds) { life.play(seconds); });
        for (int rests = 0; rests < MOST_RESTS && !hasPlayed(); ++rests) {
            // The event is begun in the first round and again whenever he is back on the map.
            // After a rest for want of lives he is still in the event and simply plays on.
            if (rests == 0 || isOver()) {
                closeAll();
                ExampleEvents::begin(event, level);
                LiveOpsModel::current().openEvent(event);
                run->play(6);
            }
            // A false result ends the rounds early, and the assertion below then judges by what
            // was played so far.
            if (!player.playUntil([&] { return hasPlayed() || isTired() || isOver(); }, STEPS))
                break;
            LivesModel::current().getLives(); // the server knows how many have come back
            run->play(1);
        }
        // Stops at the first event that fails, as later ones would start from a broken state; the
        // stories tell how it came to that.
        ASSERT_TRUE(hasPlayed() && witness->fault().empty()) << witness->fault() << "\n"
                                                             << name << ", seed " << seed << ": " << situation() << "\n"
                                                             << life.story() << "\n"
                                                             << player.story();
    }
}

TEST_F(InterruptedTest, what_is_given_and_sold_is_there_in_the_end)
{
    constexpr int TAPS = 12;
    // Sits on top of `life`, which still plays through `fingers`, so the witness watches here too.
    LevelPlayer player([this](double seconds) { life.play(seconds); });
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
    const auto openMap = [this] {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(6);
        closeAll();
    };
    for (const std::string_view name : panels)
        for (const auto& [example, seconds] : EventsMap::examples(name)) {
            SCOPED_TRACE(std::string(name) + " " + example + ", seed " + std::to_string(seed));
            if (GameRun::screen() != ScreensMap::MAP_SCREEN) // to which he has come
                openMap();
            run->loadPanels(); // that screen has let their pictures go
            EventsMap::current().open(name, example);
            life.play(seconds);
            // The pauses of 2 or 0.1 seconds make some taps hit a settled panel and others one
            // that is still moving.
            for (int tap = 0; tap < TAPS; ++tap) {
                random.tapAnything();
                life.play(random.isLucky(0.3) ? 2 : 0.1);
            }
            // Uses the run itself, because another interruption could keep things from settling
            // before they are checked.
            run->play(20); // whatever flies has landed
            closeAll();
            if (name == OpenPanelEvent::CHESTS_PANEL.name || GameRun::screen() != ScreensMap::MAP_SCREEN)
                openMap(); // which tells of what he has got elsewhere
            EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << situation();
            if (!SubscriptionModel::current().showAwarding) { // a gift of the next day waits for the map
                // The number on display may lag behind the real one while coins fly, so they are
                // compared only after everything has landed.
                EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
                EXPECT_FALSE(LivesModel::current().areLivesUnderWay());
            }
            // HasFailure() also sees the EXPECT failures above. Stopping here keeps the printed
            // path down to the taps that led to the first failure.
            if (HasFailure())
                FAIL() << random.path() << "\n" << life.story();
        }
}

} // namespace
