/*
 * Lets the player open chests after a victory and then claim their items. `createChildren` loads
 * the state of the chests first, because the chests, the row of items and the claim button are
 * built from it. A tapped chest leads to `onUnlock`, which takes the payment and calls `open`; the
 * chest then hands its item to `animateItemIntoRow`, and after the flight `showClose` enables the
 * claim. Delayed calls connect these steps, so a new choice has to cancel those of the previous
 * one. `close` passes the result on to the panel for the end of the level.
 */
#include "view/panels/level/ChestsPanel.h"

#include "app/Application.h"
#include "controller/SetupMap.h"
#include "events/AdsEvent.h"
#include "events/MapEvent.h"
#include "events/PanelEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/StorageManager.h"
#include "managers/ToolTipManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TreasuresModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "model/attempt/RigTables.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "touch/Touch.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "view/panels/level/ChestTiming.h"

// Overwrites the shared `chestTiming`. The panel reads it whenever it starts a delay, so new data
// counts from the next delay on.
static const DataReaders::TuningReader tuningReader{
    [](const Value& data) { chestTiming = fromValue<ChestTiming>(data); }};

namespace {

// In these levels, the player's choice of a chest is reported as a funnel step, for statistics about how far new
// players get.
constexpr int FIRST_LEVEL_WITH_REPORTED_CHEST_CHOICE = 3, LAST_LEVEL_WITH_REPORTED_CHEST_CHOICE = 25;
constexpr int LAST_LEVEL_WITH_REPORTED_PANEL_OPENING =
    50;                                  // the last level for which the opening of this panel is reported
constexpr double ITEM_FLIGHT_TIME = 0.7; // seconds in which an item flies to its place in the row

// ---- example states for `./play --open`: levels in which all chests can be opened
GameEndVO exampleVictory(int levelNo)
{
    return {.levelNo = levelNo, .completed = true, .totalAwardCoinsNo = 40};
}

// The nesting `userData`, `ads_profile`, `placements` is what `load` is given here; both
// placements of this panel are switched on.
void enableExampleAds()
{
    Value placements = Value::list();
    for (const char* name : {AdMediationModel::AD_OPEN_CHEST, AdMediationModel::AD_DOUBLE_COINS})
        placements.add(Value::record({{"name", name}, {"adshow", true}}));
    AdMediationModel::current().load(
        Value::record({{"userData", Value::record({{"ads_profile", Value::record({{"placements", placements}})}})}}));
}

// Searches by index, since the children of the panel also include pictures, texts and buttons. The
// panel must be open already.
void simulateChestTap(int index)
{
    for (const Ref<DisplayObject>& child : PopUpManager::current().getPanel<ChestsPanel>()->children())
        if (auto* chest = dynamic_cast<PrizeChest*>(child.get()); chest && chest->index() == index)
            return chest->simulateTap();
}

// Chest indexes start at 0 here, so `simulateChestTap(1)` taps the middle chest.
const EventsMap::Route<ChestsPanel> route{
    OpenPanelEvent::CHESTS_PANEL,
    {{"closed", exampleVictory(12)},
     {"opening", exampleVictory(12), {}, [] { simulateChestTap(1); }, 3},
     {"forCoins", exampleVictory(13), {}, [] { simulateChestTap(0); }, 8},
     {"forFilm", exampleVictory(14), enableExampleAds, [] { simulateChestTap(2); }, 8}}};

} // namespace

ChestsPanel::ChestsPanel()
{
    offsets = Point{5, 5};
}

/// The level is looked up each time, since a sign-in replaces all `LevelVO` objects.
const LevelVO& ChestsPanel::level() const
{
    // `createChildren` stops early if the level does not exist, so the code that runs after that
    // check may dereference the result.
    return *LevelsModel::current().getLevel(_gameEnd.levelNo);
}

bool ChestsPanel::isMultipleChestsAvailable() const
{
    return _gameEnd.levelNo >= Context::config()["MIN_OPEN_MULTIPLE_CHESTS_LEVEL"].integer();
}

