#include "model/AdMediationModel.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "controller/CallsMap.h"
#include "controller/Context.h"
#include "controller/StatsController.h"
#include "controller/Wiring.h"
#include "events/AdsEvent.h"
#include "events/ClockEvent.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "events/SoundEvent.h"
#include "events/UserEvent.h"
#include "model/HelpersModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "native/Consent.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "touch/Touch.h"
#include "tween/Tweens.h"
#include "utils/DeviceUtil.h"

#include <algorithm>

static const Wiring::Player player{Wiring::OFFERS,
                                   [](const Value& answer) { AdMediationModel::current().load(answer); }};

namespace {

constexpr int MOST_TRIES = 31;   // one each second until an ad is loaded
constexpr double NEXT_LOAD = 30; // seconds after a failure
constexpr auto NEXT_QUESTION = 30s;

} // namespace

AdMediationModel::AdMediationModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    Ads& ads = Ads::current();
    listen(ads, Ads::Event::READY, &AdMediationModel::onFilmReady);
    listen(ads, Ads::Event::FAILED, &AdMediationModel::onFilmFailed);
    listen(ads, Ads::Event::SHOWN, &AdMediationModel::onShown);
    listen(ads, Ads::Event::COMPLETED, &AdMediationModel::onCompleted);
    listen(ads, Ads::Event::DISMISSED, &AdMediationModel::onDismissed);
    listen(Application::current(), ApplicationEvent::ACTIVATE, &AdMediationModel::onReturn);
    listen(dispatcher, ClockEvent::SECOND, &AdMediationModel::tick);
    listen(dispatcher, ScreenEvent::NETWORK_STATUS_CHANGED, &AdMediationModel::tellChanges);
}

// ---- offered placements

void AdMediationModel::load(const Value& initData)
{
    _placements = fromValue<std::vector<AdPlacementVO>>(initData["userData"]["ads_profile"]["placements"]);
    _waits.clear();
    for (const AdPlacementVO& placement : _placements)
        _waits[placement.name] = Wait(placement.cooldown);
    later(0, &AdMediationModel::tellChanges); // when the other models have read their parts of the answer
    listen(_dispatcher, GameEvent::ADS, &AdMediationModel::onLevelEnd);
    listen(_dispatcher, UserEvent::USER_DATA_CHANGE, &AdMediationModel::tellChanges);
}

void AdMediationModel::tick()
{
    for (auto& [name, wait] : _waits)
        wait.ends();
    tellChanges();
}

/// Notifies views if other placements are ready than before: that depends on the player's coins and levels, on time, on
/// the network and on loaded ads.
void AdMediationModel::tellChanges()
{
    std::set<std::string> ready;
    for (const AdPlacementVO& placement : _placements)
        if (isReady(placement.name))
            ready.insert(placement.name);
    if (std::exchange(_told, ready) == ready)
        return;
    _dispatcher.send(AdsEvent::UPDATE_HELPERS);
    _dispatcher.send(AdsEvent::UPDATE_ADS_READY);
}

const AdPlacementVO* AdMediationModel::getItem(const std::string& name) const
{
    const auto placement = std::ranges::find(_placements, name, &AdPlacementVO::name);
    if (placement == _placements.end() || _waits.at(name).isOn())
        return nullptr;
    const UserModel& user = UserModel::current();
    const bool isFor = user.maxCompletedLevel() >= placement->minLevel &&
                       (!placement->maxCoins || user.coins() <= *placement->maxCoins);
    return isFor ? &*placement : nullptr;
}

bool AdMediationModel::isReady(const std::string& name) const
{
    if (!getItem(name) || !Context::isOnline() || _kit == Kit::REFUSED || _kit == Kit::FAILED)
        return false;
    if (_kit != Kit::STARTED && Context::config()["ADS_FLOW_GDPR_ON"])
        return true; // a tap on the offer asks for consent first
    if (name == AD_INTERESTIAL)
        return Ads::current().isReady(Ads::Kind::INTERSTITIAL);
    return !_rewarded.isMissing || Ads::current().isReady(Ads::Kind::REWARDED);
}

// ---- ad SDK

void AdMediationModel::init()
{
    if ((_kit != Kit::NOT_STARTED && _kit != Kit::FAILED) || _placements.empty())
        return;
    _kit = Kit::STARTING;
    _consent.start([this](ConsentFlow::End end) { onConsent(end); });
}

void AdMediationModel::onConsent(ConsentFlow::End end)
{
    if (end == ConsentFlow::End::ALLOWED)
        return startKit();
    if (end == ConsentFlow::End::REFUSED)
        _kit = Kit::REFUSED;
    else
        askAgainLater();
    for (const Ads::Kind kind : {Ads::Kind::REWARDED, Ads::Kind::INTERSTITIAL})
        if (filmOf(kind).isWanted && _kit == Kit::FAILED)
            fail(kind);
        else if (filmOf(kind).isWanted)
            close(kind);
}

