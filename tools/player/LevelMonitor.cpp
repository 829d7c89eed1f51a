#include "LevelMonitor.h"

#include "LevelPlayer.h"
#include "RandomPlayer.h"
#include "ScreenContents.h"
#include "app/Application.h"
#include "display/Stage.h"
#include "events/HelperEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ProductEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "ui/Button.h"
#include "ui/Panel.h"
#include "utils/StringUtil.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/game/Board.h"
#include "view/game/systems/EndingSystem.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

#include <algorithm>

namespace {

constexpr std::string_view LEVEL_ALERTS[] = {
    OpenAlertEvent::OUT_OF_TIME_ALERT.name, OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT.name,
    OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name, OpenAlertEvent::EXIT_GAME_ALERT.name};

/// Returns the classes and names of a view and its parents.
std::string describe(const DisplayObject* view)
{
    std::string text;
    for (; view; view = view->parent())
        text += std::string(text.empty() ? "" : " in ") + typeid(*view).name() + " " + view->name;
    return text;
}

/// Returns whether the player can continue with this button. The close button of an offer does not count, since it
/// declines the offer; neither do the switches for sound and music.
bool continuesLevel(const Button& button)
{
    constexpr const char* NAMES[] = {"settingsButton", "resumeButton",   "helperButton",   "useButton", "adsButton",
                                     "cancelButton",   "continueButton", "purchaseButton", "okButton",  "selectButton"};
    const auto* offer = PopUpManager::current().getTopPanel<BuyHelperAlert>();
    if (button.name == "closeButton")
        return !offer || !button.isDescendantOf(*offer); // the close button of a store leads back to the offer
    return std::ranges::count(NAMES, button.name) > 0;
}

} // namespace

LevelMonitor::LevelMonitor()
{
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, GameEvent::START_GAME, &LevelMonitor::onStart);
    listen(dispatcher, GameEvent::END_GAME_CALLED, &LevelMonitor::onEnd);
    listen(dispatcher, ProductEvent::REQUEST_PRODUCT_BUY_LIVES, &LevelMonitor::onBuyLives);
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &LevelMonitor::onActivateHelper);
    // a refused booster is returned to the player, so its coins are not lost either
    for (const auto type : {HelperEvent::HELPER_USED, HelperEvent::HELPER_REFUSED})
        listen(dispatcher, type, &LevelMonitor::onHelperUsed);
}

bool LevelMonitor::isBoardTouchable()
{
    const DisplayObject* hit = Context::stage().hitTest(AlignUtil::screenCenter());
    return LevelPlayer::board() && hit && hit->isDescendantOf(LevelPlayer::gameScreen().playground());
}

void LevelMonitor::reportFault(const std::string& fault)
{
    if (_fault.empty())
        _fault = fault;
}

void LevelMonitor::check(double seconds)
{
    reportFault(_priceMonitor.fault());
    if (ScreensManager::current().currentScreenName() != ScreensMap::GAME_SCREEN || !GameModel::current().playing ||
        !Application::current().isActive())
        return;
    checkTime(seconds);
    checkClock(seconds);
    checkNotStuck(seconds);
    checkCoins(seconds);
    checkAlerts();
}

/// Alerts of the level must not open above other panels, since the player would not see why they open. Exceptions are
/// panels that the player opens, and tutorials.
void LevelMonitor::checkAlerts()
{
    const auto before = std::exchange(_openAlerts, {});
    bool isOverOthers = false;
    for (const Ref<DisplayObject>& view : PopUpManager::current().displayRoot().children()) {
        const auto* panel = dynamic_cast<const Panel*>(view.get());
        if (!panel)
            continue;
        if (const auto alert = std::ranges::find(LEVEL_ALERTS, panel->name); alert != std::end(LEVEL_ALERTS)) {
            _openAlerts.insert(*alert);
            if (isOverOthers && !before.contains(*alert) && *alert != OpenAlertEvent::EXIT_GAME_ALERT.name)
                reportFault(panel->name + " opens over something else");
        }
        isOverOthers = isOverOthers || panel->isVisible();
    }
}

void LevelMonitor::onStart()
{
    _attemptEndCount = 0;
    _boardCoveredSeconds = _wrongClockSeconds = _stuckSeconds = 0;
    _boughtBooster.clear();
    acceptSpentCoins();
}

// ---- time

/// An animation may cover the board for a moment while time runs, so one second is allowed.
void LevelMonitor::checkTime(double seconds)
{
    const int timeLeft = GameModel::current().timeLeft();
    if (isBoardTouchable())
        _boardCoveredSeconds = 0;
    else if (_boardCoveredSeconds == 0 || timeLeft > _timeLeftWhenCovered) {
        _boardCoveredSeconds = seconds;
        _timeLeftWhenCovered = timeLeft;
    } else if ((_boardCoveredSeconds += seconds) > 2 && timeLeft < _timeLeftWhenCovered - 1)
        reportFault("time runs although the board is covered by " +
                    describe(Context::stage().hitTest(AlignUtil::screenCenter())));
}

