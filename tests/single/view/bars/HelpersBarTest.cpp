#include "view/bars/HelpersBar.h"

#include "LevelPlayer.h"
#include "PriceWitness.h"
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
#include "time/Random.h"
#include "touch/Touches.h"
#include "view/game/Board.h"
#include "view/game/elements/Tile.h"
#include "view/screens/GameScreen.h"

namespace {

constexpr int FEW = 300; // coins, so that films are offered

/// A player who has come far, in a level.
struct HelpersBarTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    void SetUp() override {}
    void begin(const std::string& film, int level = 41, bool areFilmsPrepared = true)
    {
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        Random::current().seed(1); // the same deal each time
        GameRun::command("ad " + film);
        run->play(6);
        if (areFilmsPrepared)
            AdMediationModel::current().init();
        for (int before = 1; before < (LevelsModel::isPoi(level) ? 16 : level); ++before)
            UserModel::current().user()->levels[before].stars = 3;
        SetupMap::FIRST_RUN = false;
        ASSERT_TRUE(player.openLevel(level));
        run->play(1);
    }
    static HelpersBar& bar() { return *LevelPlayer::screen().helpersBar(); }
    static Point placeOf(const char* helper) { return bar().getHelperAsTutorialBubble(helper).center(); }
    void tap(const char* helper) { player.tap(placeOf(helper)); }
    /// By the tooltip that shows; "" without one.
    static std::string told()
    {
        const auto* toolTip = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "helperToolTip"));
        return toolTip ? dynamic_cast<const TextField&>(*toolTip->children().back()).text() : "";
    }
    /// What can't be taken is dark.
    static bool isLit()
    {
        const Ref<Texture> veil = AssetsManager::current().getTexture("tovels/disabled");
        const auto& tiles = LevelPlayer::board()->allTiles();
        const auto blocked = std::ranges::find(tiles, false, [](const auto& tile) { return tile->selectable(); });
        for (const Ref<DisplayObject>& part : dynamic_cast<Container&>(*(*blocked)->children().front()).children())
            if (const auto* image = dynamic_cast<const Image*>(part.get()); image && image->texture() == veil)
                return image->alpha() > 0.5;
        return false;
    }
    static int amount(const char* helper) { return HelpersModel::current().getAmount(helper); }
    static int coins() { return UserModel::current().coins(); }
};

/// Nobody holds his finger on a grey button.
TEST_F(HelpersBarTest, a_tap_on_a_booster_that_can_not_be_used_tells_why)
{
    begin("none");
    for (int taps = 0; taps < 2; ++taps) {
        tap("undo");
        run->play(0.3);
        EXPECT_TRUE(GameRun::sees("helperToolTip")) << taps;
    }
    run->play(2);
    EXPECT_FALSE(GameRun::sees("helperToolTip"));
    tap("lamp");
    run->play(0.1);
    EXPECT_FALSE(GameRun::sees("helperToolTip")) << "it works";
}

TEST_F(HelpersBarTest, what_waits_for_the_bomb_in_hand_says_so)
{
    begin("none");
    for (const char* helper : {"bomb", "lamp"})
        HelpersModel::current().addHelpers(helper, 1);
    tap("bomb");
    run->play(1.5);
    for (const char* helper : {"magnifyingGlass", "lamp", "shuffle", "undo", "bomb"}) {
        EXPECT_EQ(bar().find(helper)->state(),
                  helper == std::string("bomb") ? HelperView::State::IN_USE : HelperView::State::BOMB_FIRST);
        tap(helper);
        run->play(0.3);
        EXPECT_EQ(told(), LangManager::current().getLang("helper_bomb_descr")) << helper;
    }
    EXPECT_FALSE(bar().hasCost());
    tap("lamp");
    const std::string said = told();
    player.tap(static_cast<const Tile&>(*BoardUtils::current().getSelectablePairs().at(0)[0]));
    run->play(0.5);
    EXPECT_EQ(told(), said) << "who reads it reads on";
    run->play(1);
    EXPECT_EQ(bar().find("lamp")->state(), HelperView::State::AVAILABLE);
    EXPECT_EQ(amount("lamp"), 1);
}

