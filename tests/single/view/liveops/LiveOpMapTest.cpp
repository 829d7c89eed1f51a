#include "view/liveops/LiveOpMap.h"

#include "LevelPlayer.h"
#include "app/Window.h"
#include "controller/EventsMap.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "single/GameTest.h"
#include "touch/Touches.h"
#include "utils/AlignUtil.h"
#include "view/liveops/LiveOpMapCharacterCart.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/screens/LiveOpMapScreen.h"

namespace {

struct LiveOpMapTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    /// The guide on the map of an event, at a level.
    const Container* guideAt(int event, int level)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(5);
        ExampleEvents::begin(event, level);
        LiveOpsModel::current().openEvent(event);
        run->play(5);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        return dynamic_cast<const Container*>(GameRun::find(Context::stage(), "guide"));
    }
    /// Plays the next level, and comes back to the map as soon as that is seen.
    void endLevel(const std::string& ending)
    {
        ASSERT_TRUE(run->tap("level" + std::to_string(LiveOpsModel::current().nextLevelNo())));
        run->play(0.5);
        ASSERT_TRUE(run->tap("Play"));
        ASSERT_TRUE(player.playUntil([] { return GameModel::current().playing && LevelPlayer::board(); }));
        GameModel::current().endGame(ending);
        ASSERT_TRUE(player.playUntil([this] {
            return run->screen() == ScreensMap::LIVE_OP_MAP_SCREEN && !ScreensManager::current().isChanging();
        }));
    }
    /// Of the present stage.
    static std::vector<const LiveOpsMapLevel*> levels()
    {
        std::vector<const LiveOpsMapLevel*> all;
        for (int id = 1; id <= LiveOpsModel::current().totalLevels(); ++id)
            if (const DisplayObject* button = GameRun::find(Context::stage(), "level" + std::to_string(id)))
                all.push_back(dynamic_cast<const LiveOpsMapLevel*>(button->parent()));
        return all;
    }
};

/// On foot, in a boat and in a balloon; after the second chest, too.
TEST_F(LiveOpMapTest, whoever_taps_the_guide_can_read_all_that_he_says)
{
    constexpr double BAR = 90; // at the stage's upper edge
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}, {1600, 1200}})
        for (const int event : {ExampleEvents::FESTIVAL, ExampleEvents::CAVE, ExampleEvents::SKY})
            for (const int level : {1, 5, 9}) {
                SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height) + ", event " + std::to_string(event) +
                             ", level " + std::to_string(level));
                Window::current().resize(width, height);
                const Container* guide = guideAt(event, level);
                ASSERT_TRUE(guide);
                player.tap(guide->childAt(0)->bounds(Context::stage()).center());
                run->play(0.3);
                const DisplayObject* speech = GameRun::find(Context::stage(), "dialogue");
                ASSERT_TRUE(speech);
                const Rect words = speech->bounds(Context::stage()), stage = AlignUtil::stageRect();
                EXPECT_NEAR(intersect(words, {0, BAR, stage.width, stage.height - BAR}).area(), words.area(), 1);
            }
}

/// No side of the stage cuts a level or a chest, and nothing lies over the next ones.
TEST_F(LiveOpMapTest, what_stands_on_a_map_is_seen_whole_on_arrival)
{
    constexpr double GEAR = 52, LEVEL = 0.44; // from the middle to the rim; of a level a part of its width
    for (const auto& [width, height] : {std::pair{540, 960}, {720, 1560}, {768, 1024}, {1024, 768}, {1280, 800}})
        for (const int event : {ExampleEvents::FESTIVAL, ExampleEvents::JOURNEY, ExampleEvents::CAVE})
            for (const int level : {1, 4, 8}) {
                SCOPED_TRACE(std::to_string(width) + "x" + std::to_string(height) + ", event " + std::to_string(event) +
                             ", level " + std::to_string(level));
                Window::current().resize(width, height);
                ASSERT_TRUE(guideAt(event, level));
                const Rect stage = AlignUtil::stageRect();
                for (const LiveOpsMapLevel* each : levels()) {
                    const Matrix toStage = each->parent()->matrixTo(&Context::stage());
                    const Rect all = toStage.around(each->room());
                    EXPECT_TRUE(all.x > -1 && all.right() < stage.width + 1) << each->levelNo();
                    if (each->state() != LiveOpsMapLevel::CURRENT)
                        continue;
                    for (const Rect& face : each->faces()) {
                        const Rect place = toStage.around(face);
                        const std::vector<Rect> covers = LiveOpMapScreen::covers();
                        EXPECT_GT((place.center() - covers.front().center()).length(), LEVEL * place.width + GEAR);
                        for (size_t bar = 1; bar < covers.size(); ++bar)
                            EXPECT_TRUE(intersect(place, covers[bar]).isEmpty()) << bar;
                    }
                }
            }
}

