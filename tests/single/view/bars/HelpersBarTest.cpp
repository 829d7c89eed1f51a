/*
 * Plays real levels and taps the boosters beside the board, to check when each is used, paid for
 * with coins, given for an ad or refused with a tooltip. startLevel() builds a fresh game with a
 * fixed board and a chosen outcome for ads. The tests then tap a booster, let game time pass and
 * read the coins, the stock, the state of the button and the progress of the lamp. An ad takes the
 * place of the price if the player has few coins and ads are available, so most tests about
 * payment set the coins first.
 */
#include "view/bars/HelpersBar.h"

#include "LevelPlayer.h"
#include "PriceMonitor.h"
#include "app/Window.h"
#include "display/GlowFilter.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/SubscriptionModel.h"
#include "single/GameTest.h"
#include "single/view/game/Lamp.h"
#include "time/Random.h"
#include "touch/Touches.h"
#include "view/game/Board.h"
#include "view/game/elements/Tile.h"
#include "view/screens/GameScreen.h"

namespace {

constexpr int FEW_COINS = 300; // ads are offered to players who have at most this number of coins

/// Tests the boosters beside the board of a level, for a player who has won all previous levels.
struct HelpersBarTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    void SetUp() override {}
    /// `adOutcome` is the argument of the debug command `ad`.
    void startLevel(const std::string& adOutcome, int level = 41, bool areAdsPrepared = true)
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        Random::current().seed(1); // gives the same board in each test
        GameRun::command("ad " + adOutcome);
        run->play(6);
        if (areAdsPrepared)
            AdMediationModel::current().init();
        // For level 41, the levels 1 to 40 get three stars. The number of a house is no count of
        // earlier levels, so there the levels 1 to 15 do.
        for (int before = 1; before < (LevelsModel::isPoi(level) ? 16 : level); ++before)
            UserModel::current().user()->levels[before].stars = 3;
        SetupMap::FIRST_RUN = false;
        ASSERT_TRUE(player.openLevel(level));
        run->play(1);
    }
    static HelpersBar& bar() { return *LevelPlayer::gameScreen().helpersBar(); }
    // Takes the centre of the area that the bar reports for tutorials, so the taps follow the
    // layout and need no fixed coordinates.
    static Point positionOf(const char* helper) { return bar().getHelperAsTutorialBubble(helper).center(); }
    void tap(const char* helper) { player.tap(positionOf(helper)); }
    /// Returns the text of the visible tooltip, or "" if there is none.
    static std::string toolTipText()
    {
        // Searches from the stage because the tooltip is not inside the bar but in a layer above.
        // Its text must be the last child, otherwise the cast to a reference throws.
        const auto* toolTip = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "helperToolTip"));
        return toolTip ? dynamic_cast<const TextField&>(*toolTip->children().back()).text() : "";
    }
    static int amount(const char* helper) { return HelpersModel::current().getAmount(helper); }
    static int coins() { return UserModel::current().coins(); }
};

/// Tooltips usually open when a finger rests on a button. On a disabled button, a short tap must open the tooltip.
TEST_F(HelpersBarTest, a_tap_on_a_disabled_booster_explains_why)
{
    startLevel("none");
    // The second tap comes while the first tooltip may still be visible. It must not just close
    // it.
    for (int taps = 0; taps < 2; ++taps) {
        tap("undo");
        run->play(0.3);
        EXPECT_TRUE(GameRun::isOnScreen("helperToolTip")) << taps;
    }
    run->play(2);
    EXPECT_FALSE(GameRun::isOnScreen("helperToolTip"));
    tap("lamp");
    run->play(0.1);
    EXPECT_FALSE(GameRun::isOnScreen("helperToolTip")) << "the lamp can be used";
}

