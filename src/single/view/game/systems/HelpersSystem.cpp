/*
 * Takes a booster from its activation to the event that reports it as used. If it has an effect
 * here, `_isHelperInProgress` is set, the delay and a possible pause pass, its apply method runs,
 * and `finish` clears the flag. The bomb differs: activation arms it, and a later tap on a tile
 * spends it. The lamp burns on after its booster has finished, so `_lampTimer` reports its end
 * separately. `checkReshuffle` and `showTimeoutAlert` help a player who has no match or no time
 * left.
 */
#include "view/game/systems/HelpersSystem.h"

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
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "time/Timer.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"

#include <map>
#include <sstream>

static const DataReaders::TuningReader tuningReader{HelpersSystem::readTuning};

namespace {

constexpr int CLOCK_TICK_COUNT = 3;
// Shared by the tapped bomb, the bomb inside a tile and the tutorial's funnel step, so that these
// end together.
constexpr double DELAY_UNTIL_BOMB_USED = 0.21; // seconds until a thrown bomb counts as used
/// How many seconds after a tap on the shuffle all tiles are outside the screen, so that the lamp can be switched off.
constexpr double LAMP_OFF_DELAY_AFTER_SHUFFLE = 1.2;

void playSound(const char* id)
{
    SoundsManager::current().playSound(id);
}

} // namespace

// Looks for open panels by name, so a new kind of offer is not noticed until its name is added to
// this list.
bool HelpersSystem::isBoosterOfferOpen()
{
    for (const std::string_view name :
         {OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name, OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT.name,
          OpenAlertEvent::OUT_OF_TIME_ALERT.name, OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL.name})
        if (PopUpManager::current().getPanel(name))
            return true;
    return false;
}

// How a booster is started: `run` is called on this system once the delay is over and the game is
// not paused. An entry that gives just `run` waits for the common delay and adds no time.
struct HelpersSystem::Effect {
    void (HelpersSystem::*run)();
    double extraDelay = 0; // seconds that this booster waits longer than `HelpersTuning::effectDelay`
    bool addsTime = false; // the booster also adds time to the level, which `AttemptClock` does
};

HelpersSystem::HelpersSystem(Board& board) : _board(board), _magnifyingGlass(board)
{
    GameModel::current().helpersUsed = 0;
    // Marks the lamp without sending `HELPER_IS_USING`. The light and the timer are set later by
    // `restoreLampHelpers`, which in turn does not touch this mark.
    if (BoardUtils::current().levelVO().order > 1 && board.screen().lampProgressNo() > 0)
        _availability.setInUse("lamp", true); // the lamp was lit on the last stage and continues on this one
    listen(board.dispatcher(), HelperEvent::ACTIVATE_HELPER, &HelpersSystem::onActivateHelper);
    listen(board.dispatcher(), GameEvent::PAUSE_GAME, &HelpersSystem::onPauseGame);
    listen(board.dispatcher(), GameEvent::RESUME_GAME, &HelpersSystem::onResumeGame);
    listen(board.dispatcher(), GameEvent::TIME_IS_UP, &HelpersSystem::showTimeoutAlert);
    listen(board.dispatcher(), GameEvent::END_GAME_CALLED, &HelpersSystem::disarmBomb);
}

