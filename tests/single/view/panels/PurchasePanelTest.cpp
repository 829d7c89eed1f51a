// The store, by taps.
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

struct PurchasePanelTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanels();
    }
    void open(const char* tab)
    {
        PurchasePanel::offer(tab);
        run->play(2);
    }
    void goToMap()
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(8);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    static PurchasePanel* store() { return PopUpManager::current().getTopPanel<PurchasePanel>(); }
    static bool isOpen(std::string_view name) { return PopUpManager::current().getPanel(name); }
    static int coins() { return UserModel::current().coins(); }
    static void setCoins(int amount) { GameRun::setCoins(amount); }
    size_t orders() const { return stored()["server"]["orders"].size(); }
    static bool isEnabled(const std::string& button)
    {
        const auto* found = dynamic_cast<const Button*>(GameRun::find(Context::stage(), button));
        return found && found->isEnabled();
    }
    /// He is told what he has got, however long it takes to come.
    bool seesGain() const
    {
        for (int moment = 0; moment < 200; ++moment) {
            run->play(0.1);
            if (isOpen("gainPanel"))
                return true;
        }
        return false;
    }
};

TEST_F(PurchasePanelTest, a_package_is_bought_once_however_often_it_is_tapped)
{
    open("coins");
    ASSERT_TRUE(store());
    EXPECT_TRUE(run->tap("buy1002"));
    for (const char* other : {"buy1002", "buy1001", "specialButton"}) {
        EXPECT_FALSE(isEnabled(other)) << other;
        run->tap(other);
    }
    run->play(3);
    EXPECT_EQ(coins(), 1700);
    EXPECT_EQ(orders(), 1u);
    EXPECT_FALSE(store());
}

TEST_F(PurchasePanelTest, what_has_no_price_yet_takes_no_tap)
{
    run.reset();
    std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    run = std::make_unique<GameRun>(server.address(), folder);
    for (int i = 0; i < 100 && !(Context::exists() && ProductsModel::current().getProductById("1002")); ++i)
        run->play(0.05);
    run->command("store off"); // it has opened, and tells no prices
    run->play(6);
    run->loadPanels();
    open("coins");
    for (const bool hasPrices : {false, true}) {
        run->command(hasPrices ? "store on" : "store off");
        run->play(2);
        for (const char* offer : {"buy1002", "specialButton"})
            EXPECT_EQ(isEnabled(offer), hasPrices) << offer;
    }
}