// Both limits are included: levels 3 and 25 are reported, levels 2 and 26 are not.
bool ChestsPanel::isChestChoiceReported() const
{
    return _gameEnd.levelNo >= FIRST_LEVEL_WITH_REPORTED_CHEST_CHOICE &&
           _gameEnd.levelNo <= LAST_LEVEL_WITH_REPORTED_CHEST_CHOICE;
}

void ChestsPanel::createChildren()
{
    _gameEnd = initObj.as<GameEndVO>();
    if (!LevelsModel::current().getLevel(_gameEnd.levelNo)) {
        LogUtil::log("There is no level", _gameEnd.levelNo);
        // Calls the base method directly, so that the override does not open the panel for the end
        // of a level that does not exist.
        return Panel::close();
    }
    const LangManager& texts = LangManager::current();
    if (_gameEnd.levelNo <= LAST_LEVEL_WITH_REPORTED_PANEL_OPENING)
        FunnelController::funnel(
            texts.setKeywords(FunnelController::FUNNEL_LEVEL_X_CHEST_PANEL_START, _gameEnd.levelNo));
    // Must run before `createChests` and `createItems`, which read `_victoryItem` and
    // `_openedChests`.
    loadChestStates();

    createCommonChildren("ChestsPanel", texts.getLang("panel_chests_title"));
    const LayoutParts parts(*this, "ChestsPanel");
    parts.image("bg", "chestPanelBg");
    parts.text("txtSubtitle", texts.getLang("panel_chests_subtitle"));
    createChests(parts);
    createItems(parts);
    _continueButton =
        parts.button("continueButton", "panels/playButton", texts.getLang("button_claim"), [this] { onContinue(); });
    // Needs the count made by `createChests`. If all three chests are open already, nothing is
    // left to choose and the player can claim at once.
    setClaimEnabled(_chestsOpenedInAllAttempts == CHESTS);
    if (!_isClaimEnabled)
        promptForChestChoice();
    createDoubleCoinsButton(parts);
    // Touches stay blocked until `onPanelOpened`, so no chest can be tapped during the opening
    // transition.
    setTouchable(false);

    listen(*this, PanelEvent::ON_OPEN_TRANSITION_COMPLETE, &ChestsPanel::onPanelOpened);
    listen(*dispatcher, AdsEvent::UPDATE_ADS_READY, &ChestsPanel::updateDoubleCoinsButton);
    listen(*this, TouchEvent::TOUCH, &ChestsPanel::onTouch);
    listen(Application::current(), KeyEvent::KEY_DOWN, &ChestsPanel::onKeyDown);
    timer(10ms, &ChestsPanel::announceContentReady);
}

void ChestsPanel::loadChestStates()
{
    const ItemsModel& items = ItemsModel::current();
    // Kept in a field, because `giveNextItem` clears the entry in `GameModel` when it hands the
    // item out.
    _victoryItem = GameModel::current().lastResult.chestItem.name;
    _rigSystem.emplace(level().zone, _gameEnd.levelNo, _victoryItem);
    // Stored chests count only if the player has collected something in this level; otherwise all
    // three start as unopened.
    _openedChests = items.collectedAmountForLevel(_gameEnd.levelNo) > 0
                        ? StorageManager::current().getOpenedChests(_gameEnd.levelNo)
                        : Value::list({0, 0, 0});
    _shouldShowTutorial =
        !_openedChests[size_t{1}] && !_victoryItem.empty() && TutorialsModel::findTutorialByTrigger("chestsPanel");
}