TEST_F(HelpersBarTest, a_magnifier_whose_pair_glows_says_that_it_is_not_needed)
{
    begin("none");
    HelpersModel::current().addHelpers("magnifyingGlass", 2);
    tap("magnifyingGlass");
    run->play(3);
    EXPECT_EQ(told(), "");
    tap("magnifyingGlass");
    run->play(0.3);
    EXPECT_EQ(told(), LangManager::current().getLang("helper_no_need"));
    EXPECT_EQ(amount("magnifyingGlass"), 1);
}

TEST_F(HelpersBarTest, the_light_of_a_magnifier_that_beckons_grows_wide_and_bright)
{
    begin("none");
    run->play(26); // in which the player finds nothing
    double wide = 0, bright = 0;
    for (int moment = 0; moment < 15; ++moment) {
        run->play(0.1);
        for (const Ref<DisplayObject>& view : bar().children())
            if (const auto* light = dynamic_cast<const GlowFilter*>(view->filter().get())) {
                wide = std::max(wide, light->blur());
                bright = std::max(bright, light->alpha());
            }
    }
    EXPECT_GT(wide, 30);
    EXPECT_GT(bright, 0.8);
}

TEST_F(HelpersBarTest, taps_on_one_after_the_other_show_one_tooltip_at_a_time)
{
    begin("none", 3);
    for (const char* helper : {"undo", "bomb", "shuffle"}) {
        tap(helper);
        run->play(0.3);
        const auto& layer = LayersManager::current().getLayer(LayersManager::TOP_LAYER)->children();
        EXPECT_EQ(std::ranges::count(layer, "helperToolTip", [](const auto& view) { return view->name; }), 1) << helper;
    }
}

TEST_F(HelpersBarTest, a_tap_uses_or_buys_a_booster_once)
{
    begin("none");
    HelpersModel::current().addHelpers("undo", 2);
    tap("undo");
    EXPECT_EQ(amount("undo"), 2) << "nothing to undo";
    run->play(1.5);
    ASSERT_TRUE(player.followWay());
    run->play(1);
    const int tiles = GameModel::current().tilesLeft();
    tap("undo");
    tap("undo");
    run->play(5); // its clip covers the screen
    EXPECT_EQ(amount("undo"), 1);
    EXPECT_EQ(GameModel::current().tilesLeft(), tiles + 2);

    const int price = HelpersModel::current().getHelper("lamp")->cost;
    EXPECT_TRUE(bar().hasCost());
    tap("lamp");
    run->play(5);
    EXPECT_EQ(coins(), 500 - price);
    EXPECT_NEAR(bar().lampProgressNo(), 45, 8) << "of ten seconds, after a moment";
    Window::current().resize(960, 540);
    run->play(0.1);
    EXPECT_GT(bar().lampProgressNo(), 35) << "a turned device changes nothing";
    tap("lamp");
    run->play(8);
    EXPECT_EQ(coins(), 500 - price) << "one lamp at a time";
    EXPECT_EQ(bar().lampProgressNo(), 0);
}

TEST_F(HelpersBarTest, the_pair_that_would_come_back_is_seen_once_there_is_an_undo)
{
    for (const int level : {5, 41}) {
        begin("none", level);
        while (!BoardUtils::current().hasUndoTiles()) // some tiles go alone
            ASSERT_TRUE(player.takePair());
        run->play(1);
        EXPECT_EQ(GameRun::sees("undoTile1"), level == 41) << level;
    }
    begin("none", LevelsModel::FIRST_HOUSE);
    ASSERT_TRUE(player.takeAll());
    run->play(1);
    EXPECT_FALSE(GameRun::sees("undoTile1")) << "it is won";
}

TEST_F(HelpersBarTest, the_pair_that_would_come_back_lies_beside_the_board)
{
    for (const int level : {15, 44, 298}) { // high boards that reach into its corner
        begin("none", level);
        for (const Rect& place : LevelPlayer::screen().undoTilesPlaces())
            for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles())
                EXPECT_TRUE(intersect(tile->bounds(Context::stage()), place).isEmpty()) << level;
    }
}