TEST_F(PurchasePanelTest, packages_swing_into_their_places_without_leaving_the_screen)
{
    for (const auto& [width, height] : {std::pair{540, 960}, {1560, 720}, {1024, 768}}) {
        Window::current().resize(width, height);
        for (const auto& [tab, ware] : {std::pair("coins", "buy1005"), {"lives", "buy5006"}}) {
            PurchasePanel::offer(tab);
            run->play(0.1);
            double farthest = AlignUtil::STAGE_WIDTH;
            for (int moment = 0; moment < 40; ++moment, run->play(0.05))
                if (const DisplayObject* button = GameRun::find(Context::stage(), ware))
                    farthest = std::min(farthest, button->parent()->bounds(Context::stage()).x);
            EXPECT_GE(farthest, 0) << ware << ", " << width;
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
    }
}

TEST_F(PurchasePanelTest, what_slides_into_the_store_lies_on_nothing_on_its_way)
{
    for (const auto& [width, height] : {std::pair{540, 960}, {1560, 720}, {1024, 768}}) {
        Window::current().resize(width, height);
        for (const char* part : {"txtTitle", "closeButton"}) {
            PurchasePanel::offer("coins");
            run->play(0.1);
            std::vector<double> covered; // of it, by the first package
            for (int moment = 0; moment < 40; ++moment, run->play(0.05)) {
                const DisplayObject& row = *GameRun::find(*store(), "buy1005")->parent();
                const Rect common = intersect(GameRun::find(row, "support")->bounds(Context::stage()),
                                              GameRun::find(*store(), part)->bounds(Context::stage()));
                covered.push_back(common.width * common.height);
            }
            EXPECT_LE(std::ranges::max(covered), covered.back() + 1) << part << ", " << width;
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
    }
}

/// All of it slides in, below the finger that has opened the store.
TEST_F(PurchasePanelTest, quick_taps_buy_nothing_that_has_only_just_come)
{
    constexpr int RICH = 5000;
    setCoins(RICH);
    for (const auto& [tab, ware] : {std::pair("coins", "buy1001"), {"lives", "buy5002"}, {"coins", "specialButton"}}) {
        SCOPED_TRACE(ware);
        PurchasePanel::offer(tab);
        for (int taps = 0; taps < 3; ++taps) {
            run->play(0.16); // and as long for the tap
            run->tapAtOnce(ware);
        }
        run->play(3);
        EXPECT_EQ(coins(), RICH);
        EXPECT_EQ(orders(), 0u);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, buttons_come_back_when_nothing_was_bought)
{
    open("coins");
    for (const char* outcome : {"purchase cancel", "purchase fail"})
        for (const char* button : {"buy1001", "specialButton"}) {
            run->command(outcome);
            run->tap(button);
            EXPECT_FALSE(isEnabled("buy1003")) << outcome << " of " << button;
            EXPECT_TRUE(isEnabled("closeButton"));
            run->play(3);
            ASSERT_TRUE(store());
            EXPECT_TRUE(isEnabled("buy1003") && isEnabled("specialButton")) << outcome << " of " << button;
        }
    EXPECT_EQ(coins(), 500);
    run->command("network off");
    run->tap("buy1001");
    EXPECT_TRUE(isOpen("serverErrorAlert"));
    EXPECT_TRUE(isEnabled("buy1003"));
}

TEST_F(PurchasePanelTest, who_closes_the_store_too_soon_still_gets_what_he_pays_for)
{
    open("coins");
    run->tap("specialButton");
    run->tap("closeButton");
    run->play(3);
    EXPECT_FALSE(store());
    EXPECT_EQ(coins(), 1600);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
}

/// Wherever he is by then, and not behind what he reads.
TEST_F(PurchasePanelTest, coins_that_are_long_on_their_way_are_seen_as_they_are_told_of)
{
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"before the store", [] {}},
        {"reads that they are on their way", [this] { run->tap("closeButton"); }},
        {"reads something else", [this] {
             run->tap("closeButton");
             run->play(8);
             run->tap("okButton");
             Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL);
             run->play(5);
             EXPECT_EQ(coins(), 1700);
             PopUpManager::current().closeAllPanels();
         }}};
    goToMap();
    int clinks = 0;
    SoundsManager::current().onPlay = [&clinks](const std::string& id, const auto&) { clinks += id == "coinsGeneral"; };
    for (const auto& [where, go] : cases) {
        SCOPED_TRACE(where);
        setCoins(500);
        open("coins");
        clinks = 0;
        run->command("network slow 10");
        EXPECT_TRUE(run->tap("buy1002"));
        go();
        for (int moment = 0; moment < 150 && !isOpen("gainPanel"); ++moment, run->play(0.1))
            ASSERT_TRUE(UserModel::current().shownCoins() == 500 && clinks == 0);
        ASSERT_TRUE(isOpen("gainPanel"));
        EXPECT_EQ(clinks, 1);
        EXPECT_FALSE(GameRun::sees("serverErrorAlert"));
        EXPECT_EQ(UserModel::current().shownCoins(), 1700);
        run->play(2);
        PopUpManager::current().closeAllPanels(); // a deal follows
        run->play(1);
        EXPECT_FALSE(isOpen("gainPanel")) << "he is told once";
        run->command("network on");
        run->play(10);
    }
    SoundsManager::current().onPlay = {};
}