TEST_F(HelpersBarTest, other_boosters_ask_to_use_the_armed_bomb_first)
{
    startLevel("none");
    // The lamp is in the stock so that the end of the test can show that the taps on it while it
    // was blocked have used none.
    for (const char* helper : {"bomb", "lamp"})
        HelpersModel::current().addHelpers(helper, 1);
    tap("bomb");
    run->play(1.5);
    for (const char* helper : {"magnifyingGlass", "lamp", "shuffle", "undo", "bomb"}) {
        EXPECT_EQ(bar().find(helper)->state(),
                  helper == std::string("bomb") ? HelperView::State::IN_USE : HelperView::State::BLOCKED_BY_BOMB);
        tap(helper);
        run->play(0.3);
        EXPECT_EQ(toolTipText(), LangManager::current().getLang("helper_bomb_descr")) << helper;
    }
    // Nothing can be bought until the bomb is used, so no price may be visible.
    EXPECT_FALSE(bar().hasCost());
    tap("lamp");
    const std::string textBefore = toolTipText();
    // A tap on a tile that belongs to a selectable pair uses the armed bomb. This ends the block,
    // but the tooltip must not vanish in the same moment.
    player.tap(static_cast<const Tile&>(*BoardUtils::current().getSelectablePairs().at(0)[0]));
    run->play(0.5);
    EXPECT_EQ(toolTipText(), textBefore) << "the tooltip stays so that the player can read it";
    run->play(1);
    EXPECT_EQ(bar().find("lamp")->state(), HelperView::State::AVAILABLE);
    EXPECT_EQ(amount("lamp"), 1);
}

TEST_F(HelpersBarTest, the_magnifying_glass_is_not_needed_while_a_pair_is_highlighted)
{
    startLevel("none");
    HelpersModel::current().addHelpers("magnifyingGlass", 2);
    tap("magnifyingGlass");
    run->play(3);
    EXPECT_EQ(toolTipText(), "");
    tap("magnifyingGlass");
    run->play(0.3);
    EXPECT_EQ(toolTipText(), LangManager::current().getLang("helper_no_need"));
    // The first tap used one of the two. The second was answered with a tooltip and must leave the
    // other in the stock.
    EXPECT_EQ(amount("magnifyingGlass"), 1);
}

TEST_F(HelpersBarTest, the_recommended_magnifying_glass_has_a_large_bright_glow)
{
    startLevel("none");
    run->play(26); // after this time without a match, the game recommends the magnifying glass
    // The glow changes all the time, so a single look could meet a weak moment. 15 looks at
    // intervals of 0.1 seconds cover 1.5 seconds, and the largest values count.
    double maxBlur = 0, maxAlpha = 0;
    for (int moment = 0; moment < 15; ++moment) {
        run->play(0.1);
        for (const Ref<DisplayObject>& view : bar().children())
            if (const auto* glow = dynamic_cast<const GlowFilter*>(view->filter().get())) {
                maxBlur = std::max(maxBlur, glow->blur());
                maxAlpha = std::max(maxAlpha, glow->alpha());
            }
    }
    EXPECT_GT(maxBlur, 30);
    EXPECT_GT(maxAlpha, 0.8);
}

TEST_F(HelpersBarTest, only_one_tooltip_is_visible_after_several_taps)
{
    startLevel("none", 3);
    for (const char* helper : {"undo", "bomb", "shuffle"}) {
        tap(helper);
        run->play(0.3);
        // Each tap must replace the tooltip of the previous booster, so the layer may contain one
        // view with this name and not two.
        const auto& layer = LayersManager::current().getLayer(LayersManager::TOP_LAYER)->children();
        EXPECT_EQ(std::ranges::count(layer, "helperToolTip", [](const auto& view) { return view->name; }), 1) << helper;
    }
}