TEST_F(LiveOpMapTest, no_bar_covers_the_chest_of_a_mine)
{
    constexpr double SHADOW = 16; // of a bar
    for (const auto& [width, height] : {std::pair{540, 960}, {900, 900}, {960, 720}, {1280, 720}, {1600, 720}}) {
        Window::current().resize(width, height);
        guideAt(ExampleEvents::CART, 5);
        const DisplayObject* chest = GameRun::find(Context::stage(), "chest5");
        ASSERT_TRUE(chest);
        for (const Rect& cover : LiveOpMapScreen::covers())
            EXPECT_LT(intersect(chest->bounds(Context::stage()), cover).height, SHADOW) << width;
    }
}

/// On arrival, with joy, on the way on, and on the way back. Nobody speaks meanwhile.
TEST_F(LiveOpMapTest, a_balloon_is_seen_whole_wherever_it_flies)
{
    constexpr double BAR = 100, LITTLE = 12; // the highest jump may reach over the edge
    const auto expectWhole = [&](const char* when) {
        const DisplayObject* guide = GameRun::find(Context::stage(), "guide");
        ASSERT_TRUE(guide) << when;
        const Rect balloon = guide->bounds(Context::stage()), stage = AlignUtil::stageRect();
        EXPECT_GT(balloon.x, -LITTLE) << when;
        EXPECT_LT(balloon.right(), stage.width + LITTLE) << when;
        EXPECT_GT(balloon.y, BAR) << when;
    };
    for (const auto& [width, height] : {std::pair{540, 960}, {720, 1560}, {960, 540}, {1024, 768}}) {
        Window::current().resize(width, height);
        for (const int level : {1, 4, 5, 10}) {
            guideAt(ExampleEvents::SKY, level);
            expectWhole(std::to_string(width).c_str());
        }
    }
    Window::current().resize(540, 960);
    guideAt(ExampleEvents::SKY, 1);
    for (const char* ending : {GameModel::END_SUCCESS, GameModel::END_MOVESOUT}) {
        endLevel(ending);
        double before = 0;
        for (int moment = 0; moment < 70; ++moment, run->play(0.1)) {
            expectWhole(ending);
            const double x = GameRun::find(Context::stage(), "guide")->bounds(Context::stage()).x;
            const bool isFlying = std::abs(x - std::exchange(before, x)) > 3;
            EXPECT_FALSE(isFlying && GameRun::find(Context::stage(), "dialogue")) << ending << moment;
        }
    }
}

TEST_F(LiveOpMapTest, a_chest_comes_up_when_the_coins_have_landed)
{
    run->loadPanels();
    for (const int event : {ExampleEvents::JOURNEY, ExampleEvents::CART, ExampleEvents::SKY}) {
        guideAt(event, 5);
        const int coins = UserModel::current().shownCoins();
        endLevel(GameModel::END_SUCCESS);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
        EXPECT_EQ(UserModel::current().shownCoins(), coins + 10) << event;
        PopUpManager::current().closeAllPanels();
    }
}

/// There energy has the place of the lives, which are for the world's levels.
TEST_F(LiveOpMapTest, no_heart_flies_to_a_journeys_energy)
{
    run->loadPanels();
    guideAt(ExampleEvents::JOURNEY, 15);
    endLevel(GameModel::END_SUCCESS);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
    run->play(1);
    run->tap("txtInfo"); // or anywhere
    run->play(3);
    ASSERT_TRUE(LivesModel::current().areLivesUnderWay());
    ASSERT_TRUE(run->tap("Claim"));
    EXPECT_FALSE(LivesModel::current().areLivesUnderWay());
    EXPECT_TRUE(LivesModel::current().shownLives().isUnlimited());
}

