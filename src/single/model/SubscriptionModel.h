#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "model/vos/SubscriptionAwardVO.h"

#include <map>
#include <string>

struct ProductVO;

/// What a subscriber enjoys while the subscription runs. The server owns it: it tells how long it runs, when the next
/// daily gift is due and how many there are, and hears of each gift. Without the server it does not run.
class SubscriptionModel : public Owner, public Current<SubscriptionModel> {
public:
    // In the player's store: moments by the server's clock. The latter is for a server that has lost him.
    static constexpr const char *END = "subscriptionEnd", *NEXT_GIFT = "subscriptionGift";

    explicit SubscriptionModel(EventSender& dispatcher);

    /// The benefits, and how their gifts look on the map.
    void loadData(const Value& table);
    /// `expire`: seconds that are left; `cooldown`: until the next gift, which is given at once when there are none;
    /// `gifts`: that are left. None: there is no subscription.
    void setActive(const Value& subscription);
    /// Without the server: it runs until then, as the device remembers.
    void resume(int64_t end);
    /// The player has just paid for it. A little more time is a present; one that runs already runs longer.
    void startBought(const ProductVO& product);

    bool isActive() const { return expireTme() > 0; }
    int expireTme() const; // in seconds
    /// The time left in its largest unit, "3", and that unit, "days"; with less than an hour a clock and no unit.
    std::string daysLeft() const { return timeLeft().number; }
    std::string timeLabel() const { return timeLeft().unit; }

    /// Of the coins that a won level earns.
    static double coinsMultiplier() { return exists() ? current()._coinsMultiplier : 1; }
    static bool hasUnlimitedLamp() { return exists() && current()._hasUnlimitedLamp; }

    /// The benefits by their ids, without those that are switched off.
    const std::map<int, SubscriptionAwardVO>& getAvailableSubscription() const { return _benefits; }

    // The daily gift falls onto the map, in so many pictures.

    bool showAwarding = false; // it is still to be seen
    int coinsDropNo() const { return _coinsDropNo; }
    int livesDropNo() const { return _livesDropNo; }

private:
    struct TimeLeft {
        std::string number, unit;
    };

    EventSender& _dispatcher;
    std::map<int, SubscriptionAwardVO> _benefits;
    int _coinsDropNo = 0, _livesDropNo = 0;
    int64_t _end = 0; // by the server's clock; 0 while there is none
    double _coinsMultiplier = 1;
    bool _hasUnlimitedLamp = false;

    TimeLeft timeLeft() const;
    void setEnd(int64_t end);
    void enjoy();
    void showGift() const;
    void giveDailyAward() const;
    void tick();
};
