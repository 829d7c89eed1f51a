/*
 * Opens the panel that follows a won level and checks which chests open, what they cost, and that
 * items and coins survive a restart of the game. A test usually gives the player the item of the
 * first chest, opens the panel with open(), taps chests, and compares the result with
 * expectPossessions(). The player begins with 500 coins; the first chest opened in a panel is
 * free, and a further one costs 90 or an ad. GameTest supplies the running game, the stored record
 * and the means to kill and start the game.
 */
#include "view/panels/level/ChestsPanel.h"

#include "codec/Json.h"
#include "managers/ToolTipManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/attempt/RigTables.h"
#include "native/Ads.h"
#include "single/GameTest.h"
#include "view/bars/InformationBar.h"

namespace {

constexpr int LEVEL = 12; // a level in which several chests can be opened

struct ChestsPanelTest : GameTest {
    void SetUp() override { startGame(); }
    // Also called in the middle of a test to start the game again. A panel that was open before
    // must then be opened anew.
    void startGame()
    {
        start();
        run->loadPanelAssets();
    }
    // The tests call this before they open the panel, and again after a restart.
    static void offerAds()
    {
        AdMediationModel::current().load(*Json::read(R"({"userData": {"ads_profile": {"placements": [
            {"name": "openChest", "adshow": true}, {"name": "doubleCoins", "adshow": true}]}}})"));
        AdMediationModel::current().init();
    }
    void open(int levelNo = LEVEL, double seconds = 1)
    {
        // Describes a victory worth 40 coins. This is the amount that the ad for double coins adds
        // once more.
        Context::dispatcher().send(OpenPanelEvent::CHESTS_PANEL, {.initObj = {.levelNo = levelNo,
                                                                              .mode = LevelVO::NORMAL_LEVEL,
                                                                              .ending = GameModel::END_SUCCESS,
                                                                              .completed = true,
                                                                              .totalAwardCoinsNo = 40}});
        run->play(seconds);
    }
    /// Gives the player the item of the first chest, as a victory does.
    static void giveFirstItem(int levelNo = LEVEL)
    {
        const std::string item = LevelsModel::current().getLevel(levelNo)->items.at(1).at(0).text();
        ItemsModel::current().addItem(item, 1, std::to_string(levelNo));
        // The item is already the player's before a chest is tapped; the panel only needs its name
        // to show it. So itemCount() is 1 even while the chests are closed.
        GameModel::current().lastResult.chestItem.name = item;
    }
    static int itemCount(int levelNo = LEVEL) { return ItemsModel::current().collectedAmountForLevel(levelNo); }
    static int coins() { return UserModel::current().coins(); }
    /// Checks the items and coins on the device and on the server.
    void expectPossessions(int items, int money)
    {
        // Gives the game time to store the last change before the record is read.
        run->play(2);
        EXPECT_EQ(itemCount(), items);
        EXPECT_EQ(coins(), money);
        EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), money);
    }
};

TEST_F(ChestsPanelTest, the_first_chest_is_free_and_the_others_can_be_bought)
{
    giveFirstItem();
    open();
    ASSERT_TRUE(run->tap("chest1"));
    expectPossessions(1, 500);
    startGame(); // as if the game had been killed
    open();
    EXPECT_FALSE(run->tap("chest1")) << "the chest is open already";
    // The chest opened first after the restart is free again, so the coins stay at 500. Only the
    // next one is paid for: 500 - 90 = 410.
    ASSERT_TRUE(run->tap("chest3"));
    run->play(7);
    expectPossessions(2, 500);
    ASSERT_TRUE(run->tap("chest2"));
    expectPossessions(3, 410);
}

TEST_F(ChestsPanelTest, an_invalid_predefined_item_does_not_block_the_chests)
{
    const Value row = Value::record({{"level", LEVEL}, {"itemNo", 9}, {"quantity", 1}});
    LevelsModel::current().loadPredefinedLevelItems(Value::list({row}));
    // The item is chosen after the wrong row was loaded, so the choice has to cope with it and
    // still give the player one item.
    GameModel::current().lastResult.chestItem = ChestItem::giveChestItem(*LevelsModel::current().getLevel(LEVEL));
    open();
    ASSERT_TRUE(run->tap("chest1"));
    expectPossessions(1, 500);
}

