/*
 * Holds the player's boosters with their amounts and prices, and the gifts that other players have
 * sent. `loadHelpers` fills the list from the game data, and `loadUserHelpers` then adds what the
 * player owns, so it needs that list first. `useHelper` takes a booster from the stock or buys it,
 * and `activateHelper` sends the event that starts its work. A booster taken on a board is noted
 * on the device under `unusedHelpers` until it starts; if it is refused, or the game was closed
 * before, the player gets it back. Waiting gifts live in `_messages`, which a login clears.
 */
#include "model/HelpersModel.h"

#include "events/ClockEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "managers/PopUpManager.h"
#include "managers/StorageManager.h"
#include "model/EnergyModel.h"
#include "model/FriendsModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/StoredAmounts.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "model/attempt/HelperAvailability.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "systems/board/BoardUtils.h"
#include "tween/Tween.h"
#include "ui/Panel.h"
#include "utils/MathUtil.h"

#include <algorithm>

namespace {

// The model is looked up when data arrives, not when these readers are constructed, so it need not
// exist during static initialization.
const DataReaders::TuningReader tuningReader{
    [](const Value& data) { HelpersModel::HELPER_TOOLTIP_DELAY = data["HELPER_TOOLTIP_DELAY"].number(); }};
const DataReaders::TablesReader tablesReader{
    [](const Value& data) { HelpersModel::current().loadHelpers(data["HELPERS"]); }};
// The first function reads the server's answer, the second what `store` has written on the device.
// Stored data leaves `ENABLE_LIFE_GIFT` as it is.
const DataReaders::PlayerReader playerReader{
    DataReaders::POSSESSIONS,
    [](const Value& answer) {
        HelpersModel::ENABLE_LIFE_GIFT = static_cast<bool>(answer["config"]["enableLifeGift"]);
        HelpersModel::current().loadUserHelpers(answer["helpers"]);
    },
    [](const Value& stored) {
        // `store` writes amounts but no gifts, so gifts from earlier data must not stay beside the
        // stored boosters.
        HelpersModel::current().clearMessages();
        HelpersModel::current().loadUserHelpers(StoredAmounts::read(stored["helpers"]));
    }};

/// The booster's position in the booster bar, from the left. Boosters that are not listed here come last.
int positionInBar(const HelperVO& helper)
{
    constexpr const char* NAMES_IN_BAR_ORDER[] = {HelpersModel::MAG_GLASS, HelpersModel::LAMP, HelpersModel::BOMB,
                                                  HelpersModel::SHUFFLE, HelpersModel::UNDO};
    // `find` returns the end of the array for an unknown name, so the lamp gets 1 and a booster
    // that is not listed gets 5.
    return static_cast<int>(std::ranges::find(NAMES_IN_BAR_ORDER, helper.name) - NAMES_IN_BAR_ORDER);
}

/// Returns false for boosters that give lives or energy.
bool isUsedOnBoard(const std::string& helper)
{
    // Names are excluded one by one, so a new booster counts as used on the board until it is
    // added here.
    return helper != HelpersModel::LIFE_GIFT && helper != HelpersModel::REFILL_LIVES &&
           helper != HelpersModel::REFILL_ENERGY && helper != HelpersModel::INFINITY_TIME;
}

} // namespace

HelpersModel::HelpersModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, GameEvent::END_GAME_CALLED, &HelpersModel::dischargeHelper);
    listen(dispatcher, HelperEvent::HELPER_STARTED, &HelpersModel::onHelperStarted);
    listen(dispatcher, HelperEvent::HELPER_REFUSED, &HelpersModel::onHelperRefused);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &HelpersModel::updateGiftCooldowns);
    listen(dispatcher, UserEvent::LOGIN_ENDED, &HelpersModel::clearMessages);
}

