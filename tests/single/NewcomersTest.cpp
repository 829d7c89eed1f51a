// People who play sensibly but don't know one rule. Each is taught it before he is stuck.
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

// The rule a newcomer lacks, which bends one step of his play. GROUPS narrows isPair, FREE_SIDES
// adds blocked tiles to seenTiles, PAIRS leaves only hinted tiles there, and SHUFFLES makes
// endPairsOnce rob the board of its pairs.
enum class Unknown {
    GROUPS,     // that different plants match each other, and different seasons
    FREE_SIDES, // that a tile needs one
    SHUFFLES,   // that there are any
    PAIRS       // he doesn't see them
};
struct Newcomer {
    const char* name;
    Unknown unknown;
    double patience; // seconds without anything to do
    // Ids of tutorial steps that must all be in `taught` at the end, whichever level showed them.
    std::vector<std::string> lessons;
};
const Newcomer NEWCOMERS[] = {
    {"who_takes_only_equal_tiles", Unknown::GROUPS, 7, {"meet_flowers", "meet_seasons"}}, // before a pair lights up
    {"who_taps_blocked_tiles", Unknown::FREE_SIDES, 20, {"bad_tiles_click1"}},
    {"who_runs_out_of_pairs", Unknown::SHUFFLES, 20, {"level3_1_helper", "level3_2_helper"}},
    {"who_sees_no_pair", Unknown::PAIRS, 20, {"level2_1_helper"}}}; // the magnifier's

/// KELMARA_SEED=7 makes it another evening.
struct NewcomersTest : GameTest, testing::WithParamInterface<Newcomer> {
    static constexpr int LAST_LEVEL = 7; // from here on he has a magnifier
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::set<std::string> taught;
    // Grows by whatever time the player lets pass, and playLevel sets it back whenever something
    // was done or nothing could be.
    double idle = 0; // seconds
    int refused = 0; // taps on blocked tiles, before the latest lesson ended
    int level = 0;

    NewcomersTest() { isTaught = true; }
    void SetUp() override
    {
        GameTest::SetUp();
        Random::current().seed(static_cast<uint64_t>(setting("KELMARA_SEED", 1)));
        player.onMoment = [this](double seconds) { idle += seconds; };
    }

    // Ignorance ends with one lesson and not with the whole list, so a player who has met the
    // flowers may still not match different seasons.
    bool isIgnorant(Unknown rule, const char* lesson) const
    {
        return GetParam().unknown == rule && !taught.contains(lesson);
    }
    /// He plays on below a sentence that leaves all tiles to him.
    bool followLesson()
    {
        // The pointer is weak because the panel can close while he reads. The step is copied below
        // for the same reason.
        const Weak<const TutorialPanel> panel = MapPlayer::hint();
        if (!panel)
            return false;
        const auto step = panel->initObj.as<TutorialInit>().step;
        // Noted before the early return, so a step without a visible bubble counts as taught too.
        // Returning false then lets playLevel go on to the tiles.
        taught.insert(step.id);
        if (step.invisibleBubble || step.id == "bad_tiles_click2")
            return false;
        player.play(1.2);
        // After the 1.2 seconds the panel may be gone or show another step, and he must not obey a
        // sentence he has not read.
        if (panel && TutorialsModel::isTutorialDisplayed(step.id))
            MapPlayer::obey(*panel.get(), player);
        return true;
    }
    bool takeOffer()
    {
        if (!PopUpManager::current().getPanel<BuyHelperAlert>())
            return false;
        EXPECT_TRUE(taught.contains("level3_1_helper")) << "he is asked before he was told";
        player.play(1.2);
        return MapPlayer::hint() || run->tap("useButton") || run->tap("helperButton");
    }