/// Neither the last word of an event nor the curtain before its next stage.
TEST_F(LiveOpMapTest, a_claimed_prize_has_landed_before_anything_covers_the_map)
{
    run->loadPanels();
    for (const auto& [event, level] : {std::pair{ExampleEvents::FESTIVAL, 12}, {ExampleEvents::JOURNEY, 5}}) {
        SCOPED_TRACE(event);
        guideAt(event, level);
        endLevel(GameModel::END_SUCCESS);
        ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
        run->play(1);
        run->tap("txtInfo"); // or anywhere
        run->play(3);
        ASSERT_TRUE(run->tap("Claim"));
        run->play(0.5);
        ASSERT_LT(UserModel::current().shownCoins(), UserModel::current().coins()) << "they fly";
        EXPECT_FALSE(run->tapAtOnce("closeButton"));
        ASSERT_TRUE(player.playUntil(
            [] { return PopUpManager::current().panelsNo() > 0 || ScreensManager::current().isChanging(); }));
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
        EXPECT_FALSE(LivesModel::current().areLivesUnderWay());
        run->play(3);
        EXPECT_EQ(GameRun::sees("txtTimeLeft"), event == ExampleEvents::JOURNEY) << "an event that is won has no end";
    }
}

TEST_F(LiveOpMapTest, lives_without_end_are_shown_when_their_chest_is_open)
{
    run->loadPanels();
    guideAt(ExampleEvents::FESTIVAL, 12);
    endLevel(GameModel::END_SUCCESS);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives()) << "they are his";
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
    run->play(1);
    EXPECT_FALSE(run->sees("infiniteLivesSymbol"));
    run->tap("txtInfo"); // or anywhere
    run->play(3);
    EXPECT_TRUE(run->tap("Claim"));
    run->play(3); // they fly to their bar
    EXPECT_TRUE(run->sees("infiniteLivesSymbol"));
}

TEST_F(LiveOpMapTest, a_tap_on_a_closed_level_tells_what_opens_it)
{
    for (const int event :
         {ExampleEvents::FESTIVAL, ExampleEvents::JOURNEY, ExampleEvents::CAVE, ExampleEvents::CART}) {
        SCOPED_TRACE(event);
        ASSERT_TRUE(guideAt(event, 2));
        player.tap(*GameRun::find(Context::stage(), "level3"));
        run->play(0.5);
        const DisplayObject* text = ToolTipManager::current().getToolTip(*GameRun::find(Context::stage(), "level3"));
        ASSERT_TRUE(text && text->parent());
        EXPECT_EQ(dynamic_cast<const TextField&>(*dynamic_cast<const Container&>(*text).childAt(1)).text(),
                  "Unlocks when you win level 2");
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    }
}

TEST_F(LiveOpMapTest, a_mine_sounds_as_the_level_ended)
{
    const Ref<Container> map = Context::stage().addChild(make<Container>());
    LiveOpMapCharacterCart mole(*map, "cart_reset");
    std::vector<std::string> sounds;
    SoundsManager::current().onPlay = [&sounds](const std::string& id, const auto&) { sounds.push_back(id); };
    mole.failFly(nullptr, [] {});
    run->play(1);
    SoundsManager::current().onPlay = {};
    EXPECT_EQ(std::ranges::count_if(sounds, [](const std::string& id) { return id.ends_with("fail_jump"); }), 1);
}

/// Nobody pays for lives that he has.
TEST_F(LiveOpMapTest, a_subscribers_gift_is_there_at_once)
{
    ASSERT_TRUE(guideAt(ExampleEvents::FESTIVAL, 2));
    LivesModel& lives = LivesModel::current();
    GameRun::loseLives();
    const int coins = UserModel::current().coins();
    SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 0}, {"gifts", 2}}));
    EXPECT_GT(lives.shownLives().full(), 0);
    EXPECT_GT(UserModel::current().shownCoins(), coins);
    EXPECT_FALSE(SubscriptionModel::current().showAwarding) << "it does not come twice";
}

