// At each start and after each victory, the map must show the next step: the level or house that the player should play
// next. KELMARA_ROAD=1 tests this at every house.
#include "view/map/MapNextStep.h"

#include "DeviceRotation.h"
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "app/Window.h"
#include "controller/AutoPopController.h"
#include "events/MapEvent.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/MapMerchantModel.h"
#include "services/EventsMap.h"
#include "single/NewPhoneTest.h"
#include "single/Setting.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "view/components/TutorialScreen.h"
#include "view/map/Map.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapLevelsHighlighting.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/merchant/MapMerchantRewardPanel.h"
#include "view/panels/merchant/MerchantExample.h"
#include "view/screens/MapScreen.h"

namespace {

struct MapNextStepTest : NewPhoneTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    int merchantVisits = 0;

    MapNextStepTest() : NewPhoneTest(optionsWithEvent("festival1")) {} // the event's button covers a part of the map

    /// Sets the progress of a player who has won this level, and has all items for `readyHouses` houses of its zone,
    /// but has not played them. False if the player can't have so many houses yet.
    static bool reachWithReadyHouses(int level, size_t readyHouses)
    {
        Progress::winLevelsUpTo(level);
        std::vector<int> houses;
        for (const LevelVO* house :
             LevelsModel::current().getLevelsByZone(LevelsModel::current().getZone(level), LevelVO::POI_LEVEL))
            if (house->order == 1 && GameModel::checkPoiReady(house->number))
                houses.push_back(house->number);
        auto& records = UserModel::current().user()->levels;
        ItemsModel& items = ItemsModel::current();
        for (size_t i = 0; i < houses.size(); ++i)
            if (i + readyHouses < houses.size()) {
                records[houses[i]] = {.highScore = 5'000, .stars = 3, .wins = 1, .hasResult = true};
                if (const int house = LevelsModel::current().getPoiLevel(houses[i]);
                    !items.hasGotForLevel(ItemsModel::KEY, house))
                    items.addItem(ItemsModel::KEY, 1, std::to_string(house));
            } else
                records.erase(houses[i]);
        return houses.size() >= readyHouses;
    }
    /// Sets the progress of a player who has won this level, but has no items of its zone. Its houses can't be played,
    /// and its gate is closed.
    static void reachWithoutItems(int level)
    {
        auto& records = UserModel::current().user()->levels;
        records.clear();
        Progress::winLevelsUpTo(level);
        const LevelsModel& levels = LevelsModel::current();
        ItemsModel& items = ItemsModel::current();
        const int zone = levels.getZone(level);
        for (const LevelVO* house : levels.getLevelsByZone(zone, LevelVO::POI_LEVEL)) {
            records.erase(house->number);
            for (const RequiredItem& item : house->requiredItems) {
                items.removeItem(item.name);
                for (const int other : levels.getLevelsByItem(*items.getItem(item.name)))
                    if (levels.getZone(other) < zone)
                        items.addItem(item.name, 1, std::to_string(other));
            }
        }
    }
    /// Opens the merchant's parcel and takes the reward. False if that is not possible yet.
    bool openParcel()
    {
        if (auto* panel = PopUpManager::current().getPanel<MapMerchantRewardPanel>())
            panel->openParcel();
        return run->tap("Claim");
    }
    static std::vector<BubbleVO> highlightsOnMap()
    {
        for (const Ref<DisplayObject>& child : MapScreen::mapTouchSheet()->parent()->children())
            if (const auto* highlights = dynamic_cast<const MapLevelsHighlighting*>(child.get()))
                return dynamic_cast<const TutorialScreen&>(*highlights->childAt(0)).bubbles;
        return {};
    }
    static bool hasLevelsForMerchant()
    {
        constexpr int LEVELS = 20;
        return UserModel::current().maxCompletedLevel() + LEVELS < UserModel::lastReleasedLevel();
    }
    /// Opens the map from the start screen, as after a restart: without the position that it had before.
    void startGame(bool isMerchantComing)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
        run->play(3);
        Map::savedState.change() = {};
        if (isMerchantComing)
            MerchantExample::startEvent(100 + ++merchantVisits);
        else
            LiveOpsModel::current().loadData(Value::record({{"liveOps", Value::list()}}));
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap() != nullptr; }));
        EXPECT_EQ(closeAll(4), isMerchantComing);
    }
    /// Closes panels until none has opened for so many seconds. True if the merchant's first panel was among them.
    bool closeAll(double seconds)
    {
        constexpr double STEP_SECONDS = 0.5;
        bool hasMerchantCome = false;
        for (double quiet = 0; quiet < seconds; quiet += STEP_SECONDS) {
            run->play(STEP_SECONDS);
            if (PopUpManager::current().panelsNo() == 0 && !AutoPopController::current().hasEvents())
                continue;
            quiet = 0;
            if (PopUpManager::current().getPanel(OpenPanelEvent::MAP_MERCHANT_PANEL.name))
                hasMerchantCome = run->tap("Continue") || hasMerchantCome;
            else
                PopUpManager::current().closeAllPanels();
        }
        return hasMerchantCome;
    }
    /// The levels that give the last item for a house.
    static std::vector<int> levelsBeforeHouses()
    {
        std::vector<int> levels;
        for (const LevelVO* house : LevelsModel::current().pois())
            if (house->order == 1)
                levels.push_back(house->maxLevel);
        return levels;
    }
    /// The number of levels and houses that were won.
    static size_t countVictories()
    {
        const auto& levels = UserModel::current().user()->levels;
        return static_cast<size_t>(std::ranges::count_if(
            levels, [](const auto& level) { return UserModel::current().isLevelFinished(level.first); }));
    }
    /// Does what the map asks for, until nothing has moved for some seconds.
    void playUntilIdle(MapPlayer& person)
    {
        constexpr double STEP = 0.5, QUIET_SECONDS = 4;
        for (double quiet = 0; quiet < QUIET_SECONDS; quiet += STEP) {
            const Map* map = MapScreen::shownMap();
            if (!map || !map->isTouchable() || map->flow().isBusy() || TutorialsModel::isTutorialDisplayed()) {
                person.step();
                quiet = 0;
            }
            run->play(STEP);
        }
    }
    /// Checks that the guide and the arrow are at the next step, and that all of them are visible. Returns the faults.
    static std::vector<std::string> findNextStepFaults()
    {
        const Map& map = *MapScreen::shownMap();
        const int next = MapNextStep::nextLevelNo();
        const IMapControl* place = map.node(next);
        if (!place || !place->isVisible())
            return {"the map does not show " + std::to_string(next)};
        std::vector<std::string> found = MapFaults::checkNextStep();
        if (map.flow().nextLevelNo() != next)
            found.push_back("the arrow is at " + std::to_string(map.flow().nextLevelNo()));
        if (place->isPoi() && !map.layer().childByName("arrow"))
            found.emplace_back("nothing points at the house");
        constexpr double MAX_DISTANCE = 30;
        if ((map.character().occupiedArea().center() - map.character().occupiedAreaAt(*place).center()).length() >
            MAX_DISTANCE)
            found.emplace_back("the guide is not at the next step");
        return found;
    }
    static void expectNextStep()
    {
        const std::vector<std::string> found = findNextStepFaults();
        EXPECT_TRUE(found.empty()) << "before " << MapNextStep::nextLevelNo() << " on a stage of "
                                   << AlignUtil::STAGE_WIDTH << ": " << testing::PrintToString(found);
    }
    /// The level or house whose start panel is open, or 0.
    static int openedLevel()
    {
        for (const std::string_view name :
             {OpenPanelEvent::LEVEL_START_PANEL.name, OpenPanelEvent::POI_START_PANEL.name,
              OpenPanelEvent::POI_UNLOCK_PANEL.name})
            if (const Panel* panel = PopUpManager::current().getPanel(name))
                return panel->initObj.as<LevelInit>().levelNo;
        return 0;
    }
    /// Returns the result of `findNextStepFaults`, and a fault if a tap on the arrow or on the level does not open it.
    std::vector<std::string> findFaults()
    {
        std::vector<std::string> found = findNextStepFaults();
        const Map& map = *MapScreen::shownMap();
        const int next = MapNextStep::nextLevelNo();
        const IMapControl* place = map.node(next);
        if (!place)
            return found;
        for (const char* part : {"arrow", "middle"}) {
            const DisplayObject* arrow = map.layer().childByName("arrow");
            if (!arrow && part == std::string("arrow"))
                continue;
            player.tap(part == std::string("arrow") ? arrow->bounds(Context::stage()).center()
                                                    : map.layer().toGlobal(place->pos()));
            run->play(0.6);
            if (const int opened = openedLevel(); opened != next)
                found.push_back("a tap on its " + std::string(part) + " opens " + std::to_string(opened));
            closeAll(2);
        }
        for (const std::string& fault : MapFaults::checkNextStep())
            found.push_back("after a look " + fault);
        return found;
    }
};

