/*
 * Keeps the shown time, the clock booster's button and the end animation in step with the game
 * model. Won seconds are already part of the model's time, so they are held back from the display
 * until their flying text lands. Each change of the time also decides whether the button slides in
 * or out. At the end of a level, a derived class creates the clip and uses the helpers here to
 * animate, finish and remove it. A derived class also has to create `txtTime` and call
 * `resetCountdown` at each start.
 */
#include "view/bars/CountdownBar.h"

#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/SubscriptionModel.h"
#include "model/TutorialsModel.h"
#include "services/DataReaders.h"
#include "systems/board/BoardConfig.h"
#include "systems/tasks/TasksSystem.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"
#include "view/game/elements/Tile.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{CountdownBar::readTuning};

namespace {

constexpr double HIDDEN_CLOCK_BUTTON_Y = -200; // where the clock booster's button waits above the bar
constexpr int LAST_SECONDS_WITH_TICK_SOUND = 10;

int extraSecondsOfBooster(const std::string& helper)
{
    const HelperVO* record = HelpersModel::current().getHelper(helper);
    // An unknown booster counts as one that gives no time, and `onActivateHelper` ignores both.
    return record ? record->extraTime() : 0;
}

} // namespace

void CountdownBar::readTuning(const Value& data)
{
    CLOCK_BOOSTER_APPEAR_TIME = static_cast<int>(data["CLOCK_BOOSTER_APPEAR_TIME"].integer());
}

CountdownBar::CountdownBar(EventSender& dispatcher, std::string name)
    : LevelBar(dispatcher),
      name(std::move(name)),
      _clockButton(Button::createButton(
          AssetsManager::current().getTexture("bars/clockButton"), [this] { onClockButtonClick(); },
          LangManager::current().getLang("helper_clock_label",
                                         {std::to_string(extraSecondsOfBooster(HelpersModel::CLOCK))}),
          LayoutManager::askStyle(this->name + ".clockButton.label")))
{
    // The parameter `name` has been moved from, so the member is read instead. The layout's y is
    // overwritten below with the waiting position; `slideClockButton` asks the layout again for
    // the target.
    LayoutManager::apply(_clockButton.get(), this->name + ".clockButton");
    addChild(_clockButton);
    _clockButton->name = "clockButton";
    _clockButton->setY(HIDDEN_CLOCK_BUTTON_Y);
}

void CountdownBar::dispose()
{
    // The touch blocker is a child of a global layer, not of this bar, so disposing of the bar's
    // own children wouldn't remove it and the stage would stay blocked.
    removeLevelEndClip();
    LevelBar::dispose();
}

void CountdownBar::setupListeners()
{
    listen(dispatcher, GameEvent::REMAINING_TIME_CHANGED, &CountdownBar::onTimeChanged);
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &CountdownBar::onActivateHelper);
    listen(dispatcher, GameEvent::CHECK_EXTRA_TIME, &CountdownBar::onExtraTime);
    listen(dispatcher, GameEvent::END_GAME_CALLED, &CountdownBar::removeClockButton);
    listen(dispatcher, GameEvent::HIDE_FINAL_ANIMATION, &CountdownBar::removeLevelEndClip);
}

void CountdownBar::resetCountdown()
{
    removeLevelEndClip();
    isInfinityTime = GameModel::current().isInfinityTime();
    // A derived class may lower this limit for a short attempt, but only after this call.
    secondsLeftWhenClockButtonAppears = CLOCK_BOOSTER_APPEAR_TIME;
    _bonusSecondsInFlight = 0;
    txtTime->setText("");
    _isClockButtonHidden = true;
    _clockButton->setVisible(false);
    _clockButton->setY(HIDDEN_CLOCK_BUTTON_Y);
}

void CountdownBar::onTimeChanged()
{
    updateTimeLeft();
    const int seconds = GameModel::current().timeLeft();
    // Ticks from 10 down to 1, but not at 0.
    if (!isInfinityTime && 0 < seconds && seconds <= LAST_SECONDS_WITH_TICK_SOUND)
        SoundsManager::current().playSound("second");
}

