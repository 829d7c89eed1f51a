// Tests the purchase panel by tapping its buttons.
#include "view/panels/store/PurchasePanel.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "app/Window.h"
#include "codec/Json.h"
#include "events/AppUIEvent.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"
#include "view/panels/store/StoreItem.h"

#include <fstream>

namespace {

// Runs the game with loaded panel assets and works the store mostly by button names. A tap only
// starts an action, so the tests let time pass with play() before they compare the balance, the
// orders of the server and the open panels.
struct PurchasePanelTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanelAssets();
    }
    // Two seconds are enough for the packages to slide in. Tests that watch this animation or tap
    // during it call openStore() themselves.
    void open(const char* tab)
    {
        PurchasePanel::openStore(tab);
        run->play(2);
    }
    // Also closes the panels that open by themselves on the map, so that a test starts without any
    // of them.
    void goToMap()
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(8);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    // If two purchase panels are stacked, this is the upper one, while getPanel<PurchasePanel>()
    // finds the lower one.
    static PurchasePanel* purchasePanel() { return PopUpManager::current().getTopPanel<PurchasePanel>(); }
    static bool isOpen(std::string_view name) { return PopUpManager::current().getPanel(name); }
    static int coins() { return UserModel::current().coins(); }
    static void setCoins(int amount) { GameRun::setCoins(amount); }
    // Reads the stored record of the server, so that a purchase counts only when it has arrived
    // there, whatever the game shows.
    size_t orderCount() const { return storedRecord()["server"]["orders"].size(); }
    // The result is false for a disabled button and also for one that is not on the stage.
    static bool isEnabled(const std::string& button)
    {
        const auto* found = dynamic_cast<const Button*>(GameRun::find(Context::stage(), button));
        return found && found->isEnabled();
    }
    /// Waits up to 20 seconds for the panel that shows what the player has bought.
    bool waitForGainPanel() const
    {
        for (int moment = 0; moment < 200; ++moment) {
            run->play(0.1);
            if (isOpen("gainPanel"))
                return true;
        }
        return false;
    }
};

TEST_F(PurchasePanelTest, several_taps_buy_a_package_once)
{
    open("coins");
    ASSERT_TRUE(purchasePanel());
    EXPECT_TRUE(run->tap("buy1002"));
    // One running purchase locks all offers, not only the tapped one. The taps are sent
    // nevertheless, and the single order below proves that they had no effect.
    for (const char* other : {"buy1002", "buy1001", "specialButton"}) {
        EXPECT_FALSE(isEnabled(other)) << other;
        run->tap(other);
    }
    run->play(3);
    // The package adds 1200 coins to the initial 500. A second purchase would give 2900.
    EXPECT_EQ(coins(), 1700);
    EXPECT_EQ(orderCount(), 1u);
    EXPECT_FALSE(purchasePanel());
}

TEST_F(PurchasePanelTest, packages_without_a_price_can_not_be_bought)
{
    // The old game ends before a new one starts in the same folder. The device description is
    // written in between, so that it is there at the launch.
    run.reset();
    std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    run = std::make_unique<GameRun>(server.address(), folder);
    // Waits at most 100 * 0.05 = 5 seconds for the products. Context::exists() is asked first, so
    // that the model is not requested before the new game has a context.
    for (int i = 0; i < 100 && !(Context::exists() && ProductsModel::current().getProductById("1002")); ++i)
        run->play(0.05);
    run->command("store off"); // the store was opened, but will send no prices
    run->play(6);
    run->loadPanelAssets();
    open("coins");
    // The panel stays open between both rounds. The buttons must therefore become enabled in a
    // visible panel as soon as the prices arrive.
    for (const bool hasPrices : {false, true}) {
        run->command(hasPrices ? "store on" : "store off");
        run->play(2);
        for (const char* offer : {"buy1002", "specialButton"})
            EXPECT_EQ(isEnabled(offer), hasPrices) << offer;
    }
}

