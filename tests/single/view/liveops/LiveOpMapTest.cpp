/*
 * Opens the maps of example events in the running game and checks where levels, guides, bars and
 * bubbles are on the screen, and in which order animations, sounds and panels come. A test sets
 * the window size, opens an event at a chosen level, and often ends that level at once with a
 * victory or a defeat. Control then returns just as the map is visible again, so the animations
 * after a level can be followed step by step. Models, stage and window are shared by the whole
 * game, and what one round of a loop changes is still there in the next. Positions are compared in
 * stage coordinates.
 */
#include "view/liveops/LiveOpMap.h"

#include "DeviceRotation.h"
#include "LevelPlayer.h"
#include "app/Window.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/EnergyModel.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "touch/Touches.h"
#include "utils/AlignUtil.h"
#include "view/liveops/LiveOpMapCharacterCart.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/screens/LiveOpMapScreen.h"

namespace {

// The player gets a function that passes time on to the game. It reads the current run at each
// call, so it may be built before the game has started.
struct LiveOpMapTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    /// Opens the map of an event with the guide at this level, and returns the guide.
    const Container* openEventMap(int event, int level)
    {
        // Leaves for the normal map first, so that the event's map is built anew even if it was
        // open already. The tests on rotation rely on this when they open the same event twice.
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(5);
        ExampleEvents::startEvent(event, level);
        LiveOpsModel::current().openEvent(event);
        run->play(5);
        // Panels that came up with the map would lie over the guide and the levels and take their
        // taps.
        PopUpManager::current().closeAllPanels();
        run->play(1);
        // The result is null if no guide is on the stage or if it is not a container, so tests
        // that use it check it first.
        return dynamic_cast<const Container*>(GameRun::find(Context::stage(), "guide"));
    }
    /// Starts the next level, ends it with this result, and returns as soon as the map is visible again.
    void endLevel(
        const std::string& ending, const std::function<void()>& duringLevel = [] {})
    {
        // A failed assertion leaves this method but not the test that called it, which goes on
        // with its next line.
        ASSERT_TRUE(run->tap("level" + std::to_string(LiveOpsModel::current().nextLevelNo())));
        run->play(0.5);
        ASSERT_TRUE(run->tap("Play"));
        // The level can be ended only once it is being played on an existing board, and
        // duringLevel() may count on both.
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().playing && LevelPlayer::board(); }));
        duringLevel();
        // Ends the level through the model without matching a tile, so the outcome does not depend
        // on the layout.
        GameModel::current().endGame(ending);
        // The name of the screen is not enough, since the change to it can still be under way.
        ASSERT_TRUE(player.playUntil([this] {
            return run->screenName() == ScreensMap::LIVE_OP_MAP_SCREEN && !ScreensManager::current().isChanging();
        }));
    }
    /// Checks that the next level has the same bounds on the screen, except for rounding errors.
    static void expectNextLevelAt(const Rect& expected)
    {
        // The height is left to the width, as both come from the same button.
        constexpr double TOLERANCE = 4;
        const Rect bounds = nextLevelBounds();
        EXPECT_NEAR(bounds.x, expected.x, TOLERANCE);
        EXPECT_NEAR(bounds.y, expected.y, TOLERANCE);
        EXPECT_NEAR(bounds.width, expected.width, TOLERANCE);
    }
    static Rect nextLevelBounds()
    {
        // The button is looked up by name at each call, because a rotation or a return from a
        // level may have replaced it.
        const std::string name = "level" + std::to_string(LiveOpsModel::current().nextLevelNo());
        const DisplayObject* button = GameRun::find(Context::stage(), name);
        // Without such a button the rectangle is empty and lies at 0, 0, which differs from the
        // place of a level on the map.
        return button ? button->bounds(Context::stage()) : Rect();
    }
    /// Returns the levels of the current stage.
    static std::vector<const LiveOpsMapLevel*> levels()
    {
        std::vector<const LiveOpsMapLevel*> all;
        // Runs through the numbers of the whole event. Levels of other stages have no button on
        // the stage and are skipped.
        for (int id = 1; id <= LiveOpsModel::current().totalLevels(); ++id)
            if (const DisplayObject* button = GameRun::find(Context::stage(), "level" + std::to_string(id)))
                all.push_back(dynamic_cast<const LiveOpsMapLevel*>(button->parent()));
        // The name belongs to the button, and its parent is the view of the level. The order is
        // that of the level numbers.
        return all;
    }
};

