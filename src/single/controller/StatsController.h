#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "controller/PlayState.h"
#include "time/Timer.h"

#include <functional>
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

    /// Tells now and then that somebody plays. Begun again, it takes the place of the earlier one.
    void startOnlinePinging();

    // The start and the device.

    void sendFunnelEvent(const std::string& event);
    void debugTrace(const Value& trace);
    void mobileMergeStat(const std::string& guestId);
    void logOnlineUsersStat(bool initialLogin = false);
    void ratingStat(bool hasRated);

    // Levels. `wasRigged` and `easyMode` tell how the board was dealt.

    void levelStartStat(bool wasRigged, bool easyMode, int poiTime, int levelNo);
    void levelFailedStat(const std::string& ending, bool isFuuu, bool wasRigged, bool easyMode, int levelNo,
                         int tilesLeft);
    void levelCompleteStat(int score, int stars, bool wasRigged, bool easyMode, int movesLeft, int poiTimeElapsed,
                           int levelNo, int tilesLeft);
    /// Waits for the next report that is sent.
    void clickStat(int levelNo, const std::string& clickType, int count);

    // Boosters and items. `oom`: the player was out of moves; `isLive`: it is a package of lives; `match`: whether a
    // pair was matched, -1 when there is nothing to tell.

    void helperStat(const std::string& helperId, int cost, int amount, bool oom, bool sendImmediately = true,
                    bool wasRigged = false, bool easyMode = false, bool isLive = false, int match = -1);
    void itemTransactionStat(const std::string& itemId, int cost, int amount, bool oom, bool sendImmediately = true,
                             bool wasRigged = false, bool easyMode = false);
    void levelItemDrop(int treasureNo, const std::string& rType, bool treasureTime, bool longTime, bool totalPass,
                       bool itemNeeded, int itemNeededChance, int quantity, bool sendImmediatly = true);

    // What players are given. A level of -1 is the highest that was won.

    void awardStat(const std::string& currency, int value, const std::string& type, bool sendImmediately = true,
                   bool isPaid = false, int level = -1);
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
    Timer _ping;

    bool isOn() const;
    std::string sessionId() const { return getStatsData("session_hash").text(); }
    PlayState play() const { return _playState ? _playState() : PlayState(); }

    void report(std::string_view kind, const Value& record, bool sendNow = true);
    void reportBonus(const std::string& currency, int value, const std::string& type, const std::string& eventId,
                     const std::string& eventType, int step);
    Value sharedField(std::string_view name) const;
    Value addAdditionalInfo(const Value& record) const;
    void reportSpecialEvent(const std::string& action, const Value& completed, const PlayState::Event& event);
};
