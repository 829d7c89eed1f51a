#include "view/game/systems/HelpersSystem.h"

#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "controller/StatsController.h"
#include "controller/Wiring.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "time/Timer.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"

#include <map>
#include <sstream>

static const Wiring::Tuning tuning{HelpersSystem::readTuning};

namespace {

constexpr int CLOCK_TICKS = 3;
constexpr double BOMB_WORK = 0.21; // seconds
/// How many seconds after a tap on the shuffle all tiles are outside the screen, so that the lamp can be switched off.
constexpr double LAMP_GOES = 1.2;

void playSound(const char* id)
{
    SoundsManager::current().playSound(id);
}

} // namespace

bool HelpersSystem::isOfferOpen()
{
    for (const std::string_view name :
         {OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name, OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT.name,
          OpenAlertEvent::OUT_OF_TIME_ALERT.name, OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name})
        if (PopUpManager::current().getPanel(name))
            return true;
    return false;
}

struct HelpersSystem::Effect {
    void (HelpersSystem::*run)();
    double later = 0;        // additional delay in seconds
    bool isForClock = false; // the level's clock adds the time
};

HelpersSystem::HelpersSystem(Board& board) : _board(board), _glass(board)
{
    GameModel::current().helpersUsed = 0;
    if (BoardUtils::current().levelVO().order > 1 && board.screen().lampProgressNo() > 0)
        _availability.setInUse("lamp", true); // the lamp was lit on the last stage and continues on this one
    listen(board.dispatcher(), HelperEvent::ACTIVATE_HELPER, &HelpersSystem::onActivateHelper);
    listen(board.dispatcher(), GameEvent::PAUSE_GAME, &HelpersSystem::onPauseGame);
    listen(board.dispatcher(), GameEvent::RESUME_GAME, &HelpersSystem::onResumeGame);
    listen(board.dispatcher(), GameEvent::TIME_IS_UP, &HelpersSystem::showTimeoutAlert);
    listen(board.dispatcher(), GameEvent::END_GAME_CALLED, &HelpersSystem::disarmBomb);
}

void HelpersSystem::onActivateHelper(const HelperEvent& event)
{
    static const std::map<std::string, Effect> effects{
        {"shuffle", {&HelpersSystem::shuffle}},
        {"magnifyingGlass", {&HelpersSystem::magnifyingGlass}},
        {"lamp", {&HelpersSystem::lamp}},
        {"undo", {&HelpersSystem::undo, 0.8}},
        {"clock", {.run = &HelpersSystem::clock, .isForClock = true}},
        {"extraTime", {.run = &HelpersSystem::extraTime, .isForClock = true}},
        {"extraTimeReshuffle", {.run = &HelpersSystem::extraTimeReshuffle, .isForClock = true}},
    };
    const bool isBomb = event.helper == "bomb";
    const auto effect = effects.find(event.helper);
    const bool hasEffect = effect != effects.end();
    if (!isBomb && (!hasEffect || effect->second.isForClock))
        // no effect on the board; the booster is applied elsewhere
        tellBegins(event.helper);
    if (_isInProgress || (isBomb && (isBombArmed() || !_board.boardUtils().hasTileForBomb())))
        return refuse(event.helper);
    GameModel::current().activeHelper = event.helper;
    _board.screen().helperActivateSound(event.helper);
    if (isBomb) {
        _availability.setInUse("bomb", true); // the player has to tap a tile first
        return _board.dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "bombInHand"});
    }
    if (!hasEffect) {
        timer(100ms, &HelpersSystem::tellUsed, event.helper);
        return;
    }
    _isInProgress = true;
    ++GameModel::current().helpersUsed;
    later(TUNING->effectDelay + effect->second.later, &HelpersSystem::beginEffect, effect->second);
}

void HelpersSystem::beginEffect(const Effect& effect)
{
    GamePause::current().begin(*this, effect.run);
}

/// Taps and other boosters are possible again.
void HelpersSystem::finish(const std::string& helper)
{
    _isInProgress = false;
    tellUsed(helper);
}

/// Also called when the lamp goes out, which can happen while another booster is being applied.
void HelpersSystem::tellUsed(const std::string& helper)
{
    if (!_isInProgress)
        GameModel::current().activeHelper = isBombArmed() ? "bomb" : "";
    _board.dispatcher().send(HelperEvent::HELPER_USED, {.helper = helper});
}

void HelpersSystem::tellBegins(const std::string& helper) const
{
    _board.dispatcher().send(HelperEvent::HELPER_BEGINS, {.helper = helper});
}