/// That he could catch.
TEST_F(PurchasePanelTest, coins_that_are_long_on_their_way_hide_no_flowers)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    Progress::reach(8);
    goToMap();
    open("coins");
    run->command("purchase defer");
    EXPECT_TRUE(run->tap("buy1002"));
    run->tap("closeButton");
    ASSERT_TRUE(player.openLevel(3));
    ASSERT_TRUE(player.takeAll());
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().isWon(); }));
    run->command("purchase ok"); // somebody has agreed
    ASSERT_TRUE(player.playUntil([] { return coins() >= 1700; }));
    ASSERT_TRUE(player.playUntil([] { return isOpen("gainPanel") || GameRun::screen() == ScreensMap::MAP_SCREEN; }));
    EXPECT_FALSE(isOpen("gainPanel"));
    EXPECT_TRUE(player.playUntil([] {
        if (!isOpen("gainPanel"))
            PopUpManager::current().closeAllPanels();
        return isOpen("gainPanel");
    }));
}

TEST_F(PurchasePanelTest, coins_that_have_come_while_the_game_was_closed_are_told_of_on_the_map)
{
    open("coins");
    run->command("network deaf");
    EXPECT_TRUE(run->tap("buy1002"));
    run->play(2);
    start();
    EXPECT_EQ(coins(), 1700);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    EXPECT_TRUE(seesGain());
    EXPECT_EQ(UserModel::current().shownCoins(), 1700);
}

TEST_F(PurchasePanelTest, a_deal_follows_the_purchase_that_triggers_it)
{
    open("coins");
    run->tap("buy1001");
    run->play(3);
    EXPECT_FALSE(store());
    EXPECT_TRUE(isOpen("dealsPanel"));
    EXPECT_EQ(ProfileModel::current().specialSale()->saleId, "8001");

    PopUpManager::current().closeAllPanels();
    open("coins");
    run->tap("specialButton"); // now the deal itself
    run->play(3);
    EXPECT_FALSE(ProfileModel::current().isDeal());
    EXPECT_FALSE(isOpen("dealsPanel"));
    EXPECT_EQ(coins(), 500 + 500 + 800);
}

/// He has bought coins for the sake of lives, and those for the sake of a level.
TEST_F(PurchasePanelTest, a_deal_waits_until_the_player_has_nothing_else_to_do)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    for (const char* button : {"addLivesButton", "buy3000", "addCurrencyButton", "buy1001"}) {
        run->play(2);
        ASSERT_TRUE(run->tap(button)) << button;
    }
    run->play(5);
    ASSERT_TRUE(isOpen("levelStarPanel"));
    EXPECT_FALSE(isOpen("dealsPanel"));
    run->tap("Play");
    for (int moment = 0; moment < 40; ++moment) {
        run->play(0.25);
        ASSERT_FALSE(isOpen("dealsPanel"));
    }
    ASSERT_EQ(run->screen(), ScreensMap::GAME_SCREEN);
    GameModel::current().endGame(GameModel::END_EXIT);
    for (int moment = 0; moment < 60 && !isOpen("dealsPanel"); ++moment) {
        run->tap("closeButton"); // of whatever else is told there
        run->play(0.5);
    }
    EXPECT_TRUE(isOpen("dealsPanel"));
}

TEST_F(PurchasePanelTest, coins_that_bring_lives_are_not_spent_on_lives)
{
    LivesModel& lives = LivesModel::current();
    for (const auto& [wish, bought] : {std::pair("buy5006", 1100), {"buy3000", 3200}}) { // too few, and enough
        SCOPED_TRACE(wish);
        lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
        setCoins(0);
        lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 3);
        for (const char* button : {"addLivesButton", wish, "addCurrencyButton", "specialButton"}) {
            run->play(2);
            ASSERT_TRUE(run->tap(button)) << button;
        }
        run->play(5);
        EXPECT_EQ(coins(), bought);
        EXPECT_TRUE(lives.hasUnlimitedLives());
        EXPECT_TRUE(isOpen("levelStarPanel"));
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

/// He may want coins all the same.
TEST_F(PurchasePanelTest, the_coin_store_stays_when_the_lives_that_led_there_have_come_back)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    for (const char* button : {"addLivesButton", "buy3000", "addCurrencyButton"}) {
        run->play(2);
        ASSERT_TRUE(run->tap(button)) << button;
    }
    run->play(2);
    lives.loadLives(Value::record({{"lives", 4}, {"lifeSlots", 4}}));
    setCoins(5);
    run->play(2);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(3);
    EXPECT_FALSE(store()) << "nor is the other one needed";
    EXPECT_TRUE(isOpen("levelStarPanel"));
    EXPECT_EQ(coins(), 5);
}

