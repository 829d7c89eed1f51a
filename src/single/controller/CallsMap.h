#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "controller/Sharing.h"
#include "model/vos/LevelResult.h"

#include <initializer_list>
#include <string>
#include <vector>

/// Every request that the game makes to its server, by name. What is only reported waits in a queue until the server
/// has it, so that it may be called without a network. What is asked at once names an owner and what hears the answer.
/// It is asked until there is one, unless `onError` wants to hear of a failure.
class CallsMap : public Sharing, public Current<CallsMap> {
public:
    /// Which buttons the start screen shows on which platform; from the server.
    inline static Static<Value> THIRD_PARTY_LOGIN;
    /// Sends what is asked at once, and the queue, to endpoints whose names say nothing.
    static constexpr bool USE_ENDPOINT_ALIASES = false;

    using OnAnswer = ServiceCaller::OnAnswer;
    using OnError = ServiceCaller::OnError;

    explicit CallsMap(EventSender& dispatcher) : Sharing(dispatcher) {}

    /// Amazon's devices have a platform of their own.
    static std::string platformId();
    static std::string aliasOf(const std::string& endpoint);

    // Start-up, account and profile.

    void initGame(const Owner& owner, OnAnswer onAnswer, OnError onError);
    /// What it tells the server.
    static Value aboutDevice(const std::string& token);
    void changeLocale(const std::string& locale) { report("changeLocale", {{"locale", locale}}); }
    void setTutorialStep(const std::string& id) { report("setTutorialStep", {{"tutorialStep", id}}); }
    void setStoryNo(int storyNo) { report("setStoryNo", {{"storyNo", storyNo}}); }
    void awardTrophy(int trophyId) { report("awardTrophy", {{"trophyId", trophyId}}); }
    /// Opens the device's own question, too.
    void rateGame(const std::string& platform);
    void customData(const Value& data) { report("customData", {{"data", data}}); }
    void storePoiData(const Value& data) { report("storePoiData", {{"data", data}}); }

    // Levels, balances and lives.

    void saveUserData(const LevelResult& result);
    void addCoins(int coins) { report("addCoins", {{"amount", coins}}); }
    void removeCoins(int coins) { report("removeCoins", {{"amount", coins}}); }
    void removeCash(int cash) { report("removeCash", {{"amount", cash}}); }
    void awardActiveTimeBonus(const Owner& owner, OnAnswer onAnswer, OnError onError);
    void removeLife(int level, bool isEasyModeCandidate, int difficulty, int rigMode)
    {
        report(
            "single/removeLife",
            {{"level", level}, {"em", isEasyModeCandidate ? 1 : 0}, {"difficulty", difficulty}, {"rig_mode", rigMode}});
    }
    void addLife() { report("single/addLife"); }
    /// One of as many as there are slots: then all are full, and no more.
    void refillLife() { report("single/addLife", {{"isRefill", true}}); }
    /// Answers with the record of the lives.
    void getLives(const Owner& owner, OnAnswer onAnswer);
    /// The server takes the coins, once for each order, if that is the price.
    void buyLives(const Owner& owner, const std::string& packageId, int price, const std::string& order,
                  OnAnswer onAnswer, OnError onError);

    // Boosters and items.

    void useHelper(const std::string& helper) { report("removeHelper", {{"helper", helper}}); }
    void addHelpers(const std::string& helper, int amount = 1)
    {
        report("addHelper", {{"helper", helper}, {"amount", amount}});
    }
    void addPermanentHelper(const std::string& helper) { report("addHelper", {{"helper", helper}}); }
    /// The booster is the player's, and the friend's request is answered.
    void acceptGift(const std::string& helper, const std::string& requestId);
    /// The info is the item's whole list of places.
    void addItem(const std::string& item, int amount, const std::string& info)
    {
        report("addItem", {{"item", item}, {"amount", amount}, {"info", info}});
    }
    /// All that there is of each: testers catch up with it.
    void addItemList(const Value& items) { report("addItem", {{"item_list", items}}); }
    void removeItem(const std::vector<std::string>& items);
    void awardKey() { report("single/awardKey"); }
    void awardMapPrize(const Value& prize) { reportPlain("single/awardMapPrize", prize); }

    // Live events. A step is a level's place in the event, from 1.

