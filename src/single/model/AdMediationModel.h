#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "model/ConsentFlow.h"
#include "native/Ads.h"
#include "records/AdPlacementVO.h"
#include "service/Countdown.h"
#include "time/Timer.h"
#include "tween/Tween.h"

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// Shows rewarded ads and gives the rewards for them, and decides which ad placements are offered now. Also shows
/// interstitial ads between levels.
class AdMediationModel : public Owner, public Current<AdMediationModel> {
public:
    static constexpr const char* AD_COINS = "adCoins";
    static constexpr const char* AD_LIVES = "adLives";
    static constexpr const char* AD_DOUBLE_COINS = "doubleCoins";
    static constexpr const char* AD_OPEN_CHEST = "openChest";
    static constexpr const char* AD_NO_LIVES = "noLives";
    static constexpr const char* AD_UNLIM_TIME = "adUnlimTime";
    static constexpr const char* AD_NO_TIME = "adExtraTime";
    static constexpr const char* AD_NO_MOVES = "adReShuffle";
    static constexpr const char* AD_REFILL_ENERGY = "adRefillEnergy";
    static constexpr const char* AD_INTERESTIAL = "interstitial";

    /// The ids of this game and its ad units at the ad SDK, by platform.
    struct AdUnitIds {
        std::string application, interstitial, rewarded;
    };
    inline static Static<std::map<std::string, AdUnitIds>> AD_UNIT_IDS;

    explicit AdMediationModel(EventSender& dispatcher);

    /// Reads the placements from the server's answer. Without an answer there are no ads.
    void load(const Value& initData);
    /// Asks the player for consent, starts the ad SDK and loads the first ads, unless this was done before.
    void init();

    /// Returns nullptr while the placement is not offered.
    const AdPlacementVO* getItem(const std::string& name) const;
    /// The placement is offered, and an ad can be shown, perhaps after a moment. Views that show the offer, or a price
    /// instead of it, have to ask again at each `AdsEvent::UPDATE_ADS_READY`.
    bool isReady(const std::string& name) const;
    static int getCoins(const AdPlacementVO& placement)
    {
        return static_cast<int>(placement.awards[size_t{0}]["amount"].integer());
    }

    /// Shows the ad of a placement and gives the reward, unless another placement is running.
    /// `callBack`: shows the reward after the ad was closed.
    /// `callDismiss`: called at the end, also if there was no ad.
    /// `earn`: gives rewards that the placement itself does not contain. It is called as soon as the ad was watched,
    /// because many players close the game before they close the ad.
    void showAdsAndGetAward(const std::string& name, std::function<void()> callBack = {},
                            std::function<void()> callDismiss = {}, std::function<void()> earn = {});
    /// A placement is running, also while its ad is still loading.
    bool adsShowing() const { return _adsShowing; }
    /// Stops waiting for an ad that does not appear, or whose end is not reported. If the end is reported later, the
    /// player still gets the reward.
    void stopWaitingForAd();
    /// The ad SDK was told a moment ago to show an ad. It will do so even if the player stops waiting.
    bool isWaitingForAdToAppear() const;
    /// The last placement got no ad, or the ad was interrupted.
    bool hasAdFailed() const { return _runningPlacement && _runningPlacement->hasFailed; }
    /// True from the moment the ad SDK is told to show an ad until the ad has ended. The game is paused meanwhile.
    bool isAdOpen() const { return _rewardedAd.isShowing || _interstitialAd.isShowing; }

private:
    enum class SdkState {
        NOT_STARTED,
        STARTING, // the player is asked for consent
        STARTED,
        REFUSED, // without consent there are no ads until the game is closed
        FAILED   // the question failed; it can be repeated after `CONSENT_RETRY_DELAY`
    };
    struct RunningPlacement {
        AdPlacementVO placement;
        std::function<void()> callBack, callDismiss, onRewardEarned;
        bool isCompleted = false, isClosed = false, isRewardShown = false, hasFailed = false;
    };
    struct AdState {              // the state of the rewarded or the interstitial ad
        bool isRequested = false; // show an ad as soon as the ad SDK has started and has loaded one
        bool isShowing = false;
        bool hasAppeared = false;   // the ad SDK has reported that the ad is visible
        bool isUnavailable = false; // loading has failed; otherwise an ad is loaded or loading
        double showRequestTime = 0; // when the ad SDK was told to show the ad, in seconds
        int showTries = 0;
        Timer showRetryTimer;  // while an ad is loading, tries every second to show it
        DelayedCall loadRetry; // after a failure, loads the next ad
    };

    EventSender& _dispatcher;
    std::vector<AdPlacementVO> _placements;
    std::map<std::string, Countdown> _placementCooldowns; // until each placement is offered again
    std::set<std::string> _previousReadyPlacements;       // placements that were ready when views were last notified
    ConsentFlow _consentFlow;
    SdkState _sdkState = SdkState::NOT_STARTED;
    Timer _consentRetryTimer; // until the player can be asked for consent again
    // stays set after the placement has ended, until the next one begins
    std::optional<RunningPlacement> _runningPlacement;
    bool _adsShowing = false;
    AdState _rewardedAd, _interstitialAd;
    int _shownInterstitialCount = 0; // interstitial ads since the game was started

    void updatePlacementCooldowns();
    void notifyReadyPlacements();
    void onConsentResult(ConsentFlow::Result end);
    void retryConsentLater();
    void startAdSdk();
    AdState& adState(Ads::Kind kind) { return kind == Ads::Kind::REWARDED ? _rewardedAd : _interstitialAd; }
    void loadAd(Ads::Kind kind);
    void showAd(Ads::Kind kind);
    void markAdShowing(Ads::Kind kind);
    void resetAdState(Ads::Kind kind);
    void handleAdFailure(Ads::Kind kind);
    void closeAdAndLoadNext(Ads::Kind kind);
    void unpauseAndEndPlacement();

    void onAdReady(const Ads::Event& event);
    void onAdFailed(const Ads::Event& event);
    void onAdShown(const Ads::Event& event);
    void onAppActivated();
    void onAdCompleted(const Ads::Event& event);
    void onAdDismissed(const Ads::Event& event);
    void onTouch();
    void onLevelEnd();

    void giveRewardWithoutAd();
    void giveReward();
    void endPlacement();
    void checkRewardAfterComplete();
};