TEST_F(HelpersBarTest, a_tap_uses_or_buys_a_booster_once)
{
    startLevel("none");
    HelpersModel::current().addHelpers("undo", 2);
    tap("undo");
    EXPECT_EQ(amount("undo"), 2) << "there was nothing to undo";
    run->play(1.5);
    ASSERT_TRUE(player.followSolution());
    run->play(1);
    const int tiles = GameModel::current().tilesLeft();
    // Two taps in a row, with two boosters in the stock: one must be used, and one pair must
    // return, which makes two more tiles.
    tap("undo");
    tap("undo");
    run->play(5); // the animation covers the screen
    EXPECT_EQ(amount("undo"), 1);
    EXPECT_EQ(GameModel::current().tilesLeft(), tiles + 2);

    const int price = HelpersModel::current().getHelper("lamp")->cost;
    EXPECT_TRUE(bar().hasCost());
    tap("lamp");
    run->play(5);
    EXPECT_EQ(coins(), 500 - price);
    // The progress counts down to 0. After five of the ten seconds it must be between 37 and 53.
    EXPECT_NEAR(bar().lampProgressNo(), 45, 8) << "the lamp lasts ten seconds, and half of them are left";
    Window::current().resize(960, 540);
    run->play(0.1);
    EXPECT_GT(bar().lampProgressNo(), 35) << "a rotation doesn't change the time that is left";
    tap("lamp");
    // With these 8 seconds, more than 13 have passed since the lamp was bought. A progress of 0
    // shows that the second tap didn't extend the ten seconds either.
    run->play(8);
    EXPECT_EQ(coins(), 500 - price) << "a second lamp can't be bought while one is on";
    EXPECT_EQ(bar().lampProgressNo(), 0);
}

TEST_F(HelpersBarTest, the_last_pair_is_shown_if_undo_is_unlocked)
{
    for (const int level : {5, 41}) {
        startLevel("none", level);
        while (!BoardUtils::current().hasUndoTiles()) // a single tap removes some tiles, which can't be restored
            ASSERT_TRUE(player.takePair());
        run->play(1);
        // In level 5, undo is still locked, so the pair must not be shown although there are tiles
        // that could be restored.
        EXPECT_EQ(GameRun::isOnScreen("undoTile1"), level == 41) << level;
    }
    startLevel("none", LevelsModel::FIRST_POI_LEVEL_NO);
    ASSERT_TRUE(player.takeAllTiles());
    run->play(1);
    EXPECT_FALSE(GameRun::isOnScreen("undoTile1")) << "the house is won";
}

TEST_F(HelpersBarTest, the_last_pair_is_shown_beside_the_board)
{
    for (const int level : {15, 44, 298}) { // high boards that are close to the corner with the last pair
        startLevel("none", level);
        // Both bounds are in the coordinates of the stage, so they can be compared. Each tile of
        // the board is checked against each tile of the undo button.
        for (const Rect& undoTileBounds : LevelPlayer::gameScreen().undoButtonTilesBounds())
            for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles())
                EXPECT_TRUE(intersect(tile->bounds(Context::stage()), undoTileBounds).isEmpty()) << level;
    }
}

/// A cleared board ignores taps, so a restored pair could never be removed again.
TEST_F(HelpersBarTest, undo_is_disabled_after_the_board_is_cleared)
{
    startLevel("none");
    HelpersModel::current().addHelpers("undo", 1);
    ASSERT_TRUE(player.openLevel(30001));
    // The condition also does the playing: at each call it takes a pair, from the solution if
    // possible and otherwise any other. It is fulfilled when no tile is left.
    ASSERT_TRUE(player.playUntil(
        [this] {
            if (!player.followSolution())
                player.takePair();
            return GameModel::current().tilesLeft() == 0;
        },
        120));
    // The tap comes after the last tile has gone but before the level is known to be finished. The
    // booster must stay in the stock, and the level must still end as won.
    tap("undo");
    EXPECT_EQ(amount("undo"), 1);
    EXPECT_TRUE(player.playUntil([] { return UserModel::current().isLevelFinished(30001); }));
}