void CountdownBar::updateTimeLeft()
{
    const int seconds = GameModel::current().timeLeft();
    // With 40 seconds in the model and 10 in flight, the text shows 30. The maximum keeps it from
    // going below 0 when more seconds are in flight than are left.
    showTimeLeft(std::max(0, seconds - _bonusSecondsInFlight));
    // The button follows the model's full time, not the shown one. The extra second keeps it from
    // moving back and forth at the limit: with a limit of 30 it comes at 30 and leaves at 32.
    if (_isClockButtonHidden ? seconds <= secondsLeftWhenClockButtonAppears
                             : seconds > secondsLeftWhenClockButtonAppears + 1)
        slideClockButton(_isClockButtonHidden);
}

void CountdownBar::showTimeLeft(int seconds)
{
    if (!isInfinityTime)
        txtTime->setText(StringUtil::formatTime(seconds));
}

void CountdownBar::onActivateHelper(const HelperEvent& event)
{
    const int seconds = extraSecondsOfBooster(event.helper);
    if (seconds == 0 || isInfinityTime)
        return;
    if (event.helper == HelpersModel::CLOCK)
        animateSecondsToTimer(seconds, getHelperAsTutorialBubble().center(), 0);
    else // the other booster that gives time shows a large clock in the middle of the stage
        animateSecondsToTimer(seconds, AlignUtil::screenCenter(), HelpersSystem::TUNING->effectDelay);
}

/// For an undo, `event.tiles` is empty, so that no seconds fly.
void CountdownBar::onExtraTime(const GameEvent::ExtraTimeRequest& event)
{
    // Each tile sends its own text with the full amount, so two tiles with 5 seconds each put 10
    // seconds in flight. The cast relies on the tiles in this event being `Tile` objects.
    for (const ITile* tile : event.tiles)
        animateSecondsToTimer(
            event.seconds,
            static_cast<const Tile*>(tile)->toGlobal({BoardConfig::TILE_WIDTH / 2, BoardConfig::TILE_HEIGHT / 2}), 0.5);
}

/// The text starts slowly, so that the player can read it, and fades quickly, so that it doesn't hide the time for
/// long.
void CountdownBar::animateSecondsToTimer(int seconds, Point from, double delay)
{
    constexpr double TIME_TEXT_FADE_TIME = 0.15;
    const Ref<TextField> text =
        DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("GameScreen.txtExtraSeconds"));
    text->setText("+" + std::to_string(seconds));
    AlignUtil::pivotCenter(text.get());
    text->setPosition(fromGlobal(from));
    addChild(text);
    // Counted before the display is refreshed, so that the new seconds don't show up before the
    // text arrives. `onBonusSecondsLanded` takes off the same amount.
    _bonusSecondsInFlight += seconds;
    updateTimeLeft();
    AlignUtil::flyPath(*this, *text, txtTime->bounds().center(),
                       {.scale = 1, .duration = 1, .delay = delay, .ease = Ease::quadIn})
        .then([=, this] {
            DisplayUtil::fade(*text, TIME_TEXT_FADE_TIME);
            onBonusSecondsLanded(seconds);
        });
}

void CountdownBar::onBonusSecondsLanded(int seconds)
{
    _bonusSecondsInFlight -= seconds;
    updateTimeLeft();
}

void CountdownBar::slideClockButton(bool isIn)
{
    // Changed before the tween starts, since the time can change during the slide and
    // `updateTimeLeft` would otherwise start the same slide again.
    _isClockButtonHidden = !isIn;
    if (!isIn) {
        tween(*_clockButton, 0.5, {.y = HIDDEN_CLOCK_BUTTON_Y}, Ease::cubicOut).then([this] {
            // Reads the flag again at the end of the slide: if the button has been called back in
            // the meantime, it stays visible.
            _clockButton->setVisible(!_isClockButtonHidden);
        });
        return;
    }
    _clockButton->setVisible(true);
    _clockButton->setTouchable(false);
    // A limit lowered for a short attempt only delays the first appearance. If the button came at
    // 15 seconds, it now stays until more than 31 are left, so a few won seconds don't take it
    // away.
    secondsLeftWhenClockButtonAppears = CLOCK_BOOSTER_APPEAR_TIME;
    tween(*_clockButton, 0.7, {.y = LayoutManager::askPoint(name + ".clockButton").y}, Ease::bounceInOut).then([this] {
        _clockButton->setTouchable(true);
        onClockButtonShown();
    });
}

/// Called when the level ends, since the booster can't be used any more.
void CountdownBar::removeClockButton()
{
    // No time of 0 or more reaches this limit, so later time changes can't bring the button back.
    secondsLeftWhenClockButtonAppears = -1;
    if (!_isClockButtonHidden)
        slideClockButton(false);
}

