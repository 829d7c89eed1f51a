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

constexpr int FIRST = PoiExamples::FIRST, SECOND = PoiExamples::SECOND, THIRD = PoiExamples::THIRD;

struct PoiPanelsTest : MapPanelsTest {
    void SetUp() override
    {
        MapPanelsTest::SetUp();
        Context::dispatcher().addListener<MapEvent::Highlight>(MapEvent::SET_FOCUS_AND_HIGHLIGHT, *this,
                                                               [this](const MapEvent::Highlight& event) {
                                                                   std::string levels = "look at";
                                                                   for (const int level : event.levelNos)
                                                                       levels += " " + std::to_string(level);
                                                                   heard.push_back(levels);
                                                               });
    }

    template <class Init>
    void open(EventType<OpenPanel<Init>> panel, const Init& init)
    {
        Context::dispatcher().send(panel, {.initObj = init});
        run->play(1);
    }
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
    using Heard = std::vector<std::string>;
};

TEST_F(PoiPanelsTest, what_is_missing_can_be_looked_for)
{
    win(4);
    PoiExamples::gather(FIRST, 0);
    const std::string item = LevelsModel::current().getLevel(FIRST)->requiredItems.front().name;
    std::string levels = "look at";
    for (const int level : LevelsModel::current().getLevelsByItem(item))
        if (level <= 5)
            levels += " " + std::to_string(level);

    open(OpenPanelEvent::POI_UNLOCK_PANEL, LevelInit{FIRST});
    doubleTap("Show me");
    EXPECT_EQ(heard, Heard{levels}) << "as far as they can be played, and once";
    EXPECT_FALSE(isOpen<PoiUnlockPanel>());

    open(OpenPanelEvent::POI_UNLOCK_PANEL, LevelInit{FIRST});
    EXPECT_TRUE(run->tap("findButton"));
    EXPECT_EQ(heard.size(), 2u);
}

TEST_F(PoiPanelsTest, before_the_first_gate_the_level_is_played_again_for_what_is_missing)
{
    win(20);
    PoiExamples::gather(FIRST, 0);
    open(OpenPanelEvent::POI_UNLOCK_PANEL, LevelInit{FIRST});
    run->tap("Show me");
    EXPECT_EQ(*LevelStartPanel::PLAY_AGAIN_ITEM, LevelsModel::current().getLevel(FIRST)->requiredItems.front().name);
}

TEST_F(PoiPanelsTest, play_begins_the_house_once)
{
    PoiExamples::gather();
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST});
    doubleTap("Play");
    EXPECT_EQ(heard, Heard{"gameScreen 30001 poi"});
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
}

TEST_F(PoiPanelsTest, without_a_life_nothing_begins)
{
    GameRun::loseLives();
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST});
    run->tap("Play");
    run->play(1);
    EXPECT_TRUE(heard.empty());
    EXPECT_FALSE(isOpen<PoiStartPanel>());
    EXPECT_TRUE(PopUpManager::current().getPanel("noLivesAlert"));
}

TEST_F(PoiPanelsTest, the_cross_goes_on_with_the_map_and_the_back_key_does_not)
{
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST});
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    run->play(1);
    EXPECT_FALSE(isOpen<PoiStartPanel>());
    EXPECT_TRUE(heard.empty());
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST});
    doubleTap("closeButton");
    EXPECT_EQ(heard, Heard{"map"});
}

TEST_F(PoiPanelsTest, time_without_end_is_paid_once_and_stays)
{
    PoiExamples::gather(THIRD);
    const int coins = UserModel::current().coins();
    ConfirmBuyInit question;
    Context::dispatcher().addListener<OpenPanel<ConfirmBuyInit>>(
        OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL, *this,
        [&question](const OpenPanel<ConfirmBuyInit>& event) { question = event.initObj; });

    open(OpenPanelEvent::POI_START_PANEL, LevelInit{FIRST});
    run->tap("buyTimeButton");
    EXPECT_FALSE(question.callback) << "it comes with the second one";
    PopUpManager::current().closeAllPanels();
    run->play(1);

    open(OpenPanelEvent::POI_START_PANEL, LevelInit{THIRD});
    EXPECT_TRUE(run->sees("txtTime"));
    ASSERT_TRUE(run->tap("buyTimeButton"));
    ASSERT_TRUE(question.callback);
    std::vector<std::string> sounds;
    SoundsManager::current().onPlay = [&sounds](const std::string& id, const auto&) { sounds.push_back(id); };
    EXPECT_TRUE(question.callback());
    run->play(0.6);
    SoundsManager::current().onPlay = {};
    EXPECT_EQ(std::ranges::count(sounds, "useHelper"), 1);
    EXPECT_EQ(std::ranges::count_if(sounds, [](const std::string& id) { return id.starts_with("helper_"); }), 1);
    PopUpManager::current().getPanel(OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL.name)->close();
    run->play(1);
    EXPECT_EQ(UserModel::current().coins(), coins - question.cost);
    EXPECT_FALSE(run->sees("txtTime"));
    question = {};
    run->tap("buyTimeButton");
    EXPECT_FALSE(question.callback);

    run->tap("Play");
    run->play(6);
    EXPECT_TRUE(GameModel::current().isInfinityTime());
}