TEST_F(HelpersBarTest, undo_is_disabled_as_soon_as_a_shuffle_begins)
{
    startLevel("none");
    HelpersModel::current().addHelpers("shuffle", 1);
    while (!BoardUtils::current().hasUndoTiles()) // a single tap removes some tiles, which can't be restored
        ASSERT_TRUE(player.takePair());
    run->play(1);
    EXPECT_EQ(bar().find("undo")->state(), HelperView::State::AVAILABLE);
    tap("shuffle");
    // The state is checked without another call of play(): the button must change as soon as the
    // board has forgotten its last pair, not when the shuffle is over.
    ASSERT_TRUE(player.playUntil([] { return !BoardUtils::current().hasUndoTiles(); }));
    EXPECT_EQ(bar().find("undo")->state(), HelperView::State::NOT_NEEDED);
}

TEST_F(HelpersBarTest, a_long_touch_only_shows_the_tooltip)
{
    startLevel("none");
    HelpersModel::current().addHelpers("lamp", 1);
    // Holding for a second counts as a long touch. Letting go on the same button must not use the
    // lamp.
    Touches::current().begin(1, positionOf("lamp"));
    run->play(1);
    Touches::current().end(1, positionOf("lamp"));
    run->play(1);
    EXPECT_EQ(amount("lamp"), 1);
}

TEST_F(HelpersBarTest, a_booster_that_waits_for_coins_is_paid_and_used_once)
{
    startLevel("none");
    // Leaves 500 - 480 = 20 coins, which is less than the price of 30. The tap can't be paid yet,
    // so the lamp stays off and waits.
    UserModel::current().pay(480);
    tap("lamp");
    run->play(1);
    EXPECT_EQ(bar().lampProgressNo(), 0);
    // With these coins, the waiting lamp is bought without another tap: 20 + 100 - 30 = 90.
    UserModel::current().addCoins(100);
    run->play(4);
    EXPECT_GT(bar().lampProgressNo(), 0);
    EXPECT_FALSE(GamePause::isOn());
    EXPECT_EQ(coins(), 20 + 100 - 30);
    // After a restart, the stored coins and stock must be the same. Otherwise the lamp would be
    // paid twice, or be both used and kept.
    kill();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->play(6);
    EXPECT_EQ(coins(), 20 + 100 - 30);
    EXPECT_EQ(amount("lamp"), 0);
}

TEST_F(HelpersBarTest, an_ad_gives_a_booster_that_the_player_does_not_own)
{
    startLevel("complete");
    // With exactly this number of coins, the player still gets an ad. The lamp from it goes on at
    // once, so neither the coins nor the stock change.
    GameRun::setCoins(FEW_COINS);
    tap("lamp");
    run->play(6);
    EXPECT_EQ(coins(), FEW_COINS);
    EXPECT_GT(bar().lampProgressNo(), 0);
    EXPECT_EQ(amount("lamp"), 0);
}

/// Neither the last booster in the stock nor one that the player got for an ad shows a price while it is used. The
/// other boosters don't either while the next ad is loading.
TEST_F(HelpersBarTest, a_booster_without_a_price_shows_none_while_it_is_used)
{
    const std::pair<const char*, bool> cases[] = {{"lamp", false}, {"shuffle", false}, {"lamp", true}};
    for (const auto& [helper, isForAd] : cases) {
        const std::string description = std::string(helper) + (isForAd ? " for an ad" : " from the stock");
        startLevel("complete");
        GameRun::setCoins(isForAd ? FEW_COINS : 500);
        // Awards the difference to the wanted stock, which can be negative: from 3 boosters to 1,
        // it is -2. Afterwards each booster has a stock of one, or of none if an ad is to supply
        // it.
        for (const HelperVO* booster : HelpersModel::current().inGameHelpers())
            HelpersModel::current().awardHelper(booster->name, (isForAd ? 0 : 1) - booster->amount);
        run->play(1);
        const auto isInUse = [name = helper] { return GameModel::current().activeHelper == name; };
        tap(helper);
        // Looks at the bar every 0.02 seconds, because a price that flashes up briefly is already
        // wrong. The limit of 300 steps gives the booster 6 seconds to begin.
        for (int step = 0; !isInUse(); ++step, run->play(0.02)) {
            ASSERT_LT(step, 300) << description;
            ASSERT_FALSE(bar().hasCost()) << description << ", before it is used";
        }
        for (; isInUse(); run->play(0.02))
            ASSERT_FALSE(bar().hasCost()) << description;
        run->play(12);
        EXPECT_TRUE(bar().hasCost()) << description << ": the next one must be bought";
    }
}