/// Keeps the current prices, because the game data can be loaded again during a level: there, prices may have risen,
/// and a booster may cost nothing because of its tutorial.
void HelpersModel::loadHelpers(const Value& rows)
{
    // The old list is moved out before the new one is built. Pointers that `getHelper` or the list
    // methods returned earlier are invalid from here on.
    const std::vector<HelperVO> before = std::exchange(_helpers, {});
    for (const Value& row : rows.items()) {
        const auto whole = [&row](size_t cell) { return static_cast<int>(row[cell].integer()); };
        // `cost` is the price now and can rise or drop to 0, while `realCost` keeps the price from
        // the table. Amounts and cooldowns are not in the table; `loadUserHelpers` sets them.
        _helpers.push_back({.name = row[0].text(),
                            .type = row[1].text(),
                            .minLevel = whole(5),
                            .cost = whole(2),
                            .realCost = whole(2),
                            .currency = row[3].text(),
                            .allowAsGift = static_cast<bool>(row[4]),
                            .params = row[6],
                            .modes = fromValue<std::vector<std::string>>(row[7])});
        // The current price survives only if the table price is the same. With a table price of
        // 100 that has risen to 150, a reload with 100 keeps 150, but a reload with 120 gives 120
        // and counts the uses from the start.
        const auto known = std::ranges::find(before, _helpers.back().name, &HelperVO::name);
        if (known != before.end() && known->realCost == _helpers.back().realCost) {
            _helpers.back().cost = known->cost;
            _helpers.back().uses = known->uses;
            _helpers.back().usesFromBar = known->usesFromBar;
        }
    }
}

// Merges the player's amounts and cooldowns into the boosters from the table. Returns early while
// that table is empty, because `store` would otherwise overwrite the stored amounts with an empty
// list.
void HelpersModel::loadUserHelpers(const Value& list)
{
    if (list.isNone() || _helpers.empty())
        return;
    for (const Value& entry : list.items())
        if (HelperVO* helper = find(entry["name"].text())) {
            // Entries for boosters that the table doesn't have are skipped.
            readFields(*helper, entry);
            helper->giftCooldown = Countdown(entry["cooldown"].integer());
        }
    for (HelperVO& helper : _helpers)
        helper.isAvailable = helper.minLevel <= UserModel::current().maxCompletedLevel();
    store();
    notifyHelpersChange();
    if (!GameModel::current().gameStarted()) // the game was closed during a level
        refundUnusedHelpers();
}

// Also flushes what `addUnusedHelper` has changed, since that method does not flush by itself.
void HelpersModel::store() const
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("helpers", StoredAmounts::write(_helpers));
    storage.flushData();
}

void HelpersModel::notifyHelpersChange()
{
    _dispatcher.send(HelperEvent::HELPERS_DATA_CHANGE);
}

// Returns null for an unknown name. The pointer leads into `_helpers` and holds until
// `loadHelpers` fills the list again.
HelperVO* HelpersModel::find(const std::string& name)
{
    const auto helper = std::ranges::find(_helpers, name, &HelperVO::name);
    return helper == _helpers.end() ? nullptr : &*helper;
}

// `find` changes nothing itself. It is not const only because it hands out a pointer through which
// the booster can be changed.
const HelperVO* HelpersModel::getHelper(const std::string& name) const
{
    return const_cast<HelpersModel*>(this)->find(name);
}

int HelpersModel::getAmount(const std::string& name) const
{
    const HelperVO* helper = getHelper(name);
    return helper ? helper->amount : 0;
}

// Returns pointers into `_helpers`, in the order of the table. They must not be kept across
// `loadHelpers`.
template <class Test>
std::vector<const HelperVO*> HelpersModel::select(Test test) const
{
    std::vector<const HelperVO*> found;
    for (const HelperVO& helper : _helpers)
        if (test(helper))
            found.push_back(&helper);
    return found;
}

std::vector<const HelperVO*> HelpersModel::inGameHelpers() const
{
    std::vector<const HelperVO*> found = select([](const HelperVO& helper) { return helper.type == IN_GAME_TYPE; });
    // All boosters without a place in the bar share the same position, so the sort must be stable
    // to keep them in the order of the table.
    std::ranges::stable_sort(found, {}, [](const HelperVO* helper) { return positionInBar(*helper); });
    return found;
}