// Builds the chests and counts those that are already open, for the claim button and the later
// statistics.
void ChestsPanel::createChests(const LayoutParts& parts)
{
    const std::vector<std::string> order = itemsByChest();
    // Runs from the last chest to the first, so the first one is added last. Each decoration is
    // added before its own chest and thus lies below it.
    for (int i = CHESTS - 1; i >= 0; --i) {
        const std::string number = std::to_string(i + 1);
        parts.image("decor" + number, "panels/starDecor");
        // The second callback stores the item as soon as the ad has earned it; `onUnlock` picks it
        // up when the chest is to open.
        PrizeChest& chest = *(_chests[static_cast<size_t>(i)] = addChild(make<PrizeChest>(
                                  i, [this](int index, bool isPaidByAd) { onUnlock(index, isPaidByAd); },
                                  [this] { _adRewardItem = giveNextItem(); })));
        chest.name = "chest" + number;
        LayoutManager::apply(&chest, "ChestsPanel." + chest.name);
        const std::string& item = order[static_cast<size_t>(i)];
        // The item of the victory belongs to the player already but has yet to be found in a
        // chest, so its chest must not be shown as open.
        if (item != _victoryItem && ItemsModel::current().hasGotForLevel(item, _gameEnd.levelNo)) {
            chest.showAsOpened();
            ++_chestsOpenedInAllAttempts;
        }
    }
}

/// The item of each chest. Items that were found in earlier attempts stay in their chests, the others fill the rest.
std::vector<std::string> ChestsPanel::itemsByChest() const
{
    // With the items A, B and C and the stored chests 0, C, 0, C goes to the second chest while A
    // and B are put aside. They then fill the gaps in order, which gives A, C, B.
    std::vector<std::string> order(CHESTS), others;
    for (const std::string& item : level().itemNames()) {
        size_t index = 0;
        while (index < CHESTS && _openedChests[index] != item)
            ++index;
        // An item also goes to the others if its chest is already taken, so a duplicate does not
        // overwrite the first one.
        if (index < CHESTS && order[index].empty())
            order[index] = item;
        else
            others.push_back(item);
    }
    auto next = others.begin();
    // If there are fewer items than chests, the remaining names stay empty; surplus items are left
    // out.
    for (std::string& item : order)
        if (item.empty() && next != others.end())
            item = *next++;
    return order;
}

void ChestsPanel::createItems(const LayoutParts& parts)
{
    constexpr Point ITEMS_OFFSET{7, 2};
    _items = PossibleItem::createForLevel(level(), false, _victoryItem);
    // Without items there is neither a box nor a row, and `_itemsGroup` stays null. `open` and
    // `animateItemIntoRow` allow for that.
    if (_items.empty())
        return;
    const Ref<NineSlice> box = parts.frame("itemsSupport", "panels/imagesSupportSmall", {25, 20, 270, 40});
    LayoutManager::roundParameters(*box);
    _itemsGroup = parts.row("itemsGroup");
    for (const Ref<PossibleItem>& item : _items) {
        item->hideMark();
        _itemsGroup->addChild(item);
    }
    AlignUtil::centerMiddle(box, _itemsGroup.get(), ITEMS_OFFSET);
}

void ChestsPanel::onPanelOpened()
{
    if (_shouldShowTutorial)
        TutorialsModel::showTutorialForEvent({.trigger = "chestsPanel"});
    // With a tutorial, the chests react half a second later, so that a hasty tap does not skip it.
    later(_shouldShowTutorial ? 0.5 : 0, [this] { setTouchable(true); });
    if (STAT_ON)
        showOdds();
    if (_gameEnd.levelNo <= LAST_LEVEL_WITH_REPORTED_PANEL_OPENING)
        FunnelController::funnel(
            LangManager::current().setKeywords(FunnelController::FUNNEL_LEVEL_X_CHEST_PANEL_END, _gameEnd.levelNo));
}

// ---- choice of a chest, and payment for it