/// The magnifying glass is refused if the board has no pair.
TEST_F(HelpersBarTest, a_refused_booster_can_be_used_again_immediately)
{
    startLevel("none");
    HelpersModel::current().addHelpers("magnifyingGlass", 1);
    // Keeps the symbols and gives each tile one of its own, "none1", "none2" and so on, so that no
    // two tiles match.
    std::vector<std::string> symbols;
    for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles()) {
        symbols.push_back(tile->symbol());
        tile->setSymbol("none" + std::to_string(symbols.size()));
    }
    int refused = 0;
    // Restores the symbols in the moment of the refusal, so the next tap finds pairs again. Each
    // symbol returns to the tile with the same index in allTiles().
    Context::dispatcher().addListener<HelperEvent>(HelperEvent::HELPER_REFUSED, run->game, [&](const HelperEvent&) {
        ++refused;
        for (size_t i = 0; i < symbols.size(); ++i)
            LevelPlayer::board()->allTiles()[i]->setSymbol(symbols[i]);
    });
    tap("magnifyingGlass");
    run->play(1.2);
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(amount("magnifyingGlass"), 1);
    tap("magnifyingGlass");
    run->play(1);
    // The second tap must be accepted: the count of refusals stays at one, and the booster is in
    // use.
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(bar().find("magnifyingGlass")->state(), HelperView::State::IN_USE);
}

TEST_F(HelpersBarTest, taps_while_an_ad_is_loading_cost_no_coins)
{
    startLevel("complete", 41, false);
    GameRun::setCoins(FEW_COINS);
    tap("lamp");
    // Ten more taps within three seconds, while the first one still waits for its ad. None of them
    // may fall back to the price or add a second lamp to the stock.
    for (int i = 0; i < 10; ++i) {
        run->play(0.3);
        tap("lamp");
    }
    run->play(6);
    EXPECT_EQ(coins(), FEW_COINS);
    EXPECT_EQ(amount("lamp"), 0);
    EXPECT_GT(bar().lampProgressNo(), 0);
}

/// The player couldn't use the booster from the ad at that moment.
TEST_F(HelpersBarTest, no_ad_appears_while_another_booster_is_used)
{
    startLevel("complete");
    GameRun::setCoins(FEW_COINS);
    HelpersModel::current().addHelpers("shuffle", 1);
    tap("shuffle");
    run->play(0.3);
    // The shuffle is still running, so this tap must have no effect, even later. The same tap
    // after the shuffle gets the ad and switches the lamp on.
    tap("lamp");
    run->play(6);
    EXPECT_EQ(amount("lamp"), 0);
    EXPECT_EQ(bar().lampProgressNo(), 0);
    tap("lamp");
    run->play(6);
    EXPECT_EQ(amount("lamp"), 0);
    EXPECT_GT(bar().lampProgressNo(), 0);
}

TEST_F(HelpersBarTest, an_ad_that_ends_after_the_level_still_gives_the_booster)
{
    startLevel("complete");
    GameRun::setCoins(FEW_COINS);
    tap("lamp");
    // Ends the level while the ad is still running. The lamp can't be used any more, so it has to
    // go into the stock instead of being lost.
    GameModel::current().endGame(GameModel::END_EXIT);
    run->play(8);
    EXPECT_EQ(coins(), FEW_COINS);
    EXPECT_EQ(amount("lamp"), 1);
}