/// The clock has to show the time left. Won seconds are only added when they have flown there, which takes a moment.
void LevelMonitor::checkClock(double seconds)
{
    constexpr double MAX_WRONG_CLOCK_SECONDS = 5;
    const GameModel& game = GameModel::current();
    const std::string time = StringUtil::formatTime(game.timeLeft());
    _wrongClockSeconds = game.isInfinityTime() || ScreenContents::hasText(time) ? 0 : _wrongClockSeconds + seconds;
    if (_wrongClockSeconds > MAX_WRONG_CLOCK_SECONDS)
        reportFault("the clock does not show the time left, " + time);
}

// ---- possible actions

void LevelMonitor::checkNotStuck(double seconds)
{
    constexpr double MAX_ANIMATION_SECONDS = 20, MAX_LEVEL_ENDING_SECONDS = 60;
    const bool isFree = isBoardTouchable();
    const auto buttons = isFree ? std::vector<Button*>() : RandomPlayer::tappableButtons();
    const bool canGoOn =
        isFree ? LevelPlayer::board()->boardUtils().hasNextMatch() || HelpersSystem::current().isBombArmed()
               : std::ranges::any_of(buttons, [](const Button* button) { return continuesLevel(*button); }) &&
                     PopUpManager::current().isAnyPanelVisible();
    _stuckSeconds = canGoOn || TutorialsModel::isTutorialDisplayed() ? 0 : _stuckSeconds + seconds;
    if (_stuckSeconds > (EndingSystem::isLevelEnding() ? MAX_LEVEL_ENDING_SECONDS : MAX_ANIMATION_SECONDS))
        reportFault("the player can't do anything");
}

// ---- coins

void LevelMonitor::acceptSpentCoins()
{
    _coins = UserModel::current().coins();
}

void LevelMonitor::checkCoins(double seconds)
{
    constexpr double MAX_BOOSTER_DELAY = 10;
    const int coins = UserModel::current().coins(), before = std::exchange(_coins, coins);
    // If the player has fewer coins than the price by now, all of them are spent.
    if (before > coins && before - coins != std::min(before, std::exchange(_expectedLivesPrice, 0)))
        reportFault(std::to_string(before - coins) + " coins were spent without a result");
    if (!_boughtBooster.empty() && !GamePause::isOn() && (_secondsSincePurchase += seconds) > MAX_BOOSTER_DELAY)
        reportFault(_boughtBooster + " was bought but did not work");
}

/// Lives are paid when the server has answered, which can happen in the next level.
void LevelMonitor::onBuyLives(const ProductEvent& event)
{
    const ProductVO* lives = ProductsModel::current().getProductById(event.productId);
    _expectedLivesPrice = lives ? static_cast<int>(lives->price) : 0;
}

/// The booster has been paid before this event. A bomb is excluded, because it waits until the player throws it.
void LevelMonitor::onActivateHelper(const HelperEvent& event)
{
    const int coins = UserModel::current().coins();
    if (std::exchange(_coins, coins) <= coins || event.helper == HelpersModel::BOMB)
        return;
    _boughtBooster = event.helper;
    _secondsSincePurchase = 0;
}

void LevelMonitor::onHelperUsed(const HelperEvent& event)
{
    if (event.helper == _boughtBooster)
        _boughtBooster.clear();
}

// ---- end of an attempt

void LevelMonitor::onEnd(const GameEvent::AttemptEnd& event)
{
    if (!GameModel::current().gameStarted())
        return; // the player has left a level that was already won, which counts as a victory now
    if (++_attemptEndCount > 1)
        reportFault("an attempt ends twice");
    if (!isEndingJustified(event.endType))
        reportFault(event.endType + " without a reason");
    if (event.endType == GameModel::END_SUCCESS && event.stars == 0)
        reportFault("a victory without a star");
    if (!_boughtBooster.empty() && event.endType != GameModel::END_EXIT)
        reportFault(_boughtBooster + " was bought for a level that is over");
}

bool LevelMonitor::isEndingJustified(const std::string& ending) const
{
    const GameModel& game = GameModel::current();
    if (ending == GameModel::END_EXIT)
        return wasAlertOpen(OpenAlertEvent::EXIT_GAME_ALERT.name);
    if (ending == GameModel::END_SUCCESS)
        return game.isPOI() ? game.tilesLeft() == 0 : game.checkTaskDone();
    if (ending == GameModel::END_TIMEOUT)
        return game.timeLeft() == 0 && wasAlertOpen(OpenAlertEvent::OUT_OF_TIME_ALERT.name);
    const BoardUtils& board = BoardUtils::current();
    if (ending == GameModel::END_TASKS_LOSE && board.tilesLeft() == 0)
        return true;
    const bool isOffered =
        wasAlertOpen(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name) ||
        (ending == GameModel::END_MOVESOUT && wasAlertOpen(OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT.name));
    return !board.hasNextMatch() && isOffered;
}