// Sorts an activation into three paths: the bomb is armed and waits for a tap, a name without an
// entry in the table is reported as used after a moment, and the rest run their entry after the
// delay.
void HelpersSystem::onActivateHelper(const HelperEvent& event)
{
    static const std::map<std::string, Effect> effects{
        {"shuffle", {&HelpersSystem::applyShuffle}},
        {"magnifyingGlass", {&HelpersSystem::applyMagnifyingGlass}},
        {"lamp", {&HelpersSystem::applyLamp}},
        {"undo", {&HelpersSystem::applyUndo, 0.8}},
        {"clock", {.run = &HelpersSystem::applyClock, .addsTime = true}},
        {"extraTime", {.run = &HelpersSystem::applyExtraTime, .addsTime = true}},
        {"extraTimeReshuffle", {.run = &HelpersSystem::applyExtraTimeReshuffle, .addsTime = true}},
    };
    const bool isBomb = event.helper == "bomb";
    const auto effect = effects.find(event.helper);
    const bool hasEffect = effect != effects.end();
    if (!isBomb && (!hasEffect || effect->second.addsTime))
        // no effect on the board; the booster is applied elsewhere
        sendHelperStarted(event.helper);
    // A second bomb, or one that could remove no tile, is refused like a booster that arrives
    // while another is being applied. The check comes before `activeHelper` is set, so a refusal
    // leaves the name of the current booster in place.
    if (_isHelperInProgress || (isBomb && (isBombArmed() || !_board.boardUtils().hasTileRemovableByBomb())))
        return sendHelperRefused(event.helper);
    GameModel::current().activeHelper = event.helper;
    _board.screen().helperActivateSound(event.helper);
    if (isBomb) {
        // An armed bomb is not counted in `helpersUsed` yet, because it may still be returned.
        // `onActivateBomb` counts it.
        _availability.setInUse("bomb", true); // the player has to tap a tile first
        return _board.dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "bombInHand"});
    }
    // `_isHelperInProgress` stays false on this path, so the board is not blocked during the 100
    // ms.
    if (!hasEffect) {
        timer(100ms, &HelpersSystem::sendHelperUsed, event.helper);
        return;
    }
    // Set before the delay rather than when the effect starts, so that a second booster can't slip
    // in while this one is waiting.
    _isHelperInProgress = true;
    ++GameModel::current().helpersUsed;
    // If the tuning sets a delay of 0.5, the undo waits 0.5 + 0.8 = 1.3 seconds and a shuffle 0.5.
    later(TUNING->effectDelay + effect->second.extraDelay, &HelpersSystem::startEffectWhenUnpaused, effect->second);
}

// The delay may run out while the game is paused. The effect is then held back until play goes on.
void HelpersSystem::startEffectWhenUnpaused(const Effect& effect)
{
    GamePause::current().callWhenUnpaused(*this, effect.run);
}

/// Called when a booster has been applied. From now on, taps and other boosters are possible again.
void HelpersSystem::finish(const std::string& helper)
{
    // The flag has to be cleared first, since `sendHelperUsed` leaves `activeHelper` alone while a
    // booster is in progress.
    _isHelperInProgress = false;
    sendHelperUsed(helper);
}

/// Also called when the lamp goes out, which can happen while another booster is being applied.
void HelpersSystem::sendHelperUsed(const std::string& helper)
{
    // If the lamp goes out during a shuffle, `activeHelper` keeps naming the shuffle. If it goes
    // out while the player holds a bomb, the name becomes "bomb", otherwise it becomes empty.
    if (!_isHelperInProgress)
        GameModel::current().activeHelper = isBombArmed() ? "bomb" : "";
    _board.dispatcher().send(HelperEvent::HELPER_USED, {.helper = helper});
}

void HelpersSystem::sendHelperStarted(const std::string& helper) const
{
    _board.dispatcher().send(HelperEvent::HELPER_STARTED, {.helper = helper});
}

/// Reports that the booster can't be applied now, so that the player keeps it.
void HelpersSystem::sendHelperRefused(const std::string& helper) const
{
    _board.dispatcher().send(HelperEvent::HELPER_REFUSED, {.helper = helper});
}

void HelpersSystem::setHelperInUse(const std::string& helper, bool isUsing)
{
    _availability.setInUse(helper, isUsing);
    _board.dispatcher().send(HelperEvent::HELPER_IS_USING, {.helper = helper, .isUsing = isUsing});
}

void HelpersSystem::applyShuffle()
{
    if (TutorialsModel::isBoosterReshuffleStart)
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_ANIM_START);
    reshuffle("shuffle", _mustDividePile);
    // The constant counts from the tap, but this code runs after the effect delay, which is
    // therefore subtracted: with a delay of 0.5, the lamp goes off 1.2 - 0.5 = 0.7 seconds from
    // now.
    if (_lampTimer.isPending())
        later(LAMP_OFF_DELAY_AFTER_SHUFFLE - TUNING->effectDelay, [this] {
            if (_isHelperInProgress) // if there are few tiles, the shuffle may have ended already
                _board.lamp(false);
        });
}

