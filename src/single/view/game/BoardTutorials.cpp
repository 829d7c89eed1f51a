#include "view/game/BoardTutorials.h"

#include "controller/Context.h"
#include "events/BoardEvent.h"
#include "events/OpenAlertEvent.h"
#include "managers/PopUpManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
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

constexpr size_t GROUP = 4; // the tutorial about flowers or seasons needs so many free tiles of the group

std::string valueOf(const char* id)
{
    const TutorialVO* tutorial = TutorialsModel::getTutorial(id);
    return tutorial ? tutorial->triggerValue().text() : "";
}

/// Types of tiles that are removed by a single tap, as tutorials call them.
constexpr std::string_view BOMB = "b", GLASS = "h", CLOCK = "t";

std::string_view kindOf(const ITile& tile)
{
    return tile.extraTime()                          ? CLOCK
           : tile.helper() == ITile::INCIDENTAL_BOMB ? BOMB
           : tile.helper() == ITile::INCIDENTAL_HINT ? GLASS
                                                     : "";
}

/// Returns the last number of a value such as "2_1_12" if the numbers before it are `before`.
std::optional<int> lastOf(const std::string& value, std::initializer_list<int> before)
{
    std::string start;
    for (const int number : before)
        start += std::to_string(number) + "_";
    return value.starts_with(start) ? std::optional(std::atoi(value.c_str() + start.size())) : std::nullopt;
}

std::vector<Tile*> shown(const Tiles& tiles)
{
    std::vector<Tile*> list;
    for (ITile* tile : tiles)
        list.push_back(static_cast<Tile*>(tile));
    return list;
}

} // namespace

BoardTutorials::BoardTutorials(Board& board) : _board(board)
{
    listen(board.dispatcher(), BoardEvent::BOARD_STOP, &BoardTutorials::cancelReshuffleButton);
}

bool BoardTutorials::isWaiting() const
{
    return _isWaiting && !TutorialsModel::isTutorialDisplayed();
}

void BoardTutorials::find(const std::string& trigger, const Value& value, std::function<void()> then)
{
    _found = {{.trigger = trigger, .triggerValue = value, .callBack = std::move(then)}};
    _isWaiting = true;
}

/// Returns a callback for the end of a tutorial. It calls the method as soon as nothing covers the board.
std::function<void()> BoardTutorials::onceSeen(void (BoardTutorials::*method)())
{
    return [own = Weak(this), method] {
        if (own)
            GamePause::current().begin(*own.get(), method);
    };
}

void BoardTutorials::startTasksTutorial()
{
    _isWaiting = false;
    for (const TutorialEvent& occasion : std::vector(_found))
        _board.dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL, occasion);
    if (!TutorialsModel::isTutorialDisplayed())
        _board.hints().restart();
}

void BoardTutorials::checkAfterMove()
{
    checkBombTutorial();
    checkUndoTutorial();
    checkTasksTutorial();
    checkMatchTutorial();
    cancelReshuffleButton();
    if (_board.boardUtils().tilesLeft() >= 2)
        checkReshuffleButtonTutorials();
}

/// Shown in one stage of a house, when only a few tiles are left.
void BoardTutorials::checkBombTutorial()
{
    const LevelVO& level = _board.boardUtils().levelVO();
    if (!_board.isPoi() || !TutorialsModel::isToCome("poi_2_2_helper") ||
        TutorialsModel::hasCompletedTutorial("level_helper_bomb"))
        return;
    const std::string value = valueOf("poi_2_1_helper");
    if (_board.boardUtils().tilesLeft() > lastOf(value, {level.level, level.order}).value_or(-1))
        return;
    find("tilesLeft", value);
    // the first opens the tutorial about the clock, if there is one, the second that about the bomb
    _found.push_back(_found.front());
}

/// The number of matches in `value` has been reached. Returns true only once for each value, because taps are ignored
/// until the tutorial is shown.
bool BoardTutorials::isReached(const std::string& value, std::initializer_list<int> before)
{
    return _board.taps().matchesNo() >= lastOf(value, before).value_or(INT_MAX) && _reached.insert(value).second;
}

void BoardTutorials::checkUndoTutorial()
{
    const std::string value = valueOf("level4_1_undo");
    if (!_board.isPoi() && TutorialsModel::isToCome("level4_1_undo") &&
        isReached(value, {_board.boardUtils().levelVO().number}))
        find("match", value);
}

