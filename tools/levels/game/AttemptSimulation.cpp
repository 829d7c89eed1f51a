#include "AttemptSimulation.h"

#include "../LevelFile.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "controller/AutoPopController.h"
#include "controller/SetupMap.h"
#include "events/TutorialEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "text/Fonts.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/game/Board.h"
#include "view/screens/GameScreen.h"

#include <algorithm>
#include <cstdio>
#include <set>
#include <unistd.h>

namespace {

constexpr int CHESTS_PER_LEVEL = 3, FIRST_LEVELS_COUNT = 10, MAX_MOVES_PER_ATTEMPT = 1000;
constexpr double MIN_PAIR_SECONDS = 2, MAX_PAIR_SECONDS = 8; // seconds that the player needs for a pair

/// Returns the button with this name, or null if it is missing or hidden.
DisplayObject* findButton(Container& panel, std::string_view name)
{
    DisplayObject* button = panel.childByName(name);
    return button && button->isVisible() ? button : nullptr;
}

} // namespace

AttemptSimulation::AttemptSimulation(const std::string& content)
    : _folder(std::filesystem::temp_directory_path() / ("kelmara-attempts-" + std::to_string(getpid()))),
      _server({.contentFolder = content}),
      _application({.width = 540,
                    .height = 960,
                    .isClockHeld = true,
                    .decodesPicturesOnDemand = true,
                    .packagedFolder = content,
                    .writableFolder = _folder.string(),
                    .launchParameters = {{"server", _server.address()}}})
{
    Fonts::current().load(content + "/assets/fonts/fonts.json");
    _player.play(6);
    SetupMap::FIRST_RUN = false;
}

AttemptSimulation::~AttemptSimulation()
{
    std::filesystem::remove_all(_folder);
}

void AttemptSimulation::Results::add(const Results& other)
{
    attempts += other.attempts;
    lostByTime += other.lostByTime;
    lostByMoves += other.lostByMoves;
    maxLossesInRow = std::max(maxLossesInRow, other.maxLossesInRow);
}

void AttemptSimulation::Results::add(const std::string& ending)
{
    ++attempts;
    lostByTime += ending == GameModel::END_TIMEOUT;
    lostByMoves += ending != GameModel::END_TIMEOUT && ending != GameModel::END_SUCCESS;
    lossesInRow = ending == GameModel::END_SUCCESS ? 0 : lossesInRow + 1;
    maxLossesInRow = std::max(maxLossesInRow, lossesInRow);
}

void AttemptSimulation::Results::print(const std::string& what) const
{
    std::printf("%8d %7.0f%% %8d %8d %8d  %s\n", attempts, attempts == 0 ? 0 : 100.0 * lostAttempts() / attempts,
                lostByTime, lostByMoves, maxLossesInRow, what.c_str());
    std::fflush(stdout);
}

bool AttemptSimulation::play(const std::function<bool(const LevelVO&)>& isWanted)
{
    std::puts("attempts    lost  by time by moves  in a row");
    std::map<std::string, Results> sums;
    // stored before playing, because the list of levels is replaced when the player signs in
    std::set<LevelToPlay> places;
    for (const auto& [number, level] : LevelsModel::current().levels())
        if (isWanted(level) && level.order <= 1)
            places.insert(level.mode == LevelVO::POI_LEVEL ? LevelToPlay{level.maxLevel, number}
                                                           : LevelToPlay{number - 1, number});
    std::string mistakes;
    for (const auto& [before, number] : places) {
        if (UserModel::current().maxCompletedLevel() < before)
            Progress::winLevelsUpTo(before);
        const LevelFile drawing(number);
        const bool isHouse = LevelsModel::current().getMode(number) == LevelVO::POI_LEVEL;
        const Results tally = isHouse ? playHouse(number) : playLevel(number);
        const std::string kind = isHouse ? "house" : drawing.difficulty;
        tally.print(std::to_string(number) + " " + drawing.name + ", " + kind);
        if (tally.lostByTime > MAX_ATTEMPTS_LOST_BY_TIME)
            mistakes += drawing.path + ": " + std::to_string(tally.lostByTime) + " of " +
                        std::to_string(tally.attempts) +
                        (isHouse ? " first attempts run out of time; set a longer time by a line \"time\"\n"
                                 : " attempts run out of time; increase it in content/tables/time.json\n");
        sums[number <= FIRST_LEVELS_COUNT ? "of the first ten levels" : "of " + kind + (isHouse ? "s" : " levels")].add(
            tally);
        sums["in all"].add(tally);
    }
    for (const auto& [what, tally] : sums)
        tally.print(what);
    std::fputs(mistakes.c_str(), stdout);
    return mistakes.empty();
}

