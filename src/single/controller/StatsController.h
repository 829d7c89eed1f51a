#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "controller/PlayState.h"
#include "time/Timer.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Reports what players do to the statistics service. Reports wait in the player's store until there is a network, and
/// are sent once: what gets lost on the way stays lost.
class StatsController : public Owner, public Current<StatsController> {
public:
    static constexpr const char *DEFAULT = "default", *X_PROMO = "xPromo";

    explicit StatsController(std::string name = DEFAULT, std::function<PlayState()> playState = {});
    const std::string& name() const { return _name; }

    /// Without an endpoint for the token it reports nothing.
    void initStats(const std::string& initEndpoint, const std::string& relayEndpoint);
    void addStatsEvent(const std::string& type, const Value& data, bool sendNow = false);
    /// All that waits, whichever controller it was given to.
    void sendStatsEvents();

    /// Notes that later reports take up: "levelNo", "movesAdded", "buyAfterCoinsPurchase".
    void setStatsData(const std::string& key, const Value& value) { _notes.set(key, value); }
    Value getStatsData(const std::string& key, const Value& otherwise = {}) const;
    void clearStatsData(const std::vector<std::string>& preserveKeys = {});

    /// Ties together the reports of one attempt.
    void setRoundHash();
    void clearRoundHash() { _roundHash.clear(); }

    static std::string gameID();

    /// Tells that somebody has come, and now and then that he plays. Begun again, it takes the place of the earlier
    /// one.
    void startOnlinePinging();
    /// The player was away for so long that he comes anew.
    void forgetLogin() { _login.clear(); }

    // The start and the device.

    void sendFunnelEvent(const std::string& event);
    void debugTrace(const Value& trace);
    void mobileMergeStat(const std::string& guestId);
    void logOnlineUsersStat(bool initialLogin = false);
    void ratingStat(bool hasRated);

    // Levels, and stages of houses.

    static constexpr int NO_TIME = -1;
    void levelStartStat(int levelNo, int seconds = NO_TIME);
    struct LevelFailure {
        int levelNo = 0;
        std::string ending;
        bool isClose = false;
        int tilesLeft = 0;
    };
    void levelFailedStat(const LevelFailure& failure);
    struct LevelVictory {
        int levelNo = 0;
        int score = 0;
        int stars = 0;
        int poiTime = 0; // seconds that a house took
        int tilesLeft = 0;
    };
    void levelCompleteStat(const LevelVictory& victory);
    /// Waits for the next report that is sent.
    void clickStat(int levelNo, const std::string& clickType, int count);

    // Boosters and items.

    struct HelperUse {
        std::string helper; // or what else helped
        int cost = 0;
        int amount = 1;
        bool isOutOfMoves = false;
        bool tellsDeal = false;  // how the board was dealt
        bool isForLives = false; // a package of them, which belongs to no attempt
        std::optional<bool> hasMatched = {};
    };
    void helperStat(const HelperUse& use);
    void itemTransactionStat(const std::string& itemId, int cost, int amount);
    struct ItemDrop {
        int treasureNo = 0;
        std::string rewardType;
        bool isTreasureTime = false, isLongTime = false, isTotalPass = false; // why it was easy to get
        bool isNeeded = false;
        int neededChance = 0; // in percent
        int quantity = 1;
    };
    void levelItemDrop(const ItemDrop& drop);

    // What players are given. A level of -1 is the highest that was won.

    void awardStat(const std::string& currency, int value, const std::string& type, int level = -1);
    /// Waits for the next report that is sent.
    void queueAwardStat(const std::string& currency, int value, const std::string& type, int level = -1);
    /// With what a new player begins; then all that waits is sent.
    void newUserStat(int coins, int cash);
    /// The reward has a name and an amount, or seconds in `unlimitedFor`.
    void awardLiveOpStat(const Value& data, int level);
    void awardMerchantStat(const std::string& currency, int value);
    void awardAdsStat(const Value& currentAds);
    /// A level of -1 is reported as it is.
    void awardStatLevelWon(int value, int level = -1);
    void awardTreasureStat(const std::string& currency, int value, int awardingZone, int step);
    void awardSubscriptionStat(const std::string& helper, const std::string& currency, double value, int days);
    void sequentialRewardStat(const std::string& currency, int value);

    // Events and friends. `completed` is none unless the action is "end".

    void specialEventsStat(const std::string& action, const Value& completed);
    void liveOpsSpecialEventsStat(const std::string& action, const Value& completed, const PlayState::Event& liveOp);
    void merchantSpecialEventsStat(const std::string& action, const Value& completed);
    void viralStat(const std::string& payload, const Value& friends, int levelNo);
    /// Goes to the service of the games that promote each other.
    static void xPromoStat(const std::string& destGame, const std::string& slot = "");

private:
    const std::string _name;
    const std::function<PlayState()> _playState;
    std::string _initEndpoint;
    std::string _relayEndpoint;
    Value _notes = Value::record();
    std::string _roundHash;
    std::string _login; // who has come
    Timer _ping;

    bool isOn() const;
    std::string sessionId() const { return getStatsData("session_hash").text(); }
    PlayState play() const { return _playState ? _playState() : PlayState(); }

    void report(std::string_view kind, const Value& record, bool sendNow = true);
    void reportBonus(const std::string& currency, int value, const std::string& type, const std::string& eventId,
                     const std::string& eventType, int step);
    Value sharedField(std::string_view name) const;
    Value addAdditionalInfo(const Value& record) const;
    void reportAward(const std::string& currency, int value, const std::string& type, int level, bool sendNow);
    void reportSpecialEvent(const std::string& action, const Value& completed, const PlayState::Event& event);
};
