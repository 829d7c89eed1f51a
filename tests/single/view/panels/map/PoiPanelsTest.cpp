/*
 * Tests the panels around the houses of the map, from unlocking and starting a house to its chest
 * and its end, including the purchase of unlimited time with coins, as a gift or by an ad. The
 * fixture adds highlight events as text to the events list of its base class, next to entries such
 * as "gameScreen 30001 poi" and "map", so one comparison checks content, order and number. Items,
 * lives, ads and the network are prepared before the panel opens, unless a test is about a change
 * while it is open.
 */
#include "controller/AutoPopController.h"
#include "managers/SoundsManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "single/view/panels/MapPanelsTest.h"
#include "view/panels/level/LevelStartPanel.h"
#include "view/panels/map/ChestsPoiPanel.h"
#include "view/panels/map/PoiEndPanel.h"
#include "view/panels/map/PoiExamples.h"
#include "view/panels/map/PoiStartPanel.h"
#include "view/panels/map/PoiUnlockPanel.h"

namespace {

constexpr int FIRST_HOUSE = PoiExamples::FIRST_HOUSE, SECOND_HOUSE = PoiExamples::SECOND_HOUSE,
              THIRD_HOUSE = PoiExamples::THIRD_HOUSE;

struct PoiPanelsTest : MapPanelsTest {
    void SetUp() override
    {
        MapPanelsTest::SetUp();
        Context::dispatcher().addListener<MapEvent::Highlight>(MapEvent::SET_FOCUS_AND_HIGHLIGHT, *this,
                                                               [this](const MapEvent::Highlight& event) {
                                                                   // Levels 3 and 5, for example, are recorded as "look
                                                                   // at 3 5".
                                                                   std::string levels = "look at";
                                                                   for (const int level : event.levelNos)
                                                                       levels += " " + std::to_string(level);
                                                                   events.push_back(levels);
                                                               });
    }

    // Init is deduced from both arguments, so a call compiles just when the init object has the
    // type that the event carries.
    template <class Init>
    void open(EventType<OpenPanel<Init>> panel, const Init& init)
    {
        Context::dispatcher().send(panel, {.initObj = init});
        run->play(1);
    }
    // Only the first tap has to hit its target. The result of the second is ignored, because the
    // panel may already refuse it; callers check afterwards that the action happened once.
    void doubleTap(const std::string& name)
    {
        EXPECT_TRUE(run->tap(name)) << name;
        run->tap(name);
        run->play(1);
    }
    template <class P>
    static bool isOpen()
    {
        return PopUpManager::current().getPanel<P>();
    }
    static void win(int levels)
    {
        for (int level = 1; level <= levels; ++level)
            UserModel::current().user()->levels[level].stars = 1;
    }
    using Events = std::vector<std::string>;
};

TEST_F(PoiPanelsTest, show_me_highlights_the_levels_with_the_missing_item)
{
    // Winning levels 1 to 4 also unlocks level 5, hence the limit of 5 below. If levels 2, 5 and 8
    // contained the item, the expected text would be "look at 2 5".
    win(4);
    PoiExamples::giveRequiredItems(FIRST_HOUSE, 0);
    const std::string item = LevelsModel::current().getLevel(FIRST_HOUSE)->requiredItems.front().name;
    std::string levels = "look at";
    for (const int level : LevelsModel::current().getLevelsByItem(*ItemsModel::current().getItem(item)))
        if (level <= 5)
            levels += " " + std::to_string(level);

    open(OpenPanelEvent::POI_UNLOCK_PANEL, LevelInit{FIRST_HOUSE});
    doubleTap("Show me");
    EXPECT_EQ(events, Events{levels}) << "only unlocked levels, and only one event after a double tap";
    EXPECT_FALSE(isOpen<PoiUnlockPanel>());

    open(OpenPanelEvent::POI_UNLOCK_PANEL, LevelInit{FIRST_HOUSE});
    EXPECT_TRUE(run->tap("findButton"));
    // The find button of the item must add one more highlight to the event of the first panel,
    // which makes two.
    EXPECT_EQ(events.size(), 2u);
}

TEST_F(PoiPanelsTest, before_the_first_gate_repeating_a_level_gives_the_missing_item)
{
    win(20);
    PoiExamples::giveRequiredItems(FIRST_HOUSE, 0);
    open(OpenPanelEvent::POI_UNLOCK_PANEL, LevelInit{FIRST_HOUSE});
    run->tap("Show me");
    // The name is left in the static item of the start panel, from where starting a level passes
    // it on to the prediction of the chests.
    EXPECT_EQ(*LevelStartPanel::PLAY_AGAIN_ITEM,
              LevelsModel::current().getLevel(FIRST_HOUSE)->requiredItems.front().name);
}

TEST_F(PoiPanelsTest, play_starts_the_house_once)
{
    PoiExamples::giveRequiredItems();
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST_HOUSE});
    doubleTap("Play");
    EXPECT_EQ(events, Events{"gameScreen 30001 poi"});
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
}

