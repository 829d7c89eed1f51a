/*
 * Runs the bar through an attempt. The start of the game resets the countdown and decides between
 * a plain key and the clip for a player who already has all chests; the start of the board plays
 * that clip. At the end, a clip for victory or defeat replaces the key, and its named events drive
 * sounds, the coin text and the callback that lets the level's end continue. The countdown, the
 * clip and the callback are state of the base class, so its reset has to run before anything here
 * changes them.
 */
#include "view/bars/ChestKeyBar.h"

#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "events/BoardEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/SubscriptionModel.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

namespace {

constexpr int CHESTS_PER_LEVEL = 3;
constexpr int LAST_SECONDS_SHOWN_IN_RED = 5;
// In a very short attempt: seconds from its start until the clock booster appears.
constexpr int MIN_SECONDS_FROM_START_TO_CLOCK_BUTTON = 5;
constexpr Color LAST_SECONDS_RED = 0xff0000;
// The last level for which this bar reports funnel steps: statistics about how far new players get.
constexpr int LAST_LEVEL_WITH_REPORTED_KEY_ANIMATION = 3;
// Frames of the clip "KeyWin" between which the seconds run out and the coins are counted.
constexpr int SECONDS_COUNTDOWN_START_FRAME = 68, SECONDS_COUNTDOWN_END_FRAME = 115, COIN_COUNT_START_FRAME = 114,
              COIN_COUNT_END_FRAME = 152;

Ref<Image> createImage(const char* texture, const char* place)
{
    const Ref<Image> image = make<Image>(AssetsManager::current().getTexture(texture));
    LayoutManager::apply(image.get(), place);
    return image;
}

} // namespace

// The base constructor has already added the clock button, so the views added here are drawn above
// it. Their stacking follows the order in which the members are declared in the header, not the
// order of this list.
ChestKeyBar::ChestKeyBar(EventSender& dispatcher)
    : CountdownBar(dispatcher, "ChestKeyBar"),
      _background(addChild(createImage("bars/chestBarHolder", "ChestKeyBar.support"))),
      _keyHolder(addChild(createImage("bars/chestKeyHolder", "ChestKeyBar.keyHolder"))),
      _key(addChild(createImage("bars/chestKey", "ChestKeyBar.key"))),
      _infinityIcon(addChild(createImage("bars/chestInfinity", "ChestKeyBar.infinity"))),
      _txtLabel(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("ChestKeyBar.txtLabel")))),
      _normalTimeColor(LayoutManager::askStyle("ChestKeyBar.txtTime").color)
{
    _txtLabel->setText(LangManager::current().getLang("time_label"));
    // The base class declares this text but doesn't create it, and its reset writes to it, so it
    // has to exist before the first attempt starts. The centered pivot lets the text pulse around
    // its middle.
    txtTime = addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("ChestKeyBar.txtTime")));
    AlignUtil::pivotCenter(txtTime.get());
}

void ChestKeyBar::setupListeners()
{
    CountdownBar::setupListeners();
    listen(dispatcher, GameEvent::START_GAME, &ChestKeyBar::onStartGame);
    listen(dispatcher, BoardEvent::BOARD_START, &ChestKeyBar::onBoardStart);
    listen(dispatcher, GameEvent::SHOW_FINAL_ANIMATION, &ChestKeyBar::onShowFinalAnimation);
}

void ChestKeyBar::onStartGame()
{
    const GameModel& game = GameModel::current();
    const int seconds = game.timeLeft();
    const bool hasKey = game.itemsCollectedNo() < CHESTS_PER_LEVEL;
    resetCountdown();
    // Has to follow the reset, which restores the usual limit. With a limit of 30, an attempt of
    // 20 seconds gets 20 - 5 = 15, so that the booster doesn't appear at once; an attempt of 35
    // seconds or more keeps 30.
    if (seconds <= secondsLeftWhenClockButtonAppears + MIN_SECONDS_FROM_START_TO_CLOCK_BUTTON)
        secondsLeftWhenClockButtonAppears = seconds - MIN_SECONDS_FROM_START_TO_CLOCK_BUTTON;
    _hasBoardStarted = false;
    _key->setVisible(hasKey);
    _infinityIcon->setVisible(hasKey && isInfinityTime);
    _txtLabel->setVisible(hasKey && isInfinityTime);
    txtTime->setVisible(!isInfinityTime);
    txtTime->setColor(_normalTimeColor);
    if (!hasKey)
        createKeyClip("KeyAll");
    const bool hasOnlyClip = !hasKey && isInfinityTime; // neither a time nor a key is shown, only the clip "KeyAll"
    // The holder is positioned at each start, because the previous attempt may have left it in the
    // other place.
    LayoutManager::position(_keyHolder.get(), hasOnlyClip ? "ChestKeyBar.loneKeyHolder" : "ChestKeyBar.keyHolder");
    if (levelEndClip && hasOnlyClip)
        LayoutManager::position(levelEndClip.get(), "ChestKeyBar.loneKey");
    // Comes last, since it compares the time with the limit set above and fills the text that the
    // reset has emptied.
    updateTimeLeft();
}