void ChestsPanel::onUnlock(int index, bool isPaidByAd)
{
    const PrizeChest& chest = *_chests[static_cast<size_t>(index)];
    // Taken out before the checks below, so that an item earned for this chest cannot turn up in a
    // later one. It was already given to the player when the ad earned it.
    const auto earned = std::exchange(_adRewardItem, {});
    if (chest.isOpened() || _isClosed)
        return;
    // The countdown must not close the panel while a chest is being paid for or opened.
    cancelLater(&ChestsPanel::autoClaim);
    cancelLater(&ChestsPanel::onUnlock); // a chest that waited for coins; the player has chosen another one
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    const int price = isPaidByAd ? 0 : chest.cost();
    // Nothing has changed on the panel yet, so a failed payment leaves the chest closed and leads
    // to the offer of coins.
    if (!tryToPay(price))
        return offerCoinsForChest(index, price);
    // `giveNextItem` is called only without an item from an ad, since each call hands out another
    // item.
    open(index, earned ? *earned : giveNextItem());
    // Comes after `open`, because the report uses the counter that `open` raises.
    if (price > 0)
        reportPurchase(price);
}

bool ChestsPanel::tryToPay(int price)
{
    return UserModel::current().pay(price, Context::config()["UNLOCK_CHEST_CURRENCY"].text());
}

void ChestsPanel::reportPurchase(int price) const
{
    if (Context::config()["UNLOCK_CHEST_CURRENCY"] == UserModel::CASH_CURRENCY)
        return;
    StatsController& statistics = StatsController::current();
    statistics.setStatsData("levelNo", _gameEnd.levelNo);
    // The chest just opened is already counted, so the second open chest is reported as
    // `extra_chest1` and the third as `extra_chest2`.
    statistics.helperStat({.helper = "extra_chest" + std::to_string(_chestsOpenedInAllAttempts - 1),
                           .cost = price,
                           .includesDealInfo = true});
}

/// Offers coins to the player. When he has enough and has seen them land, the chest opens.
void ChestsPanel::offerCoinsForChest(int index, int price)
{
    constexpr double COIN_LANDING_TIME = 1.1;
    // The panel may be gone when the coins arrive, hence the weak reference. The delayed call goes
    // through `onUnlock` again and so takes the payment there. While it is pending, `autoClaim`
    // does nothing, and the choice of another chest cancels it.
    UserModel::waitForCoins({"chest", price, Context::config()["UNLOCK_CHEST_CURRENCY"].text()},
                            [panel = Weak(this), index] {
                                if (panel)
                                    panel->later(COIN_LANDING_TIME, &ChestsPanel::onUnlock, index, false);
                            });
}

// ---- opening of a chest, and the flight of its item into the row below

void ChestsPanel::open(int index, const std::string& item)
{
    // Both counters are raised first: `updateChestPrices` below takes the next price from the
    // second one.
    ++_chestsOpenedInAllAttempts;
    ++_chestsOpenedOnThisPanel;
    if (isChestChoiceReported())
        FunnelController::funnel(FunnelController::FUNNEL_CHEST_PANEL_SELECT + std::to_string(_gameEnd.levelNo));
    _rigSystem->usesItems(item, true);
    // The delay may still belong to the previous chest and would enable the claim while the new
    // item is on its way.
    _claimButtonDelay.cancel();
    ToolTipManager::current().clearToolTip(*_continueButton);
    // Undoes the grey state and the tooltip of `promptForChestChoice`, which have served their
    // purpose once a chest is chosen.
    _continueButton->setEnabledOrGreyedOut(true);
    setClaimEnabled(false);
    // A tap made before this chest was chosen must not claim its item.
    _isClaimRequested = false;
    // Has to follow `setClaimEnabled`, which makes the button untouchable. The button looks grey
    // but accepts a tap, unless a tutorial is to follow.
    _continueButton->setTouchable(!_shouldShowTutorial); // an early tap is remembered in `_isClaimRequested`
    // The scale of the row is passed on, or 1 if the level has no row.
    _chests[static_cast<size_t>(index)]->open(item, 1, _itemsGroup ? _itemsGroup->scaleX() : 1,
                                              [this](PrizeChest& chest) { animateItemIntoRow(chest); });
    // Saved at once, before the animation ends, so that a later attempt finds this item in the
    // same chest.
    _openedChests.set(static_cast<size_t>(index), item);
    StorageManager::current().setOpenedChests(_gameEnd.levelNo, _openedChests);
    updateChestPrices();
    if (_oddsBar)
        showOdds();
}

