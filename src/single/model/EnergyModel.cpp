/*
 * Keeps the energy of one live event at a time: loads it from the event's record, lets it grow
 * with the clock, charges attempts and refills it. The balance is in _energy, and store() writes
 * it back into the event's list. Charges, gifts and refills go through changeEnergy, which adds,
 * stores and then sends events, so that listeners find the new state. loadEnergy has to run first;
 * without a record, store() and the countdown do nothing.
 */
#include "model/EnergyModel.h"

#include "events/ClockEvent.h"
#include "events/HelperEvent.h"
#include "events/LiveOpsEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/PendingAction.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "service/ServerClock.h"
#include "services/CallsMap.h"

#include <algorithm>

namespace {

enum EnergyRecordIndex : size_t { ENERGY_INDEX, ENERGY_SLOTS_INDEX, ENERGY_TIME_INDEX, UNLIMITED_ENERGY_INDEX };

} // namespace

EnergyModel::EnergyModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &EnergyModel::onHelper);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &EnergyModel::updateEnergyCountdown);
}

void EnergyModel::loadEnergy(int eventId, const Value& lives)
{
    _energy = {};
    _eventId = eventId;
    const auto all = lives.items();
    // A list with only zeros, such as 0, 0, 0, 0, becomes an empty value, and useRegularLives()
    // then returns true. One other number is enough to keep it: 0, 5, 0, 0 is energy with five
    // slots and none left.
    _energyRecord = std::ranges::any_of(all, [](const Value& value) { return value.number() != 0; }) ? lives : Value();
    if (useRegularLives())
        return;
    _energy.set(
        {.lives = LifeCounter::clampToSafeRange(lives[ENERGY_INDEX].number()),
         .slots = static_cast<int>(LifeCounter::clampToSafeRange(lives[ENERGY_SLOTS_INDEX].number())),
         .unlimitedSeconds = static_cast<int>(LifeCounter::clampToSafeRange(lives[UNLIMITED_ENERGY_INDEX].number())),
         .time = lives[ENERGY_TIME_INDEX] ? lives[ENERGY_TIME_INDEX].integer() : ServerClock::current().now()});
    store();
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
}

void EnergyModel::store() const
{
    if (useRegularLives())
        return;
    const LifeCounter count = _energy.currentCount();
    _energyRecord.set(ENERGY_INDEX, count.lives);
    _energyRecord.set(ENERGY_SLOTS_INDEX, count.slots);
    _energyRecord.set(ENERGY_TIME_INDEX, count.time);
    _energyRecord.set(UNLIMITED_ENERGY_INDEX, count.unlimitedSeconds);
    LiveOpsModel::current().updateSO();
}

void EnergyModel::updateEnergyCountdown()
{
    // The result has three states: true sends both events, false sends the tick alone, and no
    // value sends nothing.
    const auto isChanged = useRegularLives() ? std::nullopt : _energy.updateCountdown();
    if (isChanged == true)
        _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    if (isChanged)
        _dispatcher.send(LiveOpsEvent::ENERGY_TICK);
}

void EnergyModel::changeEnergy(double energy, int unlimitedSeconds)
{
    _energy.add(energy, unlimitedSeconds);
    store();
    _dispatcher.send(LiveOpsEvent::ENERGY_CHANGE);
    _dispatcher.send(LiveOpsEvent::ENERGY_TICK);
}

void EnergyModel::removeEnergy()
{
    // Decided before the charge, because changeEnergy(-1) changes the balance that is tested here;
    // losesEnergyOnExit() reads the answer later.
    _isAttemptPaid = !hasUnlimitedEnergy() && _energy.currentCount().lives >= 1;
    if (_isAttemptPaid)
        changeEnergy(-1);
    else
        store();
}

void EnergyModel::addEnergy()
{
    changeEnergy(1);
}

void EnergyModel::refillEnergy()
{
    const LifeCounter count = _energy.currentCount();
    if (!count.isNextLifeGrowing())
        return;
    CallsMap::current().liveOpsAddLife(_eventId, count.slots);
    changeEnergy(count.slots - count.lives);
}

void EnergyModel::awardOfflineEnergy(int energy, int unlimitedSeconds)
{
    if (unlimitedSeconds > 0)
        refillEnergy();
    // Read after the refill, so that the gap is the current one. With 5 slots, 3 energy and an
    // award of 4, the clamp adds 2.
    const LifeCounter count = _energy.currentCount();
    changeEnergy(std::clamp<double>(count.slots - count.lives, 0, energy), unlimitedSeconds);
}

void EnergyModel::onHelper(const HelperEvent& event)
{
    if (event.helper == HelpersModel::REFILL_ENERGY)
        refillEnergy();
}

void EnergyModel::openLevelStartPanel(int levelNo)
{
    const auto open = [this, levelNo] {
        _dispatcher.send(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL, {.initObj = {levelNo}});
    };
    if (fullEnergy() > 0)
        return open();
    // The event number is copied now, so the waiting panel does not open after the player has
    // changed to another event.
    const auto canBegin = [this, event = _eventId] {
        return event == _eventId && fullEnergy() > 0 && !LiveOpsModel::current().checkTimeOut(false);
    };
    _dispatcher.send(OpenAlertEvent::NO_ENERGY_ALERT, {.initObj = {make<PendingAction>(_dispatcher, canBegin, open)}});
}
