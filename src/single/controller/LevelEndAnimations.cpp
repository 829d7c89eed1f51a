/*
 * Plays the animations between the recorded end of a level and the return to the map. The jingles
 * are prepared when the level starts; the recorded attempt then begins a chain of steps. Each step
 * gets the callback `then` and hands it on, until `finish` calls it and the level is left. One
 * clip at a time is kept in `_levelEndClip`, which the resize listener also uses to place it.
 */
#include "controller/LevelEndAnimations.h"

#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "controller/VoiceLines.h"
#include "events/AttemptEvent.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "services/FunnelController.h"
#include "tween/Tween.h"
#include "utils/DisplayUtil.h"

namespace {

constexpr double MODAL_BACKGROUND_ALPHA = 0.7, LEVEL_FAILED_JINGLE_VOLUME = 0.25;
constexpr const char* LEVEL_FAILED_JINGLE = "levelFailed";
/// The last levels that are reported to the funnel, the statistics about how far new players get. The second number is
/// the last stage of the third house.
constexpr int LAST_LEVEL_WITH_REPORTED_END_ANIMATION = 50, LAST_HOUSE_STAGE_WITH_REPORTED_END_ANIMATION = 30009;

// Each map has its own jingle: map 3 gives "levelComplete3". Preparing and playing both take the
// name from here, so that they mean the same sound.
std::string chooseVictoryJingle()
{
    return "levelComplete" + std::to_string(LevelsModel::SELECTED_MAP);
}

void funnel(const char* poiStep, const char* levelStep, int levelNo)
{
    // Ordinary levels are reported from 2 to 50, so levels 1 and 51 send nothing. Stages of a
    // house have numbers of their own and are reported up to 30009.
    const bool isPoi = LevelsModel::isPoi(levelNo);
    if (isPoi ? levelNo <= LAST_HOUSE_STAGE_WITH_REPORTED_END_ANIMATION
              : 2 <= levelNo && levelNo <= LAST_LEVEL_WITH_REPORTED_END_ANIMATION)
        FunnelController::funnel(LangManager::current().setKeywords(isPoi ? poiStep : levelStep, levelNo));
}

} // namespace

LevelEndAnimations::LevelEndAnimations(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(_dispatcher, GameEvent::START_GAME, &LevelEndAnimations::prepareJingles);
    listen(_dispatcher, AttemptEvent::RECORDED, &LevelEndAnimations::onAttemptRecorded);
    listen(_dispatcher, ScreenEvent::RESIZE, &LevelEndAnimations::updateClipPosition);
}

LevelEndAnimations::~LevelEndAnimations()
{
    removeCallbacks();
}

/// Loads the jingles when the level begins. They are long, and have to start together with their animations.
void LevelEndAnimations::prepareJingles()
{
    const SoundsManager& sounds = SoundsManager::current();
    // Held until `finish`, so the sounds stay prepared during the level. A new start replaces the
    // previous pair.
    _jingles = {sounds.prepareSound(chooseVictoryJingle()), sounds.prepareSound(LEVEL_FAILED_JINGLE)};
}

// The callback copies `end`, because the animations run on long after this call has returned.
// `leaveLevel` is called only at the end of the chain.
void LevelEndAnimations::onAttemptRecorded(const GameEndVO& end)
{
    const GameModel& game = GameModel::current();
    if (game.gameStarted()) // otherwise the attempt has ended before a restart
        showLevelEndAnimations(end.ending, game.levelNo(), [end] { GameModel::current().leaveLevel(end); });
}

// Chooses where the chain begins. A won POI level starts with the burst, while a lost one goes
// straight to the last clip. An ordinary level shows the key animation first, unless all items
// were collected or the player left; so a win with items missing still shows the key.
void LevelEndAnimations::showLevelEndAnimations(const std::string& ending, int levelNo, const Callback& then)
{
    const GameModel& game = GameModel::current();
    const bool isWon = ending == GameModel::END_SUCCESS;
    if (game.isPOI() && isWon)
        showPoiVictoryAnimation(ending, levelNo, then);
    else if (game.isPOI() || game.lastResult.allItemsCollected || ending == GameModel::END_EXIT)
        showWinLoseAnimation(ending, levelNo, then);
    else
        showKeyAnimation(ending, levelNo, then);
}

void LevelEndAnimations::showPoiVictoryAnimation(const std::string& ending, int levelNo, const Callback& then)
{
    const Ref<Clip> burst = AssetsManager::current().createBundleAnimation("SimpleHelperAnimation", "GameBase");
    // Without the burst, the chain continues directly with the last clip and skips the key
    // animation.
    if (!burst)
        return showWinLoseAnimation(ending, levelNo, then);
    playLevelEndClip(burst, [=, this] { showKeyAnimation(ending, levelNo, then); });
}

