#include "view/alerts/level/BuyHelperAlert.h"

#include "base/Missing.h"
#include "controller/Context.h"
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
#include "time/Timer.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"
#include "view/components/SadMascot.h"

namespace {

constexpr double SECOND = 1, DECLINE_DELAY = 0.6;
constexpr int LAST_SECONDS = 3;  // each of these seconds ticks twice
constexpr double HEAD_ROOM = 30; // height of the coins bar above the alert's background

std::string balance()
{
    return StringUtil::addDigitSeparators(UserModel::current().coins());
}

} // namespace

void BuyHelperAlert::createChildren()
{
    const HelperVO* helper = HelpersModel::current().getHelper(offer.helper);
    if (!helper) {
        Missing::report("booster", offer.helper);
        return decline();
    }
    const LangManager& texts = LangManager::current();
    const Parts parts(*this, offer.name), shared(*this, "NoPossibleMovesAlert");
    support = parts.image("support", "outOfSupport");
    addSadMascot(shared, "mascotLose");
    title = texts.getLang(offer.title);
    titleStyle = LayoutManager::askStyle(parts.key("titleStyle"));
    createPictures(parts, *helper);
    if (!isTutor) {
        parts.text("countdown", texts.getLang("alert_continue_countdown"));
        parts.image("helperCostSupport", "panels/helperCostSupport");
        _txtTimer = parts.text("txtTimer", "");
    }
    createButtons(parts, *helper);
    closeButton = shared.button("closeButton", "panels/closeButton", "", [this] { onEndGameClick(); });
    shared.image("currencyBar", "bars/coinsBar");
    _txtBalance = shared.text("txtBalance", balance());
    shared.image("currencyBalanceSymbol", "bars/coin");

    listen(*this, PanelEvent::ON_OPEN_TRANSITION_START, &BuyHelperAlert::place);
    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &BuyHelperAlert::onOpened);
    listen(*dispatcher, PanelEvent::PANEL_CLOSED, &BuyHelperAlert::offerAgain);
    listen(*dispatcher, UserEvent::USER_DATA_CHANGE, &BuyHelperAlert::onUserData);
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &BuyHelperAlert::onAdsReady);
    count(static_cast<int>(Context::config()["OUT_OF_MOVES_COUNT_DOWN_TIMER"].whole()));
    OAlert::createChildren();
}

/// Creates the buttons. Either the one with the price or the one to use the booster is visible, beside the ad's button
/// if there is one. A free booster has no ad.
void BuyHelperAlert::createButtons(const Parts& parts, const HelperVO& helper)
{
    const LangManager& texts = LangManager::current();
    helperButton = parts.button("helperButton", "panels/purchaseButton", "", [this] { onBuyClick(); });
    const Parts price(helperButton->container(), offer.name);
    price.image("currencySymbol", "bars/coin");
    price.text("txtCost", StringUtil::addDigitSeparators(helper.cost));
    helperButton->setPrice(std::to_string(helper.cost));
    useButton = parts.button("useButton", "panels/okButton", texts.getLang(offer.useLabel), [this] { onUseClick(); });
    const bool hasPrice = helper.cost > 0 && !isFree, isForSale = hasPrice && helper.amount == 0;
    helperButton->setVisible(isForSale);
    useButton->setVisible(!isForSale);

    if (isTutor || !hasPrice || offer.film.empty() || !AdMediationModel::current().getItem(offer.film))
        return;
    const Parts withFilm(*this, "OutOfTimeAlert");
    adsButton = withFilm.button("adsButton", "ads4Button", texts.getLang("button_free"), [this] { onAdsClick(); });
    adsButton->setPrice(Button::FILM);
    LayoutManager::apply(helperButton.get(), withFilm.key("adsHelperButton"));
    AlignUtil::centerMiddle(helperButton, useButton.get());
    onAdsReady();
}

/// Puts the alert at the lower edge of the screen, so that the board stays visible.
void BuyHelperAlert::place()
{
    const Rect plate = support->bounds(), stage = AlignUtil::stageRect();
    const double scale = std::min({1.0, stage.width / plate.width, stage.height / (plate.height + HEAD_ROOM)});
    setScale(scale);
    setPosition((stage.width - plate.width * scale) / 2, stage.height - plate.height * scale);
}

void BuyHelperAlert::onResize()
{
    place();
}

void BuyHelperAlert::onOpened()
{
    SoundsManager::current().playSound("noMatchesLeft");
}

// ---- the countdown

void BuyHelperAlert::count(int seconds)
{
    if (isTutor)
        return;
    const bool isFirst = std::exchange(_timer, seconds) == 0; // no tick, since the alert's own sound plays
    _txtTimer->setText(std::to_string(seconds));
    if (!isFirst)
        tick(seconds > LAST_SECONDS ? 1 : 2);
    if (seconds > 0)
        _countdown = later(SECOND, &BuyHelperAlert::count, seconds - 1);
    else
        _countdown = later(DECLINE_DELAY, &BuyHelperAlert::decline);
}

void BuyHelperAlert::tick(int times)
{
    SoundsManager::current().playSound("second");
    if (times > 1)
        timer(500ms, &BuyHelperAlert::tick, times - 1);
}

/// Called when any panel has closed. If this alert is on top again, the player can choose again and the countdown
/// continues.
void BuyHelperAlert::offerAgain()
{
    const PopUpManager& popUps = PopUpManager::current();
    if (popUps.panelsNo() != 1 || popUps.getPanel<BuyHelperAlert>() != this)
        return;
    _choiceMade = false;
    stopCountdown();
    count(_timer);
}

// ---- the choice

bool BuyHelperAlert::choose()
{
    if (std::exchange(_choiceMade, true))
        return false;
    stopCountdown();
    return true;
}

void BuyHelperAlert::onUseClick()
{
    if (choose())
        use();
}

void BuyHelperAlert::use()
{
    HelpersModel::current().useHelper(offer.helper, {.isFree = isFree});
    close();
}

void BuyHelperAlert::onBuyClick()
{
    if (choose() && HelpersModel::current().useHelper(offer.helper, {.fromOOM = true}))
        close();
}

void BuyHelperAlert::decline()
{
    if (!choose())
        return;
    close();
    GameModel::current().endGame(offer.ending);
}

void BuyHelperAlert::askToLeave()
{
    if (choose())
        dispatcher->send(OpenAlertEvent::EXIT_GAME_ALERT);
}

// ---- ads

/// Shows an ad. Its reward is a booster in the player's stock, which is then used at once.
void BuyHelperAlert::onAdsClick()
{
    if (choose())
        dispatcher->send(OpenPanelEvent::FILM_PANEL,
                         {.initObj = {.placement = offer.film, .onSeen = [own = Weak(this)] {
                                          if (own)
                                              own->onUseClick();
                                      }}});
}

void BuyHelperAlert::onAdsReady()
{
    if (adsButton)
        adsButton->setEnabled(AdMediationModel::current().isReady(offer.film));
}

void BuyHelperAlert::onUserData()
{
    _txtBalance->setText(balance());
}
