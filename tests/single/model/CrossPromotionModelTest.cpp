/*
 * Feeds lists of games as JSON to the one current CrossPromotionModel and checks which names it
 * hands out, how stepping through a list wraps around and when the panel opens. The tests reach
 * the model through games(), and what readGames has stored stays in force for the calls after it,
 * so the order of steps within a test matters. The choice is random, so shares are compared with a
 * tolerance.
 */
#include "model/CrossPromotionModel.h"

#include "Progress.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "single/GameTest.h"

#include <map>

namespace {

struct CrossPromotionModelTest : GameTest {
    static CrossPromotionModel& games() { return CrossPromotionModel::current(); }
    // A name that was never drawn gets no entry here. Reading it later with [] creates it with 0,
    // which the check of "never" relies on.
    static std::map<std::string, int> countShownGames(int times)
    {
        const Ref<Image> frame = make<Image>();
        std::map<std::string, int> counts;
        for (int i = 0; i < times; ++i)
            ++counts[games().getPromoGame("more_games", *frame)];
        return counts;
    }
};

TEST_F(CrossPromotionModelTest, the_weight_of_a_game_decides_how_often_it_is_shown)
{
    games().readGames(R"({"more_games": [{"game_name": "a", "weight": 0.5}, {"game_name": "b", "weight": 0.25},
                                         {"game_name": "never", "weight": 0.004}]})");
    auto counts = countShownGames(3000);
    // The ratio of the weights counts, not their sum: 0.5 to 0.25 gives 2/3 and 1/3 of 3000 draws.
    // The standard deviation is about 26, so 150 leaves ample room for chance.
    EXPECT_NEAR(counts["a"], 2000, 150);
    EXPECT_NEAR(counts["b"], 1000, 150);
    // Taken as it is, a weight of 0.004 would give about 16 of the 3000 draws. Zero shows that so
    // small a weight excludes the game.
    EXPECT_EQ(counts["never"], 0);

    games().readGames(R"({"more_games": [{"game_name": "a"}, {"game_name": "b", "weight": -2}]})");
    EXPECT_NEAR(countShownGames(3000)["b"], 1500, 150) << "games without a positive weight have the same chance";
    // A forced game must win against even a huge weight.
    games().readGames(R"({"more_games": [{"game_name": "a", "weight": 1e300}, {"game_name": "b", "force": true}]})");
    EXPECT_EQ(countShownGames(10)["b"], 10);
    EXPECT_FALSE(games().hasPromoGames("more_games", true));
}

TEST_F(CrossPromotionModelTest, an_invalid_list_of_games_is_ignored)
{
    const Ref<Image> frame = make<Image>();
    EXPECT_EQ(games().getPromoGame("more_games", *frame), "");
    games().readGames(R"({"more_games": [{"game_name": "a"}, {"game_name": "b"}, {"game_name": "c"}]})");
    // Neither text that isn't JSON nor wrong types under other keys may remove the three games
    // read before.
    games().readGames("<html>");
    games().readGames(R"({"in_game": 7, "out_of_lives": [3]})");
    EXPECT_TRUE(games().hasPromoGames("more_games", true));

    // The first game is random, so the loop steps on to "a" for a fixed start. Three steps forward
    // then give b, c, a and two steps back give c, b.
    std::string shownGames = games().getPromoGame("more_games", *frame);
    while (shownGames != "a")
        shownGames = games().getNextGame("more_games", *frame, 1);
    for (const int direction : {1, 1, 1, -1, -1})
        shownGames += games().getNextGame("more_games", *frame, direction);
    EXPECT_EQ(shownGames, "abcacb");
}

TEST_F(CrossPromotionModelTest, the_panel_opens_once_at_launch_and_only_if_there_is_a_game_to_show)
{
    Progress::winLevelsUpTo(12);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    AutoPopController& pops = AutoPopController::current();
    CrossPromotionModel::ENABLE_CROSS_PROMOTION = true;
    int panels = 0;
    // Looks for the panel once per second for twelve seconds. Closing all panels after each look
    // keeps one opening from being counted twice, and std::exchange resets the sum for the next
    // call.
    const auto countPanels = [&] {
        for (int i = 0; i < 12; ++i, run->play(1)) {
            panels += PopUpManager::current().getPanel(OpenPanelEvent::CROSS_PROMOTION_PANEL.name) != nullptr;
            PopUpManager::current().closeAllPanels();
        }
        return std::exchange(panels, 0);
    };
    // The result is dropped, so that panels from the first seconds don't count below.
    countPanels();
    for (const int expectedPanels : {1, 0}) {
        games().readGames(R"({"in_game": [{"game_name": "a"}]})"); // the list arrives again with each player record
        EXPECT_EQ(countPanels(), expectedPanels);
    }
    // hasPromoGames becomes 0 or 1, which is also the expected number of panels: none for the
    // empty list, one for "b".
    for (const char* moreGames : {"[]", R"([{"game_name": "b"}])"}) {
        games().readGames(R"({"more_games": )" + std::string(moreGames) + "}");
        pops.setOfferRules(*Json::read(R"({"crossPromotion": {"showAfterMaxLevel": 1}})"));
        pops.registerGameEndData({.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS});
        pops.showAutoPopElements();
        EXPECT_EQ(countPanels(), games().hasPromoGames("more_games")) << moreGames;
    }
}

} // namespace
