/*
 * Builds an offer from the data of a subclass and lets a single choice decide how it ends. The
 * clicks and the expired countdown go through tryToRegisterChoice, which stops the countdown and
 * turns down whatever follows the first choice. Using, buying and declining close the alert, and
 * declining also ends the level with offer.ending. The exit question or an ad leaves it open, and
 * once they have closed, resumeCountdownIfOnTop frees the choice and goes on from the stored
 * second. Subclasses must set offer, isFree and isTutor before they call createChildren, because
 * the buttons and texts are built from them there.
 */
#include "view/alerts/level/BuyHelperAlert.h"

#include "base/Missing.h"
#include "events/AdsEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "time/Timer.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"
#include "view/components/SadMascot.h"

namespace {

constexpr double COUNTDOWN_INTERVAL = 1, AUTO_DECLINE_DELAY = 0.6;
constexpr int LAST_SECONDS_WITH_DOUBLE_TICK = 3;       // how many of the last seconds tick twice
constexpr double SPACE_ABOVE_ALERT_FOR_COINS_BAR = 30; // height of the coins bar above the alert's background

std::string formattedCoinBalance()
{
    return StringUtil::addDigitSeparators(UserModel::current().coins());
}

} // namespace

void BuyHelperAlert::createChildren()
{
    // An unknown booster ends the level at once, because declineOffer closes the alert and passes
    // on offer.ending. No button exists then, so a subclass must check useButton before using it
    // after this call.
    const HelperVO* helper = HelpersModel::current().getHelper(offer.helper);
    if (!helper) {
        Missing::report("booster", offer.helper);
        return declineOffer();
    }
    const LangManager& texts = LangManager::current();
    // The mascot, the close button and the coins bar use the layout keys of NoPossibleMovesAlert
    // in each of these offers, so a change of those keys moves them everywhere.
    const LayoutParts parts(*this, offer.layout), shared(*this, "NoPossibleMovesAlert");
    support = parts.image("support", "outOfSupport");
    addSadMascot(shared, "mascotLose");
    title = texts.getLang(offer.title);
    titleStyle = LayoutManager::askStyle(parts.key("titleStyle"));
    createHelperPictures(parts, *helper);
    // In a tutorial _txtTimer stays null; countDown returns before it would use it.
    if (!isTutor) {
        parts.text("countdown", texts.getLang("alert_continue_countdown"));
        parts.image("helperCostSupport", "panels/helperCostSupport");
        _txtTimer = parts.text("txtTimer", "");
    }
    createButtons(parts, *helper);
    closeButton = shared.button("closeButton", "panels/closeButton", "", [this] { onEndGameClick(); });
    shared.image("currencyBar", "bars/coinsBar");
    _txtBalance = shared.text("txtBalance", formattedCoinBalance());
    shared.image("currencyBalanceSymbol", "bars/coin");

    listen(*this, PanelEvent::ON_OPEN_TRANSITION_START, &BuyHelperAlert::updatePosition);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &BuyHelperAlert::onAlertOpened);
    listen(*dispatcher, PanelEvent::PANEL_CLOSED, &BuyHelperAlert::resumeCountdownIfOnTop);
    listen(*dispatcher, UserEvent::USER_DATA_CHANGE, &BuyHelperAlert::onUserDataChange);
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &BuyHelperAlert::onAdsReady);
    // Must come after txtTimer is created, because countDown writes the first number immediately.
    countDown(static_cast<int>(Context::config()["OUT_OF_MOVES_COUNT_DOWN_TIMER"].integer()));
    OAlert::createChildren();
}

/// Creates the buttons. Either the one with the price or the one to use the booster is visible, beside the ad's button
/// if there is one. A free booster has no ad.
void BuyHelperAlert::createButtons(const LayoutParts& parts, const HelperVO& helper)
{
    const LangManager& texts = LangManager::current();
    helperButton = parts.button("helperButton", "panels/purchaseButton", "", [this] { onBuyClick(); });
    const LayoutParts price(helperButton->container(), offer.layout);
    price.image("currencySymbol", "bars/coin");
    price.text("txtCost", StringUtil::addDigitSeparators(helper.cost));
    helperButton->setPrice(std::to_string(helper.cost));
    useButton =
        parts.button("useButton", "panels/okButton", texts.getLang(offer.useButtonLabel), [this] { onUseClick(); });
    // With a cost of 900 and an empty stock, the button with the price shows. With two in stock,
    // or with isFree set, the use button shows instead. A cost of 0 counts as free too.
    const bool hasPrice = helper.cost > 0 && !isFree, isForSale = hasPrice && helper.amount == 0;
    helperButton->setVisible(isForSale);
    useButton->setVisible(!isForSale);

    if (isTutor || !hasPrice || offer.adPlacement.empty() || !AdMediationModel::current().getItem(offer.adPlacement))
        return;
    const LayoutParts withFilm(*this, "OutOfTimeAlert");
    adsButton = withFilm.button("adsButton", "ads4Button", texts.getLang("button_free"), [this] { onAdsClick(); });
    adsButton->setPrice(Button::AD_PRICE);
    // Beside an ad the price button gets another layout. The use button is centred on it, because
    // either of the two can be the visible one.
    LayoutManager::apply(helperButton.get(), withFilm.key("adsHelperButton"));
    AlignUtil::centerMiddle(helperButton, useButton.get());
    onAdsReady();
}

