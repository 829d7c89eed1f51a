#include "model/AdMediationModel.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "events/AdsEvent.h"
#include "events/ClockEvent.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "events/SoundEvent.h"
#include "events/UserEvent.h"
#include "model/Awards.h"
#include "model/UserModel.h"
#include "native/Consent.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "touch/Touch.h"
#include "tween/Tweens.h"
#include "utils/DeviceUtil.h"

#include <algorithm>

static const DataReaders::PlayerReader playerReader{
    DataReaders::OFFERS, [](const Value& answer) { AdMediationModel::current().load(answer); }};

namespace {

constexpr int MAX_TRIES_TO_SHOW_AD = 31;     // one try each second until an ad is loaded
constexpr double AD_LOAD_RETRY_SECONDS = 30; // after a failure, seconds until the next ad is loaded
constexpr auto CONSENT_RETRY_DELAY = 30s;

} // namespace

AdMediationModel::AdMediationModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    Ads& ads = Ads::current();
    listen(ads, Ads::Event::READY, &AdMediationModel::onAdReady);
    listen(ads, Ads::Event::FAILED, &AdMediationModel::onAdFailed);
    listen(ads, Ads::Event::AD_SHOWN, &AdMediationModel::onAdShown);
    listen(ads, Ads::Event::AD_COMPLETED, &AdMediationModel::onAdCompleted);
    listen(ads, Ads::Event::AD_DISMISSED, &AdMediationModel::onAdDismissed);
    listen(Application::current(), ApplicationEvent::ACTIVATE, &AdMediationModel::onAppActivated);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &AdMediationModel::updatePlacementCooldowns);
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &AdMediationModel::notifyReadyPlacements);
}

void AdMediationModel::load(const Value& initData)
{
    _placements = fromValue<std::vector<AdPlacementVO>>(initData["userData"]["ads_profile"]["placements"]);
    _placementCooldowns.clear();
    for (const AdPlacementVO& placement : _placements)
        _placementCooldowns[placement.name] = Countdown(placement.cooldown);
    later(0, &AdMediationModel::notifyReadyPlacements); // after the other models have read their parts of the answer
    listen(_dispatcher, GameEvent::ADS, &AdMediationModel::onLevelEnd);
    listen(_dispatcher, UserEvent::USER_DATA_CHANGE, &AdMediationModel::notifyReadyPlacements);
}

void AdMediationModel::updatePlacementCooldowns()
{
    for (auto& [name, wait] : _placementCooldowns)
        wait.hasJustEnded();
    notifyReadyPlacements();
}

/// Notifies views if other placements are ready than before: that depends on the player's coins and levels, on time, on
/// the network and on loaded ads.
void AdMediationModel::notifyReadyPlacements()
{
    std::set<std::string> ready;
    for (const AdPlacementVO& placement : _placements)
        if (isReady(placement.name))
            ready.insert(placement.name);
    if (std::exchange(_previousReadyPlacements, ready) == ready)
        return;
    _dispatcher.send(AdsEvent::UPDATE_HELPERS);
    _dispatcher.send(AdsEvent::UPDATE_ADS_READY);
}

const AdPlacementVO* AdMediationModel::getItem(const std::string& name) const
{
    const auto placement = std::ranges::find(_placements, name, &AdPlacementVO::name);
    if (placement == _placements.end() || _placementCooldowns.at(name).isRunning())
        return nullptr;
    const UserModel& user = UserModel::current();
    const bool isFor = user.maxCompletedLevel() >= placement->minLevel &&
                       (!placement->maxCoins || user.coins() <= *placement->maxCoins);
    return isFor ? &*placement : nullptr;
}

bool AdMediationModel::isReady(const std::string& name) const
{
    if (!getItem(name) || !Context::isOnline() || _sdkState == SdkState::REFUSED || _sdkState == SdkState::FAILED)
        return false;
    if (_sdkState != SdkState::STARTED && Context::config()["ADS_FLOW_GDPR_ON"])
        return true; // a tap on the offer asks for consent first
    if (name == AD_INTERESTIAL)
        return Ads::current().isReady(Ads::Kind::INTERSTITIAL);
    return !_rewardedAd.isUnavailable || Ads::current().isReady(Ads::Kind::REWARDED);
}