TEST_F(HelpersBarTest, without_consent_for_ads_the_player_can_pay_with_coins)
{
    startLevel("complete", 41, false);
    GameRun::setCoins(FEW_COINS);
    GameRun::command("consent fail");
    tap("lamp");
    run->play(3);
    // The first tap must not be charged in place of the ad that isn't coming. After the alert, a
    // new tap pays the price of 30.
    EXPECT_EQ(coins(), FEW_COINS);
    EXPECT_TRUE(run->tap("okButton")) << "an alert explains that there is no ad";
    run->play(1);
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW_COINS - 30);
    EXPECT_GT(bar().lampProgressNo(), 0);
}

TEST_F(HelpersBarTest, after_a_failed_ad_the_player_can_pay_with_coins)
{
    startLevel("fail");
    GameRun::setCoins(FEW_COINS);
    tap("lamp");
    run->play(4);
    EXPECT_TRUE(run->tap("okButton")) << "an alert explains that the ad has failed";
    run->play(1);
    EXPECT_TRUE(bar().hasCost());
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW_COINS - 30);
    // The price replaces the ad just for a while: with 270 coins, the player still counts as one
    // with few coins.
    run->play(30);
    EXPECT_FALSE(bar().hasCost()) << "another ad is offered later";
}

TEST_F(HelpersBarTest, without_a_network_the_player_can_pay_with_coins)
{
    startLevel("complete");
    GameRun::setCoins(FEW_COINS);
    EXPECT_FALSE(bar().hasCost());
    GameRun::command("network off");
    // The bar needs a moment to notice the change of the network. The same holds when it comes
    // back: 270 coins are few enough for the ad to replace the price again.
    run->play(1.5);
    EXPECT_TRUE(bar().hasCost()) << "the price is visible instead of the ad";
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW_COINS - 30);
    EXPECT_GT(bar().lampProgressNo(), 0);
    GameRun::command("network on");
    run->play(1.5);
    EXPECT_FALSE(bar().hasCost());
}

/// During some tutorials, boosters show no price.
TEST_F(HelpersBarTest, a_booster_without_a_visible_price_is_not_sold)
{
    startLevel("none");
    const PriceMonitor witness;
    // Switching the tooltips off and on again with this argument leaves the boosters without a
    // price. The first tap must then sell nothing but make the price visible, and the second tap
    // buys.
    LevelPlayer::gameScreen().enableHelperTooltips(false);
    LevelPlayer::gameScreen().enableHelperTooltips(true, 2);
    run->play(1);
    tap("shuffle");
    EXPECT_EQ(coins(), 500);
    EXPECT_TRUE(bar().hasCost()) << "the price is visible now";
    tap("shuffle");
    run->play(1);
    EXPECT_LT(coins(), 500);
    EXPECT_EQ(witness.fault(), "");
}

/// Players with more coins pay for boosters. When they have few coins, ads are offered.
TEST_F(HelpersBarTest, players_with_enough_coins_pay_with_coins)
{
    startLevel("complete");
    // One coin above the limit, so the price is shown and paid. That leaves 271 coins, which is
    // within the limit, and the last check expects the ad in place of the price.
    GameRun::setCoins(FEW_COINS + 1);
    EXPECT_TRUE(bar().hasCost());
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW_COINS + 1 - 30);
    EXPECT_GT(bar().lampProgressNo(), 0);
    EXPECT_FALSE(bar().hasCost());
}

TEST_F(HelpersBarTest, useless_and_locked_boosters_are_not_sold)
{
    startLevel("none", LevelsModel::MIN_POI_NO + 1);
    // in this house, the lamp would have no effect, and the bomb is unlocked later
    for (const char* name : {"lamp", "bomb"}) {
        tap(name);
        run->play(2);
        EXPECT_EQ(coins(), 500) << name;
    }
    ASSERT_TRUE(player.openLevel(300)); // live events also use such high levels
    tap("bomb");
    run->play(2);
    EXPECT_EQ(coins(), 500);
}