    TileGrid::Tiles seenTiles() const
    {
        const BoardUtils& utils = LevelPlayer::board()->boardUtils();
        TileGrid::Tiles tiles = isIgnorant(Unknown::FREE_SIDES, "bad_tiles_click1") ? utils.getAllVisibleTilesByArray()
                                                                                    : utils.grid().getSelectableTiles();
        // This filter does not end with a lesson: he acts only on tiles that the game itself has
        // lit up.
        if (GetParam().unknown == Unknown::PAIRS)
            std::erase_if(tiles, [](const ITile* tile) { return !static_cast<const Tile*>(tile)->isHinted(); });
        return ArrayUtil::shuffle(std::move(tiles));
    }
    // Equal symbols are a pair for everyone. Different ones that match, such as two kinds of
    // flowers, count only after the lesson for their group. The addresses are compared because
    // takePair runs both loops over the same list.
    bool isPair(const ITile& one, const ITile& other) const
    {
        const bool isPlant = TileSymbols::isSpecialType(one.symbol()) == TileSymbols::TYPE_PLANTS;
        return &one != &other && one.matches(other) &&
               (one.symbol() == other.symbol() ||
                !isIgnorant(Unknown::GROUPS, isPlant ? "meet_flowers" : "meet_seasons"));
    }
    // Returns true once two tiles are tapped, even if the game refuses them. A player who taps
    // blocked tiles is therefore never idle, and playLevel has to count his refused taps instead.
    bool takePair()
    {
        const TileGrid::Tiles tiles = seenTiles();
        for (const ITile* one : tiles)
            for (const ITile* other : tiles)
                if (isPair(*one, *other)) {
                    player.tap(static_cast<const Tile&>(*one));
                    player.tap(static_cast<const Tile&>(*other));
                    return true;
                }
        return false;
    }
    void endPairsOnce()
    {
        // From level 2 on, and after four tiles are gone, he is left without pairs. Until the
        // lesson comes this may happen at each step; afterwards it does nothing.
        if (!isIgnorant(Unknown::SHUFFLES, "level3_1_helper") || level < 2 || BoardUtils::current().removedTiles < 4)
            return;
        LevelPlayer::endPairs();
        Context::dispatcher().send(BoardEvent::BOARD_STABLE);
        player.play(2);
    }
    static bool canPlay()
    {
        return LevelPlayer::board() && GameModel::current().playing &&
               LevelPlayer::screen().playground().isTouchable() && !BoardUtils::current().isOver() &&
               PopUpManager::current().panelsNo() == 0;
    }

    void playLevel()
    {
        constexpr int MOST_REFUSED = 3, MOST_STEPS = 1000;
        idle = refused = 0;
        for (int steps = 0; GameRun::screen() == ScreensMap::GAME_SCREEN; ++steps) {
            ASSERT_LT(steps, MOST_STEPS) << "level " << level << " never ends";
            if (canPlay())
                endPairsOnce();
            // The order matters: a lesson or an offer comes before the tiles, and the first that
            // succeeds ends the chain. Time counts as idle only if the board takes taps and he
            // finds no pair, so animations and alerts don't use up his patience.
            if (followLesson() || takeOffer() || !canPlay() || takePair())
                idle = 0;
            player.play(0.5);
            ASSERT_LT(idle, GetParam().patience) << "he is stuck in level " << level;
            const int taps = GameModel::current().unselectable_clicks;
            // While a hint is up the baseline follows the count. Only later taps are compared, and
            // a fourth refused one without a new hint fails.
            if (MapPlayer::hint())
                refused = taps;
            if (isIgnorant(Unknown::FREE_SIDES, "bad_tiles_click1"))
                ASSERT_LE(taps - refused, MOST_REFUSED) << "nobody tells him why";
        }
    }
};

TEST_P(NewcomersTest, is_taught_in_time)
{
    // A failed ASSERT in playLevel leaves only that method, so the loop has to ask for it. The
    // loop variable is the member that endPairsOnce reads.
    for (level = 1; level < LAST_LEVEL && !HasFatalFailure(); ++level) {
        ASSERT_TRUE(player.openLevel(level));
        SetupMap::FIRST_RUN = false;
        playLevel();
        EXPECT_TRUE(UserModel::current().isLevelFinished(level)) << level;
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL); // it speaks of the map
    }
    ASSERT_TRUE(player.openLevel(LAST_LEVEL));
    // The last level is not played to its end. The condition itself reads and obeys the lessons,
    // and it stops at a followed one once the magnifier's is known.
    player.playUntil([this] { return followLesson() && taught.contains("level2_1_helper"); });
    for (const std::string& lesson : GetParam().lessons)
        EXPECT_TRUE(taught.contains(lesson)) << lesson;
}

// The names become parts of test names, so they must be unique and consist of letters, digits and
// underscores.
INSTANTIATE_TEST_SUITE_P(Newcomers, NewcomersTest, testing::ValuesIn(NEWCOMERS),
                         [](const testing::TestParamInfo<Newcomer>& newcomer) { return newcomer.param.name; });

} // namespace