TEST_F(ChestsPanelTest, an_item_without_a_name_is_in_no_chest)
{
    const std::string namelessItem = LevelsModel::current().getLevel(LEVEL)->items.at(0).at(0).text();
    // otherwise the first chest could contain this item, because a house needs it
    ItemsModel::current().addItem(namelessItem, 1, std::to_string(LEVEL));
    const Value rows = LoadController::current().gameData()["LEVELS"].copy();
    for (const Value& row : rows.items())
        if (row[0] == LEVEL)
            row[3]["items"].set(0, "");
    // The changed levels must be loaded before the item for the chest is chosen, or the choice
    // would still know the old name.
    LevelsModel::current().loadLevels(rows);
    GameModel::current().lastResult.chestItem = ChestItem::giveChestItem(*LevelsModel::current().getLevel(LEVEL));
    open();
    ASSERT_TRUE(run->tap("chest1"));
    // One item was added above and one came from the chest, but the expected count is 1: the first
    // has no name in the level any more.
    expectPossessions(1, 500);
    EXPECT_EQ(LevelsModel::current().getLevel(LEVEL)->itemNames().size(), 2);
}

TEST_F(ChestsPanelTest, closes_by_itself_only_if_the_player_does_nothing)
{
    giveFirstItem();
    open();
    ASSERT_TRUE(run->tap("chest1"));
    // Five touches, 7 seconds apart, keep the panel open for 35 seconds, so each touch starts the
    // wait again. Without a touch, 12 seconds are enough for it to close.
    for (int touches = 0; touches < 5; ++touches) {
        run->play(7);
        ASSERT_TRUE(PopUpManager::current().getPanel<ChestsPanel>()) << touches;
        run->tap("txtTitle");
    }
    run->play(12);
    EXPECT_FALSE(PopUpManager::current().getPanel<ChestsPanel>());
}

TEST_F(ChestsPanelTest, quick_taps_open_only_the_free_chest)
{
    giveFirstItem();
    open();
    for (const char* chest : {"chest1", "chest2", "chest3"}) {
        // The taps follow each other after 0.6 seconds, too soon for the player to have noticed
        // that the other chests have a price. They must not cost anything.
        run->tapImmediately(chest);
        run->play(0.6);
    }
    expectPossessions(1, 500);
    run->tap("chest2"); // after some time, the player has seen the price
    expectPossessions(2, 410);
}

TEST_F(ChestsPanelTest, two_fingers_on_two_chests_open_only_the_free_one)
{
    giveFirstItem();
    open();
    run->tapBoth("chest1", "chest2");
    // If both fingers counted, there would be 2 items and only 410 coins.
    expectPossessions(1, 500);
}

TEST_F(ChestsPanelTest, an_ad_opens_a_chest_without_coins)
{
    offerAds();
    giveFirstItem();
    open();
    run->tap("chest1");
    run->play(7);
    ASSERT_TRUE(run->tap("chest2"));
    EXPECT_EQ(itemCount(), 1) << "the chest must stay closed until the ad has ended";
    // Looks at the screen every 0.05 seconds for 5 seconds, so that a price in coins is noticed
    // even if it appears only briefly while the ad ends and the chest opens.
    for (int moment = 0; moment < 100; ++moment) {
        run->play(0.05);
        ASSERT_FALSE(run->isOnScreen("coinSymbol")) << "the next chest can also be opened with an ad, " << moment;
    }
    expectPossessions(2, 500);
    ASSERT_TRUE(run->tap("chest3"));
    run->play(5);
    expectPossessions(3, 500);
}

TEST_F(ChestsPanelTest, without_a_network_chests_cost_coins)
{
    offerAds();
    giveFirstItem();
    open();
    run->tap("chest1");
    run->play(7);
    EXPECT_FALSE(run->isOnScreen("coinSymbol"));
    run->command("network off");
    run->play(1.5);
    // The price has to change while the panel is open, because an ad can't be loaded without a
    // network. The chest then costs 90 coins: 500 - 90 = 410.
    EXPECT_TRUE(run->isOnScreen("coinSymbol"));
    ASSERT_TRUE(run->tap("chest2"));
    run->play(5);
    EXPECT_EQ(itemCount(), 2);
    EXPECT_EQ(coins(), 410);
}