/// `BOARD_START` is also sent after each shuffle by a booster, but the clip only plays once.
void ChestKeyBar::onBoardStart()
{
    // The flag is set even if there is no clip. While the player still lacks a chest,
    // `levelEndClip` is null and the key stays a plain image.
    if (!std::exchange(_hasBoardStarted, true) && levelEndClip)
        levelEndClip->playFrom(1);
}

void ChestKeyBar::showTimeLeft(int seconds)
{
    CountdownBar::showTimeLeft(seconds);
    // Chosen anew on each call, so the text turns red at 5 seconds and gets its normal color back
    // when won seconds lift it to 6 or more.
    txtTime->setColor(seconds <= LAST_SECONDS_SHOWN_IN_RED ? LAST_SECONDS_RED : _normalTimeColor);
}

void ChestKeyBar::onClockButtonShown()
{
    dispatcher.send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "showHelper", .triggerValue = HelpersModel::CLOCK});
}

Rect ChestKeyBar::asTutorialBubble() const
{
    const Rect place = _background->transformedBounds(_background->matrixTo(nullptr));
    // Leaves a margin of one unit on each side: a bar at x = 10 with a width of 100 gives x = 9
    // and a width of 102.
    return {place.x - 1, place.y - 1, place.width + 2, place.height + 2};
}

/// Adds the clip, but doesn't play it yet: it starts together with the board, or shortly after the level has ended.
void ChestKeyBar::createKeyClip(const char* clip)
{
    // The result may be null. Callers have to test `levelEndClip` afterwards and go on without the
    // animation.
    levelEndClip = AssetsManager::current().createBundleAnimation(clip, "GameAll");
    if (!levelEndClip)
        return;
    levelEndClip->setPosition(LayoutManager::askPoint("ChestKeyBar.key"));
    levelEndClip->setLooping(false);
    levelEndClip->jumpAndStop(1);
    addChild(levelEndClip);
}

void ChestKeyBar::onShowFinalAnimation(const GameEvent::FinalAnimation& event)
{
    const bool isWon = event.endType == GameModel::END_SUCCESS;
    // The clip "KeyAll" may still be there from the start of the attempt. Creating the next clip
    // would overwrite the only pointer to it and leave it on the bar.
    removeLevelEndClip();
    levelEndCallback = event.callBack;
    createKeyClip(isWon ? "KeyWin" : "KeyLose");
    // Without a clip no event would ever arrive, so the stored callback is called right away. That
    // is why it is stored before the clip is created.
    if (!levelEndClip)
        return finishLevelEndAnimation();
    blockTouches();
    if (!isWon && !isInfinityTime)
        pulseTimeText();
    // After a defeat with a time limit, the delay of 1.1 seconds leaves room for the pulse of the
    // time, which takes 0.2 + 0.3 + 0.1 = 0.6 seconds.
    later(isWon ? 0.03 : isInfinityTime ? 0.3 : 1.1, &ChestKeyBar::playKeyClip, isWon);
}

void ChestKeyBar::pulseTimeText()
{
    timeline()
        .add(tween(*txtTime, 0.2, {.scale = 1.2}, Ease::linear))
        .add(tween(*txtTime, 0.3, {.scale = 0.9}, Ease::linear))
        .add(tween(*txtTime, 0.1, {.scale = 1}, Ease::linear));
}