/// It takes no taps any more: a pair that came back would stay there for ever.
TEST_F(HelpersBarTest, nothing_comes_back_to_a_board_that_is_cleared)
{
    begin("none");
    HelpersModel::current().addHelpers("undo", 1);
    ASSERT_TRUE(player.openLevel(30001));
    ASSERT_TRUE(player.playUntil(
        [this] {
            if (!player.followWay())
                player.takePair();
            return GameModel::current().tilesLeft() == 0;
        },
        120));
    tap("undo");
    EXPECT_EQ(amount("undo"), 1);
    EXPECT_TRUE(player.playUntil([] { return UserModel::current().isLevelFinished(30001); }));
}

TEST_F(HelpersBarTest, undo_is_off_as_soon_as_a_shuffle_begins)
{
    begin("none");
    HelpersModel::current().addHelpers("shuffle", 1);
    while (!BoardUtils::current().hasUndoTiles()) // some tiles go alone
        ASSERT_TRUE(player.takePair());
    run->play(1);
    EXPECT_EQ(bar().find("undo")->state(), HelperView::State::AVAILABLE);
    tap("shuffle");
    ASSERT_TRUE(player.playUntil([] { return !BoardUtils::current().hasUndoTiles(); }));
    EXPECT_EQ(bar().find("undo")->state(), HelperView::State::NOT_NEEDED);
}

TEST_F(HelpersBarTest, a_resting_finger_reads)
{
    begin("none");
    HelpersModel::current().addHelpers("lamp", 1);
    Touches::current().begin(1, placeOf("lamp"));
    run->play(1);
    Touches::current().end(1, placeOf("lamp"));
    run->play(1);
    EXPECT_EQ(amount("lamp"), 1);
}

TEST_F(HelpersBarTest, a_booster_that_waits_for_coins_is_used_and_paid_once_and_the_level_goes_on)
{
    begin("none");
    UserModel::current().pay(480);
    tap("lamp");
    run->play(1);
    EXPECT_EQ(bar().lampProgressNo(), 0);
    UserModel::current().addCoins(100);
    run->play(4);
    EXPECT_GT(bar().lampProgressNo(), 0);
    EXPECT_FALSE(GamePause::isOn());
    EXPECT_EQ(coins(), 20 + 100 - 30);
    kill();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->play(6);
    EXPECT_EQ(coins(), 20 + 100 - 30);
    EXPECT_EQ(amount("lamp"), 0);
}

TEST_F(HelpersBarTest, a_film_pays_for_a_booster_that_the_player_has_not)
{
    begin("complete");
    GameRun::setCoins(FEW);
    tap("lamp");
    run->play(6);
    EXPECT_EQ(coins(), FEW);
    EXPECT_GT(bar().lampProgressNo(), 0);
    EXPECT_EQ(amount("lamp"), 0);
}

/// The last one in stock, and one that a film has paid for. Nor do the others while the next film is on its way.
TEST_F(HelpersBarTest, what_is_taken_for_nothing_shows_no_price)
{
    const std::pair<const char*, bool> ways[] = {{"lamp", false}, {"shuffle", false}, {"lamp", true}};
    for (const auto& [helper, isForFilm] : ways) {
        const std::string way = std::string(helper) + (isForFilm ? " for a film" : " from the stock");
        begin("complete");
        GameRun::setCoins(isForFilm ? FEW : 500);
        for (const HelperVO* each : HelpersModel::current().inGameHelpers())
            HelpersModel::current().awardHelper(each->name, (isForFilm ? 0 : 1) - each->amount);
        run->play(1);
        const auto isAtWork = [name = helper] { return GameModel::current().activeHelper == name; };
        tap(helper);
        for (int step = 0; !isAtWork(); ++step, run->play(0.02)) {
            ASSERT_LT(step, 300) << way;
            ASSERT_FALSE(bar().hasCost()) << way << ", before it works";
        }
        for (; isAtWork(); run->play(0.02))
            ASSERT_FALSE(bar().hasCost()) << way;
        run->play(12);
        EXPECT_TRUE(bar().hasCost()) << way << ": the next one has its price";
    }
}

