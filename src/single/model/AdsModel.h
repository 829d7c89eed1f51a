#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "model/vos/TriggerVO.h"

struct AdEvent;

/// The occasions for which the server plans adverts, such as the map's own button. Whoever meets one tells it by
/// "triggerAd". No network of this build can show such an advert; films with a reward come from `AdMediationModel`.
class AdsModel : public Owner, public Current<AdsModel> {
public:
    static constexpr const char *MAP_AD_TRIGGER = "MapAd", *LEVEL_ATTEMPT_TRIGGER = "LevelAttempt",
                                *DAILY_BONUS_COLLECT_TRIGGER = "DailyBonusCollect",
                                *REJECT_LIVES_BUYING_TRIGGER = "RejectLivesBuying", *APP_LAUNCH_TRIGGER = "AppLaunch";

    static constexpr bool ENABLE_ADS = true;    // takes plans at all
    inline static Static<bool> SHOW_ADS{false}; // as the server says

    explicit AdsModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// The server's plans, once in a run.
    void loadAdsConfig(const Value& config);
    bool isTriggerActive(const std::string& name) const { return SHOW_ADS && find(name); }
    /// The networks that could show an advert on this occasion. Chance decides, too.
    std::vector<std::string> networksFor(const AdEvent& occasion) const;
    /// The player has come to the map. Tried again every second, until a network shows something.
    void tryAppLaunchTrigger();

private:
    EventSender& _dispatcher;
    bool _isLoaded = false;
    std::vector<std::string> _networks; // that are active
    std::vector<TriggerVO> _triggers;

    const TriggerVO* find(const std::string& name, const Value& param = {}) const;
    std::vector<std::string> networksOf(const TriggerVO& trigger) const;
    void onTriggerAd(const AdEvent& occasion);
    static bool canShow(const std::vector<std::string>& networks);
};
