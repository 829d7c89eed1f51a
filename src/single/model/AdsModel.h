#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "records/TriggerVO.h"

struct AdEvent;

/// Occasions on which the server wants ads to be shown, such as a tap on the map's ad button. The event "triggerAd"
/// reports such an occasion. This build has no ad network for them, so nothing is shown. For rewarded ads see
/// `AdMediationModel`.
class AdsModel : public Owner, public Current<AdsModel> {
public:
    static constexpr const char *MAP_AD_TRIGGER = "MapAd", *LEVEL_ATTEMPT_TRIGGER = "LevelAttempt",
                                *DAILY_BONUS_COLLECT_TRIGGER = "DailyBonusCollect",
                                *REJECT_LIVES_BUYING_TRIGGER = "RejectLivesBuying", *APP_LAUNCH_TRIGGER = "AppLaunch";

    static constexpr bool ENABLE_ADS = true;    // if false, the server's configuration is ignored
    inline static Static<bool> SHOW_ADS{false}; // set by the server

    explicit AdsModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// Reads the server's configuration. Later ones are ignored until the game is started again.
    void loadAdsConfig(const Value& config);
    bool isTriggerActive(const std::string& name) const { return SHOW_ADS && findTrigger(name); }
    /// The ad networks that may show an ad on this occasion. Often there are none, because `TriggerVO::probability`
    /// decides at random.
    std::vector<std::string> networksForEvent(const AdEvent& occasion) const;
    /// Called when the player comes to the map. Tries every second until an ad network can show an ad.
    void tryAppLaunchTrigger();

private:
    EventSender& _dispatcher;
    bool _isConfigLoaded = false;
    std::vector<std::string> _networks; // the ad networks that the server allows
    std::vector<TriggerVO> _triggers;

    const TriggerVO* findTrigger(const std::string& name, const Value& param = {}) const;
    std::vector<std::string> availableNetworks(const TriggerVO& trigger) const;
    void onTriggerAd(const AdEvent& occasion);
    static bool canShowAdsFrom(const std::vector<std::string>& networks);
};