TEST_F(PurchasePanelTest, packages_stay_on_the_screen_during_their_animation)
{
    for (const auto& [width, height] : {std::pair{540, 960}, {1560, 720}, {1024, 768}}) {
        Window::current().resize(width, height);
        for (const auto& [tab, buttonName] : {std::pair("coins", "buy1005"), {"lives", "buy5006"}}) {
            PurchasePanel::openStore(tab);
            run->play(0.1);
            // Keeps the leftmost position that the package reaches during the animation. A
            // negative value means that it stuck out over the left edge of the stage at some
            // moment.
            double minX = AlignUtil::STAGE_WIDTH;
            // The time advances in the loop header, so the first position is measured before the
            // first step. 40 steps of 0.05 seconds cover 2 seconds. The parent of the button is
            // the whole package.
            for (int moment = 0; moment < 40; ++moment, run->play(0.05))
                if (const DisplayObject* button = GameRun::find(Context::stage(), buttonName))
                    minX = std::min(minX, button->parent()->bounds(Context::stage()).x);
            EXPECT_GE(minX, 0) << buttonName << ", " << width;
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
    }
}

TEST_F(PurchasePanelTest, packages_cover_no_other_part_of_the_panel_during_their_animation)
{
    for (const auto& [width, height] : {std::pair{540, 960}, {1560, 720}, {1024, 768}}) {
        Window::current().resize(width, height);
        for (const char* part : {"txtTitle", "closeButton"}) {
            PurchasePanel::openStore("coins");
            run->play(0.1);
            std::vector<double> coveredAreas; // areas of this part that the first package covers
            for (int moment = 0; moment < 40; ++moment, run->play(0.05)) {
                const DisplayObject& row = *GameRun::find(*purchasePanel(), "buy1005")->parent();
                // The common area is measured with the background of the package instead of its
                // button, since the background is what would hide the title or the close button.
                const Rect common = intersect(GameRun::find(row, "support")->bounds(Context::stage()),
                                              GameRun::find(*purchasePanel(), part)->bounds(Context::stage()));
                coveredAreas.push_back(common.width * common.height);
            }
            // The last area belongs to the package at rest and serves as the standard. If nothing
            // is covered at the end, no earlier moment may have covered more than one square unit.
            EXPECT_LE(std::ranges::max(coveredAreas), coveredAreas.back() + 1) << part << ", " << width;
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
    }
}

/// The packages slide in below the finger that has opened the panel.
TEST_F(PurchasePanelTest, quick_taps_buy_nothing_in_a_panel_that_has_just_opened)
{
    // The balance must be large enough for the lives, otherwise a tap that is wrongly accepted
    // would cost nothing and stay unnoticed.
    constexpr int MANY_COINS = 5000;
    setCoins(MANY_COINS);
    for (const auto& [tab, buttonName] :
         {std::pair("coins", "buy1001"), {"lives", "buy5002"}, {"coins", "specialButton"}}) {
        SCOPED_TRACE(buttonName);
        PurchasePanel::openStore(tab);
        // The taps begin about 0.16, 0.49 and 0.82 seconds after the opening, because each round
        // takes 0.16 + 0.17 seconds.
        for (int taps = 0; taps < 3; ++taps) {
            run->play(0.16); // the tap also takes 0.17 seconds
            run->tapImmediately(buttonName);
        }
        run->play(3);
        EXPECT_EQ(coins(), MANY_COINS);
        EXPECT_EQ(orderCount(), 0u);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, buttons_are_enabled_again_after_a_failed_purchase)
{
    open("coins");
    // All four attempts use the same open panel, so each one also needs the buttons that the
    // previous one has enabled again.
    for (const char* outcome : {"purchase cancel", "purchase fail"})
        for (const char* button : {"buy1001", "specialButton"}) {
            run->command(outcome);
            run->tap(button);
            EXPECT_FALSE(isEnabled("buy1003")) << outcome << " of " << button;
            // Only the offers are locked during a purchase. The player must still be able to leave
            // the panel.
            EXPECT_TRUE(isEnabled("closeButton"));
            run->play(3);
            ASSERT_TRUE(purchasePanel());
            EXPECT_TRUE(isEnabled("buy1003") && isEnabled("specialButton")) << outcome << " of " << button;
        }
    EXPECT_EQ(coins(), 500);
    // Without a network, the purchase ends at once with an alert. No time passes before the
    // checks, so the buttons must not wait for an answer.
    run->command("network off");
    run->tap("buy1001");
    EXPECT_TRUE(isOpen("serverErrorAlert"));
    EXPECT_TRUE(isEnabled("buy1003"));
}

TEST_F(PurchasePanelTest, closing_the_panel_during_a_purchase_does_not_cancel_it)
{
    open("coins");
    run->tap("specialButton");
    run->tap("closeButton");
    run->play(3);
    EXPECT_FALSE(purchasePanel());
    // The special offer adds 1100 coins to the initial 500, and it also contains unlimited lives.
    EXPECT_EQ(coins(), 1600);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
}

/// The player may have closed the purchase panel or opened another one. The coins must not appear behind it.
TEST_F(PurchasePanelTest, delayed_coins_appear_together_with_the_panel_that_tells_about_them)
{
    // Each action runs right after the tap on the package, while the answer of the server is still
    // on its way.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"the purchase panel is still open", [] {}},
        {"the player reads the message about the delay", [this] { run->tap("closeButton"); }},
        {"another panel is open", [this] {
             run->tap("closeButton");
             run->play(8);
             run->tap("okButton");
             Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL);
             run->play(5);
             // The coins already belong to the player here, but shownCoins() must stay at 500
             // until the gain panel opens. The loop after act() checks this.
             EXPECT_EQ(coins(), 1700);
             PopUpManager::current().closeAllPanels();
         }}};
    goToMap();
    int coinSounds = 0;
    // Counts the sound of arriving coins. The sound must play once, together with the gain panel.
    SoundsManager::current().onPlay = [&coinSounds](const std::string& id, const auto&) {
        coinSounds += id == "coinsGeneral";
    };
    for (const auto& [situation, act] : cases) {
        SCOPED_TRACE(situation);
        setCoins(500);
        open("coins");
        coinSounds = 0;
        run->command("network slow 10");
        EXPECT_TRUE(run->tap("buy1002"));
        act();
        // Waits up to 150 * 0.1 = 15 seconds. The assertion runs before every step, so even a
        // short early change of the shown balance or an early sound fails the test.
        for (int moment = 0; moment < 150 && !isOpen("gainPanel"); ++moment, run->play(0.1))
            ASSERT_TRUE(UserModel::current().shownCoins() == 500 && coinSounds == 0);
        ASSERT_TRUE(isOpen("gainPanel"));
        EXPECT_EQ(coinSounds, 1);
        EXPECT_FALSE(GameRun::isOnScreen("serverErrorAlert"));
        EXPECT_EQ(UserModel::current().shownCoins(), 1700);
        run->play(2);
        PopUpManager::current().closeAllPanels(); // also closes the offer that follows the purchase
        run->play(1);
        EXPECT_FALSE(isOpen("gainPanel")) << "the panel must open only once";
        // Restores the fast network and leaves time for requests that are still under way, so that
        // they do not disturb the next case.
        run->command("network on");
        run->play(10);
    }
    // The callback refers to a local variable and must be removed before this variable goes out of
    // scope.
    SoundsManager::current().onPlay = {};
}

/// The panel must not cover the flowers that the player can collect after a victory.
TEST_F(PurchasePanelTest, the_panel_about_delayed_coins_waits_for_the_end_of_a_level)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    Progress::winLevelsUpTo(8);
    goToMap();
    open("coins");
    // The store holds the purchase back until the command "purchase ok" below. Thus the coins can
    // arrive exactly after the victory.
    run->command("purchase defer");
    EXPECT_TRUE(run->tap("buy1002"));
    run->tap("closeButton");
    ASSERT_TRUE(player.openLevel(3));
    ASSERT_TRUE(player.takeAllTiles());
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().isWon(); }));
    run->command("purchase ok"); // the purchase was approved
    ASSERT_TRUE(player.playUntil([] { return coins() >= 1700; }));
    // Stops at whichever comes first, the gain panel or the map. If it is the map, the panel has
    // waited for the end of the level.
    ASSERT_TRUE(
        player.playUntil([] { return isOpen("gainPanel") || GameRun::screenName() == ScreensMap::MAP_SCREEN; }));
    EXPECT_FALSE(isOpen("gainPanel"));
    // This condition also acts: each time it is asked, it closes the panels that open on the map,
    // until the gain panel gets its turn.
    EXPECT_TRUE(player.playUntil([] {
        if (!isOpen("gainPanel"))
            PopUpManager::current().closeAllPanels();
        return isOpen("gainPanel");
    }));
}

