/*
 * Sends open events for the start and end panels of a level, lets game time pass, taps elements by
 * name and then checks models, open panels and recorded events. The fixture's helpers send the
 * event and play the time in one step, so a test can examine the panel straight after calling
 * them. State is carried from step to step inside a test: tests that open a second panel first
 * close the previous one and play a second, so that lookups by name don't meet the old panel.
 */
#include "app/Window.h"
#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/attempt/PredictionTreasureSystem.h"
#include "single/view/panels/MapPanelsTest.h"
#include "view/panels/friends/FriendsExample.h"
#include "view/panels/level/LevelEndPanel.h"
#include "view/panels/level/LevelStartPanel.h"

namespace {

struct LevelPanelsTest : MapPanelsTest {
    void openStart(int levelNo)
    {
        Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {levelNo}});
        run->play(1);
    }
    void openEnd(const char* ending, int stars)
    {
        Context::dispatcher().send(
            OpenPanelEvent::LEVEL_END_PANEL,
            {.initObj = {.levelNo = 5, .mode = LevelVO::NORMAL_LEVEL, .ending = ending, .stars = stars}});
        run->play(2);
    }
    static bool isStartOpen() { return PopUpManager::current().getPanel<LevelStartPanel>(); }
};

TEST_F(LevelPanelsTest, play_starts_the_level_once)
{
    // The announced item is set before the panel opens and is used up by the start: afterwards it
    // is found in PREDICTED_BY_TUTORIAL, while PLAY_AGAIN_ITEM is empty again.
    LevelStartPanel::PLAY_AGAIN_ITEM = "item3";
    openStart(5);
    run->tap("Play");
    run->tap("Play");
    run->play(1);
    EXPECT_EQ(events, std::vector<std::string>{"gameScreen 5 normal"});
    EXPECT_EQ(*PredictionTreasureSystem::PREDICTED_BY_TUTORIAL, "item3")
        << "the chests of the level must contain the announced item";
    EXPECT_EQ(*LevelStartPanel::PLAY_AGAIN_ITEM, "");
}

TEST_F(LevelPanelsTest, opening_a_level_selects_the_next_chest)
{
    // Each round checks the current chest and then adds the first item of that chest to move on.
    // In the second round, for example, the item of chest 0 has been added, so the value must be
    // 1.
    for (int openedChests = 0; openedChests < 3; ++openedChests) {
        openStart(5);
        EXPECT_EQ(GameModel::current().currentChestsNo(), openedChests);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ItemsModel::current().addItem(
            LevelsModel::current().getLevel(5)->items.at(static_cast<size_t>(openedChests)).at(0).text(), 1, "5");
    }
}

TEST_F(LevelPanelsTest, the_start_panel_shows_the_stars_of_the_level)
{
    const Ref<Texture> fullStar = AssetsManager::current().getTexture("fullStar");
    for (int stars = 0; stars <= 3; ++stars) {
        UserModel::current().user()->levels[5].stars = stars;
        openStart(5);
        const auto isFull = [&fullStar](const char* name) {
            return dynamic_cast<const Image&>(*GameRun::find(Context::stage(), name)).texture() == fullStar;
        };
        // The bools add up to an int: for stars = 2, exactly two of the three images must have the
        // full texture. Which two they are isn't checked.
        EXPECT_EQ(isFull("star1") + isFull("star2") + isFull("star3"), stars);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(LevelPanelsTest, a_locked_card_shows_a_tooltip)
{
    openStart(5);
    const DisplayObject* card = GameRun::find(Context::stage(), "cardMiddle");
    ASSERT_TRUE(card);
    // The tooltip exists before the card is touched, but without a parent it isn't displayed. The
    // tap attaches this same object, and within four seconds it is detached again.
    const DisplayObject* toolTip = ToolTipManager::current().getToolTip(*card);
    ASSERT_TRUE(toolTip);
    EXPECT_FALSE(toolTip->parent());
    EXPECT_TRUE(run->tap("cardMiddle"));
    EXPECT_TRUE(toolTip->parent());
    run->play(4);
    EXPECT_FALSE(toolTip->parent());
}

TEST_F(LevelPanelsTest, friends_are_only_shown_if_there_are_scores_or_invitations)
{
    const auto heightOf = [](const char* part) {
        return GameRun::find(Context::stage(), part)->bounds(Context::stage()).height;
    };
    FriendsExample::signIn();
    openStart(5);
    EXPECT_GT(heightOf("highScores"), 100);
    // The height is kept before the panel closes, because it is compared with the button of a
    // second panel below.
    const double buttonHeight = heightOf("playButton");
    PopUpManager::current().closeAllPanels();
    // The empty list takes away the invitations and level 40 has no scores, so both reasons to
    // show the friends are gone and the height must be exactly 0.
    FriendsModel::current().loadInvitableFriends(Value::list());
    openStart(40); // a level that no friend has played
    ASSERT_TRUE(isStartOpen());
    EXPECT_EQ(heightOf("highScores"), 0);
    EXPECT_GT(heightOf("playButton"), buttonHeight) << "without friends, the rest of the panel is larger";
}

TEST_F(LevelPanelsTest, closing_with_the_back_key_does_not_notify_the_map)
{
    openStart(5);
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_FALSE(isStartOpen());
    EXPECT_TRUE(events.empty());
}

TEST_F(LevelPanelsTest, panels_change_their_layout_after_a_rotation)
{
    // The lookup by the general type Panel serves both the start and the end panel. The result is
    // dereferenced, so a panel has to be open when this is called.
    const auto isWide = [] {
        const Panel& panel = *PopUpManager::current().getPanel<Panel>();
        return panel.width() > panel.height();
    };
    openStart(5);
    EXPECT_FALSE(isWide());
    Window::current().resize(960, 540);
    run->play(3);
    EXPECT_TRUE(isWide());
    ASSERT_TRUE(run->tap("Play"));
    run->play(1);

    openEnd(GameModel::END_SUCCESS, 2);
    EXPECT_TRUE(isWide());
    Window::current().resize(540, 960);
    run->play(3);
    EXPECT_FALSE(isWide());
    EXPECT_TRUE(run->tap("Continue"));
}

TEST_F(LevelPanelsTest, a_missing_level_opens_no_panel)
{
    // Both counters are checked, as an opening that is given up halfway could leave a lock behind
    // without a panel.
    openStart(99'999);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

TEST_F(LevelPanelsTest, a_lost_level_can_be_repeated)
{
    openEnd(GameModel::END_TIMEOUT, 0);
    ASSERT_TRUE(run->tap("Try again"));
    run->play(1);
    EXPECT_TRUE(isStartOpen());
    PopUpManager::current().closeAllPanels();
    run->play(1);

    openEnd(GameModel::END_SUCCESS, 2);
    ASSERT_TRUE(run->tap("Continue"));
    run->play(1);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
}

} // namespace