/// Without a pair there is nothing to be shown.
TEST_F(HelpersBarTest, a_booster_that_is_refused_can_be_taken_again_at_once)
{
    begin("none");
    HelpersModel::current().addHelpers("magnifyingGlass", 1);
    std::vector<std::string> symbols;
    for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles()) {
        symbols.push_back(tile->symbol());
        tile->setSymbol("none" + std::to_string(symbols.size()));
    }
    int refused = 0;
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
    EXPECT_EQ(refused, 1);
    EXPECT_EQ(bar().find("magnifyingGlass")->state(), HelperView::State::IN_USE);
}

TEST_F(HelpersBarTest, who_waits_for_a_film_does_not_pay)
{
    begin("complete", 41, false);
    GameRun::setCoins(FEW);
    tap("lamp");
    for (int i = 0; i < 10; ++i) {
        run->play(0.3);
        tap("lamp");
    }
    run->play(6);
    EXPECT_EQ(coins(), FEW);
    EXPECT_EQ(amount("lamp"), 0);
    EXPECT_GT(bar().lampProgressNo(), 0);
}

/// What it brings could not be used then.
TEST_F(HelpersBarTest, no_film_comes_for_a_booster_while_another_one_is_at_work)
{
    begin("complete");
    GameRun::setCoins(FEW);
    HelpersModel::current().addHelpers("shuffle", 1);
    tap("shuffle");
    run->play(0.3);
    tap("lamp");
    run->play(6);
    EXPECT_EQ(amount("lamp"), 0);
    EXPECT_EQ(bar().lampProgressNo(), 0);
    tap("lamp");
    run->play(6);
    EXPECT_EQ(amount("lamp"), 0);
    EXPECT_GT(bar().lampProgressNo(), 0);
}

TEST_F(HelpersBarTest, a_film_that_ends_after_the_level_pays_all_the_same)
{
    begin("complete");
    GameRun::setCoins(FEW);
    tap("lamp");
    GameModel::current().endGame(GameModel::END_EXIT);
    run->play(8);
    EXPECT_EQ(coins(), FEW);
    EXPECT_EQ(amount("lamp"), 1);
}

TEST_F(HelpersBarTest, who_gets_no_films_can_pay)
{
    begin("complete", 41, false);
    GameRun::setCoins(FEW);
    GameRun::command("consent fail");
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW);
    EXPECT_TRUE(run->tap("okButton")) << "he is told";
    run->play(1);
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW - 30);
    EXPECT_GT(bar().lampProgressNo(), 0);
}

TEST_F(HelpersBarTest, who_sees_a_film_break_off_can_pay)
{
    begin("fail");
    GameRun::setCoins(FEW);
    tap("lamp");
    run->play(4);
    EXPECT_TRUE(run->tap("okButton")) << "he is told";
    run->play(1);
    EXPECT_TRUE(bar().hasCost());
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW - 30);
    run->play(30);
    EXPECT_FALSE(bar().hasCost()) << "the next one may be whole";
}

TEST_F(HelpersBarTest, who_has_no_network_can_pay)
{
    begin("complete");
    GameRun::setCoins(FEW);
    EXPECT_FALSE(bar().hasCost());
    GameRun::command("network off");
    run->play(1.5);
    EXPECT_TRUE(bar().hasCost()) << "the price is seen";
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW - 30);
    EXPECT_GT(bar().lampProgressNo(), 0);
    GameRun::command("network on");
    run->play(1.5);
    EXPECT_FALSE(bar().hasCost());
}

/// They show none until a lesson has been read.
TEST_F(HelpersBarTest, what_shows_no_price_is_not_sold)
{
    begin("none");
    const PriceWitness witness;
    LevelPlayer::screen().enableHelperTooltips(false);
    LevelPlayer::screen().enableHelperTooltips(true, 2);
    run->play(1);
    tap("shuffle");
    EXPECT_EQ(coins(), 500);
    EXPECT_TRUE(bar().hasCost()) << "now it is seen";
    tap("shuffle");
    run->play(1);
    EXPECT_LT(coins(), 500);
    EXPECT_EQ(witness.fault(), "");
}