/// The message lies above all panels.
TEST_F(PurchasePanelTest, below_the_message_that_a_film_has_failed_nothing_is_sold)
{
    AdMediationModel::current().load(*Json::read(R"({"userData": {"ads_profile": {"placements": [
        {"name": "adCoins", "adshow": true, "awards": [{"name": "coins", "amount": 30}]}]}}})"));
    open("coins");
    run->command("ad none");
    ASSERT_TRUE(run->tap("ads1Btn"));
    run->play(5);
    ASSERT_TRUE(isOpen("serverErrorAlert"));
    EXPECT_FALSE(isOpen(OpenPanelEvent::FILM_PANEL.name));
    EXPECT_FALSE(run->tap("buy1001"));
    run->play(3);
    EXPECT_EQ(orders(), 0u);
    EXPECT_TRUE(run->tap("okButton"));
    run->play(1);
    EXPECT_TRUE(run->tap("buy1001"));
}

TEST_F(PurchasePanelTest, lives_that_would_bring_nothing_say_so)
{
    const auto says = [this](const std::string& ware) {
        run->tap(ware);
        run->play(0.5);
        const DisplayObject* reason = ToolTipManager::current().getToolTip(*GameRun::find(Context::stage(), ware));
        return reason && reason->stage();
    };
    setCoins(0);
    open("lives"); // all are there
    EXPECT_TRUE(says("buy3000"));
    LivesModel::current().removeLife(1, false, 0, 0);
    EXPECT_FALSE(says("buy3000"));
    EXPECT_TRUE(isOpen("noCurrencyAlert"));
}

TEST_F(PurchasePanelTest, lives_that_are_too_dear_come_with_the_coins)
{
    setCoins(10);
    open("lives");
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    ASSERT_TRUE(isOpen("noCurrencyAlert"));
    run->tap("addCurrencyButton");
    run->play(2);
    EXPECT_FALSE(GameRun::sees("buy5002")) << "it shows through the store above the store";
    run->tap("closeButton");
    run->play(1);
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    run->tap("addCurrencyButton");
    run->play(2);
    run->tap("buy1001");
    run->play(4);
    EXPECT_EQ(orders(), 1u);
    EXPECT_FALSE(store());
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    EXPECT_EQ(coins(), 10 + 500 - 300);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), coins());
}

/// The server has raised it while he was paying for coins.
TEST_F(PurchasePanelTest, lives_that_have_become_dearer_than_he_has_read_are_not_bought_by_themselves)
{
    setCoins(10);
    open("lives");
    run->tap("buy5002");
    run->play(1);
    run->tap("addCurrencyButton");
    run->play(2);
    server.release(*Json::read(R"({"SERVER_BUY_LIVES_PACKAGES": [{"id": "5002", "price": "500",
        "award": {"lives": "hour", "interval": 1}, "locale": "product_5002"}]})"));
    run->tap("buy1001");
    run->sleep(40);
    run->play(8);
    EXPECT_EQ(coins(), 510);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), 510);
    EXPECT_TRUE(isEnabled("buy5002")) << "he can still say so";
}