/// Returns the item for the next chest. The item of the victory belongs to the player already; any other one is given
/// to him here.
std::string ChestsPanel::giveNextItem()
{
    // The exchange empties the shared entry, so only the first call returns the victory item and
    // the next ones go on to `_rigSystem`.
    if (!std::exchange(GameModel::current().lastResult.chestItem, {}).name.empty())
        return _victoryItem;
    std::string item = _rigSystem->getChestData();
    // The fallback takes the first item of the level that the player lacks. If he has them all,
    // the name stays empty and nothing is collected.
    if (item.empty()) // a chest that was paid for is never empty
        for (const std::string& own : level().itemNames())
            if (!ItemsModel::current().hasGotForLevel(own, _gameEnd.levelNo)) {
                item = own;
                break;
            }
    if (!item.empty())
        TreasuresModel::current().collectItem(item, _gameEnd.levelNo);
    return item;
}

void ChestsPanel::updateChestPrices()
{
    const Value prices = Context::config()["UNLOCK_CHEST_COST"];
    const size_t last = prices.size() == 0 ? 0 : prices.size() - 1;
    // The price depends on the chests opened on this panel, not on those of earlier attempts. With
    // the prices 0, 50 and 100, it is 50 after the first chest and 100 after the second; beyond
    // the end of the list, the last price stays in force.
    const int price = static_cast<int>(prices[std::min(static_cast<size_t>(_chestsOpenedOnThisPanel), last)].integer());
    for (const Ref<PrizeChest>& chest : _chests) {
        // Below the configured level the player gets one chest, so the first opening locks the
        // others.
        if (!isMultipleChestsAvailable()) {
            chest->disableOpening();
            continue;
        }
        chest->setCost(price);
        chest->checkAds();
    }
}

void ChestsPanel::animateItemIntoRow(PrizeChest& chest)
{
    _claimButtonDelay.cancel();
    const auto found = chest.item();
    // Counts what has taken off so far. `startToFly` receives this number and returns how many it
    // adds, so the count runs on from one item of the row to the next.
    int flying = 0;
    for (const Ref<PossibleItem>& item : _items)
        if (found && item->checkToShowNewItem(*found))
            flying += item->startToFly(flying, ITEM_FLIGHT_TIME, chestTiming->itemFlightDelay);
    // The icons fade out after the same delay with which a flight would begin.
    if (found && flying == 0) // the item belongs to another level and has no place in the row
        for (const Ref<Image>& icon : found->icons)
            tween(*icon, 0.3, {.alpha = 0}).after(chestTiming->itemFlightDelay);
    // With an `itemFlightDelay` of 1 second, the claim is enabled after 1 + 0.7 + 0.5 = 2.2
    // seconds, half a second after the landing. Without a row there is nothing to wait for.
    _claimButtonDelay =
        later(_items.empty() ? 0 : chestTiming->itemFlightDelay + ITEM_FLIGHT_TIME + 0.5, &ChestsPanel::showClose);
}

// ---- the claim button, which closes the panel

/// The claim button is grey, and its tooltip tells the player to open a chest first.
void ChestsPanel::promptForChestChoice()
{
    _continueButton->setEnabledOrGreyedOut(false);
    // `setClaimEnabled(false)` has just blocked touches, but the tooltip needs them.
    _continueButton->setTouchable(true);
    ToolTipManager::current().assignToolTip(LangManager::current().getLang("panel_chests_title"), *_continueButton);
}

// Keeps the flag and the look of the button together. `open` and `promptForChestChoice` may make
// the grey button touchable again afterwards.
void ChestsPanel::setClaimEnabled(bool isEnabled)
{
    _isClaimEnabled = isEnabled;
    _continueButton->setTouchable(isEnabled);
    if (isEnabled) {
        DisplayUtil::clearFilter(*_continueButton);
        _continueButton->addShadow();
    } else {
        DisplayUtil::greyOut(*_continueButton);
        _continueButton->removeShadow();
    }
}

