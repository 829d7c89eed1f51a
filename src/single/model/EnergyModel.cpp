#include "model/EnergyModel.h"

#include "controller/CallsMap.h"
#include "events/HelperEvent.h"
#include "events/LiveOpsEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "model/UserModel.h"

#include <algorithm>

namespace {

enum Place : size_t { ENERGY, SLOTS, WRITTEN, UNLIMITED };

int64_t serverTime()
{
    const UserVO* user = UserModel::current().user();
    return user ? user->currentTime : 0;
}

} // namespace

EnergyModel::EnergyModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &EnergyModel::onHelper);
}

void EnergyModel::loadEnergy(int eventId, const Value& lives)
{
    _ticker.stop();
    _count = {};
    if (std::exchange(_eventId, eventId) != eventId)
        dischargeOpenLevel(); // it belonged to another event
    const auto all = lives.items();
    _lives = std::ranges::any_of(all, [](const Value& value) { return value.number() != 0; }) ? lives : Value();
    if (useRegularLives())
        return;
    _count.lives = LifeCounter::sound(lives[ENERGY].number());
    _count.slots = static_cast<int>(LifeCounter::sound(lives[SLOTS].number()));
    _count.unlimitedSeconds = static_cast<int>(LifeCounter::sound(lives[UNLIMITED].number()));
    if (const int64_t written = lives[WRITTEN].whole(); written != 0)
        _count.catchUp(serverTime() - written);
    if (!_count.isAtRest())
        startTicker();
    store();
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    openCharged();
}

void EnergyModel::store(bool flush) const
{
    if (useRegularLives())
        return;
    _lives.set(ENERGY, _count.lives);
    _lives.set(SLOTS, _count.slots);
    _lives.set(WRITTEN, serverTime());
    _lives.set(UNLIMITED, _count.unlimitedSeconds);
    if (flush)
        LiveOpsModel::current().updateSO();
}

void EnergyModel::startTicker()
{
    if (!_ticker.isRunning())
        _ticker = repeat(1000ms, &EnergyModel::tick);
}

/// What grows is counted anew at the next start, so it is not written every second.
void EnergyModel::tick()
{
    constexpr int WRITE_EVERY = 30; // seconds without end of energy
    const bool wasUnlimited = _count.isUnlimited(), wasGrowing = _count.isGrowing();
    const bool isChanged = _count.tick();
    if (wasGrowing || _count.isUnlimited())
        startTicker();
    else
        _ticker.stop();
    if (isChanged)
        _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    if (wasUnlimited)
        store(_count.unlimitedSeconds % WRITE_EVERY == 0);
    else if (wasGrowing && !_count.isGrowing())
        store();
    _dispatcher.send(LiveOpsEvent::ENERGY_TICK);
}

// ---- changes

void EnergyModel::change(double energy)
{
    _count.lives += energy;
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    tick();
    store();
}

void EnergyModel::removeEnergy()
{
    dischargeOpenLevel(); // whoever plays waits for none
    _isAttemptPaid = !hasUnlimitedEnergy() && _count.lives >= 1;
    if (_isAttemptPaid)
        change(-1);
    else
        store();
}

void EnergyModel::addEnergy()
{
    change(1);
}

void EnergyModel::refillEnergy()
{
    if (!_count.isGrowing())
        return;
    CallsMap::current().liveOpsAddLife(_eventId, _count.slots);
    change(_count.slots - _count.lives);
    openCharged();
}

void EnergyModel::awardOfflineEnergy(int energy, int unlimitedSeconds)
{
    if (energy > 0)
        _count.lives = std::min<double>(_count.lives + energy, _count.slots);
    if (unlimitedSeconds > 0)
        refillEnergy();
    _count.unlimitedSeconds += unlimitedSeconds;
    tick();
    store();
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
}

void EnergyModel::onHelper(const HelperEvent& event)
{
    if (event.helper == HelpersModel::REFILL_ENERGY)
        refillEnergy();
}

// ---- the level that waits

void EnergyModel::chargeOpenLevel(int levelNo)
{
    _chargedLevel = levelNo;
    _dispatcher.send(OpenAlertEvent::NO_ENERGY_ALERT);
}

void EnergyModel::openCharged()
{
    if (_chargedLevel > 0 && fullEnergy() > 0)
        _dispatcher.send(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, {.initObj = {std::exchange(_chargedLevel, 0)}});
}