/// The booster is not used up.
void HelpersSystem::refuse(const std::string& helper) const
{
    _board.dispatcher().send(HelperEvent::HELPER_REFUSED, {.helper = helper});
}

void HelpersSystem::tellUsing(const std::string& helper, bool isUsing)
{
    _availability.setInUse(helper, isUsing);
    _board.dispatcher().send(HelperEvent::HELPER_IS_USING, {.helper = helper, .isUsing = isUsing});
}

void HelpersSystem::shuffle()
{
    if (TutorialsModel::isBoosterReshuffleStart)
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_ANIM_START);
    reshuffle("shuffle", _mustBeDivided);
    if (_lampEnd.isPending())
        later(LAMP_GOES - TUNING->effectDelay, [this] {
            if (_isInProgress) // if there are few tiles, the shuffle may have ended already
                _board.lamp(false);
        });
}

void HelpersSystem::extraTimeReshuffle()
{
    playClockSound(CLOCK_TICKS);
    reshuffle("extraTimeReshuffle", false);
}

void HelpersSystem::reshuffle(const std::string& helper, bool mustBeDivided)
{
    tellBegins(helper);
    _board.reshuffle(mustBeDivided, [this, helper] { onShuffled(helper); });
    _board.dispatcher().send(BoardEvent::BOARD_STOP);
}

void HelpersSystem::onShuffled(const std::string& helper)
{
    finish(helper);
    _board.dispatcher().send(BoardEvent::BOARD_START);
    if (helper != "shuffle")
        return;
    if (_lampEnd.isPending())
        _board.lamp(true);
    if (TutorialsModel::isBoosterReshuffleStart)
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_ANIM_END);
    TutorialsModel::isBoosterReshuffleStart = false;
}

/// `TimeSystem` adds the seconds.
void HelpersSystem::clock()
{
    playClockSound(CLOCK_TICKS);
    timer(100ms, &HelpersSystem::finish, "clock");
}

void HelpersSystem::extraTime()
{
    playClockSound(CLOCK_TICKS);
    timer(100ms, &HelpersSystem::finish, "extraTime");
}

void HelpersSystem::playClockSound(int times)
{
    constexpr double BETWEEN = 0.4;
    for (int i = 0; i < times; ++i)
        later(BETWEEN * i, playSound, "second");
}

void HelpersSystem::magnifyingGlass()
{
    if (_board.boardUtils().findGroup({}).empty())
        refuse(MagnifyingGlass::NAME);
    else {
        tellBegins(MagnifyingGlass::NAME);
        _glass.use(TUNING->glassSteps);
    }
    finish(MagnifyingGlass::NAME);
}

void HelpersSystem::lamp()
{
    playSound("useLampHelper");
    tellBegins("lamp");
    lightLamp(TUNING->lampTime);
    tellUsing("lamp", true);
    finish("lamp");
}

void HelpersSystem::restoreLampHelpers(int progress)
{
    if (progress > 0)
        lightLamp(TUNING->lampTime * (100 - progress) / 100.0);
}

void HelpersSystem::lightLamp(double seconds)
{
    _board.lamp(true);
    _lampEnd.cancel();
    _lampEnd = later(seconds, &HelpersSystem::endLamp);
}

void HelpersSystem::endLamp()
{
    _board.lamp(false);
    tellUsing("lamp", false);
    tellUsed("lamp");
}

void HelpersSystem::undo()
{
    _board.boardUtils().hasUndoTiles() ? tellBegins("undo") : refuse("undo");
    _board.undo([this] { finish("undo"); });
}

void HelpersSystem::onActivateBomb(Tile& tile)
{
    if (_isInProgress)
        return;
    tellBegins("bomb");
    _currentTile = &tile;
    ++GameModel::current().helpersUsed;
    _isInProgress = true;
    useBomb();
    later(BOMB_WORK, &HelpersSystem::finish, "bomb");
    disarmBomb();
    _board.dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
}

bool HelpersSystem::isBombArmed() const
{
    return _availability.isInUse("bomb");
}

void HelpersSystem::disarmBomb()
{
    if (!isBombArmed())
        return;
    _availability.setInUse("bomb", false);
    _board.dispatcher().send(HelperEvent::HIDE_CUSTOM_CURSOR, {.helper = "bomb"});
}

/// No tile is left on which the bomb could be used.
void HelpersSystem::putBombAway()
{
    disarmBomb();
    refuse("bomb");
    tellUsed("bomb");
}