TEST_F(ChestsPanelTest, an_ad_doubles_the_coins_of_the_level)
{
    offerAds();
    UserModel::current().user()->levels[LEVEL].stars = 1;
    giveFirstItem();
    open();
    run->tap("chest1");
    run->play(5);
    ASSERT_TRUE(run->tap("asdCoins"));
    run->play(5);
    // The 40 coins of the ad belong to the player at once, which gives 540, although the bar still
    // shows 500. If the game ended now, they would not be lost.
    expectPossessions(1, 540);
    EXPECT_EQ(UserModel::current().shownCoins(), 500) << "the doubled coins appear together with those of the level";
    // The result of the level keeps its own 40 coins; the sum on the screen adds those of the ad,
    // which makes 80.
    EXPECT_EQ(GameModel::current().lastResult.totalAwardCoinsNo, 40);
    ASSERT_TRUE(run->tap("Claim"));
    run->play(2);
    const auto* sum = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtCoins"));
    ASSERT_TRUE(sum);
    EXPECT_EQ(sum->text(), "+80 coins");
}

/// The game can be killed while the last picture of an ad is still visible.
TEST_F(ChestsPanelTest, the_reward_of_an_ad_is_not_lost_if_the_game_is_killed_before_the_ad_closes)
{
    // The expected totals go on through both rounds, because the second one continues with what
    // the first has stored.
    int items = 0, money = 500;
    for (const char* button : {"asdCoins", "chest2"}) {
        offerAds();
        run->command("ad stay");
        if (items == 0)
            giveFirstItem();
        open();
        run->tap(items == 0 ? "chest1" : "chest3");
        run->play(7);
        ASSERT_TRUE(run->tap(button));
        run->play(4);
        // Ends the game while the ad is still on the screen, so the reward counts only if it was
        // stored before the ad closed.
        kill();
        startGame();
        // The first round gives the first item and 40 coins: 1 item, 540 coins. The second opens
        // chest3 for free and chest2 with the ad: 3 items, still 540. The conversion to
        // std::string is needed to compare the letters rather than two pointers.
        items += button == std::string("chest2") ? 2 : 1;
        money += button == std::string("chest2") ? 0 : 40;
        expectPossessions(items, money);
    }
}

/// The ad can't be stopped any more, so the player can't close the panel that waits for it.
TEST_F(ChestsPanelTest, an_ad_that_appears_late_can_not_be_cancelled)
{
    offerAds();
    giveFirstItem();
    open();
    run->tap("chest1");
    run->play(7);
    run->command("ad late");
    ASSERT_TRUE(run->tap("chest2"));
    run->play(1.2);
    EXPECT_TRUE(GameRun::isOnScreen("txtBody")) << "a text asks the player to wait";
    // Tries both ways to leave, the close button and "Claim". The ad must go on in spite of them
    // and open the chest, without taking coins.
    run->tap("closeButton");
    run->play(0.5);
    run->tap("Claim");
    run->play(8);
    expectPossessions(2, 500);
}

TEST_F(ChestsPanelTest, an_abandoned_ad_gives_nothing_after_its_chest_was_bought)
{
    offerAds();
    giveFirstItem();
    open();
    run->tap("chest1");
    run->play(7);
    run->command("ad mute");
    ASSERT_TRUE(run->tap("chest2"));
    run->play(4);
    run->command("ad none");
    run->tap("txtTitle"); // a tap on the game means that no ad is visible
    run->play(8);
    ASSERT_TRUE(PopUpManager::current().getPanel<ChestsPanel>());
    ASSERT_TRUE(run->tap("chest2"));
    expectPossessions(2, 410);
    // The ad reports its end only now, after the chest was bought. Nothing may change, and the
    // remaining chest must still react to a tap.
    Ads::current().send(Ads::Event::AD_COMPLETED, {Ads::Kind::REWARDED});
    expectPossessions(2, 410);
    ASSERT_TRUE(run->tap("chest3"));
    run->play(2);
    EXPECT_EQ(itemCount(), 3);
}

