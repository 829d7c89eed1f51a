#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "records/SubscriptionAwardVO.h"

#include <map>
#include <string>

struct ProductVO;

/// The player's subscription and its benefits. The server decides how long it runs, when the next daily gift is due and
/// how many gifts are left, and is told of each gift. Without the server there are no gifts, but the other benefits
/// remain.
class SubscriptionModel : public Owner, public Current<SubscriptionModel> {
public:
    // Keys in the player's store for two server times: the end of the subscription, and the next gift. The latter is
    // only needed to restore a player record that the server has lost.
    static constexpr const char *END_TIME_KEY = "subscriptionEnd", *NEXT_GIFT_TIME_KEY = "subscriptionGift";

    explicit SubscriptionModel(EventSender& dispatcher);

    /// Reads the benefits, and how the daily gift is shown on the map.
    void loadData(const Value& table);
    /// Reads the server's record: `expire`, the seconds that are left; `cooldown`, the seconds until the next gift,
    /// where 0 gives it at once; `gifts`, how many are left. Without a record there is no subscription.
    void setActive(const Value& subscription);
    /// Continues the subscription until its stored end, after a start without the server.
    void resume(int64_t end);
    /// Called after a purchase: begins the subscription with some extra time, or extends a running one.
    void onSubscriptionBought(const ProductVO& product);

    bool isActive() const { return expireTme() > 0; }
    int expireTme() const; // in seconds
    /// The remaining time in its largest unit, such as "3", and the name of that unit, "days". Below one hour: "59:59"
    /// and no unit.
    std::string daysLeft() const { return timeLeft().number; }
    std::string timeLabel() const { return timeLeft().unit; }

    /// Factor for the coins of a victory.
    static double coinsMultiplier() { return exists() ? current()._coinsMultiplier : 1; }
    static bool hasUnlimitedLamp() { return exists() && current()._hasUnlimitedLamp; }

    /// The benefits by id, without those that are switched off.
    const std::map<int, SubscriptionAwardVO>& getAvailableSubscription() const { return _benefits; }

    // ---- animation of the daily gift, which falls onto the map

    bool showAwarding = false; // the animation has still to be shown
    /// How many pictures of coins or lives fall.
    int coinsDropNo() const { return _fallingCoinIconCount; }
    int livesDropNo() const { return _fallingLifeIconCount; }

private:
    struct TimeLeft {
        std::string number, unit;
    };

    EventSender& _dispatcher;
    std::map<int, SubscriptionAwardVO> _benefits;
    int _fallingCoinIconCount = 0, _fallingLifeIconCount = 0;
    int64_t _subscriptionEndTime = 0; // in seconds of server time; 0 without a subscription
    double _coinsMultiplier = 1;
    bool _hasUnlimitedLamp = false;

    TimeLeft timeLeft() const;
    void setEndTime(int64_t end);
    void applyBenefits();
    void showDailyGift() const;
    void giveDailyAward() const;
    void updateTimeLeft();
};
