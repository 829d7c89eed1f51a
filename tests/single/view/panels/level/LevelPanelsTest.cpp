#include "app/Window.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "single/view/panels/MapPanelsTest.h"
#include "systems/chests/PredictionTreasureSystem.h"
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
            {.initObj = {.levelNo = 5, .mode = LevelVO::NORMAL, .ending = ending, .stars = stars}});
        run->play(2);
    }
    static bool isStartOpen() { return PopUpManager::current().getPanel<LevelStartPanel>(); }
};

TEST_F(LevelPanelsTest, play_begins_the_level_once)
{
    LevelStartPanel::PLAY_AGAIN_ITEM = "item3";
    openStart(5);
    run->tap("Play");
    run->tap("Play");
    run->play(1);
    EXPECT_EQ(heard, std::vector<std::string>{"gameScreen 5 normal"});
    EXPECT_EQ(*PredictionTreasureSystem::PREDICTED_BY_TUTORIAL, "item3") << "the chests keep the promise";
    EXPECT_EQ(*LevelStartPanel::PLAY_AGAIN_ITEM, "");
}

TEST_F(LevelPanelsTest, the_next_chest_is_played_for)
{
    for (int got = 0; got < 3; ++got) {
        openStart(5);
        EXPECT_EQ(GameModel::current().currentChestsNo(), got);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        ItemsModel::current().addItem(
            LevelsModel::current().getLevel(5)->items.at(static_cast<size_t>(got)).at(0).text(), 1, "5");
    }
}

TEST_F(LevelPanelsTest, a_locked_card_says_what_comes_first)
{
    openStart(5);
    const DisplayObject* card = GameRun::find(Context::stage(), "cardMiddle");
    ASSERT_TRUE(card);
    const DisplayObject* words = ToolTipManager::current().getToolTip(*card);
    ASSERT_TRUE(words);
    EXPECT_FALSE(words->parent());
    EXPECT_TRUE(run->tap("cardMiddle"));
    EXPECT_TRUE(words->parent());
    run->play(4);
    EXPECT_FALSE(words->parent());
}

TEST_F(LevelPanelsTest, friends_have_a_card_when_there_is_something_on_it)
{
    const auto heightOf = [](const char* part) {
        return GameRun::find(Context::stage(), part)->bounds(Context::stage()).height;
    };
    FriendsExample::signIn();
    openStart(5);
    EXPECT_GT(heightOf("highScores"), 100);
    const double besideIt = heightOf("playButton");
    PopUpManager::current().closeAllPanels();
    FriendsModel::current().loadInvitableFriends(Value::list());
    openStart(40); // where none of them has been
    ASSERT_TRUE(isStartOpen());
    EXPECT_EQ(heightOf("highScores"), 0);
    EXPECT_GT(heightOf("playButton"), besideIt) << "the panel has its room";
}

TEST_F(LevelPanelsTest, the_back_key_leaves_the_map_alone)
{
    openStart(5);
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_FALSE(isStartOpen());
    EXPECT_TRUE(heard.empty());
}

TEST_F(LevelPanelsTest, a_turned_device_turns_the_panel)
{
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

TEST_F(LevelPanelsTest, a_level_that_is_not_there_opens_nothing)
{
    openStart(99'999);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

TEST_F(LevelPanelsTest, a_lost_level_can_be_tried_again)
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
