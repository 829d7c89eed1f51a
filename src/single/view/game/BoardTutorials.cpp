#include "view/game/BoardTutorials.h"

#include "events/BoardEvent.h"
#include "events/OpenAlertEvent.h"
#include "managers/PopUpManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "systems/board/BoardConfig.h"
#include "time/Timer.h"
#include "utils/StringUtil.h"
#include "view/game/Board.h"
#include "view/game/BoardHints.h"
#include "view/game/BoardTaps.h"

#include <algorithm>
#include <climits>
#include <optional>

namespace {

using Tiles = TileGrid::Tiles;

// The tutorial about flowers or seasons needs this many free tiles of the group.
constexpr size_t MIN_GROUP_TILES_FOR_TUTORIAL = 4;

std::string triggerValueOfTutorial(const char* id)
{
    const TutorialVO* tutorial = TutorialsModel::getTutorial(id);
    return tutorial ? tutorial->triggerValue().text() : "";
}

/// The tiles that a single tap removes. Each type has a tutorial.
struct SingleTapTile {
    std::string_view letter; // stands for the type in the tutorial's trigger
    const char* tutorial;
    std::string_view helper; // as in `ITile::helper`
};
constexpr SingleTapTile SINGLE_TAP_TILES[] = {{"b", "meet_incidental_bomb", ITile::INCIDENTAL_BOMB},
                                              {"h", "meet_incidental_hint", ITile::INCIDENTAL_HINT},
                                              {"t", "meet_incidental_time", ""}};

/// Returns the last number of a value such as "2_1_12" if the numbers before it are `before`.
std::optional<int> numberAfterPrefix(const std::string& value, std::initializer_list<int> before)
{
    std::string start;
    for (const int number : before)
        start += std::to_string(number) + "_";
    return value.starts_with(start) ? std::optional(std::atoi(value.c_str() + start.size())) : std::nullopt;
}

std::vector<Tile*> toTileViews(const Tiles& tiles)
{
    std::vector<Tile*> list;
    for (ITile* tile : tiles)
        list.push_back(static_cast<Tile*>(tile));
    return list;
}

} // namespace

BoardTutorials::BoardTutorials(Board& board) : _board(board)
{
    listen(board.dispatcher(), BoardEvent::BOARD_STOP, &BoardTutorials::cancelReshuffleTimer);
}

bool BoardTutorials::isTutorialPending() const
{
    return _isTutorialPending && !TutorialsModel::isTutorialDisplayed();
}

void BoardTutorials::setDueTutorial(const std::string& trigger, const Value& value, std::function<void()> then)
{
    _dueTutorials = {{.trigger = trigger, .triggerValue = value, .callBack = std::move(then)}};
    _isTutorialPending = true;
}

/// Returns a callback for the end of a tutorial. It calls the method as soon as nothing covers the board.
std::function<void()> BoardTutorials::whenBoardVisible(void (BoardTutorials::*method)())
{
    return [own = Weak(this), method] {
        if (own)
            GamePause::current().callWhenUnpaused(*own.get(), method);
    };
}

void BoardTutorials::startTasksTutorial()
{
    _isTutorialPending = false;
    for (const TutorialEvent& occasion : std::vector(_dueTutorials))
        _board.dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL, occasion);
    if (!TutorialsModel::isTutorialDisplayed())
        _board.hints().restartHintTimers();
}

void BoardTutorials::checkTutorialsAfterMove()
{
    checkBombTutorial();
    checkUndoTutorial();
    checkTasksTutorial();
    checkMatchTutorial();
    cancelReshuffleTimer();
    if (_board.boardUtils().tilesLeft() >= 2)
        checkReshuffleButtonTutorials();
}

/// The tutorial about the bomb is shown in one stage of a house, when only a few tiles are left.
void BoardTutorials::checkBombTutorial()
{
    const LevelVO& level = _board.boardUtils().levelVO();
    if (!_board.isPoi() || !TutorialsModel::isTutorialUnseen("poi_2_2_helper") ||
        TutorialsModel::hasCompletedTutorial("level_helper_bomb"))
        return;
    const std::string value = triggerValueOfTutorial("poi_2_1_helper");
    if (_board.boardUtils().tilesLeft() > numberAfterPrefix(value, {level.level, level.order}).value_or(-1))
        return;
    setDueTutorial("tilesLeft", value);
    // sent twice: first for the tutorial about the clock, if there is one, then for the tutorial about the bomb
    _dueTutorials.push_back(_dueTutorials.front());
}

/// The number of matches in `value` has been reached. Returns true only once for each value, because taps are ignored
/// until the tutorial is shown.
bool BoardTutorials::hasJustReachedMatchCount(const std::string& value, std::initializer_list<int> before)
{
    return _board.taps().matchesNo() >= numberAfterPrefix(value, before).value_or(INT_MAX) &&
           _reachedTriggerValues.insert(value).second;
}

void BoardTutorials::checkUndoTutorial()
{
    const std::string value = triggerValueOfTutorial("level4_1_undo");
    if (!_board.isPoi() && TutorialsModel::isTutorialUnseen("level4_1_undo") &&
        hasJustReachedMatchCount(value, {_board.boardUtils().levelVO().number}))
        setDueTutorial("match", value);
}

