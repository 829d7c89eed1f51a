#include "view/panels/level/ChestsPanel.h"

#include "codec/Json.h"
#include "managers/ToolTipManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "native/Ads.h"
#include "single/GameTest.h"
#include "systems/difficulty/RigTables.h"
#include "view/bars/InformationBar.h"

namespace {

constexpr int LEVEL = 12; // more than one chest can be opened there

struct ChestsPanelTest : GameTest {
    void SetUp() override { restart(); }
    void restart()
    {
        start();
        run->loadPanels();
    }
    static void offerFilms()
    {
        AdMediationModel::current().load(*Json::read(R"({"userData": {"ads_profile": {"placements": [
            {"name": "openChest", "adshow": true}, {"name": "doubleCoins", "adshow": true}]}}})"));
        AdMediationModel::current().init();
    }
    void open(int levelNo = LEVEL, double seconds = 1)
    {
        Context::dispatcher().send(OpenPanelEvent::CHESTS_PANEL, {.initObj = {.levelNo = levelNo,
                                                                              .mode = LevelVO::NORMAL,
                                                                              .ending = GameModel::END_SUCCESS,
                                                                              .completed = true,
                                                                              .totalAwardCoinsNo = 40}});
        run->play(seconds);
    }
    /// As a victory does.
    static void grantFirst(int levelNo = LEVEL)
    {
        const std::string item = LevelsModel::current().getLevel(levelNo)->items.at(1).at(0).text();
        ItemsModel::current().addItem(item, 1, std::to_string(levelNo));
        GameModel::current().lastEnd.chestItem.name = item;
    }
    static int collected(int levelNo = LEVEL) { return ItemsModel::current().collectedAmountForLevel(levelNo); }
    static int coins() { return UserModel::current().coins(); }
    /// Device and server agree.
    void expect(int items, int money)
    {
        run->play(2);
        EXPECT_EQ(collected(), items);
        EXPECT_EQ(coins(), money);
        EXPECT_EQ(stored()["userData"]["coins"].whole(), money);
    }
};

TEST_F(ChestsPanelTest, the_first_chest_is_free_the_second_costs_and_a_film_opens_the_third)
{
    grantFirst();
    open();
    ASSERT_TRUE(run->tap("chest1"));
    expect(1, 500);
    restart(); // killed
    open();
    EXPECT_FALSE(run->tap("chest1")) << "it stands open";
    ASSERT_TRUE(run->tap("chest3"));
    run->play(7);
    expect(2, 500);
    ASSERT_TRUE(run->tap("chest2"));
    expect(3, 410);
}

TEST_F(ChestsPanelTest, a_table_that_grants_what_the_level_does_not_have_keeps_nobody_from_his_chests)
{
    const Value row = Value::record({{"level", LEVEL}, {"itemNo", 9}, {"quantity", 1}});
    LevelsModel::current().loadPredefinedLevelItems(Value::list({row}));
    GameModel::current().lastEnd.chestItem = ChestItem::give(*LevelsModel::current().getLevel(LEVEL));
    open();
    ASSERT_TRUE(run->tap("chest1"));
    expect(1, 500);
}

TEST_F(ChestsPanelTest, an_item_without_a_name_lies_in_no_chest)
{
    const std::string lost = LevelsModel::current().getLevel(LEVEL)->items.at(0).at(0).text();
    ItemsModel::current().addItem(lost, 1, std::to_string(LEVEL)); // or a house that needs it may let it be drawn
    const Value rows = LoadController::current().gameData()["LEVELS"].copy();
    for (const Value& row : rows.items())
        if (row[0] == LEVEL)
            row[3]["items"].set(0, "");
    LevelsModel::current().loadLevels(rows);
    GameModel::current().lastEnd.chestItem = ChestItem::give(*LevelsModel::current().getLevel(LEVEL));
    open();
    ASSERT_TRUE(run->tap("chest1"));
    expect(1, 500);
    EXPECT_EQ(LevelsModel::current().getLevel(LEVEL)->itemNames().size(), 2);
}

