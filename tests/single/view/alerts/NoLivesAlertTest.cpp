/*
 * Follows a player without lives from the alert to what comes next: the store, a purchase for
 * coins, an ad, a life that grows back, or another offer. The fixture empties the lives and then
 * asks LivesModel for the start panel of level 3, which leads to the alert instead. That request
 * stays pending, so the panel must open once a life is there, unless the player has declined. Each
 * call of openAlert() starts anew, so a test can go through several cases.
 */
#include "LevelPlayer.h"
#include "codec/Json.h"
#include "events/CrossPromoEvent.h"
#include "model/AdMediationModel.h"
#include "model/CrossPromotionModel.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"

namespace {

// A single game for the moment when the lives are used up is enough for the cross promotion panel
// to open.
constexpr const char* GAMES = R"({"out_of_lives": [{"game_name": "Otter", "weight": 1, "urls": [[]]}]})";

/// The player has no lives and tries to open a level.
struct NoLivesAlertTest : GameTest {
    static LivesModel& lives() { return LivesModel::current(); }
    static bool isOpen(std::string_view name) { return PopUpManager::current().getPanel(name); }
    static bool isAlertOpen() { return isOpen(OpenAlertEvent::NO_LIVES_ALERT.name); }

    void SetUp() override { openAlert(); }
    void openAlert()
    {
        start();
        run->loadPanelAssets();
        // ads are only offered after some levels
        UserModel::current().user()->levels[6] = {.stars = 1, .hasResult = true};
        // Takes one life from each of the four slots, so none is left.
        for (int i = 0; i < 4; ++i)
            lives().removeLife(1, false, 0, 0);
        run->play(4);
        lives().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
        run->play(1);
        ASSERT_TRUE(isAlertOpen());
    }
    /// Loses a level with the last life and watches an ad for another life.
    void loseLevelAndWatchAd(int level)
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
        // One panel must be left in place of the alert. The callers check which one it is, because
        // that depends on the kind of level.
        EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 1);
    }
};

TEST_F(NoLivesAlertTest, the_level_opens_after_the_player_has_bought_lives)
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

    openAlert();
    // The store can't be used now, so the same button must lead to a purchase for coins.
    run->command("network off");
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    // Read after the panel has opened and before the purchase, so the comparison below covers this
    // purchase and nothing earlier.
    const int coins = UserModel::current().coins();
    EXPECT_TRUE(run->tap("purchaseButton")) << "without a network, the player can fill all slots for coins";
    run->play(1);
    EXPECT_EQ(lives().fullLives(), 4);
    EXPECT_LT(UserModel::current().coins(), coins);
}

TEST_F(NoLivesAlertTest, lives_can_be_bought_for_coins_if_the_store_of_the_device_is_not_available)
{
    // The old run must be destroyed before the new one is made. With the assignment alone, the new
    // game would be constructed while the old one still exists.
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("store off");
    run->play(6);
    run->loadPanelAssets();
    GameRun::reduceLivesTo();
    lives().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    run->play(1);
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    EXPECT_TRUE(run->tap("purchaseButton"));
    run->play(2);
    EXPECT_EQ(lives().fullLives(), 4);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, the_level_opens_when_a_life_has_grown_back)
{
    // The two extra seconds leave time for the alert to close and the start panel to open.
    run->play(lives().timeToNextLife() + 2);
    EXPECT_EQ(lives().fullLives(), 1);
    EXPECT_FALSE(isAlertOpen());
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, sells_no_lives_that_have_grown_back_meanwhile)
{
    run->command("network off");
    EXPECT_TRUE(run->tap("addLivesButton"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name));
    const int coins = UserModel::current().coins();
    // A day is enough for the lives to grow back while the panel for buying them is open. The tap
    // follows without a call of play() in between, so the panel may still show its button, but it
    // must not take coins any more.
    run->stayInBackground(24 * 3600);
    run->tapImmediately("purchaseButton");
    run->play(2);
    EXPECT_EQ(UserModel::current().coins(), coins);
    EXPECT_FALSE(isOpen(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name));
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, an_ad_leads_back_to_the_lost_level)
{
    loseLevelAndWatchAd(3);
    EXPECT_TRUE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, an_ad_leads_back_to_the_lost_house)
{
    // A house has its own start panel, so the game has to remember which kind of level was lost.
    loseLevelAndWatchAd(30001);
    EXPECT_TRUE(isOpen(OpenPanelEvent::POI_START_PANEL.name));
}

TEST_F(NoLivesAlertTest, only_one_other_offer_opens_after_the_alert_was_declined)
{
    EXPECT_TRUE(run->tap("cancelButton"));
    run->play(1);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    // The lives are read before and after the refill so that the model can notice the change. A
    // request for level 3 that was still pending would now open the start panel.
    lives().getLives();
    lives().refillLives();
    lives().getLives();
    run->play(1);
    EXPECT_FALSE(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name)) << "the level must not open any more";

    openAlert();
    CrossPromotionModel::current().readGames(GAMES);
    EXPECT_TRUE(run->tap("cancelButton"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::CROSS_PROMOTION_PANEL.name));

    openAlert();
    CrossPromotionModel::current().readGames(GAMES);
    // Now both offers are possible: there is a game to promote, and the player has 0 coins. The
    // sale must win, and the count of one panel shows that the other offer doesn't open as well.
    UserModel::current().pay(UserModel::current().coins());
    EXPECT_TRUE(run->tap("cancelButton"));
    run->play(1);
    EXPECT_TRUE(isOpen(OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name)) << "this sale is for players with few coins";
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
}

TEST_F(NoLivesAlertTest, gives_a_life_only_for_a_completed_ad)
{
    // Pairs each debug command for an ad with the number of lives expected afterwards. Just the
    // completed ad gives one.
    const struct {
        const char* command;
        int lives;
    } cases[] = {{"ad close", 0}, {"ad fail", 0}, {"ad none", 0}, {"consent fail", 0}, {"ad complete", 1}};
    for (const auto& test : cases) {
        openAlert();
        run->command(test.command);
        EXPECT_TRUE(run->tap("adsButton")) << test.command;
        // A second tap right after the first must not give a second life: the completed ad is
        // expected to end with exactly one.
        run->tap("adsButton");
        run->play(45);
        EXPECT_EQ(lives().fullLives(), test.lives) << test.command;
        EXPECT_EQ(isAlertOpen(), test.lives == 0) << test.command;
        EXPECT_FALSE(AdMediationModel::current().adsShowing()) << test.command;
        // The results of these taps are not checked, since the buttons depend on the case: after a
        // completed ad, there is neither a message nor an alert to close.
        run->tap("okButton"); // closes the message about the failed ad
        run->tap("cancelButton");
        run->play(1);
        EXPECT_FALSE(isAlertOpen()) << test.command;
        EXPECT_EQ(isOpen(OpenPanelEvent::LEVEL_START_PANEL.name), test.lives == 1) << test.command;
    }
}

} // namespace