TEST_F(LiveOpMapTest, nobody_talks_behind_a_chest)
{
    run->loadPanels();
    guideAt(ExampleEvents::FESTIVAL, 4);
    endLevel(GameModel::END_SUCCESS);
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_REWARD_PANEL.name); }));
    for (int second = 0; second < 60; ++second, run->play(1))
        ASSERT_FALSE(GameRun::sees("dialogue")) << second;
}

TEST_F(LiveOpMapTest, in_a_mine_rails_are_heard_when_carts_roll_and_joy_belongs_to_victories)
{
    guideAt(ExampleEvents::CART, 2);
    const auto molly = [] { return GameRun::find(Context::stage(), "molly")->y(); };
    const auto cart = [] { return GameRun::find(Context::stage(), "level2")->toGlobal({}).y; };
    for (const char* ending : {GameModel::END_SUCCESS, GameModel::END_MOVESOUT}) {
        const bool isWon = ending == std::string(GameModel::END_SUCCESS);
        endLevel(ending);
        int rolls = -1, rattles = -1, moment = 0;
        SoundsManager::current().onPlay = [&](const std::string& id, const auto&) {
            if (id.ends_with("win_jump"))
                rattles = moment;
        };
        double highest = molly();
        for (const double start = cart(); moment < 120; ++moment, run->play(0.1)) {
            highest = std::min(highest, molly());
            if (rolls < 0 && std::abs(cart() - start) > 5)
                rolls = moment;
        }
        SoundsManager::current().onPlay = {};
        EXPECT_EQ(highest < -40, isWon);
        EXPECT_EQ(rolls > 0, isWon);
        EXPECT_NEAR(rattles, rolls, 1);
    }
}

/// Who begins the next level before they have moved up.
TEST_F(LiveOpMapTest, in_a_mine_the_played_level_stands_in_front_on_the_return)
{
    guideAt(ExampleEvents::CART, 2);
    const auto placeOf = [](int level) {
        return GameRun::find(Context::stage(), "level" + std::to_string(level))->toGlobal({});
    };
    const Point front = placeOf(2);
    for (int level = 2; level <= 4; ++level) {
        endLevel(GameModel::END_SUCCESS);
        EXPECT_LT((placeOf(level) - front).length(), 1) << level;
        run->play(0.7); // taps count
    }
}

/// The old one is soaked where he has lost.
TEST_F(LiveOpMapTest, in_the_caves_a_new_boat_waits_where_the_stage_began)
{
    const auto boat = [] {
        return dynamic_cast<const Container&>(*GameRun::find(Context::stage(), "guide")).childAt(1);
    };
    Window::current().resize(960, 540); // which does not show the whole stage at once
    ASSERT_TRUE(guideAt(ExampleEvents::CAVE, 6));
    const Point start = boat()->position();
    ASSERT_TRUE(guideAt(ExampleEvents::CAVE, 10));
    Point place = boat()->position();
    endLevel(GameModel::END_MOVESOUT);
    for (int moment = 0; moment < 80; ++moment, run->play(0.1))
        if (boat()->position() != std::exchange(place, boat()->position()))
            ASSERT_EQ(boat()->alpha(), 0) << "nobody sees it jump, " << moment;
    EXPECT_EQ(place, start);
    EXPECT_EQ(boat()->alpha(), 1);
    EXPECT_TRUE(run->tap("level6"));
    run->play(1);
    EXPECT_TRUE(EventsMap::isOpen(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name));
}

TEST_F(LiveOpMapTest, who_says_nothing_shakes_at_least)
{
    for (const int event : {ExampleEvents::CART, ExampleEvents::JOURNEY}) {
        const Container* guide = guideAt(event, 3);
        ASSERT_TRUE(guide);
        const size_t seen = guide->childCount() - 1; // above what only takes touches
        Touches::current().begin(1, guide->childAt(seen)->bounds(Context::stage()).center());
        run->play(0.1);
        EXPECT_NE(guide->x(), 0) << event;
        Touches::current().end(1, {});
    }
}

} // namespace