void ChestsPanel::showClose()
{
    setClaimEnabled(true);
    cancelLater(&ChestsPanel::autoClaim);
    // The player tapped during the flight, so his claim is carried out now instead of after the
    // countdown.
    if (_isClaimRequested)
        return autoClaim();
    if (_shouldShowTutorial)
        _tutorialDelay = later(chestTiming->usesDelays ? chestTiming->tutorialDelay : 0, [] {
            // Another panel may have opened during the delay; the tutorial must not appear above
            // it.
            if (PopUpManager::current().panelsNo() <= 1)
                TutorialsModel::showTutorialForEvent({.trigger = "chestsPanelFound"});
        });
    if (chestTiming->usesDelays)
        restartAutoClaimDelay();
}

void ChestsPanel::restartAutoClaimDelay()
{
    // Cancelled first, so that just one countdown is pending.
    cancelLater(&ChestsPanel::autoClaim);
    later(chestTiming->autoClaimDelay, &ChestsPanel::autoClaim);
}

/// Any touch restarts the time until the automatic claim, since the player may want to open another chest.
void ChestsPanel::onTouch()
{
    // Without this check, a touch would start a countdown before the item has landed, or one that
    // the tuning data has switched off.
    if (isCallScheduled(&ChestsPanel::autoClaim))
        restartAutoClaimDelay();
}

/// Does nothing while the player is buying something.
void ChestsPanel::autoClaim()
{
    // One panel is this one itself; a higher number means that another is open, such as a shop or
    // an ad.
    if (!isCallScheduled(&ChestsPanel::onUnlock) && PopUpManager::current().panelsNo() <= 1)
        onContinue();
}

void ChestsPanel::onContinue()
{
    // Reached by a tap while the item is still on its way; `showClose` looks at the flag after the
    // landing.
    if (!_isClaimEnabled) {
        _isClaimRequested = true;
        return;
    }
    if (_isClosed)
        return;
    dispatcher->send(TutorialEvent::CLOSE_TUTORIAL);
    _tutorialDelay.cancel();
    if (isChestChoiceReported())
        FunnelController::funnel(FunnelController::FUNNEL_CHEST_PANEL_CLAIM + std::to_string(_gameEnd.levelNo));
    close();
}

void ChestsPanel::close(std::function<void()> onClose)
{
    // The button and the countdown can both lead here, so the flag lets the rest run once.
    if (std::exchange(_isClosed, true))
        return;
    // Pending calls would otherwise act on a panel that is closing.
    _claimButtonDelay.cancel();
    cancelLater(&ChestsPanel::autoClaim);
    Panel::close(std::move(onClose));
    // Up to the configured level, new players go on without the panel for the end of the level.
    // `_gameEnd` is passed with the coins that an ad may have added.
    if (UserModel::current().maxCompletedLevel() > Context::config()["NO_END_LEVEL_PANEL_UP_TO_LEVEL"].integer())
        dispatcher->send(OpenPanelEvent::LEVEL_END_PANEL, {.initObj = _gameEnd});
    StatsController::current().clearRoundHash();
}

// ---- the button that doubles the won coins if the player watches an ad

void ChestsPanel::createDoubleCoinsButton(const LayoutParts& parts)
{
    // Without this placement the button stays null, which `updateDoubleCoinsButton` checks.
    if (!AdMediationModel::current().getItem(AdMediationModel::AD_DOUBLE_COINS))
        return;
    _doubleCoinsButton = parts.button("asdCoins", "ads1Button", "2x", [this] { onDoubleCoins(); });
    const LayoutParts content(_doubleCoinsButton->container(), "ChestsPanel");
    content.image("doubledCoin", "bars/coinSmall")->setTouchable(false);
    content.text("txtDoubledCoins", "+" + std::to_string(_gameEnd.totalAwardCoinsNo));
    _doubleCoinsButton->setPrice(Button::AD_PRICE);
    resizeBackground("ChestsPanel.supportWithFilm");
    updateDoubleCoinsButton();
}