std::vector<const HelperVO*> HelpersModel::permanentHelpers() const
{
    return select([](const HelperVO& helper) { return helper.type == PERMANENT_TYPE; });
}

std::vector<const HelperVO*> HelpersModel::giftHelpers() const
{
    return select([](const HelperVO& helper) { return helper.allowAsGift; });
}

// Uses a booster from the stock, or buys one if there is none. Returns true if it was activated.
// False can also mean that the player lacks coins; then `chargeHelper` may still use the booster
// later.
bool HelpersModel::useHelper(const std::string& name, const UseOptions& how)
{
    HelperVO* helper = find(name);
    if (!helper || (helper->type != IN_GAME_TYPE && helper->type != FIXED_GAME_TYPE))
        return false;
    if (!isUseful(name))
        return false;
    if (name == _pendingHelper) // the player uses it now, so it need not be used later
        dischargeHelper();
    // A free use neither looks at the amount nor lowers it.
    if (!how.isFree && helper->amount == 0)
        return buyHelper(*helper, how);
    if (!how.isFree)
        subtractHelper(*helper, how);
    activateHelper(*helper, 0, 1, how);
    notifyHelpersChange(); // after the booster has begun its work, since its button would show a price before
    return true;
}

/// The booster can do something on the board, or the event whose energy it refills is still running.
bool HelpersModel::isUseful(const std::string& name)
{
    if (name == REFILL_ENERGY)
        return !LiveOpsModel::current().checkTimeOut(false);
    const GameModel& game = GameModel::current();
    // Boosters for lives pass at once, and so does any booster outside a level. During a level,
    // the board must take taps and the booster must have something to do.
    return !isUsedOnBoard(name) || !game.gameStarted() || (game.playing && HelperAvailability::isUseful(name));
}

// The player already has full or unlimited lives or energy. `chargeHelper` asks this after the
// wait for coins, because the refill may have lost its purpose meanwhile.
bool HelpersModel::isRefillUseless(const std::string& name)
{
    const LivesModel& lives = LivesModel::current();
    const EnergyModel& energy = EnergyModel::current();
    return (name == REFILL_LIVES && (lives.hasMaximumLives() || lives.hasUnlimitedLives())) ||
           (name == REFILL_ENERGY && (energy.hasMaximumEnergy() || energy.hasUnlimitedEnergy()));
}

/// Takes a booster from the player, unless it costs nothing at the moment, as during its tutorial.
void HelpersModel::subtractHelper(HelperVO& helper, const UseOptions& how)
{
    if (helper.cost == 0)
        return;
    --helper.amount;
    // Must come before `store`, whose flush saves the lower amount and the note together, and
    // before the activation, which can lead to the event that removes the note.
    addUnusedHelper(helper.name);
    store();
    if (!how.localOnly)
        CallsMap::current().useHelper(helper.name);
}

// Pays, activates the booster and puts the rest of the pack into the stock. If the payment fails,
// nothing is activated and the player is asked for coins.
bool HelpersModel::buyHelper(HelperVO& helper, const UseOptions& how)
{
    const int cost = helper.cost;
    if (!UserModel::current().pay(cost, helper.currency, how.localOnly)) {
        chargeHelper(helper);
        return false;
    }
    _hasBoughtHelpers = true;
    // Noted before the activation: if the booster started first, its note would be added too late
    // to be removed, and the next refund would give a booster that was already used. One that
    // costs nothing is not noted, so it is not refunded.
    if (cost > 0)
        addUnusedHelper(helper.name);
    int pack = static_cast<int>(helper.params["amount"].integer());
    activateHelper(helper, cost, pack, how);
    // A pack of 3 adds 2 to the stock, and a pack of 1 adds nothing, so no call is sent for it.
    // Types that are not used at once keep the whole pack.
    if (pack > 0 && (helper.type == IN_GAME_TYPE || helper.name == SHUFFLE))
        --pack; // one booster of the pack is used now
    helper.amount = MathUtil::addWithoutOverflow(helper.amount, pack);
    // Comes after `activateHelper`, because the report numbers the purchase by the uses before it.
    raiseCost(helper, how.fromBar);
    notifyHelpersChange();
    store();
    if (pack > 0)
        CallsMap::current().addHelpers(helper.name, pack);
    return true;
}