TEST_F(PurchasePanelTest, coins_that_were_delivered_at_launch_are_shown_on_the_map)
{
    open("coins");
    // The server receives the order, but its answer is lost. The game learns about the coins only
    // when it is launched again.
    run->command("network deaf");
    EXPECT_TRUE(run->tap("buy1002"));
    run->play(2);
    start();
    EXPECT_EQ(coins(), 1700);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    EXPECT_TRUE(waitForGainPanel());
    EXPECT_EQ(UserModel::current().shownCoins(), 1700);
}

TEST_F(PurchasePanelTest, a_purchase_can_open_an_offer)
{
    open("coins");
    run->tap("buy1001");
    run->play(3);
    EXPECT_FALSE(purchasePanel());
    EXPECT_TRUE(isOpen("dealsPanel"));
    EXPECT_EQ(ProfileModel::current().specialSale()->saleId, "8001");

    PopUpManager::current().closeAllPanels();
    open("coins");
    // After the first purchase, the special button sells the deal 8001 instead of the usual offer.
    // The deal must disappear once it is bought.
    run->tap("specialButton"); // buys the offer
    run->play(3);
    EXPECT_FALSE(ProfileModel::current().isDeal());
    EXPECT_FALSE(isOpen("dealsPanel"));
    // The initial coins, the package 1001 and the offer.
    EXPECT_EQ(coins(), 500 + 500 + 800);
}

/// The player needed coins to buy lives, and lives to start a level.
TEST_F(PurchasePanelTest, an_offer_waits_until_the_player_has_finished_what_he_was_doing)
{
    LivesModel& lives = LivesModel::current();
    // With no lives and no coins, the level can not start without a detour through two purchases.
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    // Each button lies on the panel that the previous one has opened: the level start, the store
    // with lives, the alert about missing coins and the store with coins.
    for (const char* button : {"addLivesButton", "buy3000", "addCurrencyButton", "buy1001"}) {
        run->play(2);
        ASSERT_TRUE(run->tap(button)) << button;
    }
    run->play(5);
    ASSERT_TRUE(isOpen("levelStarPanel"));
    EXPECT_FALSE(isOpen("dealsPanel"));
    run->tap("Play");
    // Watches the start of the level for 40 * 0.25 = 10 seconds, because the offer could appear at
    // any moment of the change of screens.
    for (int moment = 0; moment < 40; ++moment) {
        run->play(0.25);
        ASSERT_FALSE(isOpen("dealsPanel"));
    }
    ASSERT_EQ(run->screenName(), ScreensMap::GAME_SCREEN);
    GameModel::current().endGame(GameModel::END_EXIT);
    // Waits up to 30 seconds on the way back to the map. Panels that open there first are closed
    // one after another, since the offer comes after them.
    for (int moment = 0; moment < 60 && !isOpen("dealsPanel"); ++moment) {
        run->tap("closeButton"); // closes other panels that open on the map
        run->play(0.5);
    }
    EXPECT_TRUE(isOpen("dealsPanel"));
}