TEST_F(MapNextStepTest, every_start_shows_the_next_step)
{
    const std::vector<int> levels = levelsBeforeHouses();
    run->loadPanelAssets();
    int starts = 0, bad = 0;
    for (size_t i = 0; i < levels.size(); i += static_cast<size_t>(numberFromEnvironment("KELMARA_ROAD", 23)))
        for (const bool isMerchantComing : {false, true})
            for (size_t houses = 0; houses <= 3; ++houses) {
                if (!reachWithReadyHouses(levels[i], houses) || (isMerchantComing && !hasLevelsForMerchant()))
                    continue;
                ASSERT_NO_FATAL_FAILURE(startGame(isMerchantComing));
                const std::vector<std::string> found = findFaults();
                EXPECT_TRUE(found.empty())
                    << "after level " << levels[i] << ", " << houses << " houses ready"
                    << (isMerchantComing ? ", the merchant comes" : "") << ": " << testing::PrintToString(found);
                ++starts;
                bad += !found.empty();
            }
    EXPECT_GT(starts, 30) << "too few cases were tested";
    RecordProperty("starts", starts);
    if (bad > 0)
        std::cout << bad << " of " << starts << " starts\n";
}

TEST_F(MapNextStepTest, the_next_step_is_at_the_same_position_after_a_rotation_as_after_a_start)
{
    constexpr double TOLERANCE = 5;
    const auto center = [] { return MapScreen::mapTouchSheet()->getMapPos().center; };
    run->loadPanelAssets();
    ASSERT_NO_FATAL_FAILURE(startGame(false)); // the first start of a run differs from later ones
    for (const auto& [level, width, height] : {std::tuple{5, 720, 1560}, {33, 768, 1024}, {130, 540, 960}})
        for (const bool areSettingsOpen : {false, true})
            for (const DeviceRotation::RotationMoment moment : DeviceRotation::MOMENTS) {
                SCOPED_TRACE("after level " + std::to_string(level) + (areSettingsOpen ? ", settings, " : ", ") +
                             std::to_string(moment));
                reachWithReadyHouses(level, 1);
                Window::current().resize(width, height);
                ASSERT_NO_FATAL_FAILURE(startGame(false));
                if (areSettingsOpen)
                    EXPECT_TRUE(run->tap("settingsButton"));
                DeviceRotation::rotate(moment);
                run->play(2);
                if (areSettingsOpen)
                    EXPECT_TRUE(run->tap("settingsButton"));
                run->play(1);
                expectNextStep();
                const Point rotated = center();
                ASSERT_NO_FATAL_FAILURE(startGame(false));
                EXPECT_LT((center() - rotated).length(), TOLERANCE);
            }
}