TEST_F(PoiPanelsTest, without_a_life_no_house_starts)
{
    // This must happen before the panel opens and "Play" is tapped: the tap then has to lead to
    // the alert instead of the game screen.
    GameRun::reduceLivesTo();
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST_HOUSE});
    run->tap("Play");
    run->play(1);
    EXPECT_TRUE(events.empty());
    EXPECT_FALSE(isOpen<PoiStartPanel>());
    EXPECT_TRUE(PopUpManager::current().getPanel("noLivesAlert"));
}

TEST_F(PoiPanelsTest, only_the_close_button_notifies_the_map)
{
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST_HOUSE});
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_FALSE(isOpen<PoiStartPanel>());
    EXPECT_TRUE(events.empty());
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST_HOUSE});
    doubleTap("closeButton");
    EXPECT_EQ(events, Events{"map"});
}

TEST_F(PoiPanelsTest, unlimited_time_is_paid_once_and_stays)
{
    PoiExamples::giveRequiredItems(THIRD_HOUSE);
    const int coins = UserModel::current().coins();
    // The listener copies the request for the confirmation panel. As long as no request was sent,
    // the callback in this object is empty, which is how the test recognises that a tap asked for
    // nothing.
    ConfirmBuyInit lastRequest;
    Context::dispatcher().addListener<OpenPanel<ConfirmBuyInit>>(
        OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL, *this,
        [&lastRequest](const OpenPanel<ConfirmBuyInit>& event) { lastRequest = event.initObj; });

    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST_HOUSE});
    run->tap("buyTimeButton");
    EXPECT_FALSE(lastRequest.callback) << "unlimited time can be bought from the second house on";
    PopUpManager::current().closeAllPanels();
    run->play(1);

    open(OpenPanelEvent::POI_START_PANEL, LevelInit{THIRD_HOUSE});
    EXPECT_TRUE(run->isOnScreen("txtTime"));
    ASSERT_TRUE(run->tap("buyTimeButton"));
    ASSERT_TRUE(lastRequest.callback);
    std::vector<std::string> sounds;
    SoundsManager::current().onPlay = [&sounds](const std::string& id, const auto&) { sounds.push_back(id); };
    // Calling the callback directly stands for the player's confirmation. The confirmation panel
    // itself stays open meanwhile and is closed by its name below.
    EXPECT_TRUE(lastRequest.callback());
    run->play(0.6);
    // The hook refers to the local vector, so it is removed before that goes out of scope. This
    // also limits the counting to the 0.6 seconds after the purchase.
    SoundsManager::current().onPlay = {};
    EXPECT_EQ(std::ranges::count(sounds, "useHelper"), 1);
    EXPECT_EQ(std::ranges::count_if(sounds, [](const std::string& id) { return id.starts_with("helper_"); }), 1);
    PopUpManager::current().getPanel(OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL.name)->close();
    run->play(1);
    EXPECT_EQ(UserModel::current().coins(), coins - lastRequest.cost);
    EXPECT_FALSE(run->isOnScreen("txtTime"));
    // The old callback has to be cleared, or the check after the next tap would fail even if that
    // tap requested nothing.
    lastRequest = {};
    run->tap("buyTimeButton");
    EXPECT_FALSE(lastRequest.callback);

    run->tap("Play");
    run->play(6);
    // The unlimited time must still apply after the house has been started, not just in the panel.
    EXPECT_TRUE(GameModel::current().isInfinityTime());
}

/// The first unlimited time must also be free for a player who has skipped the tutorial about unlimited time.
TEST_F(PoiPanelsTest, the_first_unlimited_time_is_free)
{
    // Ads are offered and initialised on purpose: the missing "Free" button then shows that the
    // gift takes precedence over an ad.
    PoiExamples::setUnlimitedTimeAdOffered(true);
    AdMediationModel::current().init();
    run->play(2);
    const int coins = UserModel::current().coins();
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{SECOND_HOUSE});
    EXPECT_FALSE(run->isOnScreen("coinIcon"));
    EXPECT_FALSE(run->isOnScreen("Free")) << "no ad is needed either";
    ASSERT_TRUE(run->tap("buyTimeButton"));
    run->play(1);
    EXPECT_EQ(ItemsModel::current().getAmount(ItemsModel::INFINITY_TIME), 1);
    EXPECT_FALSE(run->isOnScreen("txtTime"));
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << "no panel asks for coins";
    EXPECT_EQ(UserModel::current().coins(), coins);
}

TEST_F(PoiPanelsTest, an_ad_gives_unlimited_time_even_if_the_panel_has_closed)
{
    PoiExamples::setUnlimitedTimeAdOffered(true);
    AdMediationModel::current().init();
    run->play(2);
    // The third house is needed here, because the first doesn't sell unlimited time and the second
    // gives it away.
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{THIRD_HOUSE});
    ASSERT_TRUE(run->tap("Free"));
    // The panel is gone before the reward arrives, so the reward must reach the model without the
    // panel's help.
    PopUpManager::current().closeAllPanels();
    run->play(6);
    EXPECT_TRUE(ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, 3));
    EXPECT_EQ(ItemsModel::current().getAmount(ItemsModel::INFINITY_TIME), 1);
}