/// The three events have guides on foot, in a boat and in a balloon. Levels 5 and 9 are in later stages.
TEST_F(LiveOpMapTest, the_speech_bubble_of_the_guide_is_inside_the_screen)
{
    constexpr double BAR_HEIGHT = 90; // height of the bar at the top of the screen
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}, {1600, 1200}})
        for (const int event : {ExampleEvents::FESTIVAL_ID, ExampleEvents::CAVE_ID, ExampleEvents::SKY_ID})
            for (const int level : {1, 5, 9}) {
                SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height) + ", event " + std::to_string(event) +
                             ", level " + std::to_string(level));
                Window::current().resize(width, height);
                const Container* guide = openEventMap(event, level);
                ASSERT_TRUE(guide);
                // The bubble appears after a tap on the guide, here on the centre of its first
                // child.
                player.tap(guide->childAt(0)->bounds(Context::stage()).center());
                run->play(0.3);
                const DisplayObject* bubble = GameRun::find(Context::stage(), "dialogue");
                ASSERT_TRUE(bubble);
                const Rect bubbleBounds = bubble->bounds(Context::stage()), stage = AlignUtil::stageRect();
                // Only a bubble that lies wholly in the area below the bar keeps its full size
                // when it is cut to that area. One of 200 by 100 that reaches 5 units over the
                // edge would keep 19500 of 20000 and fail.
                EXPECT_NEAR(intersect(bubbleBounds, {0, BAR_HEIGHT, stage.width, stage.height - BAR_HEIGHT}).area(),
                            bubbleBounds.area(), 1);
            }
}

/// All levels and chests must be inside the screen, and nothing may cover the next level.
TEST_F(LiveOpMapTest, all_levels_are_visible_when_the_map_opens)
{
    // radius of the settings button; radius of a level as a part of its width
    constexpr double BUTTON_RADIUS = 52, LEVEL_RADIUS = 0.44;
    for (const auto& [width, height] : {std::pair{540, 960}, {720, 1560}, {768, 1024}, {1024, 768}, {1280, 800}})
        for (const int event : {ExampleEvents::FESTIVAL_ID, ExampleEvents::TRAINING_ID, ExampleEvents::CAVE_ID})
            for (const int level : {1, 4, 8}) {
                SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height) + ", event " + std::to_string(event) +
                             ", level " + std::to_string(level));
                Window::current().resize(width, height);
                ASSERT_TRUE(openEventMap(event, level));
                const Rect stage = AlignUtil::stageRect();
                for (const LiveOpsMapLevel* view : levels()) {
                    // The bounds of a level are given in the coordinates of its parent, so they
                    // need the parent's matrix to be compared with the stage.
                    const Matrix toStage = view->parent()->matrixTo(&Context::stage());
                    const Rect levelBounds = toStage.boundsOf(view->visibleBounds());
                    EXPECT_TRUE(levelBounds.x > -1 && levelBounds.right() < stage.width + 1) << view->levelNo();
                    // The left and right edges are checked for each level, but covers matter just
                    // for the one that the player is to tap next.
                    if (view->state() != LiveOpsMapLevel::CURRENT)
                        continue;
                    for (const Rect& visibleArea : view->visiblePartsBounds()) {
                        const Rect areaOnStage = toStage.boundsOf(visibleArea);
                        const std::vector<Rect> covers = LiveOpMapScreen::coveredMapAreas();
                        // The first covered area is the round settings button, so the distance of
                        // the centres is compared with the sum of both radii. An area 100 wide
                        // needs more than 44 + 52 = 96. A comparison of rectangles would also
                        // object to corners that are empty.
                        EXPECT_GT((areaOnStage.center() - covers.front().center()).length(),
                                  LEVEL_RADIUS * areaOnStage.width + BUTTON_RADIUS);
                        // Starts at 1 because the button at index 0 has been checked as a circle.
                        // The others are bars, which may not even touch the level.
                        for (size_t bar = 1; bar < covers.size(); ++bar)
                            EXPECT_TRUE(intersect(areaOnStage, covers[bar]).isEmpty()) << bar;
                    }
                }
            }
}