TEST_F(PurchasePanelTest, coins_from_a_package_with_lives_are_not_spent_on_lives)
{
    LivesModel& lives = LivesModel::current();
    // the first package has too few coins for the lives, the second one has enough
    for (const auto& [livesButton, expectedCoins] : {std::pair("buy5006", 1100), {"buy3000", 3200}}) {
        SCOPED_TRACE(livesButton);
        lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
        setCoins(0);
        lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
        for (const char* button : {"addLivesButton", livesButton, "addCurrencyButton", "specialButton"}) {
            run->play(2);
            ASSERT_TRUE(run->tap(button)) << button;
        }
        run->play(5);
        // The balance equals all coins of the offer. The offer itself contains lives, so the
        // waiting purchase of lives must be dropped, even where the coins would pay for it.
        EXPECT_EQ(coins(), expectedCoins);
        EXPECT_TRUE(lives.hasUnlimitedLives());
        EXPECT_TRUE(isOpen("levelStarPanel"));
        // Both purchase panels and the alert are gone, and only the level start panel remains.
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

/// The player may still want to buy coins.
TEST_F(PurchasePanelTest, the_panel_stays_open_when_the_missing_lives_have_grown_back)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    // Leaves a stack of panels: the level start, the store with lives, and the store with coins on
    // top.
    for (const char* button : {"addLivesButton", "buy3000", "addCurrencyButton"}) {
        run->play(2);
        ASSERT_TRUE(run->tap(button)) << button;
    }
    run->play(2);
    // The lives become full while the upper store is open. The new balance of 5 coins follows,
    // because a changed balance is what could continue the waiting purchase.
    lives.loadLives(Value::record({{"lives", 4}, {"lifeSlots", 4}}));
    setCoins(5);
    run->play(2);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(3);
    EXPECT_FALSE(purchasePanel()) << "the purchase panel for lives must also be closed";
    EXPECT_TRUE(isOpen("levelStarPanel"));
    EXPECT_EQ(coins(), 5);
}

/// The message about a failed ad is above all panels.
TEST_F(PurchasePanelTest, nothing_can_be_bought_below_the_message_about_a_failed_ad)
{
    AdMediationModel::current().load(*Json::read(R"({"userData": {"ads_profile": {"placements": [
        {"name": "adCoins", "adshow": true, "awards": [{"name": "coins", "amount": 30}]}]}}})"));
    open("coins");
    run->command("ad none");
    ASSERT_TRUE(run->tap("ads1Btn"));
    run->play(5);
    ASSERT_TRUE(isOpen("serverErrorAlert"));
    EXPECT_FALSE(isOpen(OpenPanelEvent::REWARDED_AD_PANEL.name));
    // The tap must not reach the package below the alert. The same button works again after the
    // alert is closed, as the last line shows.
    EXPECT_FALSE(run->tap("buy1001"));
    run->play(3);
    EXPECT_EQ(orderCount(), 0u);
    EXPECT_TRUE(run->tap("okButton"));
    run->play(1);
    EXPECT_TRUE(run->tap("buy1001"));
}

TEST_F(PurchasePanelTest, lives_can_not_be_bought_if_all_slots_are_full)
{
    // Taps a button and tells whether a tooltip explains the refusal. A tooltip can exist without
    // being visible, so it must also be on the stage.
    const auto showsReason = [this](const std::string& buttonName) {
        run->tap(buttonName);
        run->play(0.5);
        const DisplayObject* reason =
            ToolTipManager::current().getToolTip(*GameRun::find(Context::stage(), buttonName));
        return reason && reason->stage();
    };
    setCoins(0);
    open("lives"); // all slots are full
    // The player has no coins either, but full slots are the first reason to refuse. When one life
    // is missing, the same tap leads to the alert about coins.
    EXPECT_TRUE(showsReason("buy3000"));
    LivesModel::current().removeLife(1, false, 0, 0);
    EXPECT_FALSE(showsReason("buy3000"));
    EXPECT_TRUE(isOpen("noCurrencyAlert"));
}

TEST_F(PurchasePanelTest, lives_are_bought_as_soon_as_the_player_has_bought_the_missing_coins)
{
    setCoins(10);
    open("lives");
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    ASSERT_TRUE(isOpen("noCurrencyAlert"));
    run->tap("addCurrencyButton");
    run->play(2);
    EXPECT_FALSE(GameRun::isOnScreen("buy5002")) << "the lower purchase panel must be hidden behind the upper one";
    // The first attempt is given up by closing the upper store. The second attempt must start
    // afresh from the lower one and buy the lives only once.
    run->tap("closeButton");
    run->play(1);
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    run->tap("addCurrencyButton");
    run->play(2);
    run->tap("buy1001");
    run->play(4);
    EXPECT_EQ(orderCount(), 1u);
    EXPECT_FALSE(purchasePanel());
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    EXPECT_EQ(coins(), 10 + 500 - 300);
    // The server must have booked both the coins and the price of the lives, not only the game.
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins());
}

/// The server raises the price of the lives while the player buys coins for them.
TEST_F(PurchasePanelTest, lives_are_not_bought_automatically_if_their_price_has_changed)
{
    setCoins(10);
    open("lives");
    run->tap("buy5002");
    run->play(1);
    run->tap("addCurrencyButton");
    run->play(2);
    // The new price is released after the player has asked for the lives at 300 coins, but before
    // the missing coins are bought.
    server.releaseGameData(*Json::read(R"({"SERVER_BUY_LIVES_PACKAGES": [{"id": "5002", "price": "500",
        "award": {"lives": "hour", "interval": 1}, "locale": "product_5002"}]})"));
    run->tap("buy1001");
    // An absence of 40 seconds makes the game load the products again, so that it learns the new
    // price.
    run->stayInBackground(40);
    run->play(8);
    // 510 coins would be enough for the new price of 500. Only the changed price can be the reason
    // that nothing is bought, which is what this test needs.
    EXPECT_EQ(coins(), 510);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), 510);
    EXPECT_TRUE(isEnabled("buy5002")) << "the player can buy them at the new price";
}

TEST_F(PurchasePanelTest, the_button_shows_a_running_purchase_of_lives)
{
    const auto costText = [] {
        const DisplayObject* button = GameRun::find(Context::stage(), "buy5002");
        return dynamic_cast<const TextField&>(*GameRun::find(*button, "txtCost")).text();
    };
    open("lives");
    const std::string before = costText();
    run->command("network deaf");
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    EXPECT_TRUE(run->tap("okButton")) << "the message about the missing network";
    run->play(1);
    // After the failed request, the price must replace the waiting sign again, and the button must
    // accept another tap.
    EXPECT_EQ(costText(), before);
    EXPECT_TRUE(isEnabled("buy5002"));

    // The answer takes longer than the second that passes before the next check, so the purchase
    // is still running then.
    run->command("network slow 3");
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    // While the purchase runs, the price is replaced by dots. The search for another character
    // must therefore find nothing.
    EXPECT_EQ(costText().find_first_not_of('.'), std::string::npos) << costText();
    EXPECT_FALSE(isEnabled("buy5002"));
    run->play(8);
    EXPECT_FALSE(purchasePanel());
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    EXPECT_EQ(coins(), 200);
}