/// The tutorial about golden tiles is shown when a golden pair can be matched for the first time. Taps are not blocked,
/// since the player may already be about to match it.
void BoardTutorials::checkTasksTutorial()
{
    const std::string value = "collectGold_" + std::to_string(_board.boardUtils().levelVO().number);
    if (!TutorialsModel::isTutorialUnseen("level1_goldenTiles") ||
        triggerValueOfTutorial("level1_goldenTiles") != value)
        return;
    _dueTutorials.clear();
    if (!getTilesForTutorial(TaskVO::COLLECT_GOLDEN_TASK).empty())
        setDueTutorial("meetTask", value);
    _isTutorialPending = false;
}

void BoardTutorials::checkMatchTutorial(bool runEvent)
{
    checkIncidentalHelperTutorial();
    checkLampTutorial();
    checkTileGroupTutorials();
    if (runEvent && _isTutorialPending)
        startTasksTutorial();
}

/// The trigger value of these tutorials is the first level with flowers or seasons. In events, players may meet such
/// tiles earlier.
void BoardTutorials::checkTileGroupTutorials()
{
    const BoardUtils& utils = _board.boardUtils();
    for (const auto& [id, type] :
         {std::pair("meet_flowers", TileSymbols::TYPE_PLANTS), std::pair("meet_seasons", TileSymbols::TYPE_SEASONS)}) {
        const std::string value = triggerValueOfTutorial(id);
        const int first = std::atoi(value.c_str());
        if (!_board.isPoi() && TutorialsModel::isTutorialUnseen(id) &&
            utils.getTilesBySpecialType(type).size() >= MIN_GROUP_TILES_FOR_TUTORIAL &&
            (utils.levelVO().number == first || UserModel::current().nextLevel() <= first))
            return setDueTutorial("match", value);
    }
}

void BoardTutorials::checkIncidentalHelperTutorial()
{
    for (const auto& [letter, tutorial, helper] : SINGLE_TAP_TILES) {
        const bool isKnown =
            helper == ITile::INCIDENTAL_BOMB && TutorialsModel::hasCompletedTutorial("level2_helper_bomb");
        if (!TutorialsModel::isTutorialUnseen(tutorial) || isKnown)
            continue;
        _incidentalHelpers.clear();
        for (Tile* tile : toTileViews(_board.boardUtils().grid().getSelectableTiles()))
            if (tile->isSingleTapTile() && tile->helper() == helper)
                _incidentalHelpers.push_back(tile);
        if (_incidentalHelpers.empty())
            continue;
        setDueTutorial("match", letter);
        if (_board.boardUtils().removedTiles == 0)
            startTasksTutorial();
        return;
    }
}

/// The tutorial about the lamp has two steps. `showImmediately` is set when the first one has closed.
void BoardTutorials::checkLampTutorial(bool showImmediately)
{
    constexpr const char *FIRST_LAMP_TUTORIAL = "level2_2_1_helper", *SECOND_LAMP_TUTORIAL = "level2_2_2_helper";
    if (Context::config()["REMOVE_LAMP_BOOSTER"] || _board.isPoi() ||
        !TutorialsModel::isTutorialUnseen(SECOND_LAMP_TUTORIAL) || GameModel::current().hasUnlimitedLamp() ||
        TutorialsModel::isTutorialDisplayed(FIRST_LAMP_TUTORIAL) || _isTutorialPending)
        return;
    const std::string first = triggerValueOfTutorial(FIRST_LAMP_TUTORIAL);
    const bool isFirst = TutorialsModel::isTutorialUnseen(FIRST_LAMP_TUTORIAL) && !first.starts_with("0") &&
                         !_reachedTriggerValues.contains(first);
    const std::string value = isFirst ? first : triggerValueOfTutorial(SECOND_LAMP_TUTORIAL);
    if (!hasJustReachedMatchCount(value, {isFirst ? 1 : 2, _board.boardUtils().levelVO().number}))
        return;
    setDueTutorial("match", value, isFirst ? whenBoardVisible(&BoardTutorials::showSecondLampTutorial) : nullptr);
    if (showImmediately || _board.taps().matchesNo() == 0)
        startTasksTutorial();
}

bool BoardTutorials::checkReshuffleTutorials(bool mustBeDivided)
{
    if (_isShuffleOfferPending)
        return true;
    if (mustBeDivided || EndGameLoopModel::isSetStarted() || !TutorialsModel::isTutorialUnseen("level3_2_helper") ||
        _board.boardUtils().hasNextMatch())
        return false;
    _isShuffleOfferPending = true;
    _isTutorialPending = false;
    const auto offer = whenBoardVisible(&BoardTutorials::openNoMovesAlert);
    if (!TutorialsModel::showTutorialForEvent({.trigger = "tilesLeft", .triggerValue = "3_6", .callBack = offer}))
        offer();
    return true;
}