TEST_F(LiveOpMapTest, a_map_is_at_the_same_position_after_a_rotation_as_if_it_opens_in_this_orientation)
{
    for (const ExampleEvents::Map& event : ExampleEvents::MAPS)
        for (const bool areSettingsOpen : {false, true})
            for (const DeviceRotation::RotationMoment moment : DeviceRotation::MOMENTS) {
                SCOPED_TRACE(event.name + (areSettingsOpen ? std::string(", settings, ") : ", ") +
                             std::to_string(moment));
                openEventMap(event.eventId, event.nextLevel);
                if (areSettingsOpen)
                    EXPECT_TRUE(run->tap("settingsButton"));
                // The window stays rotated afterwards, so the next round begins in the orientation
                // that this one leaves behind.
                DeviceRotation::rotate(moment);
                run->play(2);
                const Rect rotated = nextLevelBounds();
                // Opens the same level once more in the new orientation. This fresh map is the
                // measure for the one that was rotated while open.
                openEventMap(event.eventId, event.nextLevel);
                expectNextLevelAt(rotated);
            }
}

TEST_F(LiveOpMapTest, a_map_is_at_the_same_position_if_the_device_was_rotated_during_a_level)
{
    const auto loseLevel = [this](const ExampleEvents::Map& event, const std::function<void()>& duringLevel) {
        openEventMap(event.eventId, event.nextLevel);
        // Each round plays two levels, and a lack of energy must not keep one of them from
        // starting.
        EnergyModel::current().refillEnergy();
        endLevel(GameModel::END_MOVESOUT, duringLevel);
        run->play(5);
        return nextLevelBounds();
    };
    for (const ExampleEvents::Map& event : ExampleEvents::MAPS)
        for (const DeviceRotation::RotationMoment moment :
             {DeviceRotation::WHILE_GAME_IS_OPEN, DeviceRotation::BEFORE_RETURN_TO_GAME}) {
            SCOPED_TRACE(event.name + std::string(AlignUtil::isLandscape() ? ", wide" : ", upright"));
            // The rotation comes either during the level or before the return to it, as the moment
            // says, and the map is built after that.
            const Rect rotated = loseLevel(event, [moment] { DeviceRotation::rotate(moment); });
            // The same defeat without a rotation. The window is already in its new orientation, so
            // both maps should look alike.
            loseLevel(event, [] {});
            expectNextLevelAt(rotated);
        }
}

/// From a square window to a phone that is three times as long as wide.
TEST_F(LiveOpMapTest, the_map_of_a_cart_event_covers_the_screen)
{
    for (const auto& [width, height] : {std::pair{540, 540}, {540, 1200}, {540, 1320}, {540, 1620}, {1620, 540}})
        for (const int level : {3, 7}) { // the map of the second stage is mirrored
            SCOPED_TRACE(std::to_string(height) + ", level " + std::to_string(level));
            Window::current().resize(width, height);
            openEventMap(ExampleEvents::CART_ID, level);
            const Rect stage = AlignUtil::stageRect(), next = nextLevelBounds();
            // Three parents above a level is the container of the map. If its bounds cut to the
            // stage are the stage itself, no edge is left bare.
            EXPECT_EQ(intersect(levels().front()->parent()->parent()->parent()->bounds(Context::stage()), stage),
                      stage);
            // A rectangle equals its intersection with the stage only if it lies wholly inside.
            EXPECT_EQ(intersect(next, stage), next);
        }
}