void CountdownBar::onClockButtonClick()
{
    const HelperVO* clock = HelpersModel::current().getHelper(HelpersModel::CLOCK);
    // The tutorial call stands last, so that it is reached only if the booster exists, no offer is
    // open, using it makes sense and no other booster is in progress.
    if (!clock || HelpersSystem::isBoosterOfferOpen() || !HelperAvailability::isUseful(HelpersModel::CLOCK) ||
        HelpersSystem::current().helperInProgress() || TutorialsModel::showHelperTutorial(HelpersModel::CLOCK))
        return;
    // A booster without a price is used even if the player owns none. With an amount of 0 and a
    // cost of 50, the purchase is offered instead.
    if (clock->amount > 0 || clock->cost <= 0)
        HelpersModel::current().useHelper(HelpersModel::CLOCK);
    else
        ConfirmBuyHelperPanel::offerHelper(HelpersModel::CLOCK);
    dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
}

Rect CountdownBar::getHelperAsTutorialBubble() const
{
    return _clockButton->transformedBounds(_clockButton->matrixTo(nullptr));
}

void CountdownBar::blockTouches()
{
    _touchBlocker = make<Quad>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, PopUpManager::BACKGROUND_SCREEN_COLOR);
    // The quad is invisible but still catches touches. Finishing the animation doesn't remove it;
    // `removeLevelEndClip` does.
    _touchBlocker->setAlpha(0);
    LayersManager::current().addChild(_touchBlocker, LayersManager::TOP_LAYER);
}

void CountdownBar::finishLevelEndAnimation()
{
    if (levelEndClip) {
        levelEndClip->stop(true);
        // Keeps a later event of the clip from finishing the animation a second time.
        levelEndClip->removeListeners(*this);
    }
    if (txtAwardCoins) // the text has to be gone when the guide appears
        tween(*txtAwardCoins, 0.3, {.alpha = 0}).after(0.2);
    // The callback is emptied before it is called, so it runs once even if this method is called
    // again, also from within the callback.
    if (const auto next = std::exchange(levelEndCallback, {}))
        next();
}

void CountdownBar::removeLevelEndClip()
{
    for (const Ref<DisplayObject>& view :
         std::initializer_list<Ref<DisplayObject>>{levelEndClip, txtAwardCoins, _touchBlocker})
        if (view)
            view->dispose();
    // The null pointers tell delayed calls such as `showWonCoins` that the animation is gone, and
    // make a repeated call harmless.
    levelEndClip = nullptr;
    txtAwardCoins = nullptr;
    _touchBlocker = nullptr;
}

void CountdownBar::showWonCoins(double coins)
{
    if (!txtAwardCoins)
        return;
    const double multiplier = SubscriptionModel::coinsMultiplier();
    // Counting passes fractions, so the number is rounded: 149.6 with a multiplier of 2 starts the
    // text with "+150 x2".
    txtAwardCoins->setText("+" + StringUtil::addDigitSeparators(static_cast<int64_t>(MathUtil::round(coins))) +
                           (multiplier > 1 ? " x" + Value(multiplier).text() : "") + " " +
                           LangManager::current().getLang("coins_reward"));
}

double CountdownBar::secondsUntilFrame(int frame) const
{
    // Needs a clip. From frame 1 at 30 frames per second, frame 61 is 2 seconds away; a frame
    // already passed gives 0.
    return std::max(0, frame - levelEndClip->frame()) / levelEndClip->frameRate();
}

void CountdownBar::animateDuringClip(int fromFrame, int toFrame, const std::function<void(double part)>& show)
{
    const double wait = secondsUntilFrame(fromFrame);
    // Runs by time, not by the clip's frames, so the clip has to start playing right after this
    // call. From frame 1 at 30 frames per second, frames 61 to 91 give a wait of 2 seconds and a
    // duration of 1.
    tween(show, secondsUntilFrame(toFrame) - wait, 0, 1, Ease::linear).after(wait);
}

void CountdownBar::countSecondsDown(int fromFrame, int toFrame)
{
    animateDuringClip(fromFrame, toFrame, [this, seconds = GameModel::current().timeLeft()](double part) {
        // The seconds are read once, at the call. Rounding up keeps 0 for the very end: halfway
        // through 9 seconds, 4.5 is shown as 5.
        txtTime->setText(StringUtil::formatTime(static_cast<int>(std::ceil(seconds * (1 - part)))));
    });
}
