// What a new player sees and does, by taps alone.
#include "LevelPlayer.h"
#include "events/OpenPanelEvent.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/TutorialsModel.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/map/IMapControl.h"
#include "view/map/Map.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

struct FirstEveningTest : GameTest {
    FirstEveningTest() { isTaught = true; }

    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::vector<std::string> hints; // that were seen

    static const TutorialPanel* hint()
    {
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            if (const auto* panel = dynamic_cast<const TutorialPanel*>(child.get()))
                if (TutorialsModel::isTutorialDisplayed(panel->initObj.as<TutorialVO>().id))
                    return panel;
        return nullptr;
    }

    /// Reads the hint that shows, and does what it says.
    bool followHint()
    {
        const TutorialPanel* panel = hint();
        if (!panel)
            return false;
        const auto step = panel->initObj.as<TutorialVO>();
        if (hints.empty() || hints.back() != step.id)
            hints.push_back(step.id);
        const Weak<const TutorialPanel> shown = panel;
        run->play(1.2);
        if (!shown || !TutorialsModel::isTutorialDisplayed(step.id))
            return true; // it went while it was read
        if (step.type == TutorialVO::Type::SIMPLE_CLICK)
            player.tap(*panel->childByName("tutorialMessage"));
        else if (panel->isInBubble({3, 3})) // all of the board is free
            player.takePair();
        else
            for (const BubbleVO& bubble : step.bubbles) {
                player.tap(bubble.place.center());
                if (bubble.type != BubbleVO::Type::TILE)
                    break;
            }
        run->play(0.5);
        return true;
    }

    /// Plays the level that is on to its end.
    void playLevel()
    {
        const auto isOver = [] { return GameRun::screen() != ScreensMap::GAME_SCREEN; };
        EXPECT_TRUE(player.playUntil(
            [&] {
                if (!followHint() && player.board() && GameModel::current().playing &&
                    LevelPlayer::screen().playground().isTouchable())
                    static_cast<void>(player.followWay() || player.takePair());
                return isOver();
            },
            300));
    }
};

/// A player who does what he is told, and else the next best thing: plays on, presses the largest button, goes to the
/// next level.
struct Evening : FirstEveningTest {
    static constexpr const char* BUTTONS[] = {"Claim", "Play",   "Open", "Continue",
                                              "Free",  "Got it", "OK",   "closeButton"};

    /// A house that has all its things, or the next level.
    static int nextGoal()
    {
        const UserModel& user = UserModel::current();
        for (const int house : {30001, 30004, 30007})
            if (!user.isLevelFinished(house) && user.maxCompletedLevel() >= 5 && GameModel::checkPoiReady(house))
                return house;
        return user.maxCompletedLevel() + 1;
    }

    /// False when there was nothing to do just now.
    bool act()
    {
        if (followHint())
            return true;
        if (player.board() && GameModel::current().playing && LevelPlayer::screen().playground().isTouchable() &&
            (player.followWay() || player.takePair()))
            return true;
        if (PopUpManager::current().panelsNo() > 0) {
            if (std::ranges::none_of(BUTTONS, [this](const char* each) { return run->sees(each) && run->tap(each); }))
                player.tap(AlignUtil::screenCenter()); // a chest
            return true;
        }
        const Map* map = MapScreen::shownMap();
        if (!map || !map->isTouchable() || !map->node(nextGoal()))
            return false;
        player.tap(MapScreen::getLevelAsTutorialBubble(nextGoal()).front().place.center());
        return true;
    }
};

TEST_F(Evening, leads_to_the_first_gate_and_no_hint_comes_twice)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    ASSERT_TRUE(run->tap("Select"));
    run->play(8); // the first page of the story
    player.tap(AlignUtil::screenCenter());
    for (int step = 0; step < 3000 && !UserModel::current().isLockOpened(1); ++step) {
        act();
        run->play(0.5);
    }
    const std::string last = hints.empty() ? "" : hints.back();
    EXPECT_TRUE(UserModel::current().isLockOpened(1))
        << "stuck after level " << UserModel::current().maxCompletedLevel() << " and the hint " << last;
    std::ranges::sort(hints);
    EXPECT_EQ(std::ranges::adjacent_find(hints), hints.end()) << *std::ranges::adjacent_find(hints);
    for (const char* hint : {"level1_1_match", "level2_1_helper"})
        EXPECT_TRUE(std::ranges::binary_search(hints, hint)) << hint;
}

TEST_F(FirstEveningTest, the_first_two_minutes_teach_the_game)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    ASSERT_TRUE(run->tap("Select"));
    run->play(3);
    ASSERT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name));
    player.tap(AlignUtil::screenCenter()); // has read enough
    run->play(1);
    player.tap(AlignUtil::screenCenter());
    ASSERT_TRUE(player.playUntil([] { return hint() != nullptr; }));
    EXPECT_EQ(GameRun::screen(), ScreensMap::GAME_SCREEN);
    playLevel();
    ASSERT_GE(hints.size(), 2u);
    EXPECT_EQ(hints[0], "level1_1_match");
    EXPECT_EQ(hints[1], "level1_2_match");
    EXPECT_TRUE(UserModel::current().isLevelFinished(1));
    EXPECT_EQ(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name), nullptr);
}

TEST_F(FirstEveningTest, the_first_booster_is_tried_for_nothing_and_some_are_given)
{
    for (int level = 1; level < 7; ++level)
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    SetupMap::FIRST_RUN = false;
    const int before = HelpersModel::current().getAmount(HelpersModel::MAG_GLASS);
    ASSERT_TRUE(player.openLevel(7));
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("level2_1_helper"); }));
    run->play(0.5);
    EXPECT_TRUE(followHint());
    EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
    const int reward = HelpersModel::current().getHelper(HelpersModel::MAG_GLASS)->rewardNo();
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::MAG_GLASS), before + reward);
    run->play(2);
    EXPECT_TRUE(std::ranges::any_of(player.board()->allTiles(), &Tile::isHinted)) << "it shows a pair";
}

} // namespace