TEST_F(LiveOpMapTest, bars_do_not_cover_the_chest_of_a_cart_event)
{
    constexpr double SHADOW_WIDTH = 16; // how far a bar's shadow reaches beyond the bar
    for (const auto& [width, height] : {std::pair{540, 960}, {900, 900}, {960, 720}, {1280, 720}, {1600, 720}}) {
        Window::current().resize(width, height);
        openEventMap(ExampleEvents::CART_ID, 5);
        const DisplayObject* chest = GameRun::find(Context::stage(), "chest5");
        ASSERT_TRUE(chest);
        // The covered areas include the shadows, which may fall on the chest. An overlap less high
        // than a shadow is therefore accepted.
        for (const Rect& cover : LiveOpMapScreen::coveredMapAreas())
            EXPECT_LT(intersect(chest->bounds(Context::stage()), cover).height, SHADOW_WIDTH) << width;
    }
}

/// Checks the balloon when the map opens, when it celebrates a victory, and when it flies to the next level or back.
/// The guide must not speak during a flight.
TEST_F(LiveOpMapTest, a_balloon_is_always_inside_the_screen)
{
    constexpr double BAR_HEIGHT = 100, TOLERANCE = 12; // `TOLERANCE`: how far a jump may reach over the edge
    const auto expectOnScreen = [&](const char* when) {
        const DisplayObject* guide = GameRun::find(Context::stage(), "guide");
        // Leaves just this lambda if the guide is missing, so that the lines below do not use a
        // null pointer while the test itself goes on.
        ASSERT_TRUE(guide) << when;
        const Rect balloon = guide->bounds(Context::stage()), stage = AlignUtil::stageRect();
        EXPECT_GT(balloon.x, -TOLERANCE) << when;
        EXPECT_LT(balloon.right(), stage.width + TOLERANCE) << when;
        EXPECT_GT(balloon.y, BAR_HEIGHT) << when;
    };
    for (const auto& [width, height] : {std::pair{540, 960}, {720, 1560}, {960, 540}, {1024, 768}}) {
        Window::current().resize(width, height);
        for (const int level : {1, 4, 5, 10}) {
            openEventMap(ExampleEvents::SKY_ID, level);
            // The temporary string lives until the call has returned, so the pointer into it stays
            // valid for the messages.
            expectOnScreen(std::to_string(width).c_str());
        }
    }
    Window::current().resize(540, 960);
    openEventMap(ExampleEvents::SKY_ID, 1);
    for (const char* ending : {GameModel::END_SUCCESS, GameModel::END_MOVESOUT}) {
        // The defeat is played on the map that the victory has left, so the balloon first flies on
        // and later back.
        endLevel(ending);
        double before = 0;
        // Follows the balloon for seven seconds in steps of 0.1, since a flight may leave the
        // screen for a moment between its start and its end.
        for (int moment = 0; moment < 70; ++moment, run->play(0.1)) {
            expectOnScreen(ending);
            const double x = GameRun::find(Context::stage(), "guide")->bounds(Context::stage()).x;
            // The exchange gives the position of the previous step and stores the new one. From
            // 200 to 210 is a move of 10 and counts as a flight, while swaying by up to 3 does
            // not. As the value starts at 0, the first step counts as a flight for nearly any
            // position, and a bubble is not accepted there either.
            const bool isFlying = std::abs(x - std::exchange(before, x)) > 3;
            EXPECT_FALSE(isFlying && GameRun::find(Context::stage(), "dialogue")) << ending << moment;
        }
    }
}