// A booster that costs nothing at the moment is activated without a report. `paid` is 0 when it
// comes from the stock.
void HelpersModel::activateHelper(const HelperVO& helper, int paid, int quantity, const UseOptions& how)
{
    if (helper.cost != 0)
        reportHelperUse(helper, paid, quantity, how);
    _dispatcher.send(HelperEvent::ACTIVATE_HELPER, {.helper = helper.name});
}

void HelpersModel::reportHelperUse(const HelperVO& helper, int paid, int quantity, const UseOptions& how)
{
    StatsController& reports = StatsController::current();
    // The name is followed by the number of the purchase, or by 0 if nothing was paid. For a
    // booster X, the third purchase with `uses` at 2 gives "X3", one from the stock "X0" and a
    // free one "X00". The cases below replace this name.
    std::string id = helper.name + (how.isFree ? "0" : "") + std::to_string(paid > 0 ? helper.uses + 1 : 0);
    // A stuck board is tested first, so such a shuffle gets this name even if it was started from
    // the bar.
    if (helper.name == SHUFFLE && how.isBoardStuck)
        id = "Free_Stuck_Reshuffle";
    else if (helper.name == SHUFFLE && how.fromBar)
        id = "inlevel_shuffle" + std::to_string(helper.usesFromBar + 1);
    if (helper.name == REFILL_ENERGY && LiveOpsModel::current().currentOpVO())
        id = LiveOpsModel::current().currentOpVO()->category + "_" + REFILL_ENERGY;
    if (!TutorialsModel::isTutorialDisplayed()) {
        // Boosters for lives and energy do not belong to a board, so they are reported with the
        // player's progress even during a level.
        reports.setStatsData("levelNo", BoardUtils::exists() && isUsedOnBoard(helper.name)
                                            ? BoardUtils::current().levelVO().number
                                            : UserModel::current().maxCompletedLevel());
        reports.setStatsData("buyAfterCoinsPurchase", paid > 0);
        reports.helperStat(
            {.helper = id, .cost = paid, .amount = quantity, .isOutOfMoves = how.fromOOM, .includesDealInfo = true});
    }
    // Reset even when no report was sent, so that later reports don't carry the mark of this
    // purchase.
    reports.setStatsData("buyAfterCoinsPurchase", false);
}

// Forgets the booster that waits for the panels to close. It is paid for only when `useHelper`
// runs, so no coins have to be given back. Also called when the game ends, so that it isn't used
// after the level.
void HelpersModel::dischargeHelper()
{
    _pendingHelper.clear();
    cancelLater(&HelpersModel::usePendingHelper);
}

/// Stores on the device that the booster was taken, since the game can be closed before it takes effect.
void HelpersModel::addUnusedHelper(const std::string& name)
{
    // Without a board, nothing is noted and nothing will be refunded.
    if (!BoardUtils::exists())
        return;
    const Value record = StorageManager::current().getUserData();
    // `refundUnusedHelpers` leaves an empty value here, so the list may have to be created anew.
    if (!record["unusedHelpers"].isList())
        record.set("unusedHelpers", Value::list());
    record["unusedHelpers"].add(name);
}

// Removes one entry and tells whether there was one. A name can be listed several times, once for
// each booster taken, so the other entries must stay.
bool HelpersModel::removeUnusedHelper(const std::string& name)
{
    auto names = fromValue<std::vector<std::string>>(StorageManager::current().getUserData()["unusedHelpers"]);
    const auto found = std::ranges::find(names, name);
    if (found == names.end())
        return false;
    names.erase(found);
    StorageManager::current().getUserData().set("unusedHelpers", toValue(names));
    StorageManager::current().flushData();
    return true;
}

