// Whoever starts the game sees where it goes on. KELMARA_ROAD=1 does so at each house of the road.
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "Progress.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "view/map/Map.h"
#include "view/map/MapGuide.h"
#include "view/map/MapLevel.h"
#include "view/map/MapLevelPoi.h"
#include "view/map/MapNextStep.h"
#include "view/panels/merchant/MerchantExample.h"
#include "view/screens/MapScreen.h"

namespace {

// Builds many states of progress, starts the game in each and collects what hides or misdirects
// the player's next step. A round runs in a fixed order: reach() writes the progress, startGame()
// passes through the start screen and opens the map, and faults() looks at that map and taps on
// it. closeAll() serves both of the latter, since panels that open by themselves would stand
// between the taps and the map. Progress lives in the global models, so each round overwrites what
// the round before left there.
struct WayOnTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    int merchants = 0;

    /// The player has won the level and brought all that so many houses of its zone need, but did not play them. False
    /// when there are not so many yet.
    static bool reach(int level, size_t readyHouses)
    {
        // The progress must be set first, because checkPoiReady() is asked about the houses right
        // after it.
        Progress::reach(level);
        std::vector<int> houses;
        for (const LevelVO* house :
             LevelsModel::current().getLevelsByZone(LevelsModel::current().getZone(level), LevelVO::POI))
            if (house->order == 1 && GameModel::checkPoiReady(house->number))
                houses.push_back(house->number);
        auto& records = UserModel::current().user()->levels;
        // The last houses of the list stay open and the others count as won. With 5 ready houses
        // and readyHouses = 2, indices 0 to 2 get a record and 3 and 4 lose theirs. When there are
        // too few houses, all of them stay open and the result is false.
        for (size_t i = 0; i < houses.size(); ++i)
            if (i + readyHouses < houses.size())
                records[houses[i]] = {.highScore = 5'000, .stars = 3, .wins = 1, .isPlayed = true};
            else
                records.erase(houses[i]);
        return houses.size() >= readyHouses;
    }
    static bool hasRoomForMerchant()
    {
        constexpr int LEVELS = 20;
        // The comparison is strict: with 100 released levels, 79 completed ones leave room (99 <
        // 100) but 80 do not.
        return UserModel::current().maxCompletedLevel() + LEVELS < UserModel::releasedLevels();
    }
    /// From the first screen on, as if the device had kept nothing of the map.
    void startGame(bool isMerchantComing)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::START_SCREEN});
        run->play(3);
        // The map's memory is emptied while the start screen is shown, before the new map is asked
        // for.
        Map::memory.change() = {};
        if (isMerchantComing)
            MerchantExample::arrive(100 + ++merchants);
        else
            LiveOpsModel::current().loadData(Value::record({{"liveOps", Value::list()}}));
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        ASSERT_TRUE(player.playUntil([] { return MapScreen::shownMap() != nullptr; }));
        // This fails in both directions: when an expected merchant stays away and when one comes
        // uninvited.
        EXPECT_EQ(closeAll(4), isMerchantComing);
    }
    /// Whatever opens by itself, until there was none so long. True when the merchant has come.
    bool closeAll(double seconds)
    {
        constexpr double STEP = 0.5;
        bool hasMerchantCome = false;
        for (double quiet = 0; quiet < seconds; quiet += STEP) {
            run->play(STEP);
            if (PopUpManager::current().panelsNo() == 0)
                continue;
            // The loop still adds STEP after this reset. closeAll(2) therefore ends after 4 quiet
            // steps if nothing opens, but after 3 more steps once a panel was closed.
            quiet = 0;
            if (PopUpManager::current().getPanel(OpenPanelEvent::MAP_MERCHANT_PANEL.name))
                hasMerchantCome = run->tap("Continue") || hasMerchantCome;
            else
                PopUpManager::current().closeAllPanels();
        }
        return hasMerchantCome;
    }
    /// What keeps the player from going on by a tap on it.
    std::vector<std::string> faults()
    {
        const Map& map = *MapScreen::shownMap();
        // The target is fixed before the first tap, and every later comparison uses this number.
        const int next = MapNextStep::wayOn();
        const IMapControl* place = map.node(next);
        if (!place || !place->isVisible())
            return {"there is no " + std::to_string(next)};
        std::vector<std::string> found = MapFaults::ofNextStep();
        if (map.guide().nextStep() != next)
            found.push_back("the arrow is at " + std::to_string(map.guide().nextStep()));
        const DisplayObject* arrow = map.layer().childByName("arrow");
        // A level may do without an arrow, but for a house its absence is a fault.
        if (!arrow && place->isPoi())
            found.emplace_back("nothing points at the house");
        for (const char* part : {"arrow", "middle"}) {
            // The arrow is looked up again in each round, as the tap before and the time since may
            // have changed the layer. Without an arrow only the middle of the place is tapped.
            arrow = map.layer().childByName("arrow");
            if (!arrow && part == std::string("arrow"))
                continue;
            // Both numbers are cleared so that a value read below can only come from this tap. A
            // tap without effect is reported as opening 0.
            Map::memory.change().levelNo = Map::memory.change().poiNo = 0;
            player.tap(part == std::string("arrow") ? arrow->bounds(Context::stage()).center()
                                                    : map.layer().toGlobal(place->pos()));
            run->play(0.6);
            if (const int opened = place->isPoi() ? Map::memory->poiNo : Map::memory->levelNo; opened != next)
                found.push_back("a tap on its " + std::string(part) + " opens " + std::to_string(opened));
            // The opened panel must be gone before the next tap and before the second check of the
            // map.
            closeAll(2);
        }
        for (const std::string& fault : MapFaults::ofNextStep()) // the guide stands there now
            found.push_back("after a look " + fault);
        return found;
    }
};

// Each chosen house is tried with and without the merchant and with 0 to 3 ready houses, which
// makes at most 8 starts per house.
TEST_F(WayOnTest, every_start_shows_where_it_goes_on)
{
    std::vector<int> levels; // that bring the last item for a house
    for (const LevelVO* house : LevelsModel::current().pois())
        if (house->order == 1)
            levels.push_back(house->maxLevel);
    run->loadPanels();
    int starts = 0, bad = 0;
    // The setting is the step through the list: 23 takes entries 0, 23, 46 and so on. It must be
    // above zero, or the loop would not advance.
    for (size_t i = 0; i < levels.size(); i += static_cast<size_t>(setting("KELMARA_ROAD", 23)))
        for (const bool isMerchantComing : {false, true})
            for (size_t houses = 0; houses <= 3; ++houses) {
                // reach() has to run first, because hasRoomForMerchant() reads the progress that
                // it sets.
                if (!reach(levels[i], houses) || (isMerchantComing && !hasRoomForMerchant()))
                    continue;
                ASSERT_NO_FATAL_FAILURE(startGame(isMerchantComing));
                const std::vector<std::string> found = faults();
                // A fault does not end the test, so one run reports all bad starts.
                EXPECT_TRUE(found.empty())
                    << "after level " << levels[i] << ", " << houses << " houses ready"
                    << (isMerchantComing ? ", the merchant comes" : "") << ": " << testing::PrintToString(found);
                ++starts;
                bad += !found.empty();
            }
    // Skipped combinations leave no other trace, so this catches a run in which nearly everything
    // was skipped.
    EXPECT_GT(starts, 30) << "or else it is no test";
    RecordProperty("starts", starts);
    if (bad > 0)
        std::cout << bad << " of " << starts << " starts\n";
}

} // namespace