void AdMediationModel::init()
{
    if ((_sdkState != SdkState::NOT_STARTED && _sdkState != SdkState::FAILED) || _placements.empty())
        return;
    _sdkState = SdkState::STARTING;
    _consentFlow.start([this](ConsentFlow::Result end) { onConsentResult(end); });
}

void AdMediationModel::onConsentResult(ConsentFlow::Result end)
{
    if (end == ConsentFlow::Result::ALLOWED)
        return startAdSdk();
    if (end == ConsentFlow::Result::REFUSED)
        _sdkState = SdkState::REFUSED;
    else
        retryConsentLater();
    for (const Ads::Kind kind : {Ads::Kind::REWARDED, Ads::Kind::INTERSTITIAL})
        if (adState(kind).isRequested && _sdkState == SdkState::FAILED)
            handleAdFailure(kind);
        else if (adState(kind).isRequested)
            closeAdAndLoadNext(kind);
}

void AdMediationModel::retryConsentLater()
{
    _consentRetryTimer.stop();
    _sdkState = SdkState::FAILED; // until the player is asked again, views show prices instead of ads
    _consentRetryTimer = timer(CONSENT_RETRY_DELAY, [this] {
        if (_sdkState != SdkState::FAILED)
            return;
        _sdkState = SdkState::NOT_STARTED;
        notifyReadyPlacements();
    });
}

void AdMediationModel::startAdSdk()
{
    _sdkState = SdkState::STARTED;
    const auto ids = AD_UNIT_IDS->find(DeviceUtil::getPlatform());
    const AdUnitIds own = ids == AD_UNIT_IDS->end() ? AdUnitIds() : ids->second;
    Ads& ads = Ads::current();
    ads.start(Value::record({{"applicationId", own.application},
                             {"interstitialId", own.interstitial},
                             {"rewardedId", own.rewarded},
                             {"userConsent", "1"},
                             {"subjectToGDPR", "1"},
                             {"canRequestAds", Consent::current().canRequestAds() ? "1" : "0"}}));
    for (const Ads::Kind kind : {Ads::Kind::REWARDED, Ads::Kind::INTERSTITIAL})
        loadAd(kind);
}

void AdMediationModel::loadAd(Ads::Kind kind)
{
    adState(kind).loadRetry.cancel();
    Ads::current().load(kind);
}

void AdMediationModel::showAd(Ads::Kind kind)
{
    AdState& ad = adState(kind);
    ad.isRequested = _sdkState != SdkState::STARTED && _sdkState != SdkState::REFUSED;
    if (ad.isRequested)
        return init();
    if (_sdkState != SdkState::STARTED || !Context::isOnline())
        return handleAdFailure(kind);
    if (!Ads::current().isReady(kind)) {
        if (++ad.showTries >= MAX_TRIES_TO_SHOW_AD)
            return handleAdFailure(kind);
        ad.showRetryTimer = timer(1000ms, &AdMediationModel::showAd, kind);
        return;
    }
    markAdShowing(kind);
    Ads::current().show(kind);
}

void AdMediationModel::markAdShowing(Ads::Kind kind)
{
    resetAdState(kind);
    adState(kind).isShowing = true;
    adState(kind).showRequestTime = Clock::current().seconds();
    _dispatcher.send(SoundEvent::PAUSE_SOUNDS);
    listen(*Renderer::current().root(), TouchEvent::TOUCH, &AdMediationModel::onTouch);
}

void AdMediationModel::resetAdState(Ads::Kind kind)
{
    AdState& ad = adState(kind);
    ad.showRetryTimer.stop();
    ad.loadRetry.cancel();
    ad = {};
    if (isAdOpen())
        return;
    unlisten(*Renderer::current().root(), TouchEvent::TOUCH, &AdMediationModel::onTouch);
    if (Application::current().isActive())
        Tweens::current().resume();
}

