// New players who play well, but do not know one of the rules. A tutorial has to explain the rule before they are
// stuck.
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "events/BoardEvent.h"
#include "model/GameModel.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "time/Random.h"
#include "utils/ArrayUtil.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/game/Board.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"

#include <set>

namespace {

/// What the player does not know.
enum class UnknownRule {
    GROUPS,     // different plants match each other, and so do different seasons
    FREE_SIDES, // a tile needs a free side
    SHUFFLES,   // boards can be shuffled
    PAIRS       // where the free pairs are
};
struct NewPlayer {
    const char* name;
    UnknownRule unknown;
    double maxIdleSeconds; // seconds without a possible action, after which the player is stuck
    std::vector<std::string> tutorials;
};
const NewPlayer NEW_PLAYERS[] = {
    {"takes_only_equal_tiles",
     UnknownRule::GROUPS,
     7,
     {"meet_flowers", "meet_seasons"}}, // the tutorials must come within 7 seconds, before a pair glows as a hint
    {"taps_blocked_tiles", UnknownRule::FREE_SIDES, 20, {"bad_tiles_click1"}},
    {"runs_out_of_pairs", UnknownRule::SHUFFLES, 20, {"level3_1_helper", "level3_2_helper"}},
    {"sees_no_pair", UnknownRule::PAIRS, 20, {"level2_1_helper"}}}; // about the magnifying glass

/// KELMARA_SEED=7 plays with other random numbers.
struct UnknownRulesTest : GameTest, testing::WithParamInterface<NewPlayer> {
    static constexpr int LAST_LEVEL = 7; // the magnifying glass is unlocked here
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::set<std::string> seenTutorials;
    double idleSeconds = 0; // seconds without a possible action
    int refusedTaps = 0;    // taps on blocked tiles up to the end of the latest tutorial
    int level = 0;

    UnknownRulesTest() { showsTutorials = true; }
    void SetUp() override
    {
        GameTest::SetUp();
        Random::current().seed(static_cast<uint64_t>(numberFromEnvironment("KELMARA_SEED", 1)));
        player.onStep = [this](double seconds) { idleSeconds += seconds; };
    }

    bool doesNotKnow(UnknownRule rule, const char* lesson) const
    {
        return GetParam().unknown == rule && !seenTutorials.contains(lesson);
    }
    /// Follows the open tutorial. False if none is open, or if the player can go on playing below it.
    bool followTutorial()
    {
        const Weak<const TutorialPanel> panel = MapPlayer::shownTutorial();
        if (!panel)
            return false;
        const auto step = panel->initObj.as<TutorialInit>().step;
        seenTutorials.insert(step.id);
        if (step.invisibleBubble || step.id == "bad_tiles_click2")
            return false;
        player.play(1.2);
        if (panel && TutorialsModel::isTutorialDisplayed(step.id))
            MapPlayer::followTutorial(*panel.get(), player);
        return true;
    }
    bool acceptOffer()
    {
        if (!PopUpManager::current().getPanel<BuyHelperAlert>())
            return false;
        EXPECT_TRUE(seenTutorials.contains("level3_1_helper")) << "the offer to shuffle comes before its tutorial";
        player.play(1.2);
        return MapPlayer::shownTutorial() || run->tap("useButton") || run->tap("helperButton");
    }

    TileGrid::Tiles consideredTiles() const
    {
        const BoardUtils& utils = LevelPlayer::board()->boardUtils();
        TileGrid::Tiles tiles = doesNotKnow(UnknownRule::FREE_SIDES, "bad_tiles_click1")
                                    ? utils.getAllVisibleTilesByArray()
                                    : utils.grid().getSelectableTiles();
        if (GetParam().unknown == UnknownRule::PAIRS)
            std::erase_if(tiles, [](const ITile* tile) { return !static_cast<const Tile*>(tile)->isHinted(); });
        return ArrayUtil::shuffle(std::move(tiles));
    }
    bool isPair(const ITile& one, const ITile& other) const
    {
        const bool isPlant = TileSymbols::isSpecialType(one.symbol()) == TileSymbols::TYPE_PLANTS;
        return &one != &other && one.matches(other) &&
               (one.symbol() == other.symbol() ||
                !doesNotKnow(UnknownRule::GROUPS, isPlant ? "meet_flowers" : "meet_seasons"));
    }
    bool takePair()
    {
        const TileGrid::Tiles tiles = consideredTiles();
        for (const ITile* one : tiles)
            for (const ITile* other : tiles)
                if (isPair(*one, *other)) {
                    player.tap(static_cast<const Tile&>(*one));
                    player.tap(static_cast<const Tile&>(*other));
                    return true;
                }
        return false;
    }
    void removeMatchesOnce()
    {
        if (!doesNotKnow(UnknownRule::SHUFFLES, "level3_1_helper") || level < 2 ||
            BoardUtils::current().removedTiles < 4)
            return;
        LevelPlayer::leaveNoFreePair();
        Context::dispatcher().send(BoardEvent::BOARD_STABLE);
        player.play(2);
    }
    static bool canPlay()
    {
        return LevelPlayer::board() && GameModel::current().playing &&
               LevelPlayer::gameScreen().playground().isTouchable() && !BoardUtils::current().isFinished() &&
               PopUpManager::current().panelsNo() == 0;
    }

    void playLevel()
    {
        constexpr int MAX_REFUSED_TAPS = 3, MAX_STEPS = 1000;
        idleSeconds = refusedTaps = 0;
        for (int steps = 0; GameRun::screenName() == ScreensMap::GAME_SCREEN; ++steps) {
            ASSERT_LT(steps, MAX_STEPS) << "level " << level << " never ends";
            if (canPlay())
                removeMatchesOnce();
            if (followTutorial() || acceptOffer() || !canPlay() || takePair())
                idleSeconds = 0;
            player.play(0.5);
            ASSERT_LT(idleSeconds, GetParam().maxIdleSeconds) << "the player is stuck in level " << level;
            const int taps = GameModel::current().unselectable_clicks;
            if (MapPlayer::shownTutorial())
                refusedTaps = taps;
            if (doesNotKnow(UnknownRule::FREE_SIDES, "bad_tiles_click1"))
                ASSERT_LE(taps - refusedTaps, MAX_REFUSED_TAPS) << "no tutorial explains why the taps fail";
        }
    }
};

TEST_P(UnknownRulesTest, the_rule_is_taught_in_time)
{
    for (level = 1; level < LAST_LEVEL && !HasFatalFailure(); ++level) {
        ASSERT_TRUE(player.openLevel(level));
        SetupMap::FIRST_RUN = false;
        playLevel();
        EXPECT_TRUE(UserModel::current().isLevelFinished(level)) << level;
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL); // a tutorial about the map may be open
    }
    ASSERT_TRUE(player.openLevel(LAST_LEVEL));
    player.playUntil([this] { return followTutorial() && seenTutorials.contains("level2_1_helper"); });
    for (const std::string& lesson : GetParam().tutorials)
        EXPECT_TRUE(seenTutorials.contains(lesson)) << lesson;
}

INSTANTIATE_TEST_SUITE_P(Newcomers, UnknownRulesTest, testing::ValuesIn(NEW_PLAYERS),
                         [](const testing::TestParamInfo<NewPlayer>& newcomer) { return newcomer.param.name; });

} // namespace