AttemptSimulation::Results AttemptSimulation::playLevel(int level)
{
    Results tally;
    while (ItemsModel::current().collectedAmountForLevel(level) < CHESTS_PER_LEVEL &&
           tally.lossesInRow < MAX_LOSSES_IN_ROW)
        tally.add(playAttempt(level));
    return tally;
}

/// Plays the house several times, each time as if it was the first attempt.
AttemptSimulation::Results AttemptSimulation::playHouse(int house)
{
    addEarlierHouseTimes(house);
    Results tally;
    for (int i = 0; i < ATTEMPTS_PER_HOUSE; ++i) {
        UserModel::current().user()->levels.erase(house);
        tally.add(playAttempt(house));
    }
    return tally;
}

/// Adds an average time for earlier houses that the player has not played here, because the time limit of a house
/// depends on how long the player has needed for the earlier ones.
void AttemptSimulation::addEarlierHouseTimes(int before)
{
    std::map<int, int> tiles; // number of tiles on all boards of each house
    for (const LevelVO* board : LevelsModel::current().pois())
        tiles[board->level] += board->totalTiles();
    for (const LevelVO* board : LevelsModel::current().pois())
        if (board->number < before && board->order == 1)
            if (int& time = UserModel::current().user()->attempt(board->number, 0).timeToFinish; time == 0)
                time = static_cast<int>(tiles[board->level] / 2 * (MIN_PAIR_SECONDS + MAX_PAIR_SECONDS) / 2);
}

std::string AttemptSimulation::playAttempt(int level)
{
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL); // a tutorial of the map could still be open
    if (!_player.openLevel(level))
        return "not started";
    const int before = GameModel::current().gameSessionsCounter;
    for (int moves = 0; !isLevelOver(); ++moves) {
        if (moves == MAX_MOVES_PER_ATTEMPT) {
            const Panel* panel = PopUpManager::current().getPanel<Panel>();
            std::fprintf(stderr, "Level %d does not end. Open panel: %s\n", level,
                         panel ? panel->name.c_str() : "none");
            std::exit(1);
        }
        if (!answerOffer())
            takeTiles();
        _player.play(GameModel::current().playing ? MathUtil::randomNumber(MIN_PAIR_SECONDS, MAX_PAIR_SECONDS) : 1);
    }
    const auto end = AutoPopController::current().gameEndData();
    _player.play(5); // until the map has added the rewards
    return end && GameModel::current().gameSessionsCounter >= before ? end->ending : "";
}

bool AttemptSimulation::isLevelOver()
{
    return ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN;
}

void AttemptSimulation::takeTiles()
{
    if (const TutorialPanel* hint = MapPlayer::shownTutorial())
        return MapPlayer::followTutorial(*hint, _player);
    Board* board = LevelPlayer::board();
    if (!board || !GameModel::current().playing || !LevelPlayer::gameScreen().playground().isTouchable())
        return;
    TileGrid grid = board->boardUtils().grid();
    const TileGrid::Tiles free = grid.getSelectableTiles();
    if (const auto alone = std::ranges::find_if(free, &ITile::isSingleTapTile); alone != free.end())
        _player.tap(static_cast<const Tile&>(**alone));
    else if (const auto pair = _strategy.findNextPair(grid))
        for (const ITile* tile : *pair)
            _player.tap(static_cast<const Tile&>(*tile));
}

/// Accepts a free shuffle and declines everything else. The player's own boosters are not used, since the results
/// should show how hard the boards are.
bool AttemptSimulation::answerOffer()
{
    Panel* offer = PopUpManager::current().getTopPanel<Panel>();
    if (!offer)
        return false;
    const bool ownsShuffles = HelpersModel::current().getAmount(HelpersModel::SHUFFLE) > 0;
    DisplayObject *use = findButton(*offer, "useButton"), *close = findButton(*offer, "closeButton");
    if (DisplayObject* leave = findButton(*offer, "exitButton"))
        close = leave;
    if (DisplayObject* button = use && (!ownsShuffles || !close) ? use : close)
        _player.tap(*button);
    else
        offer->close(); // a late panel from the map, such as a full treasure
    return true;
}