/// Shown when a golden pair can be matched for the first time. Taps are not blocked, since the player may already be
/// about to match it.
void BoardTutorials::checkTasksTutorial()
{
    const std::string value = "collectGold_" + std::to_string(_board.boardUtils().levelVO().number);
    if (!TutorialsModel::isToCome("level1_goldenTiles") || valueOf("level1_goldenTiles") != value)
        return;
    _found.clear();
    if (!getTilesForTutorial(TaskVO::COLLECT_GOLDEN_TASK).empty())
        find("meetTask", value);
    _isWaiting = false;
}

void BoardTutorials::checkMatchTutorial(bool runEvent)
{
    checkIncidentalHelperTutorial();
    checkLampTutorial();
    checkGroupsTutorial();
    if (runEvent && _isWaiting)
        startTasksTutorial();
}

/// The tutorial's value is the first level that has such tiles. In events, players may meet them earlier.
void BoardTutorials::checkGroupsTutorial()
{
    const BoardUtils& utils = _board.boardUtils();
    for (const auto& [id, type] :
         {std::pair("meet_flowers", TileSymbols::TYPE_PLANTS), std::pair("meet_seasons", TileSymbols::TYPE_SEASONS)}) {
        const std::string value = valueOf(id);
        const int first = std::atoi(value.c_str());
        if (!_board.isPoi() && TutorialsModel::isToCome(id) && utils.getTilesBySpecialType(type).size() >= GROUP &&
            (utils.levelVO().number == first || UserModel::current().nextLevel() <= first))
            return find("match", value);
    }
}

void BoardTutorials::checkIncidentalHelperTutorial()
{
    for (const auto& [id, kind] : {std::pair("meet_incidental_bomb", BOMB), std::pair("meet_incidental_hint", GLASS),
                                   std::pair("meet_incidental_time", CLOCK)}) {
        const bool isKnown = kind == BOMB && TutorialsModel::hasCompletedTutorial("level2_helper_bomb");
        if (!TutorialsModel::isToCome(id) || isKnown)
            continue;
        _incidentalHelpers.clear();
        for (Tile* tile : shown(_board.boardUtils().grid().getSelectableTiles()))
            if (kindOf(*tile) == kind)
                _incidentalHelpers.push_back(tile);
        if (_incidentalHelpers.empty())
            continue;
        find("match", kind);
        if (_board.boardUtils().removedTiles == 0)
            startTasksTutorial();
        return;
    }
}

/// The tutorial has two steps; the second follows after the first.
void BoardTutorials::checkLampTutorial(bool showImmediately)
{
    constexpr const char *FIRST = "level2_2_1_helper", *SECOND = "level2_2_2_helper";
    if (Context::config()["REMOVE_LAMP_BOOSTER"] || _board.isPoi() || !TutorialsModel::isToCome(SECOND) ||
        GameModel::current().hasUnlimitedLamp() || TutorialsModel::isTutorialDisplayed(FIRST) || _isWaiting)
        return;
    const std::string first = valueOf(FIRST);
    const bool isFirst = TutorialsModel::isToCome(FIRST) && !first.starts_with("0") && !_reached.contains(first);
    const std::string value = isFirst ? first : valueOf(SECOND);
    if (!isReached(value, {isFirst ? 1 : 2, _board.boardUtils().levelVO().number}))
        return;
    find("match", value, isFirst ? onceSeen(&BoardTutorials::goOnWithLamp) : nullptr);
    if (showImmediately || _board.taps().matchesNo() == 0)
        startTasksTutorial();
}

bool BoardTutorials::checkReshuffleTutorials(bool mustBeDivided)
{
    if (_isOfferComing)
        return true;
    if (mustBeDivided || EndGameLoopModel::isSetStarted() || !TutorialsModel::isToCome("level3_2_helper") ||
        _board.boardUtils().hasNextMatch())
        return false;
    _isOfferComing = true;
    _isWaiting = false;
    const auto offer = onceSeen(&BoardTutorials::openNoMovesAlert);
    if (!TutorialsModel::teachAt({.trigger = "tilesLeft", .triggerValue = "3_6", .callBack = offer}))
        offer();
    return true;
}

/// Offers a free shuffle, unless the player has used his own in the meantime.
void BoardTutorials::openNoMovesAlert()
{
    _isOfferComing = false;
    if (_board.boardUtils().hasNextMatch())
        return;
    _board.dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT,
                             {.initObj = {.isFree = true, .isTutor = true, .helper = "shuffle"}});
}

