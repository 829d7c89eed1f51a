#include "Attempts.h"

#include "../Drawing.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "controller/AutoPopController.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "controller/SetupMap.h"
#include "events/TutorialEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "text/Fonts.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/game/Board.h"
#include "view/screens/GameScreen.h"

#include <algorithm>
#include <cstdio>
#include <unistd.h>

namespace {

constexpr int CHESTS = 3, EARLY = 10, MOST_MOVES = 1000;
constexpr double QUICKEST = 2, SLOWEST = 8; // seconds that a pair takes

/// A button by its name, if it can be seen.
DisplayObject* buttonOf(Container& panel, std::string_view name)
{
    DisplayObject* button = panel.childByName(name);
    return button && button->isVisible() ? button : nullptr;
}

} // namespace

Attempts::Attempts(const std::string& content)
    : _folder(std::filesystem::temp_directory_path() / ("kelmara-attempts-" + std::to_string(getpid()))),
      _server({.content = content}),
      _application({.width = 540,
                    .height = 960,
                    .isHeld = true,
                    .decodesLate = true,
                    .packagedFolder = content,
                    .privateFolder = _folder.string(),
                    .launchParameters = {{"server", _server.address()}}})
{
    Fonts::current().load(content + "/assets/fonts/fonts.json");
    _hand.play(6);
    SetupMap::FIRST_RUN = false;
}

Attempts::~Attempts()
{
    std::filesystem::remove_all(_folder);
}

void Attempts::Tally::add(const Tally& other)
{
    attempts += other.attempts;
    byTime += other.byTime;
    byMoves += other.byMoves;
    longestSeries = std::max(longestSeries, other.longestSeries);
}

void Attempts::Tally::print(const std::string& what) const
{
    std::printf("%8d %7.0f%% %8d %8d %8d  %s\n", attempts, attempts == 0 ? 0 : 100.0 * lost() / attempts, byTime,
                byMoves, longestSeries, what.c_str());
    std::fflush(stdout);
}

void Attempts::play(const std::function<bool(const LevelVO&)>& isWanted)
{
    std::puts("attempts    lost  by time by moves  in a row");
    std::map<std::string, Tally> sums;
    std::vector<int> numbers; // a login may read the levels anew
    for (const auto& [number, level] : LevelsModel::current().levels())
        if (level.mode == LevelVO::NORMAL && isWanted(level))
            numbers.push_back(number);
    if (!numbers.empty())
        Progress::reach(numbers.front() - 1);
    for (const int number : numbers) {
        const Tally tally = playLevel(number);
        const Drawing drawing(number);
        tally.print(std::to_string(number) + " " + drawing.name + ", " + drawing.feel);
        sums[number <= EARLY ? "of the first ten levels" : "of " + drawing.feel + " levels"].add(tally);
        sums["in all"].add(tally);
    }
    for (const auto& [what, tally] : sums)
        tally.print(what);
}

Attempts::Tally Attempts::playLevel(int level)
{
    Tally tally;
    for (int series = 0; ItemsModel::current().collectedAmountForLevel(level) < CHESTS && series < STUCK;) {
        const std::string ending = attempt(level);
        ++tally.attempts;
        tally.byTime += ending == GameModel::END_TIMEOUT;
        tally.byMoves += ending != GameModel::END_TIMEOUT && ending != GameModel::END_SUCCESS;
        series = ending == GameModel::END_SUCCESS ? 0 : series + 1;
        tally.longestSeries = std::max(tally.longestSeries, series);
    }
    return tally;
}

std::string Attempts::attempt(int level)
{
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL); // it speaks of the map, and he is gone from there
    if (!_hand.openLevel(level))
        return "not begun";
    const int before = GameModel::current().gameSessionsCounter;
    for (int moves = 0; !isOver(); ++moves) {
        if (moves == MOST_MOVES) {
            const Panel* panel = PopUpManager::current().getPanel<Panel>();
            std::fprintf(stderr, "Level %d never ends under %s\n", level, panel ? panel->name.c_str() : "no panel");
            std::exit(1);
        }
        if (!answerOffer())
            move();
        _hand.play(GameModel::current().playing ? MathUtil::randomNumber(QUICKEST, SLOWEST) : 1);
    }
    const auto end = AutoPopController::current().gameEndData();
    _hand.play(5); // the map receives what was won
    return end && GameModel::current().gameSessionsCounter >= before ? end->ending : "";
}

bool Attempts::isOver()
{
    return ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN;
}

void Attempts::move()
{
    if (const TutorialPanel* hint = MapPlayer::hint())
        return MapPlayer::obey(*hint, _hand);
    Board* board = LevelPlayer::board();
    if (!board || !GameModel::current().playing || !LevelPlayer::screen().playground().isTouchable())
        return;
    TileGrid grid = board->boardUtils().grid();
    const TileGrid::Tiles free = grid.getSelectableTiles();
    if (const auto alone = std::ranges::find_if(free, &ITile::goesAlone); alone != free.end())
        _hand.tap(static_cast<const Tile&>(**alone));
    else if (const auto pair = _mind.choose(grid))
        for (const ITile* tile : *pair)
            _hand.tap(static_cast<const Tile&>(*tile));
}

/// A free shuffle is taken; his own boosters he keeps, or nobody would learn how the boards are.
bool Attempts::answerOffer()
{
    Panel* offer = PopUpManager::current().getPanel<Panel>();
    if (!offer)
        return false;
    const bool ownsShuffles = HelpersModel::current().getAmount(HelpersModel::SHUFFLE) > 0;
    DisplayObject *use = buttonOf(*offer, "useButton"), *close = buttonOf(*offer, "closeButton");
    if (DisplayObject* button = use && (!ownsShuffles || !close) ? use : close)
        _hand.tap(*button);
    else
        offer->close(); // a treasure of the map that came late
    return true;
}