TEST_F(PurchasePanelTest, lives_are_delivered_when_their_price_is_paid_even_if_the_network_fails)
{
    open("lives");
    EXPECT_TRUE(run->tap("buy5002"));
    // Small steps catch the moment when the price is paid. The network fails immediately
    // afterwards, before later requests can be completed.
    while (coins() == 500)
        run->play(0.01);
    run->command("network off");
    run->play(1);
    EXPECT_EQ(coins(), 200);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    EXPECT_FALSE(purchasePanel());
}

/// The package contains coins and lives. The lives must be delivered together with the coins, so that the level opens.
TEST_F(PurchasePanelTest, the_panel_closes_after_a_purchase_of_lives_even_if_the_network_fails)
{
    for (const char* network : {"network off", "network silent"}) {
        SCOPED_TRACE(network);
        LivesModel& lives = LivesModel::current();
        lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
        setCoins(0);
        lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 1);
        run->play(1);
        EXPECT_TRUE(run->tap("addLivesButton"));
        run->play(2);
        std::string nextNetwork = network; // sent only once, after the coins have arrived
        // The panel owns this listener, so it ends with the panel. It must not outlive this round,
        // because it refers to local variables.
        Context::dispatcher().addListener<UserEvent>(UserEvent::USER_DATA_CHANGE, *purchasePanel(),
                                                     [&](const UserEvent&) {
                                                         // Other changes of the user data may come first. The
                                                         // network may fail only after the coins of the
                                                         // package have arrived.
                                                         if (coins() > 0)
                                                             run->command(std::exchange(nextNetwork, ""));
                                                     });
        EXPECT_TRUE(run->tap("specialButton"));
        run->play(4);
        EXPECT_FALSE(purchasePanel());
        EXPECT_TRUE(isOpen("levelStarPanel"));
        run->command("network on");
        // After the network returns, the game has time to talk to the server again. The lives must
        // survive this.
        run->play(25);
        EXPECT_TRUE(lives.hasUnlimitedLives());
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, two_purchase_panels_can_close_together)
{
    setCoins(10);
    // The panels are closed by the manager in the first round and one by one in the second,
    // beginning with the lower one.
    for (const bool closesEachPanel : {false, true}) {
        open("lives");
        run->tap("buy5002");
        run->play(1);
        run->tap("addCurrencyButton");
        run->play(2);
        // The references keep both panels alive after they are closed, so that isDisposed() can
        // still be asked.
        const Ref<Panel> lower = PopUpManager::current().getPanel<PurchasePanel>(), upper = purchasePanel();
        ASSERT_NE(lower, upper);
        if (closesEachPanel) {
            lower->close();
            upper->close();
        } else {
            PopUpManager::current().closeAllPanels();
        }
        run->play(3);
        EXPECT_TRUE(lower->isDisposed() && upper->isDisposed()) << "otherwise a panel would stay open forever";
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, lives_are_paid_once_even_if_the_answer_was_lost)
{
    // In the first round the server takes the payment but its answer is lost. The second round
    // repeats the same request with a working network, and the price of 300 coins may be missing
    // only once.
    for (const char* network : {"network deaf", "network on"}) {
        open("lives");
        run->command(network);
        run->tap("buy5002");
        run->play(20);
        EXPECT_FALSE(isOpen("noCurrencyAlert")) << "the player has enough coins";
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    EXPECT_EQ(coins(), 200);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), 200);
    // The package gives one hour, that is 3600 seconds. A purchase that was booked twice would
    // leave more.
    EXPECT_LE(storedRecord()["lives"]["freeLives"].integer(), 3600);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
}

TEST_F(PurchasePanelTest, closes_on_the_map_when_the_network_is_lost)
{
    goToMap();
    ASSERT_TRUE(run->tap("coinsSymbol"));
    run->play(1);
    ASSERT_TRUE(purchasePanel());
    run->command("network off");
    run->play(1);
    EXPECT_FALSE(purchasePanel());
}

TEST_F(PurchasePanelTest, cancelled_requests_are_not_bought_later)
{
    // Each request costs coins that the player does not have, so it waits behind the alert about
    // missing coins.
    const std::pair<const char*, std::function<void()>> requests[] = {
        {"more time", [] { HelpersModel::current().useHelper(HelpersModel::EXTRA_TIME); }},
        {"energy", [] { HelpersModel::current().useHelper(HelpersModel::REFILL_ENERGY); }},
        {"unlimited time in a house", [] { ItemsModel::current().buyItem(ItemsModel::INFINITY_TIME, "2"); }}};
    const auto pressBack = [] { Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON); };
    const auto closeAll = [] { PopUpManager::current().closeAllPanels(); };
    // A failed assertion leaves only this function, not the test that calls it.
    const auto openPurchasePanel = [this] {
        run->tap("addCurrencyButton");
        run->play(2);
        ASSERT_TRUE(purchasePanel());
    };
    // The first three actions end the request at the alert, the others first go on to the purchase
    // panel. With three requests, this makes 18 cases.
    const std::pair<const char*, std::function<void()>> closingActions[] = {
        {"the cancel button of the alert", [this] { run->tap("cancelButton"); }},
        {"the back key", pressBack},
        {"the alert closes", closeAll},
        {"the close button of the purchase panel", [&] { openPurchasePanel(), run->tap("closeButton"); }},
        {"the back key in the purchase panel", [&] { openPurchasePanel(), pressBack(); }},
        {"the purchase panel closes", [&] { openPurchasePanel(), closeAll(); }}};
    for (const auto& [request, sendRequest] : requests)
        for (const auto& [description, close] : closingActions) {
            SCOPED_TRACE(std::string(request) + ", " + description);
            setCoins(0);
            sendRequest();
            run->play(1);
            ASSERT_TRUE(isOpen("noCurrencyAlert"));
            close();
            run->play(1);
            EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
            // The player now has enough coins. A request that was not really cancelled would be
            // carried out here and reduce the balance.
            setCoins(1000);
            run->play(3);
            EXPECT_EQ(coins(), 1000) << "nothing may be bought automatically";
        }
}