void AdMediationModel::askAgainLater()
{
    _nextQuestion.stop();
    _kit = Kit::FAILED; // until then views show prices instead of ads
    _nextQuestion = timer(NEXT_QUESTION, [this] {
        if (_kit != Kit::FAILED)
            return;
        _kit = Kit::NOT_STARTED;
        tellChanges();
    });
}

void AdMediationModel::startKit()
{
    _kit = Kit::STARTED;
    const auto ids = KIT_IDS->find(DeviceUtil::getPlatform());
    const KitIds own = ids == KIT_IDS->end() ? KitIds() : ids->second;
    Ads& ads = Ads::current();
    ads.start(Value::record({{"applicationId", own.application},
                             {"interstitialId", own.interstitial},
                             {"rewardedId", own.rewarded},
                             {"userConsent", "1"},
                             {"subjectToGDPR", "1"},
                             {"canRequestAds", Consent::current().canRequestAds() ? "1" : "0"}}));
    for (const Ads::Kind kind : {Ads::Kind::REWARDED, Ads::Kind::INTERSTITIAL})
        loadFilm(kind);
}

void AdMediationModel::loadFilm(Ads::Kind kind)
{
    filmOf(kind).nextLoad.cancel();
    Ads::current().load(kind);
}

void AdMediationModel::show(Ads::Kind kind)
{
    Film& film = filmOf(kind);
    film.isWanted = _kit != Kit::STARTED && _kit != Kit::REFUSED;
    if (film.isWanted)
        return init();
    if (_kit != Kit::STARTED || !Context::isOnline())
        return fail(kind);
    if (!Ads::current().isReady(kind)) {
        if (++film.tries >= MOST_TRIES)
            return fail(kind);
        film.nextTry = timer(1000ms, &AdMediationModel::show, kind);
        return;
    }
    begin(kind);
    Ads::current().show(kind);
}

void AdMediationModel::begin(Ads::Kind kind)
{
    end(kind);
    filmOf(kind).isShowing = true;
    filmOf(kind).since = Clock::current().seconds();
    _dispatcher.send(SoundEvent::PAUSE_SOUNDS);
    listen(*Renderer::current().root(), TouchEvent::TOUCH, &AdMediationModel::onTouch);
}

void AdMediationModel::end(Ads::Kind kind)
{
    Film& film = filmOf(kind);
    film.nextTry.stop();
    film.nextLoad.cancel();
    film = {};
    if (isFilmRunning())
        return;
    unlisten(*Renderer::current().root(), TouchEvent::TOUCH, &AdMediationModel::onTouch);
    if (Application::current().isActive())
        Tweens::current().resume();
}

void AdMediationModel::leaveFilm()
{
    if (!_adsShowing || _running->isClosed)
        return;
    if (_kit == Kit::STARTING) // the consent service does not answer
        askAgainLater();
    if (_rewarded.isShowing) // the ad itself goes on
        return endWait();
    close(Ads::Kind::REWARDED);
    _rewarded.isMissing = true; // views show prices instead of ads, so that the player need not wait again
}

bool AdMediationModel::isFilmComing() const
{
    constexpr double APPEAR_TIMEOUT = 10; // seconds
    return _rewarded.isShowing && !_rewarded.isSeen && Clock::current().seconds() - _rewarded.since < APPEAR_TIMEOUT;
}

void AdMediationModel::onFilmReady(const Ads::Event& event)
{
    filmOf(event.kind).isMissing = false;
    tellChanges();
    if (std::exchange(filmOf(event.kind).isWanted, false))
        filmOf(event.kind).nextTry = timer(1000ms, &AdMediationModel::show, event.kind);
}

void AdMediationModel::onFilmFailed(const Ads::Event& event)
{
    Film& film = filmOf(event.kind);
    if (film.isWanted || film.isShowing)
        return fail(event.kind); // loads the next ad
    film.isMissing = true;
    film.nextLoad = later(NEXT_LOAD, &AdMediationModel::loadFilm, event.kind);
}

/// Pauses all animations and countdowns behind the ad. The ad may appear late, when the player has stopped waiting for
/// it and plays on.
void AdMediationModel::onShown(const Ads::Event& event)
{
    begin(event.kind);
    filmOf(event.kind).isSeen = true;
    Tweens::current().pause();
}

/// The player returns to the game, for example after a phone call. If an ad is still open, the game stays paused.
void AdMediationModel::onReturn()
{
    if (isFilmRunning())
        Tweens::current().pause();
}