/// What does not fit on the screen should be out of sight, not half covered by its edge, a bar or a button.
TEST_F(MapNextStepTest, hardly_any_sign_is_cut_when_the_map_opens)
{
    constexpr double MAX_CUT_SIGNS = 0.3; // on average, at one start of the game
    struct Device {
        const char *name, *model;
        int width, height;
        size_t cutSigns = 0;
    };
    Device devices[] = {{"phone, wide", "Desk", 1560, 720},
                        {"phone with a notch, wide", "iPhone 13", 2400, 1080},
                        {"tablet, wide", "Desk", 1600, 1200},
                        {"phone", "Desk", 720, 1560},
                        {"phone with a notch", "iPhone 13", 1080, 2400},
                        {"tablet", "Desk", 1200, 1600}};
    run->loadPanelAssets();
    const std::vector<int> levels = levelsBeforeHouses();
    const auto step = static_cast<size_t>(numberFromEnvironment("KELMARA_ROAD", 23));
    int starts = 0;
    for (size_t i = 0; i < levels.size(); i += step)
        for (const size_t readyHouses : {1, 0}) {
            if (!reachWithReadyHouses(levels[i], readyHouses))
                continue;
            ++starts;
            for (Device& device : devices) {
                std::ofstream(folder.path() + "/device.json") << R"({"model": ")" << device.model << R"("})";
                Window::current().resize(device.width, device.height);
                ASSERT_NO_FATAL_FAILURE(startGame(false));
                const std::vector<std::string> found = MapFaults::findCutOffSigns();
                device.cutSigns += found.size();
                if (step == 1)
                    std::cout << device.name << ", after level " << levels[i] << ", " << readyHouses
                              << " houses ready: " << testing::PrintToString(found) << '\n';
            }
        }
    for (const Device& device : devices)
        EXPECT_LE(static_cast<double>(device.cutSigns) / starts, MAX_CUT_SIGNS) << device.name;
}