void HelpersSystem::applyExtraTimeReshuffle()
{
    playClockSound(CLOCK_TICK_COUNT);
    reshuffle("extraTimeReshuffle", false);
}

// Common part of both shuffles. `BOARD_STOP` is sent here and its counterpart `BOARD_START` in
// `onShuffled`, which the board calls back.
void HelpersSystem::reshuffle(const std::string& helper, bool mustBeDivided)
{
    sendHelperStarted(helper);
    _board.reshuffle(mustBeDivided, [this, helper] { onShuffled(helper); });
    _board.dispatcher().send(BoardEvent::BOARD_STOP);
}

void HelpersSystem::onShuffled(const std::string& helper)
{
    // Comes before `BOARD_START`, so that listeners of that event no longer find a booster in
    // progress.
    finish(helper);
    _board.dispatcher().send(BoardEvent::BOARD_START);
    if (helper != "shuffle")
        return;
    // The lamp's time runs on during the shuffle. If it ended meanwhile, the timer is no longer
    // pending and the lamp stays off.
    if (_lampTimer.isPending())
        _board.lamp(true);
    if (TutorialsModel::isBoosterReshuffleStart)
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_ANIM_END);
    // Cleared at the end and not in `applyShuffle`, because the end of the animation has to be
    // reported as well.
    TutorialsModel::isBoosterReshuffleStart = false;
}

/// Only plays the sound, since `AttemptClock` adds the seconds.
void HelpersSystem::applyClock()
{
    playClockSound(CLOCK_TICK_COUNT);
    timer(100ms, &HelpersSystem::finish, "clock");
}

void HelpersSystem::applyExtraTime()
{
    playClockSound(CLOCK_TICK_COUNT);
    timer(100ms, &HelpersSystem::finish, "extraTime");
}

void HelpersSystem::playClockSound(int times)
{
    constexpr double CLOCK_TICK_INTERVAL = 0.4;
    // Three ticks sound at 0, 0.4 and 0.8 seconds. The clock booster itself finishes after 0.1, so
    // its last ticks are heard when other boosters are possible again.
    for (int i = 0; i < times; ++i)
        later(CLOCK_TICK_INTERVAL * i, playSound, "second");
}

void HelpersSystem::applyMagnifyingGlass()
{
    if (_board.boardUtils().findHintTiles({}).empty())
        sendHelperRefused(MagnifyingGlass::NAME);
    else {
        sendHelperStarted(MagnifyingGlass::NAME);
        _magnifyingGlass.addMatchesToShow(TUNING->magnifyingGlassMatches);
    }
    // Needed after a refusal too: the booster was marked as in progress before its effect began,
    // and that mark would block the boosters that follow.
    finish(MagnifyingGlass::NAME);
}

// Finishes at once although the lamp stays lit, so that other boosters can be used in its light.
// `HELPER_USED` is therefore sent twice for a lamp: here and when it goes out.
void HelpersSystem::applyLamp()
{
    playSound("useLampHelper");
    sendHelperStarted("lamp");
    switchLampOn(TUNING->lampSeconds);
    setHelperInUse("lamp", true);
    finish("lamp");
}

void HelpersSystem::restoreLampHelpers(int progress)
{
    // With 10 seconds in the tuning and a progress of 30, the lamp is lit for 10 * 70 / 100.0 = 7
    // more seconds. The divisor is a double, so fractions of a second are kept.
    if (progress > 0)
        switchLampOn(TUNING->lampSeconds * (100 - progress) / 100.0);
}

void HelpersSystem::switchLampOn(double seconds)
{
    _board.lamp(true);
    // Without this, the timer of a lamp that is still lit would put out the new one too early. The
    // time starts afresh and is not added to what was left.
    _lampTimer.cancel();
    _lampTimer = later(seconds, &HelpersSystem::switchLampOff);
}