void HelpersModel::onHelperStarted(const HelperEvent& event)
{
    removeUnusedHelper(event.helper);
}

// Gives a booster back only if it was noted as taken. One that was free or cost nothing has no
// note, and returning it would hand the player an extra one.
void HelpersModel::onHelperRefused(const HelperEvent& event)
{
    if (removeUnusedHelper(event.helper))
        addHelpers(event.helper, 1);
}

void HelpersModel::refundUnusedHelpers()
{
    const Value record = StorageManager::current().getUserData(), names = record["unusedHelpers"];
    // Cleared before the boosters are returned: `addHelpers` stores the data, so the first refund
    // is saved together with the empty list. Otherwise, a game closed in between could refund the
    // same boosters again.
    record.set("unusedHelpers", Value());
    for (const Value& name : names.items())
        addHelpers(name.text(), 1);
}

/// Tells the player that coins are missing. Once there are enough, the booster is bought and used, and the panel that
/// has offered it closes.
void HelpersModel::chargeHelper(const HelperVO& helper)
{
    // Held weakly, because the player may close the panel during the wait for coins.
    const Weak offer = PopUpManager::current().getTopPanel<Panel>();
    // The name is copied, since the list behind `helper` can be replaced by `loadHelpers` before
    // the coins arrive.
    UserModel::waitForCoins({helper.name, helper.cost, helper.currency}, [this, offer, name = helper.name] {
        // Checked again because much can change during the wait: the level may have ended, or the
        // lives may be full.
        if (!getHelper(name) || !isUseful(name) || isRefillUseless(name))
            return;
        // A booster for the board waits until the panels are gone, including the offer closed
        // below. The others have nothing to show there and are used at once.
        if (isUsedOnBoard(name)) {
            _pendingHelper = name;
            later(0.5, &HelpersModel::usePendingHelper);
        } else {
            useHelper(name);
        }
        if (offer)
            offer->close();
    });
}

/// Waits until all panels are closed, so that the player sees what the booster does.
void HelpersModel::usePendingHelper()
{
    // Looks again every half second. When the booster is used, `exchange` empties `_pendingHelper`
    // first and passes on a separate string, so a call of `dischargeHelper` can't clear the name
    // while `useHelper` works with it.
    if (PopUpManager::current().panelsNo() > 0)
        later(0.5, &HelpersModel::usePendingHelper);
    else
        useHelper(std::exchange(_pendingHelper, {}));
}

// Adds boosters here and tells the server. Use `awardHelper` instead where another call already
// reports them, as `acceptGift` does.
void HelpersModel::addHelpers(const std::string& name, int amount)
{
    awardHelper(name, amount);
    if (amount > 0 && getHelper(name))
        CallsMap::current().addHelpers(name, amount);
}

void HelpersModel::awardHelper(const std::string& name, int amount)
{
    HelperVO* helper = find(name);
    if (!helper)
        return;
    helper->amount = MathUtil::addWithoutOverflow(helper->amount, amount);
    notifyHelpersChange();
    store();
}

// The player can own a permanent booster only once, so a second call changes nothing and sends
// nothing.
void HelpersModel::addPermanentHelper(const std::string& name)
{
    HelperVO* helper = find(name);
    if (!helper || helper->type != PERMANENT_TYPE || helper->amount > 0)
        return;
    awardHelper(name, 1);
    CallsMap::current().addPermanentHelper(name);
}

// Raises the price after a purchase and counts the use. A booster without parameters keeps both
// its price and its counters.
void HelpersModel::raiseCost(HelperVO& helper, bool fromBar)
{
    if (helper.params.isNone())
        return;
    if (const auto step = static_cast<int>(helper.params["increasePriceOf"].integer())) {
        const auto most = static_cast<int>(helper.params["maxPrice"].integer());
        // A `maxPrice` of 0 means no limit. With a price of 100, a step of 50 and a limit of 180,
        // the price goes to 150, then 180, and stays there.
        helper.cost = most == 0 ? helper.cost + step : std::min(helper.cost + step, most);
    }
    ++helper.uses;
    helper.usesFromBar += fromBar;
}