void BoardTutorials::checkReshuffleButtonTutorials()
{
    _reshuffleDelay.cancel();
    if (TutorialsModel::isToCome("level_helper_shuffle") && !_board.boardUtils().isOver())
        _reshuffleDelay = later(std::atoi(valueOf("level_helper_shuffle").c_str()), &BoardTutorials::teachReshuffle);
}

void BoardTutorials::resumeReshuffleButton()
{
    if (_reshuffleDelay.isPending())
        _reshuffleDelay.resume();
    else
        checkReshuffleButtonTutorials();
}

void BoardTutorials::teachReshuffle()
{
    if (PopUpManager::current().panelsNo() > 0)
        return checkReshuffleButtonTutorials();
    _board.dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL,
                             {.trigger = "spendTime", .triggerValue = valueOf("level_helper_shuffle")});
}

std::vector<std::vector<Tile*>> BoardTutorials::getTilesForTutorial(const std::string& task) const
{
    const BoardUtils& utils = _board.boardUtils();
    std::vector<std::vector<Tile*>> groups;
    if (task == TaskVO::COLLECT_GEMS_TASK) {
        for (Tile* tile : shown(utils.grid().getSelectableTiles()))
            if (tile->hasGem())
                groups.push_back({tile});
        return groups;
    }
    for (const auto& [one, other] : utils.getSelectablePairs())
        if (task != TaskVO::COLLECT_GOLDEN_TASK || one->isGolden())
            groups.push_back(shown({one, other}));
    return groups;
}

std::vector<Tile*> BoardTutorials::getSpecialTilesForTutorial(const std::string& type) const
{
    if (type != BOMB && type != GLASS && type != CLOCK)
        return shown(_board.boardUtils().getTilesBySpecialType(type));
    std::vector<Tile*> tiles;
    for (const Weak<Tile>& tile : _incidentalHelpers)
        if (tile && kindOf(*tile.get()) == type)
            tiles.push_back(tile.get());
    return tiles;
}

std::vector<Rect> BoardTutorials::getTutorialBubblesForUnselectableTiles(int stepNo)
{
    const BoardUtils& utils = _board.boardUtils();
    Tiles lit = utils.grid().getSelectableTiles();
    const std::vector<Tile*> clicked = blockedTilesClicked();
    if (stepNo == 1) {
        lit.clear();
        if (!clicked.empty())
            _explained = clicked.back();
        if (Tile* tile = _explained.get()) {
            tile->showRedHint();
            lit = utils.getLeftRightTopTiles(*tile);
            lit.push_back(tile);
        }
    }
    _board.taps().clickedUnselectableTiles.clear();
    const Tiles seen = utils.getAllVisibleTilesByArray();
    for (Tile* tile : shown(seen))
        if (std::ranges::find(lit, tile) == lit.end())
            tile->showTutorialDisabler();
    if (stepNo == 2)
        timer(100ms, [this] { _board.hints().helpNewcomer(); });
    return getTutorialBubblesForTiles(shown(seen));
}

/// Blocked tiles that the player has tapped, without those that have become free since.
std::vector<Tile*> BoardTutorials::blockedTilesClicked() const
{
    std::vector<Tile*> tiles;
    for (const Weak<Tile>& tile : _board.taps().clickedUnselectableTiles)
        if (tile && !tile->removed() && !tile->selectable())
            tiles.push_back(tile.get());
    return tiles;
}

bool BoardTutorials::hasTileToExplain() const
{
    return !blockedTilesClicked().empty() || TutorialsModel::isTutorialDisplayed("bad_tiles_click1");
}

/// Uses the tiles' final positions, since some may still be flying to them.
std::vector<Rect> BoardTutorials::getTutorialBubblesForTiles(const std::vector<Tile*>& tiles) const
{
    std::vector<Rect> places;
    for (const Tile* tile : tiles) {
        const Point corner = tile->crd();
        places.push_back(tile->parent()->matrixTo(nullptr).around(
            {corner.x, corner.y, BoardConfig::TILE_WIDTH, BoardConfig::TILE_HEIGHT}));
    }
    return places;
}

std::vector<Point> BoardTutorials::getTutorialArrowsForTiles(const std::vector<Tile*>& tiles, bool sameY) const
{
    std::vector<Point> places;
    for (const Tile* tile : tiles) {
        const Point place = tile->parent()->toGlobal(tile->crd() + Point{BoardConfig::STEP_X, 0});
        places.push_back({place.x, sameY && !places.empty() ? places.front().y : place.y});
    }
    return places;
}