void ChestKeyBar::playKeyClip(bool isWon)
{
    if (!levelEndClip) // the next attempt has begun in the meantime
        return;
    // The listeners are registered with this bar as their owner, so that `finishLevelEndAnimation`
    // can drop them all at once.
    const auto onEvent = [this](std::string_view name, std::function<void()> action) {
        levelEndClip->addListener<ClipEvent>(ClipEvent::named(name), *this, [action](const ClipEvent&) { action(); });
    };
    SoundsManager& sounds = SoundsManager::current();
    // Reached only if nothing has finished the animation earlier, because finishing removes this
    // listener too. After a finish at "stop1" or "stop2", the clip stays until
    // `removeLevelEndClip` is called elsewhere.
    onEvent("complete", [this] {
        finishLevelEndAnimation();
        removeLevelEndClip();
    });
    onEvent("stop1", [this] { onWonCoinsShown(); });
    onEvent("stop2", [this] { onTimeBonusShown(); });
    onEvent("playSoundCoin", [&sounds] { sounds.playSound("coinFly"); });
    onEvent("playSound_1", [&sounds] {
        sounds.playSound("keyToCoins", SoundsMap::getSoundVolume("keyToCoins"));
        sounds.playSound("coinSplittingUp");
    });
    onEvent("showCoins", [this] {
        if (txtAwardCoins)
            tween(*txtAwardCoins, 0.3, {.alpha = 1});
    });
    _key->setVisible(false);
    sounds.playSound(isWon ? "keyStart" : "keyLose");
    if (isWon) {
        txtAwardCoins =
            addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("ChestKeyBar.txtAwardCoins")));
        // The text stays transparent until the clip's event "showCoins" fades it in.
        txtAwardCoins->setAlpha(0);
        showWonCoins(GameModel::current().lastResult.awardCoinsNo);
        reportFunnelStep(FunnelController::FUNNEL_LEVEL_X_KEY_COIN_ANIM_START);
        // Has to happen before the clip plays: the waiting times are computed from its current
        // frame, which is still the first.
        if (GameModel::current().coinsPerSec() > 0)
            turnSecondsIntoCoins();
    }
    levelEndClip->playFrom(1);
}

void ChestKeyBar::turnSecondsIntoCoins()
{
    const GameModel::AttemptResult& end = GameModel::current().lastResult;
    const double from = end.awardCoinsNo;
    // The multiplier is divided out because `showWonCoins` appends it to the text. A total of 301
    // with a multiplier of 2 gives 150, shown as "+150 x2". If the award without the time bonus is
    // 100, the text shows 125 halfway.
    const double to = std::floor(end.totalAwardCoinsNo / SubscriptionModel::coinsMultiplier());
    countSecondsDown(SECONDS_COUNTDOWN_START_FRAME, SECONDS_COUNTDOWN_END_FRAME);
    animateDuringClip(COIN_COUNT_START_FRAME, COIN_COUNT_END_FRAME,
                      [this, from, to](double part) { showWonCoins(from + (to - from) * part); });
}

/// The clip only goes on if the remaining seconds are turned into coins. Otherwise the level's end continues here,
/// after the player has read the reward.
void ChestKeyBar::onWonCoinsShown()
{
    if (GameModel::current().coinsPerSec() > 0)
        return;
    levelEndClip->stop(true);
    if (!SetupMap::FIRST_RUN)
        return finishLevelEndAnimation();
    // Waiting 0.3 seconds and fading for 0.3 seconds matches the 0.6 seconds after which the
    // level's end continues below. Either view may be null.
    for (const Ref<DisplayObject>& view : std::initializer_list<Ref<DisplayObject>>{txtAwardCoins, levelEndClip})
        if (view)
            tween(*view, 0.3, {.alpha = 0}).after(0.3);
    later(0.6, &ChestKeyBar::finishLevelEndAnimation);
}

void ChestKeyBar::onTimeBonusShown()
{
    finishLevelEndAnimation();
    // A victory without coins for seconds stops at "stop1" instead, so it reports the start of the
    // animation but not this step.
    reportFunnelStep(FunnelController::FUNNEL_LEVEL_X_KEY_COIN_ANIM_FINISH);
}

void ChestKeyBar::reportFunnelStep(const char* step) const
{
    const int levelNo = GameModel::current().levelNo();
    // The level number becomes part of the step's name, so levels 1 to 3 are reported as separate
    // steps.
    if (levelNo <= LAST_LEVEL_WITH_REPORTED_KEY_ANIMATION)
        FunnelController::funnel(LangManager::current().setKeywords(step, levelNo));
}