TEST_F(PurchasePanelTest, lives_that_are_long_in_coming_are_seen_to_be_on_their_way)
{
    const auto price = [] {
        const DisplayObject* button = GameRun::find(Context::stage(), "buy5002");
        return dynamic_cast<const TextField&>(*GameRun::find(*button, "txtCost")).text();
    };
    open("lives");
    const std::string before = price();
    run->command("network deaf");
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    EXPECT_TRUE(run->tap("okButton")) << "he was told that there is no network";
    run->play(1);
    EXPECT_EQ(price(), before);
    EXPECT_TRUE(isEnabled("buy5002"));

    run->command("network slow 3");
    EXPECT_TRUE(run->tap("buy5002"));
    run->play(1);
    EXPECT_EQ(price().find_first_not_of('.'), std::string::npos) << price();
    EXPECT_FALSE(isEnabled("buy5002"));
    run->play(8);
    EXPECT_FALSE(store());
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    EXPECT_EQ(coins(), 200);
}

TEST_F(PurchasePanelTest, lives_are_here_with_their_price_though_the_network_goes)
{
    open("lives");
    EXPECT_TRUE(run->tap("buy5002"));
    while (coins() == 500)
        run->play(0.01);
    run->command("network off");
    run->play(1);
    EXPECT_EQ(coins(), 200);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
    EXPECT_FALSE(store());
}

/// They are his with the coins, and the level opens.
TEST_F(PurchasePanelTest, a_store_in_which_lives_were_paid_closes_though_the_network_goes)
{
    for (const char* network : {"network off", "network silent"}) {
        SCOPED_TRACE(network);
        LivesModel& lives = LivesModel::current();
        lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
        setCoins(0);
        lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 1);
        run->play(1);
        EXPECT_TRUE(run->tap("addLivesButton"));
        run->play(2);
        std::string next = network; // once
        Context::dispatcher().addListener<UserEvent>(UserEvent::USER_DATA_CHANGE, *store(), [&](const UserEvent&) {
            if (coins() > 0)
                run->command(std::exchange(next, ""));
        });
        EXPECT_TRUE(run->tap("specialButton"));
        run->play(4);
        EXPECT_FALSE(store());
        EXPECT_TRUE(isOpen("levelStarPanel"));
        run->command("network on");
        run->play(25);
        EXPECT_TRUE(lives.hasUnlimitedLives());
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, stores_above_each_other_can_close_together)
{
    setCoins(10);
    for (const bool isByPanel : {false, true}) {
        open("lives");
        run->tap("buy5002");
        run->play(1);
        run->tap("addCurrencyButton");
        run->play(2);
        const Ref<Panel> lower = PopUpManager::current().getPanel<PurchasePanel>(), upper = store();
        ASSERT_NE(lower, upper);
        if (isByPanel) {
            lower->close();
            upper->close();
        } else {
            PopUpManager::current().closeAllPanels();
        }
        run->play(3);
        EXPECT_TRUE(lower->isDisposed() && upper->isDisposed()) << "or else it lies there for ever";
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(PurchasePanelTest, lives_cost_their_coins_once_though_the_answer_was_lost)
{
    for (const char* network : {"network deaf", "network on"}) {
        open("lives");
        run->command(network);
        run->tap("buy5002");
        run->play(20);
        EXPECT_FALSE(isOpen("noCurrencyAlert")) << "there are enough";
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    EXPECT_EQ(coins(), 200);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), 200);
    EXPECT_LE(stored()["lives"]["freeLives"].whole(), 3600);
    EXPECT_TRUE(LivesModel::current().hasUnlimitedLives());
}

TEST_F(PurchasePanelTest, closes_on_the_map_when_the_network_is_lost)
{
    goToMap();
    ASSERT_TRUE(run->tap("coinsSymbol"));
    run->play(1);
    ASSERT_TRUE(store());
    run->command("network off");
    run->play(1);
    EXPECT_FALSE(store());
}

TEST_F(PurchasePanelTest, whoever_leaves_without_coins_has_forgotten_what_was_too_dear)
{
    const std::pair<const char*, std::function<void()>> wishes[] = {
        {"more time", [] { HelpersModel::current().useHelper(HelpersModel::EXTRA_TIME); }},
        {"energy", [] { HelpersModel::current().useHelper(HelpersModel::REFILL_ENERGY); }},
        {"a house's time", [] { ItemsModel::current().buyItem(ItemsModel::INFINITY_TIME, "2"); }}};
    const auto pressBack = [] { Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON); };
    const auto closeAll = [] { PopUpManager::current().closeAllPanels(); };
    const auto goToStore = [this] {
        run->tap("addCurrencyButton");
        run->play(2);
        ASSERT_TRUE(store());
    };
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"the alert's answer", [this] { run->tap("cancelButton"); }},
        {"the back key", pressBack},
        {"the alert goes", closeAll},
        {"the store's cross", [&] { goToStore(), run->tap("closeButton"); }},
        {"the back key in the store", [&] { goToStore(), pressBack(); }},
        {"the store goes", [&] { goToStore(), closeAll(); }}};
    for (const auto& [wish, want] : wishes)
        for (const auto& [way, leave] : ways) {
            SCOPED_TRACE(std::string(wish) + ", " + way);
            setCoins(0);
            want();
            run->play(1);
            ASSERT_TRUE(isOpen("noCurrencyAlert"));
            leave();
            run->play(1);
            EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
            setCoins(1000);
            run->play(3);
            EXPECT_EQ(coins(), 1000) << "nothing is bought unasked";
        }
}