void AdMediationModel::stopWaitingForAd()
{
    if (!_adsShowing || _runningPlacement->isClosed)
        return;
    if (_sdkState == SdkState::STARTING) // the consent service does not answer
        retryConsentLater();
    if (_rewardedAd.isShowing) // the ad itself continues
        return unpauseAndEndPlacement();
    closeAdAndLoadNext(Ads::Kind::REWARDED);
    _rewardedAd.isUnavailable = true; // views show prices instead of ads, so that the player need not wait again
}

bool AdMediationModel::isWaitingForAdToAppear() const
{
    // an ad that is not visible after this many seconds will not appear any more
    constexpr double AD_APPEAR_TIMEOUT = 10;
    return _rewardedAd.isShowing && !_rewardedAd.hasAppeared &&
           Clock::current().seconds() - _rewardedAd.showRequestTime < AD_APPEAR_TIMEOUT;
}

void AdMediationModel::onAdReady(const Ads::Event& event)
{
    adState(event.kind).isUnavailable = false;
    notifyReadyPlacements();
    if (std::exchange(adState(event.kind).isRequested, false))
        adState(event.kind).showRetryTimer = timer(1000ms, &AdMediationModel::showAd, event.kind);
}

void AdMediationModel::onAdFailed(const Ads::Event& event)
{
    AdState& ad = adState(event.kind);
    if (ad.isRequested || ad.isShowing)
        return handleAdFailure(event.kind); // also loads the next ad
    ad.isUnavailable = true;
    ad.loadRetry = later(AD_LOAD_RETRY_SECONDS, &AdMediationModel::loadAd, event.kind);
}

/// Pauses all animations and countdowns behind the ad. The ad may appear late, when the player has stopped waiting for
/// it and plays on.
void AdMediationModel::onAdShown(const Ads::Event& event)
{
    markAdShowing(event.kind);
    adState(event.kind).hasAppeared = true;
    Tweens::current().pause();
}

/// The player returns to the game, for example after a phone call. If an ad is still open, the game stays paused.
void AdMediationModel::onAppActivated()
{
    if (isAdOpen())
        Tweens::current().pause();
}

void AdMediationModel::onAdCompleted(const Ads::Event&)
{
    // the last condition: this placement has not shown its ad yet, so the report belongs to an earlier ad
    if (!_runningPlacement || _runningPlacement->isCompleted ||
        (!_rewardedAd.isShowing && !_runningPlacement->isClosed))
        return;
    giveReward();
    _dispatcher.send(AdsEvent::UN_PAUSE);
    checkRewardAfterComplete();
}

/// If a touch reaches the game, no ad covers it, so the ad was closed without a report. This does not hold while the
/// player waits for a rewarded ad to appear: then the waiting panel gets the touches.
void AdMediationModel::onTouch()
{
    constexpr double TOUCH_IGNORE_SECONDS = 1; // touches are ignored for so long, because the ad may not be visible yet
    for (const Ads::Kind kind : {Ads::Kind::REWARDED, Ads::Kind::INTERSTITIAL}) {
        const AdState& ad = adState(kind);
        const bool isAwaited = kind == Ads::Kind::REWARDED && _adsShowing && !ad.hasAppeared;
        if (!isAwaited && Clock::current().seconds() - ad.showRequestTime >= TOUCH_IGNORE_SECONDS)
            onAdDismissed({kind});
    }
}

void AdMediationModel::onAdDismissed(const Ads::Event& event)
{
    if (adState(event.kind).isShowing)
        closeAdAndLoadNext(event.kind);
}

/// There was no ad, or it was interrupted. The next one may fail as well, so views that can show a price instead of the
/// ad do so for a while.
void AdMediationModel::handleAdFailure(Ads::Kind kind)
{
    constexpr int FAILED_AD_COOLDOWN_SECONDS = 30;
    if (kind == Ads::Kind::REWARDED && _runningPlacement && !_runningPlacement->isCompleted) {
        _runningPlacement->hasFailed = true;
        if (_runningPlacement->placement.maxCoins)
            _placementCooldowns[_runningPlacement->placement.name] = Countdown(FAILED_AD_COOLDOWN_SECONDS);
    }
    closeAdAndLoadNext(kind);
}