TEST_F(PurchasePanelTest, nothing_is_bought_if_the_lives_have_grown_back_before_the_coins_arrive)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    run->command("network off");
    lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    for (const char* button : {"addLivesButton", "purchaseButton"}) {
        run->play(1);
        ASSERT_TRUE(run->tap(button));
    }
    run->play(1);
    ASSERT_TRUE(isOpen("noCurrencyAlert"));
    // After a day in the background, the lives have grown back. The coins that arrive next must
    // not pay for lives that are no longer needed.
    run->stayInBackground(24 * 3600);
    setCoins(1000);
    run->play(2);
    EXPECT_EQ(coins(), 1000);
    EXPECT_TRUE(isOpen("levelStarPanel"));
}

/// The player gets coins while the alert about missing coins is open.
TEST_F(PurchasePanelTest, the_level_opens_when_lives_were_bought_with_coins_that_arrive_later)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    run->command("network off");
    lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    run->play(1);
    run->tap("addLivesButton"); // offers lives for coins, since the purchase panel needs a network
    run->play(1);
    run->tap("purchaseButton");
    run->play(1);
    ASSERT_TRUE(isOpen("noCurrencyAlert"));
    // The new balance continues the waiting purchase without another tap. It fills all four slots
    // and uncovers the level start panel.
    setCoins(1000);
    run->play(2);
    EXPECT_EQ(lives.fullLives(), 4);
    EXPECT_TRUE(isOpen("levelStarPanel"));
}

TEST_F(PurchasePanelTest, if_one_package_of_coins_is_not_enough_the_game_asks_for_another_one)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    // A purchase of coins can open an offer above the other panels. It is closed here, because it
    // would catch the next tap.
    const auto press = [this](const char* button) {
        EXPECT_TRUE(run->tap(button)) << button;
        run->play(4);
        if (Panel* deal = PopUpManager::current().getPanel(OpenPanelEvent::DEALS_PANEL.name)) {
            deal->close();
            run->play(1);
        }
    };
    setCoins(10);
    lives.openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    run->play(1);
    for (const char* button : {"addLivesButton", "buy5004", "addCurrencyButton", "buy1001"})
        press(button);
    // 10 + 500 = 510 coins are less than 600, so the alert must open again instead of forgetting
    // the lives.
    EXPECT_EQ(coins(), 510);
    ASSERT_TRUE(isOpen("noCurrencyAlert")) << "the lives cost 600 coins";
    for (const char* button : {"addCurrencyButton", "buy1001"})
        press(button);
    EXPECT_EQ(coins(), 10 + 2 * 500 - 600);
    EXPECT_TRUE(lives.hasUnlimitedLives());
    EXPECT_TRUE(isOpen("levelStarPanel"));
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
}

TEST_F(PurchasePanelTest, a_booster_is_used_as_soon_as_the_player_has_bought_the_missing_coins)
{
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    setCoins(0);
    HelpersModel& boosters = HelpersModel::current();
    const int cost = boosters.getHelper(HelpersModel::SHUFFLE)->cost;
    // If the player owned this booster, it would be used without a purchase, and the test would
    // prove nothing.
    ASSERT_EQ(boosters.getAmount(HelpersModel::SHUFFLE), 0);
    boosters.useHelper(HelpersModel::SHUFFLE);
    run->play(1);
    run->tap("addCurrencyButton");
    run->play(2);
    EXPECT_TRUE(GamePause::isOn());
    run->tap("buy1002");
    run->play(7);
    // The package brings 1200 coins, and the waiting booster is paid from them at once. The cost
    // comes from the model, so another price does not break the test.
    EXPECT_EQ(coins(), 1200 - cost);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "the level continues";
    EXPECT_FALSE(GamePause::isOn());
}

TEST_F(PurchasePanelTest, the_level_is_paused_while_the_panel_is_open)
{
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    open("coins");
    EXPECT_TRUE(GamePause::isOn());
    run->tap("closeButton");
    run->play(1);
    EXPECT_FALSE(GamePause::isOn());
}

TEST_F(PurchasePanelTest, a_message_appears_if_the_store_is_not_available)
{
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    // The store is switched off before the new game gets any time, so it is missing from the
    // start. If it had opened without prices, the panel would appear with disabled buttons.
    run->command("store off");
    run->play(6);
    run->loadPanelAssets();
    open("coins");
    EXPECT_FALSE(purchasePanel());
    EXPECT_TRUE(isOpen("serverErrorAlert"));
}

/// The products are stored on the device.
TEST_F(PurchasePanelTest, products_can_be_bought_when_the_network_returns_during_a_level)
{
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    // The network is off before the new game gets any time, so the products can not come from the
    // server during this launch.
    run->command("network off");
    run->play(6);
    run->tap("Just play");
    run->play(10);
    run->loadPanelAssets();
    EXPECT_TRUE(ProductsModel::current().getProductById("5002"));
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    run->command("network on");
    run->play(2);
    // Only the difference is compared later, so the test does not depend on the balance of a game
    // that was launched without a network.
    const int before = coins();
    open("coins");
    EXPECT_TRUE(run->tap("buy1001"));
    EXPECT_TRUE(waitForGainPanel());
    run->play(4);
    EXPECT_EQ(coins(), before + 500);
    EXPECT_EQ(run->screenName(), ScreensMap::GAME_SCREEN);
}