TEST_F(PurchasePanelTest, whoever_gets_coins_when_his_lives_are_back_pays_for_none)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    run->command("network off");
    lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    for (const char* button : {"addLivesButton", "purchaseButton"}) {
        run->play(1);
        ASSERT_TRUE(run->tap(button));
    }
    run->play(1);
    ASSERT_TRUE(isOpen("noCurrencyAlert"));
    run->sleep(24 * 3600);
    setCoins(1000);
    run->play(2);
    EXPECT_EQ(coins(), 1000);
    EXPECT_TRUE(isOpen("levelStarPanel"));
}

/// Coins that fly in while the player still reads that he lacks them.
TEST_F(PurchasePanelTest, a_level_that_waits_for_lives_still_does_when_they_can_be_paid_at_last)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    setCoins(0);
    run->command("network off");
    lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    run->play(1);
    run->tap("addLivesButton"); // for coins, since there is no store
    run->play(1);
    run->tap("purchaseButton");
    run->play(1);
    ASSERT_TRUE(isOpen("noCurrencyAlert"));
    setCoins(1000);
    run->play(2);
    EXPECT_EQ(lives.fullLives(), 4);
    EXPECT_TRUE(isOpen("levelStarPanel"));
}

TEST_F(PurchasePanelTest, a_pack_that_is_too_small_for_the_lives_leads_to_another_one_and_then_to_the_level)
{
    LivesModel& lives = LivesModel::current();
    lives.loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
    const auto step = [this](const char* button) {
        EXPECT_TRUE(run->tap(button)) << button;
        run->play(4);
        if (Panel* deal = PopUpManager::current().getPanel(OpenPanelEvent::DEALS_PANEL.name)) {
            deal->close();
            run->play(1);
        }
    };
    setCoins(10);
    lives.openLevel(OpenPanelEvent::LEVEL_START_PANEL, 1);
    run->play(1);
    for (const char* button : {"addLivesButton", "buy5004", "addCurrencyButton", "buy1001"})
        step(button);
    EXPECT_EQ(coins(), 510);
    ASSERT_TRUE(isOpen("noCurrencyAlert")) << "they cost 600";
    for (const char* button : {"addCurrencyButton", "buy1001"})
        step(button);
    EXPECT_EQ(coins(), 10 + 2 * 500 - 600);
    EXPECT_TRUE(lives.hasUnlimitedLives());
    EXPECT_TRUE(isOpen("levelStarPanel"));
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
}

TEST_F(PurchasePanelTest, a_booster_that_was_too_dear_is_used_once_there_are_coins)
{
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    setCoins(0);
    HelpersModel& boosters = HelpersModel::current();
    const int cost = boosters.getHelper(HelpersModel::SHUFFLE)->cost;
    ASSERT_EQ(boosters.getAmount(HelpersModel::SHUFFLE), 0);
    boosters.useHelper(HelpersModel::SHUFFLE);
    run->play(1);
    run->tap("addCurrencyButton");
    run->play(2);
    EXPECT_TRUE(GamePause::isOn());
    run->tap("buy1002");
    run->play(7);
    EXPECT_EQ(coins(), 1200 - cost);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "he plays on";
    EXPECT_FALSE(GamePause::isOn());
}