    /// True when the player has joined.
    void liveOpsStartEvent(const Owner& owner, int eventId, OnAnswer onAnswer);
    void liveOpsStartLevel(int eventId, int eventStep)
    {
        reportEvent("LiveOpsStartLevel", {{"eventId", eventId}, {"eventStep", eventStep}});
    }
    void liveOpsSaveData(int eventId, int eventStep, bool isWon, bool isFuuu);
    /// Its end was shown, or will be: then the call may wait for the next one.
    void liveOpsAckEvent(int eventId, bool postpone = false)
    {
        reportEvent("LiveOpsAckEvent", {{"eventId", eventId}}, postpone);
    }
    void getLiveOps(const Owner& owner, OnAnswer onAnswer);
    /// The event's own energy: so much of it, or as much as the player likes for some seconds.
    void liveOpsAddLife(int eventId, int amount, int unlimitedFor = 0, bool isExtra = false);

    // The endless sets of levels after the last designed one. Levels count within the set, from 1; its seed
    // names it.

    void startEndGame(int seed, int levels)
    {
        reportPlain("single/startEndGame", Value::record({{"seed", seed}, {"level_count", levels}}));
    }
    void completeEndGame(int seed, int level, const Value& awards, bool isSetComplete);
    void failEndGame(int seed, int level, bool isClose)
    {
        reportPlain("single/failEndGame",
                    Value::record({{"seed", seed}, {"end_game_level", level}, {"is_close", isClose}}));
    }
    /// Answers with the moment at which the set expires, in seconds of the server's time.
    void setEndGameExpire(const Owner& owner, int levelsLeft, OnAnswer onAnswer);
    void removeEndGameExpire() { reportPlain("single/removeEndGameExpire", Value::record()); }
    void setEndGameActive(bool isActive)
    {
        reportPlain("single/setEndGameActive", Value::record({{"active", isActive}}));
    }

    // Store, sales, rewards and the daily bonus.

    struct Payment {
        std::string packageId;
        std::string orderId;
        std::string receipt;
        std::string signature = {};
        std::string currency = {};
        std::string platform = {}; // "iOS" or "Android"
    };
    /// Answers with `transactionStatus`, `packageId` and `orderId`.
    void verifyPayment(const Owner& owner, const Payment& payment, OnAnswer onAnswer);
    void enableSpecialSale(const std::string& id) { report("enableSpecialSale", {{"saleId", Value(id).whole()}}); }
    void disableSpecialSale(const std::string& id) { report("disableSpecialSale", {{"saleId", Value(id).whole()}}); }
    void getProgressiveSaleConfig(const Owner& owner, OnAnswer onAnswer);
    /// Answers with the seconds that the sale runs.
    void notifyProgressiveSaleShow(const Owner& owner, const std::string& saleId, OnAnswer onAnswer);
    void disableProgressiveSale(const std::string& saleId);
    /// The device has credited them already.
    void universalAward(const Value& awards)
    {
        reportPlain("universalAward", Value::record({{"awards_data", awards}}));
    }
    /// The same for a full treasure, which the server pays once.
    void openTreasure(const std::string& treasure, const Value& awards)
    {
        reportPlain("universalAward", Value::record({{"awards_data", awards}, {"treasure", treasure}}));
    }
    void subscriptionAward(const Value& awards)
    {
        reportPlain("subscriptionAward", Value::record({{"awards", Value::list({awards})}}));
    }
    /// To a server that knows of none: seconds until it ends, and until its next gift.
    void restoreSubscription(int64_t left, int64_t wait)
    {
        reportPlain("restoreSubscription", Value::record({{"left", left}, {"wait", wait}}));
    }
    /// A video was watched to its end.
    void setPlacement(const std::string& name) { reportEvent("setPlacement", {{"name", name}}); }
    /// Answers with the row that was won, `id`, and the seconds until the next free turn, `cooldown`.
    void spinSlots(const Owner& owner, bool isPaid, const Value& dayReward, OnAnswer onAnswer, OnError onError);

    // Friends, by their ids.

    void sendGift(const Value& friends, const std::string& gift);
    void sendLives(const Value& friends);

    // Links.

    /// Leaves the game for a page.
    static void gotoURL(const std::string& url);
    /// A letter to us.
    static void contactUs(const std::string& userName, const std::string& userId);

private:
    using Params = std::initializer_list<std::pair<std::string_view, Value>>;

    static Value bodyWith(Params params);
    static void report(const char* endpoint, Params params = {}, bool postpone = false);
    static void reportPlain(const char* endpoint, const Value& body);
    static void reportEvent(const char* endpoint, Params params, bool postpone = false);
    static void ask(const Owner& owner, const std::string& endpoint, const Value& body, OnAnswer onAnswer,
                    OnError onError = {});
};