TEST_F(ChestsPanelTest, a_chest_is_not_opened_later_if_the_player_has_cancelled_its_purchase)
{
    // Leaves 50 coins, which is less than the price of 90, so the tap on the second chest opens
    // the alert.
    UserModel::current().pay(450);
    giveFirstItem();
    open();
    run->tap("chest1");
    run->play(7);
    ASSERT_TRUE(run->tap("chest2"));
    run->play(1);
    Panel* alert = PopUpManager::current().getPanel("noCurrencyAlert");
    ASSERT_TRUE(alert);
    alert->close();
    run->play(1);
    // Now there is enough money, 50 + 500 = 550, but the closed alert has ended the purchase. The
    // chest opens only after a new tap, which leaves 460.
    UserModel::current().addCoins(500);
    run->play(2);
    expectPossessions(1, 550);

    ASSERT_TRUE(run->tap("chest2"));
    expectPossessions(2, 460);
}

TEST_F(ChestsPanelTest, claiming_without_an_open_chest_shows_a_tooltip)
{
    const auto isToolTipShown = [] {
        const auto* claim = GameRun::find(Context::stage(), "Claim");
        const DisplayObject* text = ToolTipManager::current().getToolTip(*claim);
        // A tooltip can still exist after it has disappeared, so it counts only while it has a
        // parent and isn't fully transparent.
        return text && text->parent() && text->alpha() > 0;
    };
    giveFirstItem();
    open();
    run->tap("Claim");
    run->play(0.5);
    EXPECT_TRUE(isToolTipShown());
    run->play(3);
    EXPECT_FALSE(isToolTipShown());
    run->tap("chest1");
    run->play(0.5);
    run->tap("Claim");
    run->play(0.5);
    EXPECT_FALSE(isToolTipShown()) << "no tooltip after a chest was opened";
}

TEST_F(ChestsPanelTest, claiming_during_the_animation_closes_the_panel_afterwards)
{
    giveFirstItem();
    open();
    run->tap("Claim");
    run->play(3);
    ASSERT_TRUE(run->tap("chest1"));
    run->play(1);
    // The chest is still opening, so the panel has to remember this tap: it stays for now and
    // closes when the animation has ended.
    EXPECT_TRUE(run->tap("Claim"));
    EXPECT_TRUE(PopUpManager::current().getPanel<ChestsPanel>());
    run->play(5);
    EXPECT_FALSE(PopUpManager::current().getPanel<ChestsPanel>());
    expectPossessions(1, 500);
}

TEST_F(ChestsPanelTest, testers_can_show_the_chances_in_each_new_panel)
{
    SetupMap::DEBUG = true;
    RigTables::SHOW_RIG_INFO = true;
    const auto pressKey = [this] {
        run->application.send(KeyEvent::KEY_DOWN, {.code = 'i', .isCtrlShiftPressed = true});
    };
    const auto areChancesShown = [] {
        // The chances are drawn above the rest, so they must be the last child. A panel has to be
        // open when this is called.
        const Ref<DisplayObject> top = PopUpManager::current().getPanel<ChestsPanel>()->children().back();
        return dynamic_cast<const InformationBar*>(top.get()) != nullptr;
    };
    open();
    pressKey();
    EXPECT_TRUE(areChancesShown());
    PopUpManager::current().getPanel<ChestsPanel>()->close();
    run->play(1);
    // Plays only 0.1 seconds, so the key is pressed while the panel is still appearing. The
    // chances shown in the previous panel must not be carried over.
    open(LEVEL, 0.1);
    EXPECT_FALSE(areChancesShown());
    pressKey();
    EXPECT_TRUE(areChancesShown());
    run->play(1);
    pressKey();
    EXPECT_FALSE(areChancesShown());
}

TEST_F(ChestsPanelTest, early_levels_have_one_chest_and_close_the_panel_by_themselves)
{
    giveFirstItem(3);
    open(3);
    run->tap("Claim");
    // "Claim" doesn't close the panel here either as long as no chest is open.
    EXPECT_TRUE(PopUpManager::current().getPanel<ChestsPanel>());
    run->tap("chest2");
    EXPECT_FALSE(GameRun::isOnScreen("unlockButton"))
        << "chests can't be bought in early levels, so there must be no price";
    run->play(7);
    // One chest was opened with the tap above, so another one can't be opened, and the count for
    // this level stays at 1.
    EXPECT_FALSE(run->tap("chest1"));
    EXPECT_EQ(itemCount(3), 1);
    run->play(11);
    EXPECT_FALSE(PopUpManager::current().getPanel<ChestsPanel>());
}

} // namespace