/// The bar that shows the level's reward, such as a key, plays its last animation and calls `callBack` at the end.
void LevelEndAnimations::showKeyAnimation(const std::string& ending, int levelNo, const Callback& then)
{
    // The chain rests until a receiver of this event calls `callBack`; without that call the level
    // is not left.
    _dispatcher.send(GameEvent::SHOW_FINAL_ANIMATION,
                     {.endType = ending, .callBack = [=, this] { showWinLoseAnimation(ending, levelNo, then); }});
}

void LevelEndAnimations::showWinLoseAnimation(const std::string& ending, int levelNo, const Callback& then)
{
    // A player who leaves sees no clip and hears no jingle.
    if (ending == GameModel::END_EXIT)
        return finish(then);
    const bool isWon = ending == GameModel::END_SUCCESS;
    const std::string complete = "LevelComplete" + std::to_string(LevelsModel::SELECTED_MAP);
    // Sent before the clip is created, so the start is reported even if the clip is missing; the
    // end is reported only after a clip has played.
    if (isWon)
        funnel(FunnelController::FUNNEL_POI_X_COMPLETE_ANIM_START, FunnelController::FUNNEL_LEVEL_X_COMPLETE_ANIM_START,
               levelNo);
    const Ref<Clip> clip = isWon ? AssetsManager::current().createBundleAnimation(complete, complete)
                                 : AssetsManager::current().createBundleAnimation("LevelFailed", "GameAll");
    // A missing clip must not keep the player in the level. This check comes before the background
    // is added, so there is nothing to remove here.
    if (!clip)
        return finish(then);
    VoiceLines::playEndCurrentSound(ending);
    const Ref<SoundChannel> jingle =
        isWon ? SoundsManager::current().playSound(chooseVictoryJingle(),
                                                   SoundsMap::getSoundVolume(chooseVictoryJingle()))
              : SoundsManager::current().playSound(LEVEL_FAILED_JINGLE, LEVEL_FAILED_JINGLE_VOLUME);
    // The clip's length in milliseconds: 90 frames at 30 per second give 3000, so a jingle of 4000
    // fades the music out and one of 2500 does not.
    if (jingle && jingle->length() > 1000 * clip->frameCount() / clip->frameRate())
        SoundsMap::current().fadeOutMusic(); // only for a long jingle, because after a short one there would be silence
    // The clip has one mascot for each map, so all but that of the selected map are hidden.
    if (!isWon)
        for (int map = 1; map <= SetupMap::MAPS; ++map)
            clip->showPart("animation_mascot_m" + std::to_string(map), map == LevelsModel::SELECTED_MAP);
    PopUpManager::current().addBackgroundScreen(MODAL_BACKGROUND_ALPHA);
    playLevelEndClip(clip, [=, this] {
        if (isWon)
            funnel(FunnelController::FUNNEL_POI_X_COMPLETE_ANIM_END, FunnelController::FUNNEL_LEVEL_X_COMPLETE_ANIM_END,
                   levelNo);
        // Also sent if the key animation was skipped, so receivers must accept it without an
        // earlier `SHOW_FINAL_ANIMATION`.
        _dispatcher.send(GameEvent::HIDE_FINAL_ANIMATION);
        PopUpManager::current().removeBackgroundScreen();
        finish(then);
    });
}

void LevelEndAnimations::playLevelEndClip(Ref<Clip> clip, const Callback& onComplete)
{
    // From here on `isRunning` is true, and a resize moves this clip.
    _levelEndClip = std::move(clip);
    _levelEndClip->setLooping(false);
    _levelEndClip->setTouchable(false);
    LayersManager::current().addChild(_levelEndClip, LayersManager::TOP_LAYER);
    updateClipPosition();
    _levelEndClip->addListener<ClipEvent>(ClipEvent::COMPLETE, *this, [this, onComplete](const ClipEvent&) {
        // The member is emptied before `onComplete` runs, because that call may start the next
        // clip and store it in the same member. Emptying it afterwards would lose the new clip.
        std::exchange(_levelEndClip, nullptr)->dispose();
        onComplete();
    });
    // Starts only when the clip has its place and its listener, so that its end cannot be missed.
    _levelEndClip->playFrom(1);
}

void LevelEndAnimations::updateClipPosition()
{
    // A resize can come at a time when no clip is playing.
    if (_levelEndClip)
        DisplayUtil::fixAnimationPlace(*_levelEndClip);
}

/// Calls `then` in the next frame: the board may have ended the level, and must not be destroyed during its own call.
void LevelEndAnimations::finish(const Callback& then)
{
    // Both the clip's end and the early returns pass through here, so the sounds are released in
    // each case, before `then` leaves the level.
    _jingles.clear();
    later(0, then);
}