TEST_F(PurchasePanelTest, an_ad_gives_coins)
{
    AdMediationModel::current().load(
        Json::read(
            R"({"userData": {"ads_profile": {"placements": [{"name": "adCoins", "adshow": true, "duration": 600, "awards": [{"name": "coins", "amount": 30}]}]}}})")
            .value());
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(30001));
    open("coins");
    // The clock is read after the store has opened. It must show the same value after the ad and
    // 20 more seconds.
    const int seconds = GameModel::current().timeLeft();
    EXPECT_TRUE(run->tap("ads1Btn"));
    EXPECT_TRUE(waitForGainPanel());
    run->play(20);
    EXPECT_EQ(coins(), 530);
    EXPECT_EQ(GameModel::current().timeLeft(), seconds) << "the level is paused while the panel is open";
    EXPECT_FALSE(run->isOnScreen("ads1Btn")) << "the next ad is offered later";
    EXPECT_TRUE(purchasePanel());
}

/// The close button is near the special offer.
TEST_F(PurchasePanelTest, a_tap_near_the_close_button_does_not_buy_the_special_offer)
{
    open("coins");
    run->play(2);
    const Rect closeButton = purchasePanel()->childByName("closeButton")->bounds(Context::stage());
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    // The point lies half a button height below the close button. For a bottom edge at 100 and a
    // height of 60, this is y = 130.
    player.tap(Point{closeButton.center().x + 10, closeButton.bottom() + 0.5 * closeButton.height});
    run->play(3);
    EXPECT_EQ(orderCount(), 0u);
    ASSERT_TRUE(purchasePanel());
    // The counterpart to the tap above: the offer can be bought by a tap on its picture, not only
    // on its button. Otherwise the missing order would say nothing about the distance.
    player.tap(*GameRun::find(*purchasePanel(), "coinsIcon"));
    run->play(3);
    EXPECT_EQ(orderCount(), 1u);
}

TEST_F(PurchasePanelTest, a_purchase_continues_after_a_rotation)
{
    const auto rotate = [this] {
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(3);
        ASSERT_TRUE(purchasePanel());
    };
    for (const char* button : {"specialButton", "buy1001"}) {
        open("coins");
        // The store gives no result, so the purchase is still running when the window is rotated.
        run->command("purchase none");
        run->tap(button);
        rotate();
        // A rotation must not unlock the offers while the store is still busy.
        EXPECT_FALSE(isEnabled("buy1001") || isEnabled("buy1002") || isEnabled("specialButton")) << button;
        run->command("purchase cancel");
        // The locked buttons can not be tapped, so the purchase is requested from the model
        // directly. Its cancellation ends the waiting state.
        ProductsModel::current().purchaseProduct("1001");
        run->play(1);
        EXPECT_TRUE(isEnabled("buy1001") && isEnabled("specialButton")) << button;
        run->tap("closeButton");
        run->play(1);
    }
    open("lives");
    // No time passes between this request and the checks after the resize. The purchase of the
    // lives is therefore still running when the panel gets its new layout.
    Context::dispatcher().send(ProductEvent::REQUEST_PRODUCT_BUY_LIVES, {.productId = "5002"});
    Window::current().resize(960, 540);
    Context::dispatcher().send(ScreenEvent::RESIZE);
    const DisplayObject* lives = GameRun::find(*purchasePanel(), "buy5002");
    ASSERT_TRUE(lives);
    // Climbs from the button through its parents until one refuses touches. One such parent is
    // enough to block the button; if there is none, the search ends with a null pointer.
    while (lives && lives->isTouchable())
        lives = lives->parent();
    EXPECT_TRUE(lives) << "otherwise the lives could be bought twice";
    run->play(5);
    EXPECT_EQ(coins(), 200);

    open("coins");
    run->command("purchase none");
    run->tap("buy1001");
    Window::current().resize(540, 960);
    run->play(3);
    ASSERT_TRUE(purchasePanel());
    const Rect closeButton = purchasePanel()->childByName("closeButton")->bounds(Context::stage());
    // Measures the size of the panel by its close button, whose right edge must lie in the last 5
    // percent of the stage width but not beyond it.
    EXPECT_GT(closeButton.right(), 0.95 * AlignUtil::STAGE_WIDTH) << "the panel is as large as before";
    EXPECT_LE(closeButton.right(), AlignUtil::STAGE_WIDTH);
}

/// Changes what the store sells, as if the server had sent it.
struct Sale : ProductCatalogue {
    // All packages have the same price and award, because the layout tests need only their number
    // and their ids. An empty name means that there is no sale.
    static void startSale(const std::string& name,
                          std::vector<const char*> ids = {"1005", "1004", "1003", "1002", "1001"})
    {
        Value packages = Value::list();
        for (const char* id : ids)
            packages.add(Value::record({{"id", id}, {"price", "$0.99"}, {"award", Value::record({{"coins", 500}})}}));
        sell(COINS_PANEL_TYPE, packages, name);
    }
    static void sell(const char* type, const Value& packages, const std::string& sale = "")
    {
        // The pointer to the member is formed through Sale, as a derived type must do for an
        // inherited protected member. The call itself works on the current model, which need not
        // be a Sale.
        ProductCatalogue& products = ProductsModel::current();
        (products.*
         &Sale::readProducts)(Value::record({{type, Value::record({{"packages", packages}, {"sale", sale}})}}));
    }
};