TEST_F(PurchasePanelTest, a_level_waits_behind_the_store)
{
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    open("coins");
    EXPECT_TRUE(GamePause::isOn());
    run->tap("closeButton");
    run->play(1);
    EXPECT_FALSE(GamePause::isOn());
}

TEST_F(PurchasePanelTest, a_store_that_is_not_ready_says_so)
{
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("store off");
    run->play(6);
    run->loadPanels();
    open("coins");
    EXPECT_FALSE(store());
    EXPECT_TRUE(isOpen("serverErrorAlert"));
}

/// The device knows what is sold.
TEST_F(PurchasePanelTest, a_network_that_comes_during_a_level_is_enough_to_sell)
{
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("network off");
    run->play(6);
    run->tap("Just play");
    run->play(10);
    run->loadPanels();
    EXPECT_TRUE(ProductsModel::current().getProductById("5002"));
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    run->command("network on");
    run->play(2);
    const int before = coins();
    open("coins");
    EXPECT_TRUE(run->tap("buy1001"));
    EXPECT_TRUE(seesGain());
    run->play(4);
    EXPECT_EQ(coins(), before + 500);
    EXPECT_EQ(run->screen(), ScreensMap::GAME_SCREEN);
}

TEST_F(PurchasePanelTest, a_film_brings_coins)
{
    AdMediationModel::current().load(
        Json::read(
            R"({"userData": {"ads_profile": {"placements": [{"name": "adCoins", "adshow": true, "duration": 600, "awards": [{"name": "coins", "amount": 30}]}]}}})")
            .value());
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(30001));
    open("coins");
    const int seconds = GameModel::current().timeLeft();
    EXPECT_TRUE(run->tap("ads1Btn"));
    EXPECT_TRUE(seesGain());
    run->play(20);
    EXPECT_EQ(coins(), 530);
    EXPECT_EQ(GameModel::current().timeLeft(), seconds) << "the level waits behind the store";
    EXPECT_FALSE(run->sees("ads1Btn")) << "the next one comes later";
    EXPECT_TRUE(store());
}

/// The cross is near.
TEST_F(PurchasePanelTest, a_tap_beside_the_goods_of_the_top_offer_buys_nothing)
{
    open("coins");
    run->play(2);
    const Rect cross = store()->childByName("closeButton")->bounds(Context::stage());
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    player.tap(Point{cross.center().x + 10, cross.bottom() + 0.5 * cross.height});
    run->play(3);
    EXPECT_EQ(orders(), 0u);
    ASSERT_TRUE(store());
    player.tap(*GameRun::find(*store(), "coinsIcon"));
    run->play(3);
    EXPECT_EQ(orders(), 1u);
}

TEST_F(PurchasePanelTest, a_payment_goes_on_while_the_device_is_turned)
{
    const auto turn = [this] {
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(3);
        ASSERT_TRUE(store());
    };
    for (const char* button : {"specialButton", "buy1001"}) {
        open("coins");
        run->command("purchase none");
        run->tap(button);
        turn();
        EXPECT_FALSE(isEnabled("buy1001") || isEnabled("buy1002") || isEnabled("specialButton")) << button;
        run->command("purchase cancel");
        ProductsModel::current().purchaseProduct("1001");
        run->play(1);
        EXPECT_TRUE(isEnabled("buy1001") && isEnabled("specialButton")) << button;
        run->tap("closeButton");
        run->play(1);
    }
    open("lives");
    Context::dispatcher().send(ProductEvent::REQUEST_PRODUCT_BUY_LIVES, {.productId = "5002"});
    Window::current().resize(960, 540);
    Context::dispatcher().send(ScreenEvent::RESIZE);
    const DisplayObject* lives = GameRun::find(*store(), "buy5002");
    ASSERT_TRUE(lives);
    while (lives && lives->isTouchable())
        lives = lives->parent();
    EXPECT_TRUE(lives) << "or they could be bought twice";
    run->play(5);
    EXPECT_EQ(coins(), 200);

    open("coins");
    run->command("purchase none");
    run->tap("buy1001");
    Window::current().resize(540, 960);
    run->play(3);
    ASSERT_TRUE(store());
    const Rect cross = store()->childByName("closeButton")->bounds(Context::stage());
    EXPECT_GT(cross.right(), 0.95 * AlignUtil::STAGE_WIDTH) << "it is as large as before";
    EXPECT_LE(cross.right(), AlignUtil::STAGE_WIDTH);
}