/// A subscriber can use the lamp before the level that unlocks it.
TEST_F(HelpersBarTest, the_tooltip_of_the_lamp_tells_subscribers_that_it_is_unlimited)
{
    startLevel("none", 8);
    for (const bool isSubscriber : {false, true}) {
        // An `expire` of 0 means no subscription. It is set before the level opens, because a
        // change during a level has no effect on the lamp until the next one.
        SubscriptionModel::current().setActive(Value::record({{"expire", isSubscriber ? 3000 : 0}, {"cooldown", 100}}));
        ASSERT_TRUE(player.openLevel(8));
        run->play(1);
        // A long touch opens the tooltip without using the lamp. It must be ended in each round so
        // that the next round can begin a new touch with the same number.
        Touches::current().begin(1, positionOf("lamp"));
        run->play(1);
        EXPECT_EQ(toolTipText(), isSubscriber ? "Use the lamp as often as you like" : "Unlocks at level 15");
        Touches::current().end(1, positionOf("lamp"));
    }
}

/// If the subscription begins or ends during a level, the lamp only changes in the next level.
TEST_F(HelpersBarTest, the_unlimited_lamp_of_a_subscription_is_on_from_the_next_level_on)
{
    const auto subscribe = [](int seconds) {
        SubscriptionModel::current().setActive(Value::record({{"expire", seconds}, {"cooldown", 100}}));
    };
    startLevel("none");
    // The level is already running, so the lamp still costs its price: 500 - 30 = 470.
    subscribe(3000);
    run->play(2);
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), 470);
    EXPECT_GT(bar().lampProgressNo(), 0);

    ASSERT_TRUE(player.openLevel(41));
    // This level began with the subscription, so its lamp is on. The subscription now runs out
    // after a second, and the tap that follows must neither cost coins nor switch the lamp off.
    subscribe(1);
    run->play(3);
    ASSERT_FALSE(SubscriptionModel::hasUnlimitedLamp());
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), 470) << "the lamp stays on until the level ends";
    EXPECT_TRUE(isLampOn(*LevelPlayer::board()));

    // The first level that opens after the end of the subscription must have no lamp.
    ASSERT_TRUE(player.openLevel(41));
    run->play(3);
    EXPECT_FALSE(isLampOn(*LevelPlayer::board()));
}

/// The lamp is switched on with an animation at the start of a level. It stays on in the other stages of a house.
TEST_F(HelpersBarTest, blocked_tiles_become_dark_when_the_lamp_of_a_subscriber_is_switched_on)
{
    startLevel("none");
    SubscriptionModel::current().setActive(Value::record({{"expire", 30000}, {"cooldown", 100}}));
    // Finds the first house that has a second stage, which the end of the test needs.
    int house = 1;
    while (!LevelsModel::current().getPoiLevels(house, 2))
        ++house;
    int startedLevels = 0;
    Context::dispatcher().addListener<GameEvent>(GameEvent::GAME_STARTED, run->game, [&](const GameEvent&) {
        ++startedLevels;
        // When the level starts, the lamp must still be off: the tiles become dark during the
        // animation, which the player is meant to see.
        EXPECT_FALSE(isLampOn(*LevelPlayer::board())) << startedLevels;
    });
    for (const int level : {3, 41, LevelsModel::current().getPoiLevels(house, 1)->number}) {
        ASSERT_TRUE(player.openLevel(level));
        run->play(2);
        EXPECT_TRUE(isLampOn(*LevelPlayer::board())) << level;
    }
    EXPECT_EQ(startedLevels, 3);
    // Plays the first stage of the house until the board of the second one is visible. The board
    // can be null between the stages. In the second stage no pair is taken, so that its board is
    // still complete.
    ASSERT_TRUE(player.playUntil(
        [&] {
            const Board* board = LevelPlayer::board();
            const bool isSecond = board && board->boardUtils().levelVO().order == 2;
            if (!isSecond && !player.followSolution())
                player.takePair();
            return isSecond && board->isVisible();
        },
        300));
    // Checked without further game time: in the second stage, the lamp has to be on as soon as the
    // board can be seen.
    EXPECT_TRUE(isLampOn(*LevelPlayer::board()));
}

} // namespace