// Makes a booster free for now. `realCost` stays, so `restoreAllCosts` can bring the price back,
// and `loadHelpers` can tell that the table price hasn't changed.
void HelpersModel::makeZeroCost(const std::string& name)
{
    HelperVO* helper = find(name);
    if (!helper)
        return;
    helper->cost = 0;
    helper->isAvailable = true;
    notifyHelpersChange();
}

void HelpersModel::restoreAllCosts()
{
    for (HelperVO& helper : _helpers) {
        helper.cost = helper.realCost;
        // The numbers in the reports follow these counters, so the next purchase is reported as
        // the first again.
        helper.uses = helper.usesFromBar = 0;
    }
    notifyHelpersChange();
}

bool HelpersModel::isUnlocked(const std::string& name) const
{
    const HelperVO* helper = getHelper(name);
    // A booster with a `minLevel` of 10 is unlocked once level 9 is done, that is, when level 10
    // can be played. The bomb has its own rule.
    return helper &&
           (name == BOMB ? bombIsUnlocked() : UserModel::current().maxCompletedLevel() >= helper->minLevel - 1);
}

/// The number of the current level can be higher than the player's progress: houses have numbers from 30001 on, and
/// live events use all levels. So the lower one counts.
bool HelpersModel::bombIsUnlocked() const
{
    constexpr int BOMB_UNLOCK_LEVEL = 21, BOMB_UNLOCK_POI = LevelsModel::SECOND_POI_LEVEL_NO;
    // In house 30001 with level 12 as the next one, 12 counts and is too low. In a replay of level
    // 5 with level 40 as the next one, 5 counts, so the bomb needs the finished house or its
    // tutorial.
    const int level = std::min(GameModel::current().levelNo(), UserModel::current().nextLevel());
    return getHelper(BOMB) && (level >= BOMB_UNLOCK_LEVEL || UserModel::current().isLevelFinished(BOMB_UNLOCK_POI) ||
                               TutorialsModel::hasTutorialGivenHelper(BOMB));
}

/// Reads the gifts that the server lists. The sender's device has named the gift, so only allowed ones count. The
/// server no longer lists accepted gifts; they stay here as long as the player can send something back.
void HelpersModel::registerMessages(const Value& requests)
{
    const std::vector<MessageVO> before = std::exchange(_messages, {});
    for (const Value& request : requests.items()) {
        const std::string gift = request["data"]["gift"].text();
        const HelperVO* helper = getHelper(gift);
        // A life is allowed even if the table of boosters doesn't list it.
        if (gift == LIFE_GIFT || (helper && helper->allowAsGift))
            _messages.push_back({.requestId = request["id"].text(),
                                 .gift = gift,
                                 .quantity = static_cast<int>(request["data"]["qty"].integer()),
                                 .targetName = request["to"]["name"].text(),
                                 .targetId = request["to"]["id"].text(),
                                 .senderName = request["from"]["name"].text(),
                                 .senderId = request["from"]["id"].text()});
    }
    // Puts accepted gifts back where they were, from front to back so that earlier ones shift the
    // later places correctly. If the second of three gifts was accepted and the server now lists
    // the other two, it returns between them. A gift that is being answered stays too, so that
    // `sendGiftBack` finds it at the end of its call.
    for (size_t place = 0; place < before.size(); ++place)
        if (before[place].accepted && (before[place].isSendingGiftBack || canSenderGetGift(before[place])))
            _messages.insert(std::next(_messages.begin(), std::min(place, _messages.size())), before[place]);
    _dispatcher.send(HelperEvent::MESSAGES_CHANGE);
}

int HelpersModel::giftsPendingAccept() const
{
    return static_cast<int>(std::ranges::count(_messages, false, &MessageVO::accepted));
}

bool HelpersModel::isGiftAccepted(const std::string& requestId) const
{
    const auto message = std::ranges::find(_messages, requestId, &MessageVO::requestId);
    return message != _messages.end() && message->accepted;
}

