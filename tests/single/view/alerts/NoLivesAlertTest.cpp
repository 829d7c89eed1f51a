#include "LevelPlayer.h"
#include "codec/Json.h"
#include "controller/EventsMap.h"
#include "events/CrossPromoEvent.h"
#include "model/AdMediationModel.h"
#include "model/CrossPromotionModel.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "single/GameTest.h"

namespace {

constexpr const char* GAMES = R"({"out_of_lives": [{"game_name": "Otter", "weight": 1, "urls": [[]]}]})";

/// A player without a life, who taps a level all the same.
struct NoLivesAlertTest : GameTest {
    static LivesModel& lives() { return LivesModel::current(); }
    static bool isOpen(std::string_view name) { return PopUpManager::current().getPanel(name); }
    static bool isAlertOpen() { return isOpen(OpenAlertEvent::NO_LIVES_ALERT.name); }

    void SetUp() override { begin(); }
    void begin()
    {
        start();
        run->loadPanels();
        UserModel::current().user()->levels[6] = {.stars = 1, .isPlayed = true}; // films are for later levels
        for (int i = 0; i < 4; ++i)
            lives().removeLife(1, false, 0, 0);
        run->play(4);
        lives().openLevel(OpenPanelEvent::LEVEL_START_PANEL, 3);
        run->play(1);
        ASSERT_TRUE(isAlertOpen());
    }
    /// Loses the level, and with it the last life, and sees a film for another one.
    void tryAgain(int level)
    {
        ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(level));
        GameModel::current().endGame(GameModel::END_TIMEOUT);
        run->play(15);
        EXPECT_TRUE(run->tap("tryAgainButton"));
        run->play(1);
        ASSERT_TRUE(isAlertOpen());
        run->command("ad complete");
        EXPECT_TRUE(run->tap("adsButton"));
        run->play(8);
        EXPECT_EQ(lives().fullLives(), 1);
        EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 1);
    }
};

TEST_F(NoLivesAlertTest, leads_to_lives_and_then_to_the_level)
{
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    EXPECT_FALSE(isAlertOpen());
    EXPECT_TRUE(isOpen(OpenPanelEvent::PURCHASE_PANEL.name));
    run->play(1);
    EXPECT_TRUE(run->tap("buy3000"));
    run->play(3);
    EXPECT_FALSE(isOpen(OpenPanelEvent::PURCHASE_PANEL.name));
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));

    begin();
    run->command("network off");
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    const int coins = UserModel::current().coins();
    EXPECT_TRUE(run->tap("purchaseButton")) << "without the store all lives can be bought at once";
    run->play(1);
    EXPECT_EQ(lives().fullLives(), 4);
    EXPECT_LT(UserModel::current().coins(), coins);
}

TEST_F(NoLivesAlertTest, leads_to_lives_for_coins_and_to_the_level_while_the_devices_store_is_closed)
{
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("store off");
    run->play(6);
    run->loadPanels();
    GameRun::loseLives();
    lives().openLevel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    run->play(1);
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    EXPECT_TRUE(run->tap("purchaseButton"));
    run->play(2);
    EXPECT_EQ(lives().fullLives(), 4);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, goes_when_time_has_brought_a_life_and_the_level_opens)
{
    run->play(lives().timeToNextLife() + 2);
    EXPECT_EQ(lives().fullLives(), 1);
    EXPECT_FALSE(isAlertOpen());
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, sells_no_lives_that_time_has_brought_by_now)
{
    run->command("network off");
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name));
    const int coins = UserModel::current().coins();
    run->sleep(24 * 3600);
    run->tapAtOnce("purchaseButton");
    run->play(2);
    EXPECT_EQ(UserModel::current().coins(), coins);
    EXPECT_FALSE(isOpen(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name));
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, leads_by_a_film_back_into_the_lost_level)
{
    tryAgain(3);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, leads_by_a_film_back_into_the_lost_house)
{
    tryAgain(30001);
    EXPECT_TRUE(isOpen(OpenPanelEvent::POI_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, offers_one_other_thing_to_who_declines)
{
    EXPECT_TRUE(run->tap("cancelButton"));
    run->play(1);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    lives().getLives();
    lives().refillLives();
    lives().getLives();
    run->play(1);
    EXPECT_FALSE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name)) << "the level waits no more";

    begin();
    CrossPromotionModel::current().readGames(GAMES);
    EXPECT_TRUE(run->tap("cancelButton"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::CROSS_PROMOTION_PANEL.name));

    begin();
    CrossPromotionModel::current().readGames(GAMES);
    UserModel::current().pay(UserModel::current().coins());
    EXPECT_TRUE(run->tap("cancelButton"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name)) << "for who has few coins";
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
}

TEST_F(NoLivesAlertTest, gives_a_life_for_a_whole_film)
{
    const struct {
        const char* command;
        int lives;
    } cases[] = {{"ad close", 0}, {"ad fail", 0}, {"ad none", 0}, {"consent fail", 0}, {"ad complete", 1}};
    for (const auto& each : cases) {
        begin();
        run->command(each.command);
        EXPECT_TRUE(run->tap("adsButton")) << each.command;
        run->tap("adsButton");
        run->play(45);
        EXPECT_EQ(lives().fullLives(), each.lives) << each.command;
        EXPECT_EQ(isAlertOpen(), each.lives == 0) << each.command;
        EXPECT_FALSE(AdMediationModel::current().adsShowing()) << each.command;
        run->tap("okButton"); // he was told why none came
        run->tap("cancelButton");
        run->play(1);
        EXPECT_FALSE(isAlertOpen()) << each.command;
        EXPECT_EQ(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name), each.lives == 1) << each.command;
    }
}

} // namespace