void HelpersSystem::switchLampOff()
{
    _board.lamp(false);
    setHelperInUse("lamp", false);
    // Not `finish`, which would also clear the progress flag of another booster that is being
    // applied at this moment.
    sendHelperUsed("lamp");
}

void HelpersSystem::applyUndo()
{
    _board.boardUtils().hasUndoTiles() ? sendHelperStarted("undo") : sendHelperRefused("undo");
    // Called after a refusal as well, because `finish` is left to this callback in both cases.
    _board.undo([this] { finish("undo"); });
}

// Spends the armed bomb on the tapped tile. The tile is just remembered for `currentTile`; nothing
// in this method removes it. If another booster is being applied, the tap is ignored and the bomb
// stays armed.
void HelpersSystem::onActivateBomb(Tile& tile)
{
    if (_isHelperInProgress)
        return;
    sendHelperStarted("bomb");
    _currentTile = &tile;
    ++GameModel::current().helpersUsed;
    _isHelperInProgress = true;
    useBomb();
    later(DELAY_UNTIL_BOMB_USED, &HelpersSystem::finish, "bomb");
    // The bomb is disarmed before the delayed `finish` runs, which would otherwise enter "bomb" as
    // the active booster again.
    disarmBomb();
    _board.dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
}

bool HelpersSystem::isBombArmed() const
{
    return _availability.isInUse("bomb");
}

void HelpersSystem::disarmBomb()
{
    // The game's end calls this whether or not a bomb is armed; without one, no cursor event is
    // sent.
    if (!isBombArmed())
        return;
    _availability.setInUse("bomb", false);
    _board.dispatcher().send(HelperEvent::HIDE_CUSTOM_CURSOR, {.helper = "bomb"});
}

/// The player gets the active bomb back, because no tile is left on which it could be used.
void HelpersSystem::returnUnusedBomb()
{
    // Has to be first: `sendHelperUsed` looks at the armed state to decide what `activeHelper`
    // becomes.
    disarmBomb();
    sendHelperRefused("bomb");
    sendHelperUsed("bomb");
}

void HelpersSystem::useBomb()
{
    playSound("useBombHelper");
    if (TutorialsModel::isBoosterBombStart) {
        FunnelController::funnel(FunnelController::FUNNEL_BOOSTER_TUTORIAL_BOMB2_ANIM_START);
        later(DELAY_UNTIL_BOMB_USED, FunnelController::funnel,
              FunnelController::FUNNEL_BOOSTER_TUTORIAL_BOMB2_ANIM_END);
    }
    // Cleared right away, so the next bomb is not reported to the funnel. The delayed end event is
    // already scheduled and doesn't depend on the flag.
    TutorialsModel::isBoosterBombStart = false;
}

// Boosters found in tiles skip the usual path: they set no progress flag, send no `HELPER_STARTED`
// and are not counted in `helpersUsed`.
void HelpersSystem::runIncidentalHelper(const Tile& tile)
{
    const bool isBomb = tile.helper() == ITile::INCIDENTAL_BOMB;
    if (!isBomb && tile.helper() != ITile::INCIDENTAL_HINT)
        return;
    if (isBomb) {
        _board.dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        _board.screen().helperActivateSound("bombIncidental");
        useBomb();
        later(DELAY_UNTIL_BOMB_USED, &HelpersSystem::sendHelperUsed, "bomb");
    } else {
        _board.screen().helperActivateSound(MagnifyingGlass::NAME);
        _magnifyingGlass.addMatchesToShow(TUNING->incidentalGlassMatches);
        sendHelperUsed(MagnifyingGlass::NAME);
    }
    StatsController::current().setStatsData("levelNo", _board.boardUtils().levelVO().number);
    // Captures the kind of booster instead of the tile, which may be gone a second later. The
    // level number has been stored above for the same delayed report.
    later(1, [isBomb] {
        StatsController::current().helperStat({.helper = isBomb ? "incidental_bomb" : "incidental_hint"});
    });
}