int HelpersModel::getCooldown(const std::string& gift) const
{
    const HelperVO* helper = getHelper(gift);
    return helper ? static_cast<int>(helper->giftCooldown.secondsLeft()) : 0;
}

// For a life, this means full or unlimited lives; for boosters, the configured amount. An unknown
// gift never reaches a maximum.
bool HelpersModel::maxReached(const std::string& gift) const
{
    const LivesModel& lives = LivesModel::current();
    if (gift == LIFE_GIFT)
        return lives.hasMaximumLives() || lives.hasUnlimitedLives();
    return getHelper(gift) && getAmount(gift) >= Context::config()["MAX_GIFT_AMOUNT"].integer();
}

// Gives the player the gift of a message, once. The maximum and a running cooldown are not checked
// here; `maxReached` and `getCooldown` tell about them.
void HelpersModel::acceptGift(const std::string& gift, const std::string& requestId)
{
    const auto message = std::ranges::find(_messages, requestId, &MessageVO::requestId);
    // Marks the message as accepted in the same step as the test, so a second call with this id
    // ends here.
    if (message == _messages.end() || std::exchange(message->accepted, true))
        return;
    if (gift == LIFE_GIFT)
        LivesModel::current().addLifeFromFriend();
    if (HelperVO* helper = find(gift)) {
        helper->giftCooldown = Countdown(helper->params["coolDown"].integer());
        // `awardHelper` and not `addHelpers`, because the call below already tells the server
        // about this booster.
        awardHelper(gift, 1);
        CallsMap::current().acceptGift(gift, requestId);
    }
    _dispatcher.send(HelperEvent::COOLDOWN_TICK);
}

bool HelpersModel::canSendGiftBack(const std::string& requestId) const
{
    const auto message = std::ranges::find(_messages, requestId, &MessageVO::requestId);
    return message != _messages.end() && !message->isSendingGiftBack && canSenderGetGift(*message);
}

/// A friend who has just got a life can't get another one yet.
bool HelpersModel::canSenderGetGift(const MessageVO& message)
{
    return message.gift != LIFE_GIFT || FriendsModel::current().canSendLife(message.senderId);
}

// Sends the same gift to its sender. The message is marked while the call runs, which blocks a
// second one; it disappears on success and can be tried again after a failure.
void HelpersModel::sendGiftBack(const std::string& requestId)
{
    if (!canSendGiftBack(requestId))
        return;
    const auto message = std::ranges::find(_messages, requestId, &MessageVO::requestId);
    message->isSendingGiftBack = true;
    const auto onEnd = [this, requestId](bool hasGone) {
        // Searched again by its id, because `registerMessages` or `clearMessages` may have changed
        // the list during the call, and the old iterator would be invalid.
        const auto answered = std::ranges::find(_messages, requestId, &MessageVO::requestId);
        if (answered == _messages.end())
            return;
        answered->isSendingGiftBack = false;
        if (!hasGone)
            return;
        _messages.erase(answered);
        _dispatcher.send(HelperEvent::MESSAGES_CHANGE);
    };
    // Copied before the call, because `onEnd` erases the message and references into it would then
    // be invalid.
    const std::string gift = message->gift, sender = message->senderId;
    if (gift == LIFE_GIFT)
        FriendsModel::current().sendLife({sender}, onEnd);
    else
        CallsMap::current().sendGifts(gift, {sender}, onEnd);
}

void HelpersModel::clearMessages()
{
    _messages.clear();
    _dispatcher.send(HelperEvent::MESSAGES_CHANGE);
}

void HelpersModel::updateGiftCooldowns()
{
    // The event is sent once for each running cooldown, so with two of them listeners hear it
    // twice a second. Without a running cooldown, nothing is sent.
    for (HelperVO& helper : _helpers)
        if (helper.giftCooldown.isRunning()) {
            helper.giftCooldown.hasJustEnded();
            _dispatcher.send(HelperEvent::COOLDOWN_TICK);
        }
}