/// Puts the alert at the lower edge of the screen, so that the board stays visible.
void BuyHelperAlert::updatePosition()
{
    const Rect plate = support->bounds(), stage = AlignUtil::stageRect();
    // Shrinks the alert if needed but never enlarges it. On a stage of 400 x 700, a plate of 500 x
    // 600 gives min(1, 0.8, 1.11) = 0.8, so the alert lands at x = 0 and y = 700 - 480 = 220.
    const double scale =
        std::min({1.0, stage.width / plate.width, stage.height / (plate.height + SPACE_ABOVE_ALERT_FOR_COINS_BAR)});
    setScale(scale);
    setPosition((stage.width - plate.width * scale) / 2, stage.height - plate.height * scale);
}

void BuyHelperAlert::onResize()
{
    updatePosition();
}

void BuyHelperAlert::onAlertOpened()
{
    SoundsManager::current().playSound("noMatchesLeft");
}

// Shows one second and schedules the next. From 5, it shows 5 silently, ticks once at 4 and twice
// each at 3, 2, 1 and 0, then declines 0.6 seconds after the 0 appears. The second is stored so
// that an interrupted countdown can go on from it.
void BuyHelperAlert::countDown(int seconds)
{
    if (isTutor)
        return;
    // no tick in the first second, because the alert's own sound plays
    const bool isFirst = std::exchange(_secondsUntilDecline, seconds) == 0;
    _txtTimer->setText(std::to_string(seconds));
    if (!isFirst)
        playTickSounds(seconds > LAST_SECONDS_WITH_DOUBLE_TICK ? 1 : 2);
    if (seconds > 0)
        _countdown = later(COUNTDOWN_INTERVAL, &BuyHelperAlert::countDown, seconds - 1);
    else
        _countdown = later(AUTO_DECLINE_DELAY, &BuyHelperAlert::declineOffer);
}

// Plays one tick now and the next half a second later. That delay is not held in _countdown, so
// stopCountdown doesn't cancel it.
void BuyHelperAlert::playTickSounds(int times)
{
    SoundsManager::current().playSound("second");
    if (times > 1)
        timer(500ms, &BuyHelperAlert::playTickSounds, times - 1);
}

/// Called when any panel has closed. If this alert is on top again, the player can choose again and the countdown
/// continues.
void BuyHelperAlert::resumeCountdownIfOnTop()
{
    const PopUpManager& popUps = PopUpManager::current();
    if (popUps.panelsNo() != 1 || popUps.getPanel<BuyHelperAlert>() != this)
        return;
    _hasPlayerChosen = false;
    // A panel can close while the countdown is still running. Without this cancel, two chains of
    // calls would count side by side. The interrupted second is then shown again in full.
    stopCountdown();
    countDown(_secondsUntilDecline);
}

bool BuyHelperAlert::tryToRegisterChoice()
{
    // The exchange sets the flag and reads its old value in one step, so only the first caller
    // gets true until resumeCountdownIfOnTop resets it.
    if (std::exchange(_hasPlayerChosen, true))
        return false;
    stopCountdown();
    return true;
}

void BuyHelperAlert::onUseClick()
{
    if (tryToRegisterChoice())
        useOfferedHelper();
}

void BuyHelperAlert::useOfferedHelper()
{
    HelpersModel::current().useHelper(offer.helper, {.isFree = isFree});
    close();
}

void BuyHelperAlert::onBuyClick()
{
    // If useHelper returns false, the alert stays open with the choice still registered. The
    // buttons react again once a panel has closed and this alert is on top.
    if (tryToRegisterChoice() && HelpersModel::current().useHelper(offer.helper, {.fromOOM = true}))
        close();
}

void BuyHelperAlert::declineOffer()
{
    // A choice made earlier wins, so a late call can't end a level that the player has just
    // continued.
    if (!tryToRegisterChoice())
        return;
    close();
    GameModel::current().endGame(offer.ending);
}

void BuyHelperAlert::openExitAlert()
{
    // Registering the choice stops the countdown while the question is open. The alert itself
    // stays, so that ExitGameAlert can find it and read its ending.
    if (tryToRegisterChoice())
        dispatcher->send(OpenAlertEvent::EXIT_GAME_ALERT);
}

/// Shows an ad. Its reward is a booster in the player's stock, which is then used at once.
void BuyHelperAlert::onAdsClick()
{
    // The callback holds only a weak reference, because the alert may be gone when the ad closes.
    // It goes through onUseClick and thus needs the choice to be free again.
    if (tryToRegisterChoice())
        dispatcher->send(OpenPanelEvent::REWARDED_AD_PANEL,
                         {.initObj = {.placement = offer.adPlacement, .onAdClosed = [own = Weak(this)] {
                                          if (own)
                                              own->onUseClick();
                                      }}});
}

void BuyHelperAlert::onAdsReady()
{
    // The button is null if createButtons found no ad to offer. That method also calls this one
    // directly, to set the button's first state without waiting for an event.
    if (adsButton)
        adsButton->setEnabled(AdMediationModel::current().isReady(offer.adPlacement));
}

void BuyHelperAlert::onUserDataChange()
{
    _txtBalance->setText(formattedCoinBalance());
}