/// In the first levels, boosters are free when no match is left.
bool HelpersSystem::areBoostersFree() const
{
    const Value config = Context::config();
    // Houses compare the level's number: with a limit of 3, levels 1 to 3 are free. Elsewhere
    // boosters are free until the configured level has been finished.
    if (_board.isPoi())
        return _board.boardUtils().levelVO().number <= config["FREE_BOOSTER_POI"].number();
    return !UserModel::current().isLevelFinished(static_cast<int>(config["FREE_BOOSTER_LEVEL"].integer()));
}

bool HelpersSystem::checkReshuffle()
{
    const BoardUtils& utils = _board.boardUtils();
    // Done before the test below, where a bomb that is still armed counts as a possible move and
    // would prevent help for a stuck player.
    if (isBombArmed() && !utils.hasTileRemovableByBomb())
        returnUnusedBomb();
    const GameModel& game = GameModel::current();
    if (!game.playing || utils.tasks().goldenAnimationRun() || utils.tilesLeft() == 0 || _isHelperInProgress ||
        isBombArmed() || utils.hasNextMatch())
        return false;
    // Remembered in a field because `applyShuffle` needs it later, when the shuffle given or
    // offered here is activated.
    _mustDividePile = utils.grid().piles().size() == 1;
    if (_board.tutorials().checkReshuffleTutorials(_mustDividePile)) {
        _lastReshuffleHelp = "tutorial";
        return true;
    }

    const Value config = Context::config();
    const bool isFree = areBoostersFree();
    // A single pile gets its shuffle as a gift even beyond the free levels.
    const bool isGiven = _mustDividePile || (isFree && config["FREE_AUTOMATIC_BOOSTER_ENABLED"]);
    const bool isOfferedFree = isFree && config["FREE_OUT_OF_MOVES_ENABLED"];
    // A player who owns a shuffle is not asked to buy one.
    const bool ownsShuffle = HelpersModel::current().getAmount(HelpersModel::SHUFFLE) > 0 && game.timeLeft() > 0;
    // Outside the free levels and with several piles, a player who owns a shuffle and has 30
    // seconds left gets the plain shuffle alert. At 0 seconds, or without a shuffle, the offer
    // includes extra time. A single pile or a level without a time limit leads to the plain
    // shuffle.
    const bool isWithTime = !game.isInfinityTime() && !_mustDividePile && (isGiven || isOfferedFree || !ownsShuffle);
    const char* helper = isWithTime ? HelpersModel::EXTRA_TIME_RESHUFFLE : HelpersModel::SHUFFLE;
    _lastReshuffleHelp = isGiven ? "given" : "offered";
    if (isGiven)
        HelpersModel::current().useHelper(helper, {.localOnly = true, .isFree = true, .isBoardStuck = _mustDividePile});
    else
        _board.dispatcher().send(isWithTime ? OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT
                                            : OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT,
                                 {.initObj = {.isFree = isOfferedFree, .helper = helper}});
    return true;
}

void HelpersSystem::showTimeoutAlert()
{
    const BoardUtils& utils = _board.boardUtils();
    // The combined offer is for a player who has run out of moves and time together. A single pile
    // gets the plain alert, since `checkReshuffle` can give it a shuffle.
    if (utils.getSelectablePairs().empty() && utils.grid().piles().size() > 1 && !areBoostersFree())
        _board.dispatcher().send(OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT, {.initObj = {.helper = "shuffle"}});
    else
        _board.dispatcher().send(OpenAlertEvent::OUT_OF_TIME_ALERT);
}

std::string HelpersSystem::traceInfo() const
{
    std::ostringstream text;
    text << std::boolalpha << "-helpers system\nactive: " << GameModel::current().activeHelper
         << ", in progress: " << _isHelperInProgress << "\nbomb armed: " << isBombArmed()
         << "\nmust be divided: " << _mustDividePile << "\nlast check: " << _lastReshuffleHelp << "\n";
    return text.str();
}