/// Plays in portrait with tutorials and some restarts, then in landscape without tutorials at a low frame rate.
TEST_F(MapNextStepTest, each_victory_of_a_new_player_shows_the_next_step)
{
    constexpr int LAST_LEVEL = 30, LAST_START = 8;
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}}) {
        std::filesystem::remove_all(folder.path());
        std::filesystem::create_directories(folder.path());
        showsTutorials = height > width;
        start();
        Window::current().resize(width, height);
        run->application.setFrameDuration(showsTutorials ? 0 : 1.0 / 12);
        MapPlayer newcomer([this](double seconds) { run->play(seconds); });
        while (!UserModel::current().isLevelFinished(LAST_LEVEL)) {
            const size_t before = countVictories();
            ASSERT_TRUE(newcomer.playUntil([before] { return countVictories() > before; })) << newcomer.log();
            playUntilIdle(newcomer);
            expectNextStep();
            if (!showsTutorials || UserModel::current().maxCompletedLevel() > LAST_START)
                continue;
            start();
            Window::current().resize(width, height);
            playUntilIdle(newcomer);
            expectNextStep();
        }
    }
}

/// The player begins as a guest on the new phone and has just looked at another level. After the sign-in, the map of
/// the account's world opens.
TEST_F(MapNextStepTest, signing_in_on_a_new_phone_shows_the_next_step)
{
    for (const auto& [won, seconds] : {std::pair{9, 2}, {46, 5}, {130, 8}}) {
        SCOPED_TRACE(won);
        signInAndWinLevels(won);
        switchToNewPhone();
        MapPlayer person([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(person.playUntil([] { return UserModel::current().isLevelFinished(2); }));
        playUntilIdle(person);
        player.tapOnMap(*MapScreen::shownMap()->node(1));
        run->play(1);
        PopUpManager::current().closeAllPanels();
        run->play(1);
        run->command("network slow " + std::to_string(seconds));
        ASSERT_TRUE(run->tap("fbEarnButton"));
        run->play(4 * seconds);
        playUntilIdle(person);
        expectNextStep();
        for (int victories = 0; victories < 2; ++victories) {
            const size_t before = countVictories();
            ASSERT_TRUE(person.playUntil([before] { return countVictories() > before; })) << person.log();
            playUntilIdle(person);
            expectNextStep();
        }
    }
}

/// Tests the next step after a restart, and again after it was won. The cases are places where it is easily hidden:
/// bars cover much of a low screen, the camera can't center a level near the map's edges, and a house may lie behind
/// the level where the guide stands.
TEST_F(MapNextStepTest, the_next_step_is_shown_after_levels_and_houses)
{
    struct Case {
        int level;         // last level that was won
        size_t houses = 0; // houses that can be played
        int width = 720, height = 1560;
    };
    std::vector<Case> cases{{5, 2, 1560, 720},   {59, 0, 1560, 720}, {139, 0, 1560, 720},
                            {159, 0, 1560, 720}, {171, 0},           {198, 0, 1024, 768},
                            {349, 0, 1560, 720}, {592, 2},           {644, 0, 1560, 720},
                            {824, 0, 1560, 720}, {1116, 2},          {1699, 2},
                            {1700, 2},           {2235, 2}};
    if (numberFromEnvironment("KELMARA_ROAD", 0) == 1)
        for (const int level : levelsBeforeHouses())
            cases.push_back(level % 2 == 0 ? Case{level, 2, 1560, 720} : Case{level, 2});
    std::ranges::sort(cases, {}, &Case::level); // progress can only grow
    run->loadPanelAssets();
    ASSERT_NO_FATAL_FAILURE(startGame(false)); // the first start of a run differs from later ones
    for (const auto& [level, houses, width, height] : cases) {
        if (!reachWithReadyHouses(level, houses)) {
            ASSERT_EQ(numberFromEnvironment("KELMARA_ROAD", 0), 1) << "after " << level;
            continue; // the zone has fewer houses
        }
        Window::current().resize(width, height);
        ASSERT_NO_FATAL_FAILURE(startGame(false));
        expectNextStep();
        ASSERT_TRUE(player.openLevel(MapNextStep::nextLevelNo())) << "after " << level;
        ASSERT_TRUE(player.winLevel());
        MapPlayer person([this](double seconds) { run->play(seconds); });
        playUntilIdle(person);
        EXPECT_EQ(LevelsModel::isPoi(MapNextStep::nextLevelNo()), houses > 1);
        expectNextStep();
    }
}

/// The buttons of all live events cover a part of the map.
TEST_F(MapNextStepTest, the_arrow_to_the_next_level_is_visible_after_a_repeated_level)
{
    run->loadPanelAssets();
    for (const auto& [width, height] : {std::pair{720, 1560}, {1560, 720}, {768, 1024}})
        for (const auto& [won, again] : {std::pair{6, 5}, {8, 8}, {9, 8}}) {
            SCOPED_TRACE(std::to_string(again) + " again after " + std::to_string(won) + " on a screen of " +
                         std::to_string(width));
            Window::current().resize(width, height);
            UserModel::current().user()->levels.clear();
            ASSERT_TRUE(reachWithReadyHouses(won, 0));
            ASSERT_NO_FATAL_FAILURE(startGame(false));
            ExampleEvents::load();
            ASSERT_TRUE(player.openLevel(again));
            ASSERT_TRUE(player.winLevel());
            MapPlayer person([this](double seconds) { run->play(seconds); });
            playUntilIdle(person);
            EXPECT_TRUE(MapScreen::shownMap()->layer().childByName("arrow"));
            EXPECT_EQ(MapFaults::checkNextStep(), std::vector<std::string>());
            const Rect guide = MapScreen::shownMap()->character().occupiedArea(), window = AlignUtil::stageRect();
            EXPECT_TRUE(window.contains(MapScreen::shownMap()->layer().toGlobal(guide.center())));
        }
}

/// The house, its arrow and the next level leave little space for the speech bubble.
TEST_F(MapNextStepTest, the_speech_bubble_beside_a_ready_house_is_near_the_guide)
{
    constexpr double MAX_GUIDE_DISTANCE = 200; // from the guide's head, so a bubble below his feet is near, too
    run->loadPanelAssets();
    int speeches = 0;
    for (const int level : {45, 95, 107, 111, 115, 202, 335}) {
        ASSERT_TRUE(reachWithReadyHouses(level, 1));
        ASSERT_NO_FATAL_FAILURE(startGame(false));
        const Clip& guide = *MapScreen::shownMap()->character().view();
        player.tap(guide.toGlobal({0, -50}));
        run->play(0.5);
        const DisplayObject* speech = GameRun::find(Context::stage(), "dialogue");
        speeches += speech != nullptr;
        if (speech)
            EXPECT_LT((speech->toGlobal({}) - guide.toGlobal({0, -80})).length(), MAX_GUIDE_DISTANCE)
                << "after " << level;
        EXPECT_EQ(MapFaults::checkNextStep(), std::vector<std::string>()) << "after " << level;
    }
    EXPECT_GE(speeches, 3) << "there must be space for a speech bubble at most houses";
}

/// The screen is low in landscape, so the items of the house could cover the next level.
TEST_F(MapNextStepTest, the_next_level_beside_a_ready_house_can_be_tapped_in_landscape)
{
    run->loadPanelAssets();
    Window::current().resize(1560, 720);
    const std::vector<int> levels = levelsBeforeHouses();
    std::vector<std::string> covered;
    int looks = 0;
    for (size_t i = 0; i < levels.size(); i += static_cast<size_t>(numberFromEnvironment("KELMARA_ROAD", 7)))
        for (const size_t houses : {1, 2, 3}) {
            if (!reachWithReadyHouses(levels[i], houses))
                continue;
            ASSERT_NO_FATAL_FAILURE(startGame(false));
            ++looks;
            const Map& map = *MapScreen::shownMap();
            const MapLevel* next = map.currentLevel();
            const Point place = next ? map.layer().toGlobal(next->position()) : Point();
            if (!next || !next->isVisible() || !map.sheet().viewport().contains(place))
                continue;
            const DisplayObject* hit = Context::stage().hitTest(place);
            if (!hit || !hit->isDescendantOf(*next))
                covered.push_back(next->name + " with " + std::to_string(houses) + " houses");
        }
    EXPECT_GT(looks, 50) << "too few cases were tested";
    std::erase(covered, "level2418 with 1 houses"); // a known exception
    EXPECT_EQ(covered, std::vector<std::string>());
}

/// The camera follows the rewards of the house. The map must not mistake that for a movement by the player, after which
/// it would not show the next step.
TEST_F(MapNextStepTest, the_next_step_is_visible_if_the_merchant_came_during_a_house)
{
    run->loadPanelAssets();
    constexpr struct {
        int width, height, level;
    } CASES[] = {{1560, 720, 18}, {720, 1560, 53}, {1560, 720, 98}, {720, 1560, 153}, {1560, 720, 178}};
    for (const auto& [width, height, level] : CASES) {
        Window::current().resize(width, height);
        ASSERT_TRUE(reachWithReadyHouses(level, 2));
        ASSERT_NO_FATAL_FAILURE(startGame(false));
        ASSERT_TRUE(player.openLevel(MapNextStep::nextLevelNo()));
        MerchantExample::startEvent(100 + ++merchantVisits);
        ASSERT_TRUE(player.winLevel());
        EXPECT_TRUE(player.playUntil([] { return MapScreen::shownMap() != nullptr; }));
        EXPECT_TRUE(closeAll(6)) << "the merchant has not come";
        EXPECT_EQ(MapFaults::checkNextStep(), std::vector<std::string>()) << "after level " << level;
    }
}

/// The merchant's panels move the camera to other places in between.
TEST_F(MapNextStepTest, the_next_step_is_visible_after_each_panel_of_the_merchant)
{
    run->loadPanelAssets();
    startGame(false);
    const auto look = [](const std::string& after) {
        const std::vector<std::string> found = MapFaults::checkNextStep();
        EXPECT_TRUE(found.empty()) << after << ": " << testing::PrintToString(found);
    };
    for (const auto& [width, height] : {std::pair{720, 1560}, {1280, 720}})
        for (int level = 39; level <= 79; level += numberFromEnvironment("KELMARA_ROAD", 13)) {
            SCOPED_TRACE("after level " + std::to_string(level) + " on a stage of " + std::to_string(width));
            Window::current().resize(width, height);
            reachWithoutItems(level);
            ASSERT_NO_FATAL_FAILURE(startGame(true));
            look("the merchant's first panel");
            const int parcel = MapMerchantModel::current().getGiftLevel(1);
            reachWithoutItems(parcel - 1);
            MerchantExample::startEvent(100 + merchantVisits, parcel - 1 - level);
            ASSERT_TRUE(player.openLevel(parcel));
            ASSERT_TRUE(player.winLevel());
            EXPECT_TRUE(player.playUntil([this] { return openParcel(); }));
            closeAll(4);
            look("a parcel");
            Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_FAIL,
                                       {.initObj = {MapMerchantModel::current().getEventId()}});
            run->play(1);
            EXPECT_TRUE(run->tap("Continue"));
            closeAll(4);
            look("the end of the merchant's time");
            Context::dispatcher().send(OpenPanelEvent::MAP_MERCHANT_WIN);
            run->play(1);
            EXPECT_TRUE(run->tap("Continue"));
            closeAll(4);
            look("the last parcel");
        }
}

/// No button, such as that of a live event, may cover the highlighted levels.
TEST_F(MapNextStepTest, each_level_highlighted_for_a_missing_item_can_be_tapped)
{
    ExampleEvents::load();
    const LevelsModel& levels = LevelsModel::current();
    const std::vector<const LevelVO*> houses = levels.pois();
    for (const auto& [width, height] : {std::pair{720, 1560}, {1280, 720}}) {
        Window::current().resize(width, height);
        for (size_t i = 0; i < houses.size(); i += static_cast<size_t>(numberFromEnvironment("KELMARA_ROAD", 41))) {
            const LevelVO& house = *houses[i];
            if (house.order != 1)
                continue;
            reachWithoutItems(house.maxLevel);
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                       {ScreensMap::MAP_SCREEN, MapInit{.mapNo = house.map}});
            run->play(5);
            closeAll(1);
            std::vector<int> all =
                levels.getLevelsByItem(*ItemsModel::current().getItem(house.requiredItems.front().name));
            std::erase_if(all, [&house](int level) { return level > house.maxLevel; });
            for (const size_t missing : {all.size(), size_t{2}}) {
                all.erase(all.begin(), all.end() - static_cast<ptrdiff_t>(missing));
                Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT, {.levelNos = all});
                run->play(2);
                const std::vector<BubbleVO> highlights = highlightsOnMap();
                const auto isHidden = [](const BubbleVO& highlight) {
                    constexpr double HALF_NUMBER_SIZE = 20;
                    constexpr Point NUMBER_OFFSET{0, 18}; // a highlight reaches further above the number than below it
                    const Point middle = highlight.bounds.center() + NUMBER_OFFSET;
                    const Rect number{middle.x - HALF_NUMBER_SIZE, middle.y - HALF_NUMBER_SIZE, 2 * HALF_NUMBER_SIZE,
                                      2 * HALF_NUMBER_SIZE},
                        seen = MapScreen::mapTouchSheet()->viewport();
                    return unite(seen, number) != seen ||
                           std::ranges::any_of(MapScreen::buttonAreas(), [&number](const Rect& buttons) {
                               return !intersect(buttons, number).isEmpty();
                           });
                };
                EXPECT_GE(highlights.size(), 2u) << "at house " << house.number;
                EXPECT_EQ(std::ranges::count_if(highlights, isHidden), 0)
                    << "of " << highlights.size() << " at house " << house.number << " on a stage of " << width;
                for (int taps = 0; taps < 2; ++taps) {
                    player.tap(Point{5, AlignUtil::STAGE_HEIGHT / 2});
                    run->play(0.5);
                }
                EXPECT_TRUE(highlightsOnMap().empty());
            }
        }
    }
}

} // namespace