TEST_F(ChestsPanelTest, claims_by_itself_for_who_has_left_not_for_who_still_decides)
{
    grantFirst();
    open();
    ASSERT_TRUE(run->tap("chest1"));
    for (int touches = 0; touches < 5; ++touches) {
        run->play(7);
        ASSERT_TRUE(PopUpManager::current().getPanel<ChestsPanel>()) << touches;
        run->tap("txtTitle");
    }
    run->play(12);
    EXPECT_FALSE(PopUpManager::current().getPanel<ChestsPanel>());
}

TEST_F(ChestsPanelTest, quick_taps_open_the_free_chest_alone)
{
    grantFirst();
    open();
    for (const char* chest : {"chest1", "chest2", "chest3"}) {
        run->tapAtOnce(chest);
        run->play(0.6);
    }
    expect(1, 500);
    run->tap("chest2"); // he has seen what it costs
    expect(2, 410);
}

TEST_F(ChestsPanelTest, two_thumbs_on_two_chests_open_the_free_one)
{
    grantFirst();
    open();
    run->tapBoth("chest1", "chest2");
    expect(1, 500);
}

TEST_F(ChestsPanelTest, a_film_opens_a_chest_without_coins)
{
    offerFilms();
    grantFirst();
    open();
    run->tap("chest1");
    run->play(7);
    ASSERT_TRUE(run->tap("chest2"));
    EXPECT_EQ(collected(), 1) << "not before the film has ended";
    for (int moment = 0; moment < 100; ++moment) {
        run->play(0.05);
        ASSERT_FALSE(run->sees("coinSymbol")) << "the next one has a film as well, " << moment;
    }
    expect(2, 500);
    ASSERT_TRUE(run->tap("chest3"));
    run->play(5);
    expect(3, 500);
}

TEST_F(ChestsPanelTest, without_a_network_a_chest_has_its_price)
{
    offerFilms();
    grantFirst();
    open();
    run->tap("chest1");
    run->play(7);
    EXPECT_FALSE(run->sees("coinSymbol"));
    run->command("network off");
    run->play(1.5);
    EXPECT_TRUE(run->sees("coinSymbol"));
    ASSERT_TRUE(run->tap("chest2"));
    run->play(5);
    EXPECT_EQ(collected(), 2);
    EXPECT_EQ(coins(), 410);
}

TEST_F(ChestsPanelTest, a_film_doubles_the_levels_coins)
{
    offerFilms();
    UserModel::current().user()->levels[LEVEL].stars = 1;
    grantFirst();
    open();
    run->tap("chest1");
    run->play(5);
    ASSERT_TRUE(run->tap("asdCoins"));
    run->play(5);
    expect(1, 540);
    EXPECT_EQ(UserModel::current().shownCoins(), 500) << "they fly with those of the level";
    EXPECT_EQ(GameModel::current().lastEnd.totalAwardCoinsNo, 40);
    ASSERT_TRUE(run->tap("Claim"));
    run->play(2);
    const auto* sum = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtCoins"));
    ASSERT_TRUE(sum);
    EXPECT_EQ(sum->text(), "+80 coins");
}

/// While its last picture still shows.
TEST_F(ChestsPanelTest, what_a_film_has_brought_is_there_when_the_game_is_killed_before_it_closes)
{
    int items = 0, money = 500;
    for (const char* button : {"asdCoins", "chest2"}) {
        offerFilms();
        run->command("ad stay");
        if (items == 0)
            grantFirst();
        open();
        run->tap(items == 0 ? "chest1" : "chest3");
        run->play(7);
        ASSERT_TRUE(run->tap(button));
        run->play(4);
        kill();
        restart();
        items += button == std::string("chest2") ? 2 : 1;
        money += button == std::string("chest2") ? 0 : 40;
        expect(items, money);
    }
}

/// It comes all the same.
TEST_F(ChestsPanelTest, nobody_leaves_a_film_whose_first_picture_takes_long)
{
    offerFilms();
    grantFirst();
    open();
    run->tap("chest1");
    run->play(7);
    run->command("ad late");
    ASSERT_TRUE(run->tap("chest2"));
    run->play(1.2);
    EXPECT_TRUE(GameRun::sees("txtBody")) << "he is told to wait";
    run->tap("closeButton");
    run->play(0.5);
    run->tap("Claim");
    run->play(8);
    expect(2, 500);
}