void AdMediationModel::closeAdAndLoadNext(Ads::Kind kind)
{
    resetAdState(kind);
    _dispatcher.send(SoundEvent::UN_PAUSE_SOUNDS);
    if (_sdkState == SdkState::STARTED)
        loadAd(kind);
    if (kind == Ads::Kind::REWARDED && _runningPlacement && !_runningPlacement->isClosed)
        unpauseAndEndPlacement();
}

void AdMediationModel::unpauseAndEndPlacement()
{
    _runningPlacement->isClosed = true;
    _dispatcher.send(AdsEvent::UN_PAUSE);
    endPlacement();
}

void AdMediationModel::showAdsAndGetAward(const std::string& name, std::function<void()> callBack,
                                          std::function<void()> callDismiss, std::function<void()> earn)
{
    if (_adsShowing)
        return;
    const AdPlacementVO* placement = getItem(name);
    if (!placement) {
        _dispatcher.send(AdsEvent::UN_PAUSE);
        if (callDismiss)
            callDismiss();
        return;
    }
    _runningPlacement = {*placement, std::move(callBack), std::move(callDismiss), std::move(earn)};
    _adsShowing = true;
    if (!placement->adshow)
        return giveRewardWithoutAd();
    _dispatcher.send(SoundEvent::PAUSE_SOUNDS);
    showAd(Ads::Kind::REWARDED);
}

void AdMediationModel::giveRewardWithoutAd()
{
    giveReward();
    _runningPlacement->isClosed = true;
    endPlacement();
}

void AdMediationModel::endPlacement()
{
    checkRewardAfterComplete();
    if (const auto callDismiss = std::exchange(_runningPlacement->callDismiss, {}))
        callDismiss();
    notifyReadyPlacements();
    _adsShowing = false;
}

/// Gives the reward. The server gives the same when it is told of the placement, so both must happen in the same frame:
/// otherwise the game could be closed in between.
void AdMediationModel::giveReward()
{
    const AdPlacementVO& placement = _runningPlacement->placement;
    _runningPlacement->isCompleted = true;
    CallsMap::current().setPlacement(placement.name);
    _placementCooldowns[placement.name] = Countdown(placement.duration);
    StatsController::current().awardAdsStat(
        Value::record({{"name", placement.name}, {"duration", placement.duration}}));
    for (const Value& award : placement.awards.items()) {
        const RewardVO reward = RewardVO::readEntry(award);
        Awards::giveReward(reward, Awards::AT_ONCE);
        UserModel::current().hideCoinsUntilLanded(reward.coins);
    }
    if (_runningPlacement->onRewardEarned)
        _runningPlacement->onRewardEarned();
}

/// Shows the reward once the ad was watched to its end and closed.
void AdMediationModel::checkRewardAfterComplete()
{
    if (!_runningPlacement->isCompleted || !_runningPlacement->isClosed ||
        std::exchange(_runningPlacement->isRewardShown, true))
        return;
    _dispatcher.send(AdsEvent::UN_PAUSE);
    for (const Value& award : _runningPlacement->placement.awards.items())
        UserModel::current().landCoins(RewardVO::readEntry(award).coins);
    if (const auto callBack = std::exchange(_runningPlacement->callBack, {}))
        callBack();
}

/// Sometimes shows an interstitial ad between two levels.
void AdMediationModel::onLevelEnd()
{
    const AdPlacementVO* placement = getItem(AD_INTERESTIAL);
    if (!placement || placement->showPercentage < 99.9 * Random::current().next() ||
        _shownInterstitialCount >= placement->cap)
        return;
    ++_shownInterstitialCount;
    if (isReady(AD_INTERESTIAL))
        showAd(Ads::Kind::INTERSTITIAL);
}
