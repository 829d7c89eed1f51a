#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "controller/Sharing.h"
#include "records/LevelResult.h"

#include <initializer_list>
#include <string>
#include <vector>

/// Every call that the game makes to its server, by name. Changes are only reported: they wait in the call queue until
/// the server has them, so these methods also work offline. Methods with an `onAnswer` send a request at once and
/// repeat it until the server answers. With an `onError`, they are sent once.
class CallsMap : public Sharing, public Current<CallsMap> {
public:
    /// The sign-in buttons that the start screen shows on each platform; sent by the server.
    inline static Static<Value> THIRD_PARTY_LOGIN;
    /// If true, requests and the call queue are sent to endpoints whose names are hashed.
    static constexpr bool USE_ENDPOINT_ALIASES = false;

    using OnAnswer = ServiceCaller::OnAnswer;
    using OnError = ServiceCaller::OnError;

    explicit CallsMap(EventSender& dispatcher) : Sharing(dispatcher) {}

    /// "iOS", "Android" or, on Amazon's devices, "aws".
    static std::string platformId();
    static std::string endpointAlias(const std::string& endpoint);

    // ---- start-up, account and profile

    void initGame(const Owner& owner, OnAnswer onAnswer, OnError onError);
    /// The parameters of "single/initGame", which describe the device.
    static Value initGameParams(const std::string& token);
    void changeLocale(const std::string& locale) { queueCall("changeLocale", {{"locale", locale}}); }
    void setTutorialStep(const std::string& id) { queueCall("setTutorialStep", {{"tutorialStep", id}}); }
    void setStoryNo(int storyNo) { queueCall("setStoryNo", {{"storyNo", storyNo}}); }
    void awardTrophy(int trophyId) { queueCall("awardTrophy", {{"trophyId", trophyId}}); }
    /// Also opens the system's own rating dialog.
    void rateGame(const std::string& platform);
    void customData(const Value& data) { queueCall("customData", {{"data", data}}); }
    void storePoiData(const Value& data) { queueCall("storePoiData", {{"data", data}}); }

    // ---- levels, balances and lives

    void saveUserData(const LevelResult& result);
    void addCoins(int coins) { queueCall("addCoins", {{"amount", coins}}); }
    void removeCoins(int coins) { queueCall("removeCoins", {{"amount", coins}}); }
    void removeCash(int cash) { queueCall("removeCash", {{"amount", cash}}); }
    void awardActiveTimeBonus(const Owner& owner, OnAnswer onAnswer, OnError onError);
    void removeLife(int level, bool isEasyModeCandidate, int difficulty, int rigMode)
    {
        queueCall(
            "single/removeLife",
            {{"level", level}, {"em", isEasyModeCandidate ? 1 : 0}, {"difficulty", difficulty}, {"rig_mode", rigMode}});
    }
    void addLife() { queueCall("single/addLife"); }
    /// Has to be called once for each slot to refill all lives; the server ignores surplus lives.
    void refillLifeSlot() { queueCall("single/addLife", {{"isRefill", true}}); }
    /// The answer is the player's record of lives.
    void getLives(const Owner& owner, OnAnswer onAnswer);
    /// If the lives cost coins, the server subtracts the price, once for each `order`.
    void buyLives(const Owner& owner, const std::string& packageId, int price, const std::string& order,
                  OnAnswer onAnswer, OnError onError);

    // ---- boosters and items

    void useHelper(const std::string& helper) { queueCall("removeHelper", {{"helper", helper}}); }
    void addHelpers(const std::string& helper, int amount = 1)
    {
        queueCall("addHelper", {{"helper", helper}, {"amount", amount}});
    }
    void addPermanentHelper(const std::string& helper) { queueCall("addHelper", {{"helper", helper}}); }
    /// Reports that the player has accepted a booster from a friend: the server adds it and deletes the friend's
    /// message.
    void acceptGift(const std::string& helper, const std::string& requestId);
    /// `info` lists all levels in which the player has found this item.
    void addItem(const std::string& item, int amount, const std::string& info)
    {
        queueCall("addItem", {{"item", item}, {"amount", amount}, {"info", info}});
    }
    /// Each entry contains the total amount of an item, not a change.
    void addItemList(const Value& items) { queueCall("addItem", {{"item_list", items}}); }
    void removeItem(const std::vector<std::string>& items);
    void awardKey() { queueCall("single/awardKey"); }
    void awardMapPrize(const Value& prize) { queueCallWithBody("single/awardMapPrize", prize); }

    // ---- live events; `eventStep` is the number of a level within the event, from 1