// Called at creation and again whenever the readiness of the ads changes, so the button can be
// enabled later.
void ChestsPanel::updateDoubleCoinsButton()
{
    if (_doubleCoinsButton)
        _doubleCoinsButton->setEnabled(AdMediationModel::current().isReady(AdMediationModel::AD_DOUBLE_COINS));
}

void ChestsPanel::onDoubleCoins()
{
    // The coins are credited without using the panel, so the reward does not depend on it being
    // open. The weak reference is for the display: without a panel the coins just land. With one,
    // a win of 40 becomes 80 both in `_gameEnd` and in the shared last result, which are separate
    // copies.
    dispatcher->send(
        OpenPanelEvent::REWARDED_AD_PANEL,
        {.initObj = {.placement = AdMediationModel::AD_DOUBLE_COINS,
                     .onRewardEarned = [coins = _gameEnd.totalAwardCoinsNo] { UserModel::current().earnCoins(coins); },
                     .onAdClosed =
                         [panel = Weak(this), coins = _gameEnd.totalAwardCoinsNo] {
                             if (!panel)
                                 return UserModel::current().landCoins(coins);
                             panel->_doubleCoinsButton->setVisible(false);
                             panel->resizeBackground("ChestsPanel.support");
                             panel->_gameEnd.totalAwardCoinsNo += coins; // the amount that `LevelEndPanel` shows
                             GameModel::current().lastResult.totalAwardCoinsNo += coins; // coins that fly on the map
                         }}});
}

// ---- highlights for tutorials

std::optional<BubbleVO> ChestsPanel::getChestAsTutorialBubble(int chestNo) const
{
    if (chestNo < 1 || chestNo > CHESTS)
        return std::nullopt;
    // The bounds are in the coordinates of the root, not of the panel.
    DisplayObject& chest = *_chests[static_cast<size_t>(chestNo - 1)];
    return BubbleVO{.bounds = chest.bounds(chest.root()), .rectRadius = 10, .target = &chest};
}

std::optional<BubbleVO> ChestsPanel::getItemAsTutorialBubble(int chestNo) const
{
    std::optional<BubbleVO> bubble = getChestAsTutorialBubble(chestNo);
    if (bubble) {
        bubble->type = BubbleVO::Type::ELLIPSE;
        // The item floats above its chest, so the highlight moves up: a chest at (100, 300) gives
        // a circle of 210 by 210 at (115, 250).
        bubble->bounds = {bubble->bounds.x + 15, bubble->bounds.y - 50, 210, 210};
    }
    return bubble;
}

BubbleVO ChestsPanel::getCloseAsTutorialBubble() const
{
    const Rect place = _continueButton->bounds(root());
    // The highlight is slightly larger than the button: 200 by 60 becomes 204 by 61, starting 2 to
    // the left and 2 higher.
    return {.bounds = {place.x - 2, place.y - 2, place.width + 4, place.height + 1},
            .rectRadius = 30,
            .target = _continueButton.get()};
}

// ---- probabilities of the items, shown to developers

void ChestsPanel::onKeyDown(const KeyEvent& event)
{
    if (event.code != 'i' || !event.isCtrlShiftPressed || !SetupMap::DEBUG || !RigTables::SHOW_RIG_INFO)
        return;
    STAT_ON = !_oddsBar; // not `!STAT_ON`, which may be true already while the panel is opening and has no bar yet
    if (STAT_ON)
        return showOdds();
    _oddsBar->dispose();
    // Null stands for "not shown"; `showOdds` then creates a new bar.
    _oddsBar = nullptr;
}

/// Shows the probabilities of the items in the next chest.
void ChestsPanel::showOdds()
{
    // Reuses an existing bar, so `open` can call this after every chest to refresh the numbers.
    if (!_oddsBar)
        _oddsBar = addChild(make<InformationBar>());
    _oddsBar->setText(_rigSystem->getStat());
}