TEST_F(ChestsPanelTest, a_film_that_was_left_brings_nothing_once_its_chest_was_bought)
{
    offerFilms();
    grantFirst();
    open();
    run->tap("chest1");
    run->play(7);
    run->command("ad mute");
    ASSERT_TRUE(run->tap("chest2"));
    run->play(4);
    run->command("ad none");
    run->tap("txtTitle"); // whoever touches the game sees no film
    run->play(8);
    ASSERT_TRUE(PopUpManager::current().getPanel<ChestsPanel>());
    ASSERT_TRUE(run->tap("chest2"));
    expect(2, 410);
    Ads::current().send(Ads::Event::COMPLETED, {Ads::Kind::REWARDED});
    expect(2, 410);
    ASSERT_TRUE(run->tap("chest3"));
    run->play(2);
    EXPECT_EQ(collected(), 3);
}

TEST_F(ChestsPanelTest, a_chest_that_waited_for_coins_is_forgotten_when_the_player_turns_back)
{
    UserModel::current().pay(450);
    grantFirst();
    open();
    run->tap("chest1");
    run->play(7);
    ASSERT_TRUE(run->tap("chest2"));
    run->play(1);
    Panel* alert = PopUpManager::current().getPanel("noCurrencyAlert");
    ASSERT_TRUE(alert);
    alert->close();
    run->play(1);
    UserModel::current().addCoins(500);
    run->play(2);
    expect(1, 550);

    ASSERT_TRUE(run->tap("chest2"));
    expect(2, 460);
}

TEST_F(ChestsPanelTest, who_claims_before_he_has_chosen_is_told_to_choose)
{
    const auto isTold = [] {
        const auto* claim = GameRun::find(Context::stage(), "Claim");
        const DisplayObject* text = ToolTipManager::current().getToolTip(*claim);
        return text && text->parent() && text->alpha() > 0;
    };
    grantFirst();
    open();
    run->tap("Claim");
    run->play(0.5);
    EXPECT_TRUE(isTold());
    run->play(3);
    EXPECT_FALSE(isTold());
    run->tap("chest1");
    run->play(0.5);
    run->tap("Claim");
    run->play(0.5);
    EXPECT_FALSE(isTold()) << "he has chosen";
}

TEST_F(ChestsPanelTest, who_claims_while_the_item_still_flies_is_not_asked_to_tap_again)
{
    grantFirst();
    open();
    run->tap("Claim");
    run->play(3);
    ASSERT_TRUE(run->tap("chest1"));
    run->play(1);
    EXPECT_TRUE(run->tap("Claim"));
    EXPECT_TRUE(PopUpManager::current().getPanel<ChestsPanel>());
    run->play(5);
    EXPECT_FALSE(PopUpManager::current().getPanel<ChestsPanel>());
    expect(1, 500);
}

TEST_F(ChestsPanelTest, testers_turn_the_odds_on_also_while_the_next_panel_opens)
{
    SetupMap::DEBUG = true;
    RigTables::SHOW_RIG_INFO = true;
    const auto press = [this] { run->application.send(KeyEvent::KEY_DOWN, {.code = 'i', .isCommand = true}); };
    const auto areOddsSeen = [] {
        const Ref<DisplayObject> top = PopUpManager::current().getPanel<ChestsPanel>()->children().back();
        return dynamic_cast<const InformationBar*>(top.get()) != nullptr;
    };
    open();
    press();
    EXPECT_TRUE(areOddsSeen());
    PopUpManager::current().getPanel<ChestsPanel>()->close();
    run->play(1);
    open(LEVEL, 0.1);
    EXPECT_FALSE(areOddsSeen());
    press();
    EXPECT_TRUE(areOddsSeen());
    run->play(1);
    press();
    EXPECT_FALSE(areOddsSeen());
}

TEST_F(ChestsPanelTest, early_levels_open_one_chest_and_lead_on_by_themselves)
{
    grantFirst(3);
    open(3);
    run->tap("Claim");
    EXPECT_TRUE(PopUpManager::current().getPanel<ChestsPanel>());
    run->tap("chest2");
    EXPECT_FALSE(GameRun::sees("unlockButton")) << "a price, while nothing is for sale";
    run->play(7);
    EXPECT_FALSE(run->tap("chest1"));
    EXPECT_EQ(collected(3), 1);
    run->play(11);
    EXPECT_FALSE(PopUpManager::current().getPanel<ChestsPanel>());
}

} // namespace