void AdMediationModel::onCompleted(const Ads::Event&)
{
    if (!_running || _running->isCompleted || (!_rewarded.isShowing && !_running->isClosed)) // from an earlier ad
        return;
    book();
    _dispatcher.send(AdsEvent::UN_PAUSE);
    checkRewardAfterComplete();
}

/// If a touch reaches the game, no ad covers it, so the ad was closed without a report. This does not hold while the
/// player waits for a rewarded ad to appear: then the waiting panel gets the touches.
void AdMediationModel::onTouch()
{
    constexpr double APPEAR_SECONDS = 1; // until then a touch can come before the ad has appeared
    for (const Ads::Kind kind : {Ads::Kind::REWARDED, Ads::Kind::INTERSTITIAL}) {
        const Film& film = filmOf(kind);
        const bool isAwaited = kind == Ads::Kind::REWARDED && _adsShowing && !film.isSeen;
        if (!isAwaited && Clock::current().seconds() - film.since >= APPEAR_SECONDS)
            onDismissed({kind});
    }
}

void AdMediationModel::onDismissed(const Ads::Event& event)
{
    if (filmOf(event.kind).isShowing)
        close(event.kind);
}

/// There was no ad, or it was interrupted. The next one may fail as well, so views that can show a price instead of the
/// ad do so for a while.
void AdMediationModel::fail(Ads::Kind kind)
{
    constexpr int PRICE_SECONDS = 30;
    if (kind == Ads::Kind::REWARDED && _running && !_running->isCompleted) {
        _running->hasFailed = true;
        if (_running->placement.maxCoins)
            _waits[_running->placement.name] = Wait(PRICE_SECONDS);
    }
    close(kind);
}

void AdMediationModel::close(Ads::Kind kind)
{
    end(kind);
    _dispatcher.send(SoundEvent::UN_PAUSE_SOUNDS);
    if (_kit == Kit::STARTED)
        loadFilm(kind);
    if (kind == Ads::Kind::REWARDED && _running && !_running->isClosed)
        endWait();
}

void AdMediationModel::endWait()
{
    _running->isClosed = true;
    _dispatcher.send(AdsEvent::UN_PAUSE);
    endPlacement();
}

// ---- placements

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
    _running = {*placement, std::move(callBack), std::move(callDismiss), std::move(earn)};
    _adsShowing = true;
    if (!placement->adshow)
        return giveAtOnce();
    _dispatcher.send(SoundEvent::PAUSE_SOUNDS);
    show(Ads::Kind::REWARDED);
}

void AdMediationModel::giveAtOnce()
{
    book();
    _running->isClosed = true;
    endPlacement();
}

void AdMediationModel::endPlacement()
{
    checkRewardAfterComplete();
    if (const auto callDismiss = std::exchange(_running->callDismiss, {}))
        callDismiss();
    tellChanges();
    _adsShowing = false;
}

/// Gives the reward. The server gives the same when it is told of the placement, so both must happen in the same frame:
/// otherwise the game could be closed in between.
void AdMediationModel::book()
{
    const AdPlacementVO& placement = _running->placement;
    _running->isCompleted = true;
    CallsMap::current().setPlacement(placement.name);
    _waits[placement.name] = Wait(placement.duration);
    StatsController::current().awardAdsStat(
        Value::record({{"name", placement.name}, {"duration", placement.duration}}));
    std::ranges::for_each(placement.awards, addLocalReward);
    if (_running->earn)
        _running->earn();
}

/// Shows the reward once the ad was watched to its end and closed.
void AdMediationModel::checkRewardAfterComplete()
{
    if (!_running->isCompleted || !_running->isClosed || std::exchange(_running->isPaid, true))
        return;
    _dispatcher.send(AdsEvent::UN_PAUSE);
    for (const AdPlacementVO::Award& award : _running->placement.awards)
        if (award.name == UserModel::COINS_CURRENCY)
            UserModel::current().landCoins(award.amount);
    if (const auto callBack = std::exchange(_running->callBack, {}))
        callBack();
}

void AdMediationModel::addLocalReward(const AdPlacementVO::Award& award)
{
    if (award.name == UserModel::COINS_CURRENCY)
        UserModel::current().earnCoins(award.amount, true);
    else if (award.name == "life")
        LivesModel::current().awardOfflineLives(award.unlimitedFor > 0 ? 0 : award.amount, award.unlimitedFor);
    else if (award.type == "helper")
        HelpersModel::current().awardHelper(award.name, award.amount);
}

/// Sometimes shows an interstitial ad between two levels.
void AdMediationModel::onLevelEnd()
{
    const AdPlacementVO* placement = getItem(AD_INTERESTIAL);
    if (!placement || placement->showPercentage < 99.9 * Random::current().next() || _interstitials >= placement->cap)
        return;
    ++_interstitials;
    if (isReady(AD_INTERESTIAL))
        show(Ads::Kind::INTERSTITIAL);
}