/// And no film stands in his way. As he spends them, it comes.
TEST_F(HelpersBarTest, who_has_coins_can_spend_them)
{
    begin("complete");
    GameRun::setCoins(FEW + 1);
    EXPECT_TRUE(bar().hasCost());
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), FEW + 1 - 30);
    EXPECT_GT(bar().lampProgressNo(), 0);
    EXPECT_FALSE(bar().hasCost());
}

TEST_F(HelpersBarTest, nothing_is_for_sale_that_has_no_effect_or_is_not_taught)
{
    begin("none", LevelsModel::FIRST_POI + 1);
    for (const char* name : {"lamp", "bomb"}) { // the tiles of this house are lit; the bomb comes later
        tap(name);
        run->play(2);
        EXPECT_EQ(coins(), 500) << name;
    }
    ASSERT_TRUE(player.openLevel(300)); // as an event may draw it
    tap("bomb");
    run->play(2);
    EXPECT_EQ(coins(), 500);
}

/// Long before he would get one.
TEST_F(HelpersBarTest, a_subscribers_lamp_says_that_it_is_there)
{
    begin("none", 8);
    for (const bool isSubscriber : {false, true}) {
        SubscriptionModel::current().setActive(Value::record({{"expire", isSubscriber ? 3000 : 0}, {"cooldown", 100}}));
        ASSERT_TRUE(player.openLevel(8));
        run->play(1);
        Touches::current().begin(1, placeOf("lamp"));
        run->play(1);
        EXPECT_EQ(told(), isSubscriber ? "Use the lamp as often as you like" : "Unlocks at level 15");
        Touches::current().end(1, placeOf("lamp"));
    }
}

/// For the button and the tiles alike.
TEST_F(HelpersBarTest, a_subscribers_lamp_shines_from_the_next_level_on)
{
    const auto subscribe = [](int seconds) {
        SubscriptionModel::current().setActive(Value::record({{"expire", seconds}, {"cooldown", 100}}));
    };
    begin("none");
    subscribe(3000);
    run->play(2);
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), 470);
    EXPECT_GT(bar().lampProgressNo(), 0);

    ASSERT_TRUE(player.openLevel(41));
    subscribe(1);
    run->play(3);
    ASSERT_FALSE(SubscriptionModel::hasUnlimitedLamp());
    tap("lamp");
    run->play(3);
    EXPECT_EQ(coins(), 470) << "it shines until the level ends";
    EXPECT_TRUE(isLit());

    ASSERT_TRUE(player.openLevel(41));
    run->play(3);
    EXPECT_FALSE(isLit());
}

/// On later boards of a house it need not come any more.
TEST_F(HelpersBarTest, tiles_darken_as_a_subscribers_lamp_shines)
{
    begin("none");
    SubscriptionModel::current().setActive(Value::record({{"expire", 30000}, {"cooldown", 100}}));
    int house = 1;
    while (!LevelsModel::current().getPoiLevels(house, 2))
        ++house;
    int started = 0;
    Context::dispatcher().addListener<GameEvent>(GameEvent::GAME_STARTED, run->game, [&](const GameEvent&) {
        ++started;
        EXPECT_FALSE(isLit()) << started;
    });
    for (const int level : {3, 41, LevelsModel::current().getPoiLevels(house, 1)->number}) {
        ASSERT_TRUE(player.openLevel(level));
        run->play(2);
        EXPECT_TRUE(isLit()) << level;
    }
    EXPECT_EQ(started, 3);
    ASSERT_TRUE(player.playUntil(
        [&] {
            const Board* board = LevelPlayer::board();
            const bool isSecond = board && board->boardUtils().levelVO().order == 2;
            if (!isSecond && !player.followWay())
                player.takePair();
            return isSecond && board->isVisible();
        },
        300));
    EXPECT_TRUE(isLit());
}

} // namespace