TEST_F(PoiPanelsTest, without_an_ad_unlimited_time_costs_coins)
{
    PoiExamples::setUnlimitedTimeAdOffered(true);
    // With this command the tap on "Free" yields no ad. The button must then change to the price
    // in coins, and an alert has to be dismissed before the panel can be used again.
    run->command("consent fail");
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{THIRD_HOUSE});
    ASSERT_TRUE(run->tap("Free"));
    run->play(2);
    EXPECT_FALSE(run->isOnScreen("Free"));
    EXPECT_TRUE(run->isOnScreen("coinIcon"));
    EXPECT_TRUE(run->tap("okButton")) << "an alert explains that there is no ad";
    run->play(1);
    ASSERT_TRUE(run->tap("buyTimeButton"));
    run->play(1);
    ASSERT_TRUE(run->tap("closeButton"));
    run->play(30);
    EXPECT_TRUE(run->isOnScreen("Free")) << "an ad is offered again later";
    // The panel stays open while the network goes off and on, and its button has to follow within
    // 1.5 seconds each time: coins without a network, an ad with it.
    run->command("network off");
    run->play(1.5);
    EXPECT_FALSE(run->isOnScreen("Free"));
    EXPECT_TRUE(run->isOnScreen("coinIcon"));
    run->command("network on");
    run->play(1.5);
    ASSERT_TRUE(run->tap("buyTimeButton"));
    run->play(1);
    // The result of this tap is ignored, since the confirmation may be absent or already closed.
    // What counts is that no unlimited time was booked for the house.
    run->tap("purchaseButton");
    run->play(1);
    EXPECT_FALSE(ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, 3))
        << "an ad is available again, so the time isn't bought with coins";
}

TEST_F(PoiPanelsTest, the_chest_with_the_key_is_opened_and_claimed_once)
{
    const GameEndVO won{.levelNo = FIRST_HOUSE, .mode = LevelVO::POI_LEVEL, .ending = GameModel::END_SUCCESS};
    open(OpenPanelEvent::CHESTS_POI_PANEL, won);
    // Twenty seconds are longer than the 14 after which an opened chest closes the panel below, so
    // this shows that the countdown doesn't run while the chest is closed.
    run->play(20);
    EXPECT_TRUE(isOpen<ChestsPoiPanel>()) << "a closed chest waits for the player";
    EXPECT_FALSE(run->isOnScreen("Claim"));
    EXPECT_TRUE(run->tap("chest"));
    run->tap("chest");
    run->play(3);
    doubleTap("Claim");
    EXPECT_FALSE(isOpen<ChestsPoiPanel>());
    ASSERT_TRUE(isOpen<PoiEndPanel>());
    // A double tap on "Claim" must leave one end panel, not two on top of each other.
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
    doubleTap("Continue");
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);

    open(OpenPanelEvent::CHESTS_POI_PANEL, won);
    run->tap("chest");
    run->play(14);
    EXPECT_FALSE(isOpen<ChestsPoiPanel>()) << "after the chest was opened, the panel closes by itself";
}

TEST_F(PoiPanelsTest, a_lost_house_can_be_repeated)
{
    const GameEndVO lost{.levelNo = FIRST_HOUSE, .mode = LevelVO::POI_LEVEL, .ending = GameModel::END_TIMEOUT};
    open(OpenPanelEvent::POI_END_PANEL, lost);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(1);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "closing the panel opens no other one";

    open(OpenPanelEvent::POI_END_PANEL, lost);
    doubleTap("Try again");
    EXPECT_TRUE(isOpen<PoiStartPanel>());
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
    PopUpManager::current().closeAllPanels();
    run->play(1);

    // The lives are taken away after the first repetition, because that one needs a life to reach
    // the start panel.
    GameRun::reduceLivesTo();
    open(OpenPanelEvent::POI_END_PANEL, lost);
    run->tap("Try again");
    run->play(1);
    EXPECT_FALSE(isOpen<PoiStartPanel>());
    EXPECT_TRUE(PopUpManager::current().getPanel("noLivesAlert"));
}

TEST_F(PoiPanelsTest, a_missing_house_opens_no_panel)
{
    constexpr int MISSING_LEVEL = 39'999;
    // The events are split into two loops because the elements of a braced list must share one
    // type, and these events carry different init objects.
    for (const auto& panel :
         {OpenPanelEvent::POI_START_PANEL, OpenPanelEvent::POI_UNLOCK_PANEL, OpenPanelEvent::POI_COMPLETE_PANEL})
        open(panel, LevelInit{MISSING_LEVEL});
    for (const auto& panel : {OpenPanelEvent::POI_END_PANEL, OpenPanelEvent::CHESTS_POI_PANEL})
        open(panel, GameEndVO{.levelNo = MISSING_LEVEL});
    open(OpenPanelEvent::GATE_UNLOCK_PANEL, GateInit{999});
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

} // namespace
