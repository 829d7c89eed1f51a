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
    static std::map<std::string, int> draw(int times)
    {
        const Ref<Image> frame = make<Image>();
        std::map<std::string, int> drawn;
        for (int i = 0; i < times; ++i)
            ++drawn[games().getPromoGame("more_games", *frame)];
        return drawn;
    }
};

TEST_F(CrossPromotionModelTest, games_are_drawn_by_their_weight)
{
    games().readGames(R"({"more_games": [{"game_name": "a", "weight": 0.5}, {"game_name": "b", "weight": 0.25},
                                         {"game_name": "never", "weight": 0.004}]})");
    auto drawn = draw(3000);
    EXPECT_NEAR(drawn["a"], 2000, 150);
    EXPECT_NEAR(drawn["b"], 1000, 150);
    EXPECT_EQ(drawn["never"], 0);

    games().readGames(R"({"more_games": [{"game_name": "a"}, {"game_name": "b", "weight": -2}]})");
    EXPECT_NEAR(draw(3000)["b"], 1500, 150) << "without any weight all are alike";
    games().readGames(R"({"more_games": [{"game_name": "a", "weight": 1e300}, {"game_name": "b", "force": true}]})");
    EXPECT_EQ(draw(10)["b"], 10);
    EXPECT_FALSE(games().hasPromoGames("more_games", true));
}

TEST_F(CrossPromotionModelTest, a_document_that_can_not_be_read_changes_nothing)
{
    const Ref<Image> frame = make<Image>();
    EXPECT_EQ(games().getPromoGame("more_games", *frame), "");
    games().readGames(R"({"more_games": [{"game_name": "a"}, {"game_name": "b"}, {"game_name": "c"}]})");
    games().readGames("<html>");
    games().readGames(R"({"in_game": 7, "out_of_lives": [3]})");
    EXPECT_TRUE(games().hasPromoGames("more_games", true));

    std::string seen = games().getPromoGame("more_games", *frame);
    while (seen != "a")
        seen = games().getNextGame("more_games", *frame, 1);
    for (const int direction : {1, 1, 1, -1, -1})
        seen += games().getNextGame("more_games", *frame, direction);
    EXPECT_EQ(seen, "abcacb");
}

TEST_F(CrossPromotionModelTest, another_game_greets_once_and_none_leaves_no_empty_panel)
{
    Progress::reach(12);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    AutoPopController& pops = AutoPopController::current();
    CrossPromotionModel::ENABLE_CROSS_PROMOTION = true;
    int panels = 0;
    const auto look = [&] {
        for (int i = 0; i < 12; ++i, run->play(1)) {
            panels += PopUpManager::current().getPanel(OpenPanelEvent::CROSS_PROMOTION_PANEL.name) != nullptr;
            PopUpManager::current().closeAllPanels();
        }
        return std::exchange(panels, 0);
    };
    look();
    for (const int greetings : {1, 0}) {
        games().readGames(R"({"in_game": [{"game_name": "a"}]})"); // with each record of the player
        EXPECT_EQ(look(), greetings);
    }
    for (const char* more : {"[]", R"([{"game_name": "b"}])"}) {
        games().readGames(R"({"more_games": )" + std::string(more) + "}");
        pops.setRules(*Json::read(R"({"crossPromotion": {"showAfterMaxLevel": 1}})"));
        pops.registerGameEndData({.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS});
        pops.showAutoPopElements();
        EXPECT_EQ(look(), games().hasPromoGames("more_games")) << more;
    }
}

} // namespace