TEST_F(LiveOpMapTest, a_chest_opens_after_the_animation_of_the_coins)
{
    run->loadPanelAssets();
    for (const int event : {ExampleEvents::TRAINING_ID, ExampleEvents::CART_ID, ExampleEvents::SKY_ID}) {
        openEventMap(event, 5);
        // The coins on display, not those in the account: they catch up when the animation
        // delivers them.
        const int coins = UserModel::current().shownCoins();
        endLevel(GameModel::END_SUCCESS);
        ASSERT_TRUE(
            player.playUntil([] { return EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
        // The panel of the chest has just opened. The ten coins of the victory must have arrived
        // in the display by then, and not while the panel covers it.
        EXPECT_EQ(UserModel::current().shownCoins(), coins + 10) << event;
        PopUpManager::current().closeAllPanels();
    }
}

/// In training events, the bar shows energy instead of lives.
TEST_F(LiveOpMapTest, lives_from_a_chest_do_not_fly_to_the_energy_bar)
{
    run->loadPanelAssets();
    openEventMap(ExampleEvents::TRAINING_ID, 15);
    endLevel(GameModel::END_SUCCESS);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
    run->play(1);
    run->tap("txtInfo"); // a tap anywhere opens the chest
    run->play(3);
    // The chest is open and its lives are still waiting to be shown. Without this state the check
    // after the claim would prove nothing.
    ASSERT_TRUE(LivesModel::current().hasLivesToLand());
    ASSERT_TRUE(run->tap("Claim"));
    // No time is played after the tap, so the lives must have been added to the display directly
    // and not by a flight.
    EXPECT_FALSE(LivesModel::current().hasLivesToLand());
    EXPECT_TRUE(LivesModel::current().shownLives().isUnlimited());
}

/// Neither the panel at the end of an event nor the loading curtain before the next stage may cover the animation of
/// the rewards.
TEST_F(LiveOpMapTest, the_animation_of_rewards_ends_before_anything_covers_the_map)
{
    run->loadPanelAssets();
    for (const auto& [event, level] : {std::pair{ExampleEvents::FESTIVAL_ID, 12}, {ExampleEvents::TRAINING_ID, 5}}) {
        SCOPED_TRACE(event);
        openEventMap(event, level);
        endLevel(GameModel::END_SUCCESS);
        ASSERT_TRUE(
            player.playUntil([] { return EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
        run->play(1);
        run->tap("txtInfo"); // a tap anywhere opens the chest
        run->play(3);
        ASSERT_TRUE(run->tap("Claim"));
        run->play(0.5);
        // The display still lags behind the account here. The checks that follow have a meaning
        // only while this is so.
        ASSERT_LT(UserModel::current().shownCoins(), UserModel::current().coins()) << "the animation is still running";
        EXPECT_FALSE(run->tapImmediately("closeButton"));
        // Stops at whichever comes first, a panel or a change of the screen, since one event ends
        // here and the other goes on to its next stage.
        ASSERT_TRUE(player.playUntil(
            [] { return PopUpManager::current().panelsNo() > 0 || ScreensManager::current().isChanging(); }));
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
        EXPECT_FALSE(LivesModel::current().hasLivesToLand());
        run->play(3);
        // Level 12 wins the first event, while the second goes on after level 5 and still has time
        // left.
        EXPECT_EQ(GameRun::isOnScreen("txtTimeLeft"), event == ExampleEvents::TRAINING_ID)
            << "an event that was won shows no remaining time";
    }
}

TEST_F(LiveOpMapTest, unlimited_lives_are_shown_after_their_chest_was_opened)
{
    run->loadPanelAssets();
    openEventMap(ExampleEvents::FESTIVAL_ID, 12);
    endLevel(GameModel::END_SUCCESS);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives()) << "the player already has the lives";
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
    run->play(1);
    // The account has the unlimited lives, but the display must not give away what is in the chest
    // before it is opened.
    EXPECT_FALSE(run->isOnScreen("infiniteLivesSymbol"));
    run->tap("txtInfo"); // a tap anywhere opens the chest
    run->play(3);
    EXPECT_TRUE(run->tap("Claim"));
    run->play(3); // waits for the animation of the lives
    EXPECT_TRUE(run->isOnScreen("infiniteLivesSymbol"));
}

TEST_F(LiveOpMapTest, a_tap_on_a_locked_level_shows_what_opens_it)
{
    for (const int event :
         {ExampleEvents::FESTIVAL_ID, ExampleEvents::TRAINING_ID, ExampleEvents::CAVE_ID, ExampleEvents::CART_ID}) {
        SCOPED_TRACE(event);
        ASSERT_TRUE(openEventMap(event, 2));
        // Level 2 is the next one, so level 3 is the nearest that is still locked.
        player.tap(*GameRun::find(Context::stage(), "level3"));
        run->play(0.5);
        // A tooltip is found through the object that it belongs to. It has a parent only while it
        // is on display.
        const DisplayObject* text = ToolTipManager::current().getToolTip(*GameRun::find(Context::stage(), "level3"));
        ASSERT_TRUE(text && text->parent());
        // The second child of the tooltip holds its text. The casts by reference throw if the
        // structure is different.
        EXPECT_EQ(dynamic_cast<const TextField&>(*dynamic_cast<const Container&>(*text).childAt(1)).text(),
                  "Unlocks when you win level 2");
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    }
}

TEST_F(LiveOpMapTest, a_defeat_in_a_cart_event_has_its_own_sound)
{
    // The guide gets an empty container instead of an event's map, so no other part of a map can
    // add a sound.
    const Ref<Container> map = Context::stage().addChild(make<Container>());
    LiveOpMapCharacterCart guide(*map, "cart_reset");
    std::vector<std::string> sounds;
    // The hook writes into a local list by reference, so it has to be taken out again before the
    // list goes out of scope.
    SoundsManager::current().onPlay = [&sounds](const std::string& id, const auto&) { sounds.push_back(id); };
    guide.failFly(nullptr, [] {});
    run->play(1);
    SoundsManager::current().onPlay = {};
    // Just the end of the name is compared, and the sound must come exactly once.
    EXPECT_EQ(std::ranges::count_if(sounds, [](const std::string& id) { return id.ends_with("fail_jump"); }), 1);
}

/// The lives of the daily gift must be shown immediately, so that the player doesn't buy lives that he already has.
TEST_F(LiveOpMapTest, the_daily_gift_of_a_subscription_is_shown_immediately)
{
    ASSERT_TRUE(openEventMap(ExampleEvents::FESTIVAL_ID, 2));
    LivesModel& lives = LivesModel::current();
    GameRun::reduceLivesTo();
    // Read before the subscription starts, so that a rise can be told from the coins the player
    // already had.
    const int coins = UserModel::current().coins();
    SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 0}, {"gifts", 2}}));
    // No time is played after setActive(), so anything that waits for an animation would still be
    // missing here.
    EXPECT_GT(lives.shownLives().usableLives(), 0);
    EXPECT_GT(UserModel::current().shownCoins(), coins);
    EXPECT_FALSE(SubscriptionModel::current().showAwarding) << "the gift must not be shown again on the normal map";
}

TEST_F(LiveOpMapTest, the_guide_does_not_speak_behind_an_open_panel)
{
    run->loadPanelAssets();
    openEventMap(ExampleEvents::FESTIVAL_ID, 4);
    endLevel(GameModel::END_SUCCESS);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
    // The reward panel is left open for a whole minute, and the bubble is looked for once each
    // second.
    for (int second = 0; second < 60; ++second, run->play(1))
        ASSERT_FALSE(GameRun::isOnScreen("dialogue")) << second;
}

TEST_F(LiveOpMapTest, in_a_cart_event_carts_move_with_a_sound_and_only_after_a_victory)
{
    openEventMap(ExampleEvents::CART_ID, 2);
    // Both places are read anew at each call, as the map is rebuilt after a level. The guide's
    // height is relative to its parent and shows its jump, while the cart's is on the stage and
    // shows the map moving under it.
    const auto guideY = [] { return GameRun::find(Context::stage(), "molly")->y(); };
    const auto cartY = [] { return GameRun::find(Context::stage(), "level2")->toGlobal({}).y; };
    for (const char* ending : {GameModel::END_SUCCESS, GameModel::END_MOVESOUT}) {
        const bool isWon = ending == std::string(GameModel::END_SUCCESS);
        endLevel(ending);
        // Times are counted in steps of 0.1 seconds, and -1 means that it has not happened.
        int moveTime = -1, soundTime = -1, moment = 0;
        // The hook refers to variables of this round, so it is removed before the round ends.
        SoundsManager::current().onPlay = [&](const std::string& id, const auto&) {
            if (id.ends_with("win_jump"))
                soundTime = moment;
        };
        double minY = guideY();
        // Watches twelve seconds. The move begins with the first step at which the cart is more
        // than 5 units from its start, so it cannot be step 0.
        for (const double start = cartY(); moment < 120; ++moment, run->play(0.1)) {
            minY = std::min(minY, guideY());
            if (moveTime < 0 && std::abs(cartY() - start) > 5)
                moveTime = moment;
        }
        SoundsManager::current().onPlay = {};
        // Upwards is negative, so a jump takes the guide above -40. After a defeat it must stay
        // below that.
        EXPECT_EQ(minY < -40, isWon);
        EXPECT_EQ(moveTime > 0, isWon);
        // After a victory the sound may be one step off the move. After a defeat the move is -1,
        // so the sound must be missing as well.
        EXPECT_NEAR(soundTime, moveTime, 1);
    }
}

/// The player can start the next level before the carts have moved.
TEST_F(LiveOpMapTest, in_a_cart_event_the_played_level_is_in_front_when_the_map_opens)
{
    openEventMap(ExampleEvents::CART_ID, 2);
    const auto positionOf = [](int level) {
        return GameRun::find(Context::stage(), "level" + std::to_string(level))->toGlobal({});
    };
    // The place of the level to play when the map was opened directly. Each level that has just
    // been won must appear there before the carts move on.
    const Point front = positionOf(2);
    for (int level = 2; level <= 4; ++level) {
        endLevel(GameModel::END_SUCCESS);
        EXPECT_LT((positionOf(level) - front).length(), 1) << level;
        // Short enough that the next level is started while the move is still ahead or under way.
        run->play(0.7); // until taps are accepted
    }
}

TEST_F(LiveOpMapTest, after_a_defeat_a_new_boat_appears_at_the_start_of_the_stage)
{
    // The boat is the second child of the guide. It is looked up each time because the return from
    // a level brings a new map.
    const auto boat = [] {
        return dynamic_cast<const Container&>(*GameRun::find(Context::stage(), "guide")).childAt(1);
    };
    Window::current().resize(960, 540); // in this window, the stage is only partly visible
    // Level 6 is the first of its stage, so opening the event there gives the place to which a new
    // boat must come.
    ASSERT_TRUE(openEventMap(ExampleEvents::CAVE_ID, 6));
    const Point start = boat()->position();
    ASSERT_TRUE(openEventMap(ExampleEvents::CAVE_ID, 10));
    Point position = boat()->position();
    endLevel(GameModel::END_MOVESOUT);
    // Compares each step of 0.1 seconds with the one before and keeps the new position. At a step
    // where the boat has moved it must be invisible, so the player does not see it jump from level
    // 10 to the start.
    for (int moment = 0; moment < 80; ++moment, run->play(0.1))
        if (boat()->position() != std::exchange(position, boat()->position()))
            ASSERT_EQ(boat()->alpha(), 0) << "the boat must be invisible when its position changes, " << moment;
    EXPECT_EQ(position, start);
    EXPECT_EQ(boat()->alpha(), 1);
    // The defeat has also put the player back, so level 6 can be started again.
    EXPECT_TRUE(run->tap("level6"));
    run->play(1);
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
}

TEST_F(LiveOpMapTest, guides_without_texts_shake_when_they_are_tapped)
{
    for (const int event : {ExampleEvents::CART_ID, ExampleEvents::TRAINING_ID}) {
        const Container* guide = openEventMap(event, 3);
        ASSERT_TRUE(guide);
        // the last child is the visible one; the others only receive touches
        const size_t visibleChild = guide->childCount() - 1;
        // The finger stays down, so the shake must begin with the touch and not with its end.
        Touches::current().begin(1, guide->childAt(visibleChild)->bounds(Context::stage()).center());
        run->play(0.1);
        EXPECT_NE(guide->x(), 0) << event;
        // Lifts the finger before the next event, which uses the same number for its touch.
        Touches::current().end(1, {});
    }
}

} // namespace
