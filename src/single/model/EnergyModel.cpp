#include "model/EnergyModel.h"

#include "controller/CallsMap.h"
#include "events/ClockEvent.h"
#include "events/HelperEvent.h"
#include "events/LiveOpsEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "service/ServerClock.h"

#include <algorithm>

namespace {

enum Place : size_t { ENERGY, SLOTS, WRITTEN, UNLIMITED };

} // namespace

EnergyModel::EnergyModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &EnergyModel::onHelper);
    listen(dispatcher, ClockEvent::SECOND, &EnergyModel::tick);
}

void EnergyModel::loadEnergy(int eventId, const Value& lives)
{
    _count = {};
    if (std::exchange(_eventId, eventId) != eventId)
        dischargeOpenLevel(); // it belonged to another event
    const auto all = lives.items();
    _lives = std::ranges::any_of(all, [](const Value& value) { return value.number() != 0; }) ? lives : Value();
    if (useRegularLives())
        return;
    _count.set({.lives = LifeCounter::sound(lives[ENERGY].number()),
                .slots = static_cast<int>(LifeCounter::sound(lives[SLOTS].number())),
                .unlimitedSeconds = static_cast<int>(LifeCounter::sound(lives[UNLIMITED].number())),
                .time = lives[WRITTEN] ? lives[WRITTEN].whole() : ServerClock::current().now()});
    store();
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    openCharged();
}

void EnergyModel::store() const
{
    if (useRegularLives())
        return;
    const LifeCounter count = _count.now();
    _lives.set(ENERGY, count.lives);
    _lives.set(SLOTS, count.slots);
    _lives.set(WRITTEN, count.time);
    _lives.set(UNLIMITED, count.unlimitedSeconds);
    LiveOpsModel::current().updateSO();
}

void EnergyModel::tick()
{
    const auto isChanged = useRegularLives() ? std::nullopt : _count.tick();
    if (isChanged == true)
        _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    if (isChanged)
        _dispatcher.send(LiveOpsEvent::ENERGY_TICK);
}

// ---- changes

void EnergyModel::change(double energy, int unlimitedSeconds)
{
    _count.add(energy, unlimitedSeconds);
    store();
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    _dispatcher.send(LiveOpsEvent::ENERGY_TICK);
}

void EnergyModel::removeEnergy()
{
    dischargeOpenLevel(); // whoever plays waits for none
    _isAttemptPaid = !hasUnlimitedEnergy() && _count.now().lives >= 1;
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
    const LifeCounter count = _count.now();
    if (!count.isGrowing())
        return;
    CallsMap::current().liveOpsAddLife(_eventId, count.slots);
    change(count.slots - count.lives);
    openCharged();
}

void EnergyModel::awardOfflineEnergy(int energy, int unlimitedSeconds)
{
    if (unlimitedSeconds > 0)
        refillEnergy();
    const LifeCounter count = _count.now();
    change(std::clamp<double>(count.slots - count.lives, 0, energy), unlimitedSeconds);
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