/// As the server tells it.
struct Sale : ProductCatalogue {
    static void begin(const std::string& name)
    {
        Value packages = Value::list();
        for (const char* id : {"1005", "1004", "1003", "1002", "1001"})
            packages.add(Value::record({{"id", id}, {"price", "$0.99"}, {"award", Value::record({{"coins", 500}})}}));
        ProductCatalogue& products = ProductsModel::current();
        (products.*&Sale::readProducts)(
            Value::record({{COINS_PANEL_TYPE, Value::record({{"packages", packages}, {"sale", name}})}}));
    }
};

/// The awning covers no row, and on a wide stage, where they are short, nothing does.
TEST_F(PurchasePanelTest, what_decorates_a_sale_is_seen_and_hides_no_price)
{
    for (int held = 0; held < 2; ++held) {
        for (const char* sale :
             {ProductsModel::SALE_GENERAL, ProductsModel::SALE_VALENTINES, ProductsModel::SALE_THANKSGIVING,
              ProductsModel::SALE_SPRING, ProductsModel::SALE_PATRICK, ProductsModel::SALE_HALLOWEEN,
              ProductsModel::SALE_XMAS, ProductsModel::SALE_EASTER}) {
            Sale::begin(sale);
            open("coins");
            run->play(2);
            std::vector<const DisplayObject*> rows, decorations;
            for (const Ref<DisplayObject>& view :
                 GameRun::find(Context::stage(), "buy1005")->parent()->parent()->children())
                if (const auto* row = dynamic_cast<const StoreItem*>(view.get()))
                    rows.push_back(row->childByName("support"));
                else if (AlignUtil::isLandscape() || view->name == "saleCanopy")
                    decorations.push_back(view.get());
            EXPECT_TRUE(AlignUtil::isLandscape() || sale == ProductsModel::SALE_EASTER || !decorations.empty()) << sale;
            for (const DisplayObject* decoration : decorations) {
                SCOPED_TRACE((AlignUtil::isLandscape() ? "wide, " : "upright, ") + decoration->name);
                const Rect place = decoration->bounds(Context::stage());
                EXPECT_GT(decoration->alpha(), 0);
                EXPECT_GT(intersect(place, AlignUtil::stageRect()).width, 0.9 * place.width);
                for (const DisplayObject* row : rows)
                    EXPECT_TRUE(intersect(place, row->bounds(Context::stage())).isEmpty());
            }
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
        Window::current().resize(Window::current().height(), Window::current().width());
        run->play(1);
    }
}

/// His record comes anew, and with it the store.
TEST_F(PurchasePanelTest, half_a_minute_away_a_sale_stays_decorated_and_a_loss_counts)
{
    const Value sale = Value::record({{"sale", ProductsModel::SALE_GENERAL}});
    server.announce(Value::record({{"products", Value::record({{ProductsModel::COINS_PANEL_TYPE, sale}})}}));
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    GameModel::current().endGame(GameModel::END_TIMEOUT);
    run->play(8);
    open("coins");
    run->freeze(40);
    run->play(3);
    EXPECT_TRUE(run->sees("saleCanopy"));
    EXPECT_EQ(UserModel::current().user()->level(3)->sessionFails, 1);
}

} // namespace