    /// The answer is true if the player has joined the event.
    void liveOpsStartEvent(const Owner& owner, int eventId, OnAnswer onAnswer);
    void liveOpsStartLevel(int eventId, int eventStep)
    {
        queueCallWithVersion("LiveOpsStartLevel", {{"eventId", eventId}, {"eventStep", eventStep}});
    }
    void liveOpsSaveData(int eventId, int eventStep, bool isWon, bool isFuuu);
    /// Tells the server that the player knows of the event's end. With `postpone`, the call is sent with the next
    /// batch.
    void liveOpsAckEvent(int eventId, bool postpone = false)
    {
        queueCallWithVersion("LiveOpsAckEvent", {{"eventId", eventId}}, postpone);
    }
    void getLiveOps(const Owner& owner, OnAnswer onAnswer);
    /// Adds energy for the event: an amount or, if `unlimitedFor` is set, unlimited energy for `unlimitedFor` seconds.
    void liveOpsAddLife(int eventId, int amount, int unlimitedFor = 0, bool isExtra = false);

    // ---- endless levels; a set is identified by its seed, and its levels are numbered from 1

    void startEndGame(int seed, int levels)
    {
        queueCallWithBody("single/startEndGame", Value::record({{"seed", seed}, {"level_count", levels}}));
    }
    void completeEndGame(int seed, int level, const Value& awards, bool isSetComplete);
    void failEndGame(int seed, int level, bool isClose)
    {
        queueCallWithBody("single/failEndGame",
                          Value::record({{"seed", seed}, {"end_game_level", level}, {"is_close", isClose}}));
    }
    /// The answer is the time at which the set expires, in seconds of the server's clock.
    void setEndGameExpire(const Owner& owner, int levelsLeft, OnAnswer onAnswer);
    void removeEndGameExpire() { queueCallWithBody("single/removeEndGameExpire", Value::record()); }
    void setEndGameActive(bool isActive)
    {
        queueCallWithBody("single/setEndGameActive", Value::record({{"active", isActive}}));
    }

    // ---- store, sales, rewards and daily bonus

    struct Payment {
        std::string packageId;
        std::string orderId;
        std::string receipt;
        std::string signature = {};
        std::string currency = {};
        std::string platform = {}; // "iOS" or "Android"
    };
    /// The answer contains `transactionStatus`, `packageId` and `orderId`.
    void verifyPayment(const Owner& owner, const Payment& payment, OnAnswer onAnswer);
    void enableSpecialSale(const std::string& id) { queueCall("enableSpecialSale", {{"saleId", Value(id).integer()}}); }
    void disableSpecialSale(const std::string& id)
    {
        queueCall("disableSpecialSale", {{"saleId", Value(id).integer()}});
    }
    void getProgressiveSaleConfig(const Owner& owner, OnAnswer onAnswer);
    /// The answer is the duration of the sale in seconds.
    void notifyProgressiveSaleShow(const Owner& owner, const std::string& saleId, OnAnswer onAnswer);
    void disableProgressiveSale(const std::string& saleId);
    /// Reports rewards that the device has already given the player.
    void universalAward(const Value& awards)
    {
        queueCallWithBody("universalAward", Value::record({{"awards_data", awards}}));
    }
    /// Reports the rewards of a zone's treasure, which the server gives only once.
    void openTreasure(const std::string& treasure, const Value& awards)
    {
        queueCallWithBody("universalAward", Value::record({{"awards_data", awards}, {"treasure", treasure}}));
    }
    void subscriptionAward(const Value& awards)
    {
        queueCallWithBody("subscriptionAward", Value::record({{"awards", Value::list({awards})}}));
    }
    /// Tells a server that has lost the player's subscription when it ends and when the next daily gift is due, both in
    /// seconds from now.
    void restoreSubscription(int64_t left, int64_t wait)
    {
        queueCallWithBody("restoreSubscription", Value::record({{"left", left}, {"wait", wait}}));
    }
    /// Reports that the player has watched a rewarded ad to its end.
    void setPlacement(const std::string& name) { queueCallWithVersion("setPlacement", {{"name", name}}); }
    /// The answer contains the reward that was won (`id`) and the seconds until the next free spin (`cooldown`).
    void spinSlots(const Owner& owner, bool isPaid, const Value& dayReward, OnAnswer onAnswer, OnError onError);

    // ---- friends, as lists of their user ids

    void sendGift(const Value& friends, const std::string& gift);
    void sendLives(const Value& friends);

    // ---- links

    /// Leaves the game and opens the page in the device's browser.
    static void gotoURL(const std::string& url);
    /// Leaves the game and opens a new e-mail to our support.
    static void contactUs(const std::string& userName, const std::string& userId);

private:
    using Params = std::initializer_list<std::pair<std::string_view, Value>>;

    static Value createBody(Params params);
    static void queueCall(const char* endpoint, Params params = {}, bool postpone = false);
    static void queueCallWithBody(const char* endpoint, const Value& body);
    static void queueCallWithVersion(const char* endpoint, Params params, bool postpone = false);
    static void ask(const Owner& owner, const std::string& endpoint, const Value& body, OnAnswer onAnswer,
                    OnError onError = {});
};