/// Whoever has tapped its lesson away was told so, too.
TEST_F(PoiPanelsTest, the_first_time_without_end_is_free)
{
    PoiExamples::offerFilm(true);
    AdMediationModel::current().init();
    run->play(2);
    const int coins = UserModel::current().coins();
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{SECOND});
    EXPECT_FALSE(run->sees("coinIcon"));
    EXPECT_FALSE(run->sees("Free")) << "and costs no film";
    ASSERT_TRUE(run->tap("buyTimeButton"));
    run->play(1);
    EXPECT_EQ(ItemsModel::current().getAmount(ItemsModel::INFINITY_TIME), 1);
    EXPECT_FALSE(run->sees("txtTime"));
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << "nobody asks for coins";
    EXPECT_EQ(UserModel::current().coins(), coins);
}

TEST_F(PoiPanelsTest, a_film_gives_time_even_when_the_panel_has_gone)
{
    PoiExamples::offerFilm(true);
    AdMediationModel::current().init();
    run->play(2);
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{THIRD});
    ASSERT_TRUE(run->tap("Free"));
    PopUpManager::current().closeAllPanels();
    run->play(6);
    EXPECT_TRUE(ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, 3));
    EXPECT_EQ(ItemsModel::current().getAmount(ItemsModel::INFINITY_TIME), 1);
}

TEST_F(PoiPanelsTest, while_no_film_can_be_had_time_is_for_sale)
{
    PoiExamples::offerFilm(true);
    run->command("consent fail");
    open(OpenPanelEvent::POI_START_PANEL, LevelInit{THIRD});
    ASSERT_TRUE(run->tap("Free"));
    run->play(2);
    EXPECT_FALSE(run->sees("Free"));
    EXPECT_TRUE(run->sees("coinIcon"));
    EXPECT_TRUE(run->tap("okButton")) << "he is told";
    run->play(1);
    ASSERT_TRUE(run->tap("buyTimeButton"));
    run->play(1);
    ASSERT_TRUE(run->tap("closeButton"));
    run->play(30);
    EXPECT_TRUE(run->sees("Free")) << "he can be asked again";
    run->command("network off");
    run->play(1.5);
    EXPECT_FALSE(run->sees("Free"));
    EXPECT_TRUE(run->sees("coinIcon"));
    run->command("network on");
    run->play(1.5);
    ASSERT_TRUE(run->tap("buyTimeButton"));
    run->play(1);
    run->tap("purchaseButton");
    run->play(1);
    EXPECT_FALSE(ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, 3)) << "the film pays for it now";
}

TEST_F(PoiPanelsTest, the_key_waits_in_a_chest_and_is_claimed_once)
{
    const GameEndVO won{.levelNo = FIRST, .mode = LevelVO::POI, .ending = GameModel::END_SUCCESS};
    open(OpenPanelEvent::CHESTS_POI_PANEL, won);
    run->play(20);
    EXPECT_TRUE(isOpen<ChestsPoiPanel>()) << "it waits for the player";
    EXPECT_FALSE(run->sees("Claim"));
    EXPECT_TRUE(run->tap("chest"));
    run->tap("chest");
    run->play(3);
    doubleTap("Claim");
    EXPECT_FALSE(isOpen<ChestsPoiPanel>());
    ASSERT_TRUE(isOpen<PoiEndPanel>());
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
    doubleTap("Continue");
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);

    open(OpenPanelEvent::CHESTS_POI_PANEL, won);
    run->tap("chest");
    run->play(14);
    EXPECT_FALSE(isOpen<ChestsPoiPanel>()) << "opened, it goes on by itself";
}

TEST_F(PoiPanelsTest, a_lost_house_can_be_tried_again)
{
    const GameEndVO lost{.levelNo = FIRST, .mode = LevelVO::POI, .ending = GameModel::END_TIMEOUT};
    open(OpenPanelEvent::POI_END_PANEL, lost);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(1);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "or left alone";

    open(OpenPanelEvent::POI_END_PANEL, lost);
    doubleTap("Try again");
    EXPECT_TRUE(isOpen<PoiStartPanel>());
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
    PopUpManager::current().closeAllPanels();
    run->play(1);

    GameRun::loseLives();
    open(OpenPanelEvent::POI_END_PANEL, lost);
    run->tap("Try again");
    run->play(1);
    EXPECT_FALSE(isOpen<PoiStartPanel>());
    EXPECT_TRUE(PopUpManager::current().getPanel("noLivesAlert"));
}

TEST_F(PoiPanelsTest, a_house_that_is_not_there_opens_nothing)
{
    constexpr int NOWHERE = 39'999;
    for (const auto& panel :
         {OpenPanelEvent::POI_START_PANEL, OpenPanelEvent::POI_UNLOCK_PANEL, OpenPanelEvent::POI_COMPLETE_PANEL})
        open(panel, LevelInit{NOWHERE});
    for (const auto& panel : {OpenPanelEvent::POI_END_PANEL, OpenPanelEvent::CHESTS_POI_PANEL})
        open(panel, GameEndVO{.levelNo = NOWHERE});
    open(OpenPanelEvent::GATE_UNLOCK_PANEL, GateInit{999});
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

} // namespace