/// Offers a free shuffle, unless the player has used his own in the meantime.
void BoardTutorials::openNoMovesAlert()
{
    _isShuffleOfferPending = false;
    if (_board.boardUtils().hasNextMatch())
        return;
    _board.dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT,
                             {.initObj = {.isFree = true, .isTutor = true, .helper = "shuffle"}});
}

void BoardTutorials::checkReshuffleButtonTutorials()
{
    _reshuffleDelay.cancel();
    if (TutorialsModel::isTutorialUnseen("level_helper_shuffle") && !_board.boardUtils().isFinished())
        _reshuffleDelay = later(std::atoi(triggerValueOfTutorial("level_helper_shuffle").c_str()),
                                &BoardTutorials::showReshuffleTutorial);
}

void BoardTutorials::resumeReshuffleTimer()
{
    if (_reshuffleDelay.isPending())
        _reshuffleDelay.resume();
    else
        checkReshuffleButtonTutorials();
}

void BoardTutorials::showReshuffleTutorial()
{
    if (PopUpManager::current().panelsNo() > 0)
        return checkReshuffleButtonTutorials();
    _board.dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL,
                             {.trigger = "spendTime", .triggerValue = triggerValueOfTutorial("level_helper_shuffle")});
}

std::vector<std::vector<Tile*>> BoardTutorials::getTilesForTutorial(const std::string& task) const
{
    const BoardUtils& utils = _board.boardUtils();
    std::vector<std::vector<Tile*>> groups;
    if (task == TaskVO::COLLECT_GEMS_TASK) {
        for (Tile* tile : toTileViews(utils.grid().getSelectableTiles()))
            if (tile->hasGem())
                groups.push_back({tile});
        return groups;
    }
    for (const auto& [one, other] : utils.getSelectablePairs())
        if (task != TaskVO::COLLECT_GOLDEN_TASK || one->isGolden())
            groups.push_back(toTileViews({one, other}));
    return groups;
}

std::vector<Tile*> BoardTutorials::getSpecialTilesForTutorial(const std::string& type) const
{
    const auto found = std::ranges::find(SINGLE_TAP_TILES, type, &SingleTapTile::letter);
    if (found == std::end(SINGLE_TAP_TILES))
        return toTileViews(_board.boardUtils().getTilesBySpecialType(type));
    std::vector<Tile*> tiles;
    for (const Weak<Tile>& tile : _incidentalHelpers)
        if (tile && tile->isSingleTapTile() && tile->helper() == found->helper)
            tiles.push_back(tile.get());
    return tiles;
}

std::vector<Rect> BoardTutorials::getTutorialBubblesForUnselectableTiles(int stepNo)
{
    const BoardUtils& utils = _board.boardUtils();
    Tiles lit = utils.grid().getSelectableTiles();
    const std::vector<Tile*> clicked = tappedBlockedTiles();
    if (stepNo == 1) {
        lit.clear();
        if (!clicked.empty())
            _explainedTile = clicked.back();
        if (Tile* tile = _explainedTile.get()) {
            tile->showRedHint();
            lit = utils.getLeftRightTopTiles(*tile);
            lit.push_back(tile);
        }
    }
    _board.taps().clickedUnselectableTiles.clear();
    const Tiles seen = utils.getAllVisibleTilesByArray();
    for (Tile* tile : toTileViews(seen))
        if (std::ranges::find(lit, tile) == lit.end())
            tile->showTutorialDisabler();
    if (stepNo == 2)
        timer(100ms, [this] { _board.hints().showPairHintToNewPlayer(); });
    return getTutorialBubblesForTiles(toTileViews(seen));
}

/// Blocked tiles that the player has tapped, without those that have become free since.
std::vector<Tile*> BoardTutorials::tappedBlockedTiles() const
{
    std::vector<Tile*> tiles;
    for (const Weak<Tile>& tile : _board.taps().clickedUnselectableTiles)
        if (tile && !tile->removed() && !tile->selectable())
            tiles.push_back(tile.get());
    return tiles;
}

bool BoardTutorials::hasUnexplainedBlockedTile() const
{
    return !tappedBlockedTiles().empty() || TutorialsModel::isTutorialDisplayed("bad_tiles_click1");
}

/// Uses the tiles' final positions, since some may still be flying to them.
std::vector<Rect> BoardTutorials::getTutorialBubblesForTiles(const std::vector<Tile*>& tiles) const
{
    std::vector<Rect> places;
    for (const Tile* tile : tiles) {
        const Point corner = tile->crd();
        places.push_back(tile->parent()->matrixTo(nullptr).boundsOf(
            {corner.x, corner.y, BoardConfig::TILE_WIDTH, BoardConfig::TILE_HEIGHT}));
    }
    return places;
}

std::vector<Point> BoardTutorials::getTutorialArrowsForTiles(const std::vector<Tile*>& tiles, bool sameY) const
{
    std::vector<Point> places;
    for (const Tile* tile : tiles) {
        const Point place = tile->parent()->toGlobal(tile->crd() + Point{BoardConfig::CELL_WIDTH, 0});
        places.push_back({place.x, sameY && !places.empty() ? places.front().y : place.y});
    }
    return places;
}