void HelpersSystem::useBomb()
{
    playSound("useBombHelper");
    if (TutorialsModel::isBoosterBombStart) {
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_TUTORIAL_BOMB2_ANIM_START);
        later(BOMB_WORK, FunnelController::funnel, FunnelController::FUNNEL_BOOSTER_TUTORIAL_BOMB2_ANIM_END);
    }
    TutorialsModel::isBoosterBombStart = false;
}

void HelpersSystem::runIncidentalHelper(const Tile& tile)
{
    const bool isBomb = tile.helper() == ITile::INCIDENTAL_BOMB;
    if (!isBomb && tile.helper() != ITile::INCIDENTAL_HINT)
        return;
    if (isBomb) {
        _board.dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        _board.screen().helperActivateSound("bombIncidental");
        useBomb();
        later(BOMB_WORK, &HelpersSystem::tellUsed, "bomb");
    } else {
        _board.screen().helperActivateSound(MagnifyingGlass::NAME);
        _glass.use(TUNING->incidentalGlassSteps);
        tellUsed(MagnifyingGlass::NAME);
    }
    StatsController::current().setStatsData("levelNo", _board.boardUtils().levelVO().number);
    later(1, [isBomb] {
        StatsController::current().helperStat({.helper = isBomb ? "incidental_bomb" : "incidental_hint"});
    });
}

/// In the first levels, boosters are free when no match is left.
bool HelpersSystem::isFreeLevel() const
{
    const Value config = Context::config();
    if (_board.isPoi())
        return _board.boardUtils().levelVO().number <= config["FREE_BOOSTER_POI"].number();
    return !UserModel::current().isLevelFinished(static_cast<int>(config["FREE_BOOSTER_LEVEL"].whole()));
}

bool HelpersSystem::checkReshuffle()
{
    const BoardUtils& utils = _board.boardUtils();
    if (isBombArmed() && !utils.hasTileForBomb())
        putBombAway();
    const GameModel& game = GameModel::current();
    if (!game.playing || utils.tasks().goldenAnimationRun() || utils.tilesLeft() == 0 || _isInProgress ||
        isBombArmed() || utils.hasNextMatch())
        return false;
    _mustBeDivided = utils.grid().piles().size() == 1;
    if (_board.tutorials().checkReshuffleTutorials(_mustBeDivided)) {
        _lastCheck = "tutorial";
        return true;
    }

    const Value config = Context::config();
    const bool isFree = isFreeLevel();
    const bool isGiven = _mustBeDivided || (isFree && config["FREE_AUTOMATIC_BOOSTER_ENABLED"]);
    const bool isOfferedFree = isFree && config["FREE_OUT_OF_MOVES_ENABLED"];
    // A player who owns a shuffle is not asked to buy one.
    const bool ownsShuffle = HelpersModel::current().getAmount(HelpersModel::SHUFFLE) > 0 && game.timeLeft() > 0;
    const bool isWithTime = !game.isInfinityTime() && !_mustBeDivided && (isGiven || isOfferedFree || !ownsShuffle);
    const char* helper = isWithTime ? HelpersModel::EXTRA_TIME_RESHUFFLE : HelpersModel::SHUFFLE;
    _lastCheck = isGiven ? "given" : "offered";
    if (isGiven)
        HelpersModel::current().useHelper(helper, {.localOnly = true, .isFree = true, .isStuck = _mustBeDivided});
    else
        _board.dispatcher().send(isWithTime ? OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT
                                            : OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT,
                                 {.initObj = {.isFree = isOfferedFree, .helper = helper}});
    return true;
}

void HelpersSystem::showTimeoutAlert()
{
    const BoardUtils& utils = _board.boardUtils();
    if (utils.getSelectablePairs().empty() && utils.grid().piles().size() > 1 && !isFreeLevel())
        _board.dispatcher().send(OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT, {.initObj = {.helper = "shuffle"}});
    else
        _board.dispatcher().send(OpenAlertEvent::OUT_OF_TIME_ALERT);
}

std::string HelpersSystem::traceInfo() const
{
    std::ostringstream text;
    text << std::boolalpha << "-helpers system\nactive: " << GameModel::current().activeHelper
         << ", in progress: " << _isInProgress << "\nbomb armed: " << isBombArmed()
         << "\nmust be divided: " << _mustBeDivided << "\nlast check: " << _lastCheck << "\n";
    return text.str();
}