/// Also with one package more than the game sells today, and if the window changes its size while the store is open.
TEST_F(PurchasePanelTest, everything_in_a_wide_store_lies_in_its_frame)
{
    Sale::startSale("", {"1006", "1005", "1004", "1003", "1002", "1001"});
    for (const char* tab : {"coins", "lives"}) {
        open(tab);
        // The first size comes back at the end, so the layout must also recover from the narrower
        // window.
        for (const auto& [width, height] : {std::pair{1560, 720}, {1024, 768}, {1560, 720}}) {
            Window::current().resize(width, height);
            run->play(1);
            const Rect frame = GameRun::find(*purchasePanel(), "frame")->bounds(Context::stage());
            EXPECT_GT(frame.width, 0.85 * AlignUtil::STAGE_WIDTH) << width;
            int count = 0;
            // The names cover both tabs, so some of them are not found in each. The count below
            // makes sure that at least three parts were really compared.
            for (const char* name : {"txtSpecialTitle", "specialButton", "txtTitle", "buy1006", "buy1001", "buy3000"})
                if (const DisplayObject* part = GameRun::find(*purchasePanel(), name)) {
                    const Rect bounds = part->bounds(Context::stage());
                    // Compares lengths instead of asking for full containment, so a part may stick
                    // out a little: with a height of 100, more than 99 must lie in the frame.
                    EXPECT_TRUE(intersect(bounds, frame).height > 0.99 * bounds.height) << name << ", " << width;
                    EXPECT_TRUE(intersect(bounds, frame).width > 0.99 * bounds.width) << name << ", " << width;
                    ++count;
                }
            EXPECT_GE(count, 3);
        }
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, an_offer_without_lives_shows_its_coins_in_the_middle)
{
    Value packages = Value::list();
    packages.add(Value::record({{"id", "6001"}, {"price", "$0.99"}, {"award", Value::record({{"coins", 500}})}}));
    // Replaces the featured offer by one with coins only. This must happen before the store opens
    // and reads it.
    Sale::sell(ProductCatalogue::FEATURED_PANEL_TYPE, packages);
    for (const auto& [width, height] : {std::pair{540, 960}, {960, 540}}) {
        Window::current().resize(width, height);
        open("lives");
        const Container& offer = *GameRun::find(*purchasePanel(), "txtCoinsCount")->parent();
        EXPECT_FALSE(offer.childByName("livesIcon"));
        // The icon and the number are centred as one group. All these bounds are taken without a
        // target view, so they can be compared directly.
        const Rect goods =
            unite(offer.childByName("coinsIcon")->bounds(), offer.childByName("txtCoinsCount")->bounds());
        EXPECT_NEAR(goods.center().x, offer.childByName("specialSupport")->bounds().center().x, 1) << width;
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

/// In portrait, the canopy of a sale must cover no package. In landscape, there is less space, and no decoration may
/// cover a package.
TEST_F(PurchasePanelTest, decorations_of_a_sale_are_visible_and_cover_no_price)
{
    for (const auto& [width, height] : {std::pair{540, 960}, {960, 540}, {1560, 720}}) {
        Window::current().resize(width, height);
        run->play(1);
        for (const char* sale :
             {ProductsModel::SALE_GENERAL, ProductsModel::SALE_VALENTINES, ProductsModel::SALE_THANKSGIVING,
              ProductsModel::SALE_SPRING, ProductsModel::SALE_PATRICK, ProductsModel::SALE_HALLOWEEN,
              ProductsModel::SALE_XMAS, ProductsModel::SALE_EASTER}) {
            Sale::startSale(sale);
            open("coins");
            run->play(2);
            std::vector<const DisplayObject*> rows, decorations;
            // The path leads from the button to its package and on to the container of all
            // packages, which holds the decorations as well.
            for (const Ref<DisplayObject>& view :
                 GameRun::find(Context::stage(), "buy1005")->parent()->parent()->children())
                if (const auto* row = dynamic_cast<const StoreItem*>(view.get()))
                    rows.push_back(row->childByName("support"));
                else if (AlignUtil::isLandscape() || view->name == "saleCanopy")
                    decorations.push_back(view.get());
            EXPECT_TRUE(AlignUtil::isLandscape() || sale == ProductsModel::SALE_EASTER || !decorations.empty()) << sale;
            for (const DisplayObject* decoration : decorations) {
                SCOPED_TRACE(decoration->name + ", " + std::to_string(width));
                const Rect bounds = decoration->bounds(Context::stage());
                EXPECT_GT(decoration->alpha(), 0);
                // More than nine tenths of the width must be on the stage, so a decoration may be
                // cut off slightly at the edge.
                EXPECT_GT(intersect(bounds, AlignUtil::stageRect()).width, 0.9 * bounds.width);
                for (const DisplayObject* row : rows)
                    EXPECT_TRUE(intersect(bounds, row->bounds(Context::stage())).isEmpty());
            }
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
    }
}

/// After an absence of 40 seconds, the game loads the player record and the products again.
TEST_F(PurchasePanelTest, a_sale_keeps_its_decorations_and_a_defeat_still_counts_after_a_short_absence)
{
    const Value sale = Value::record({{"sale", ProductsModel::SALE_GENERAL}});
    // The response must be changed before the absence, because the game asks for it again on its
    // return. It names only the sale and no packages.
    server.changeGameStartResponses(
        Value::record({{"products", Value::record({{ProductsModel::COINS_PANEL_TYPE, sale}})}}));
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    GameModel::current().endGame(GameModel::END_TIMEOUT);
    run->play(8);
    open("coins");
    run->suspend(40);
    run->play(3);
    EXPECT_TRUE(run->isOnScreen("saleCanopy"));
    // The player record was loaded again in the meantime. The defeat before the absence must
    // neither be lost nor be counted twice.
    EXPECT_EQ(UserModel::current().user()->level(3)->sessionFails, 1);
}

} // namespace
