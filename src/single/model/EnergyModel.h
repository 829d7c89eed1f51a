#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "model/CurrentLives.h"
#include "model/LivesModel.h"

#include <string>

/// The energy that attempts in some live events cost instead of lives. The rules are the same: an attempt costs one, a
/// victory gives it back, and new energy grows over time until all slots are full.
class EnergyModel : public Owner, public Current<EnergyModel> {
public:
    explicit EnergyModel(EventSender& dispatcher);

    /// Called when the player opens an event. `lives` is the list in its record: energy, slots, server time of the last
    /// change, and seconds of unlimited energy. This model changes the list from now on. If all numbers are 0, the
    /// event costs lives.
    void loadEnergy(int eventId, const Value& lives);

    /// The current event costs lives instead of energy.
    static bool useRegularLives() { return !exists() || current()._energyRecord.isNone(); }
    /// How many attempts the player can begin.
    int fullEnergy() const { return _energy.currentCount().usableLives(); }
    int energySlots() const { return _energy.currentCount().slots; }
    int timeToNextEnergy() const { return _energy.secondsToNextLife(); }
    bool hasUnlimitedEnergy() const { return _energy.currentCount().isUnlimited(); }
    bool hasMaximumEnergy() const { return _energy.currentCount().isFull(); }
    bool hasMaximumSlots() const { return _energy.hasMaximumSlots(); }
    std::string timeLeftForUnlimitedEnergy() const
    {
        return LivesModel::formatTimeLeft(_energy.currentCount().unlimitedSeconds);
    }

    void removeEnergy();
    /// The player loses energy by leaving the current attempt.
    bool losesEnergyOnExit() const { return _isAttemptPaid && !hasUnlimitedEnergy(); }
    void addEnergy();
    /// Fills all slots and tells the server.
    void refillEnergy();
    /// Adds energy, or seconds of unlimited energy, that the server adds to its own record by itself. Energy never
    /// exceeds the slots. Unlimited energy also fills all slots.
    void awardOfflineEnergy(int energy, int unlimitedSeconds = 0);

    /// Opens the start panel of an event's level. A player without energy is told so, and gets the panel as soon as
    /// there is some.
    void openLevelStartPanel(int levelNo);

private:
    EventSender& _dispatcher;
    int _eventId = 0;
    Value _energyRecord; // the list in the event's record; none if the event costs lives
    CurrentLives _energy;
    bool _isAttemptPaid = false; // the current attempt has cost energy

    void updateEnergyCountdown();
    void changeEnergy(double energy, int unlimitedSeconds = 0);
    void store() const;
    void onHelper(const struct HelperEvent& event);
};
