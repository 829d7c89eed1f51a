#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "records/StatsContext.h"
#include "time/Timer.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Sends reports about the player's actions to the statistics service. Reports are stored in the player record until
/// the device is online. They are sent only once: if sending fails, they are lost.
class StatsController : public Owner, public Current<StatsController> {
public:
    static constexpr const char *DEFAULT_SERVICE = "default", *X_PROMO_SERVICE = "xPromo";

    explicit StatsController(std::string name = DEFAULT_SERVICE, std::function<StatsContext()> statsContext = {});
    const std::string& name() const { return _name; }

    /// Reports are only made if `initEndpoint` is not empty.
    void initStats(const std::string& initEndpoint, const std::string& relayEndpoint);
    void addStatsEvent(const std::string& type, const Value& data, bool sendNow = false);
    /// Sends all stored reports, including those of other controllers.
    void sendStatsEvents();

    /// Stores a value for later reports: "levelNo", "movesAdded" or "buyAfterCoinsPurchase".
    void setStatsData(const std::string& key, const Value& value) { _statsData.set(key, value); }
    Value getStatsData(const std::string& key, const Value& otherwise = {}) const;
    void clearStatsData(const std::vector<std::string>& preserveKeys = {});

    /// Creates an id that all reports of one attempt share.
    void setRoundHash();
    void clearRoundHash() { _roundHash.clear(); }

    static std::string gameID();

    /// Reports that the player has come, and then at regular intervals that he is still playing. A second call restarts
    /// the interval.
    void startOnlinePinging();
    /// After a long absence, the player is reported as newly arrived.
    void clearReportedArrival() { _reportedArrival.clear(); }

    // ---- start and device

    void sendFunnelEvent(const std::string& event);
    void debugTrace(const Value& trace);
    void mobileMergeStat(const std::string& guestId);
    void logOnlineUsersStat(bool initialLogin = false);
    void ratingStat(bool hasRated);

    // ---- levels, and stages of houses

    static constexpr int NO_TIME_LIMIT = -1;
    void levelStartStat(int levelNo, int seconds = NO_TIME_LIMIT);
    struct LevelFailure {
        int levelNo = 0;
        std::string ending;
        bool wasNearlyWon = false;
        int tilesLeft = 0;
    };
    void levelFailedStat(const LevelFailure& failure);
    struct LevelVictory {
        int levelNo = 0;
        int score = 0;
        int stars = 0;
        int poiTime = 0; // seconds that the player needed for a house
        int tilesLeft = 0;
    };
    void levelCompleteStat(const LevelVictory& victory);
    /// The report is stored and sent together with the next one.
    void clickStat(int levelNo, const std::string& clickType, int count);

    // ---- boosters and items

    struct HelperUse {
        std::string helper; // a booster or another paid aid, such as an extra chest
        int cost = 0;
        int amount = 1;
        bool isOutOfMoves = false;
        bool includesDealInfo = false; // the report says how the board was dealt
        bool isLivesPurchase = false;  // lives were bought, which belong to no attempt
        std::optional<bool> isTimeTileMatched = {};
    };
    void helperStat(const HelperUse& use);
    void itemTransactionStat(const std::string& itemId, int cost, int amount);
    struct ItemDrop {
        int treasureNo = 0;
        std::string rewardType;
        // the reasons why the item was easy to get
        bool isTreasureTime = false, isLongTime = false, isTotalPass = false;
        bool isItemNeeded = false;
        int neededItemChance = 0; // percent
        int quantity = 1;
    };
    void levelItemDrop(const ItemDrop& drop);

    // ---- rewards; level -1 stands for the highest level that was won

    void awardStat(const std::string& currency, int value, const std::string& type, int level = -1);
    /// The report is stored and sent together with the next one.
    void queueAwardStat(const std::string& currency, int value, const std::string& type, int level = -1);
    /// Reports what a new player starts with, and sends all stored reports.
    void newUserStat(int coins, int cash);
    /// `data` contains the reward's `name` and its `amount` or, for unlimited time, the seconds in `unlimitedFor`.
    void awardLiveOpStat(const Value& data, int level);
    void awardMerchantStat(const std::string& currency, int value);
    void awardAdsStat(const Value& currentAds);
    /// Reports the coins for a victory. Unlike in the other methods, a `level` of -1 is reported as -1.
    void awardStatLevelWon(int value, int level = -1);
    void awardTreasureStat(const std::string& currency, int value, int awardingZone, int step);
    void awardSubscriptionStat(const std::string& helper, const std::string& currency, double value, int days);
    void sequentialRewardStat(const std::string& currency, int value);

    // ---- events and friends; `completed` is none unless the action is "end"

    /// Reports the beginning or the end of a set of endless levels.
    void specialEventsStat(const std::string& action, const Value& completed);
    void liveOpsSpecialEventsStat(const std::string& action, const Value& completed,
                                  const StatsContext::SpecialEvent& liveOp);
    void merchantSpecialEventsStat(const std::string& action, const Value& completed);
    void viralStat(const std::string& payload, const Value& friends, int levelNo);
    /// Uses the service for cross promotion, which is shared with our other games.
    static void xPromoStat(const std::string& destGame, const std::string& slot = "");

private:
    const std::string _name;
    const std::function<StatsContext()> _getStatsContext;
    std::string _initEndpoint;
    std::string _relayEndpoint;
    Value _statsData = Value::record();
    std::string _roundHash;
    std::string _reportedArrival; // the player whose arrival was reported
    Timer _pingTimer;

    bool isEnabled() const;
    std::string sessionId() const { return getStatsData("session_hash").text(); }
    StatsContext currentStatsContext() const { return _getStatsContext ? _getStatsContext() : StatsContext(); }
    int maxLevel() const { return currentStatsContext().maxLevel; }

    void report(std::string_view kind, const Value& record, bool sendNow = true);
    void reportBonus(const std::string& currency, int value, const std::string& type, const std::string& eventId,
                     const std::string& eventType, int step);
    Value sharedReportField(std::string_view name) const;
    Value addSpecialEventInfo(const Value& record) const;
    void reportAward(const std::string& currency, int value, const std::string& type, int level, bool sendNow);
    void reportSpecialEvent(const std::string& action, const Value& completed, const StatsContext::SpecialEvent& event);
};
