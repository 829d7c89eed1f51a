#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "model/CurrentLives.h"
#include "model/LivesModel.h"

#include <string>

/// The energy that some live events ask for instead of lives. It follows the same rules: an attempt costs one, a
/// victory gives it back, and time brings new energy until all slots are full.
class EnergyModel : public Owner, public Current<EnergyModel> {
public:
    explicit EnergyModel(EventSender& dispatcher);

    /// The player has opened this event. Its `lives` is a list of the energy, the slots, the server's time in seconds
    /// at which it was written, and the seconds without end of energy; it is written here from now on. With nothing but
    /// zeros the event costs lives.
    void loadEnergy(int eventId, const Value& lives);

    /// The present event costs lives, as the other levels do.
    static bool useRegularLives() { return !exists() || current()._lives.isNone(); }
    /// That can be spent.
    int fullEnergy() const { return _count.now().full(); }
    int energySlots() const { return _count.now().slots; }
    int timeToNextEnergy() const { return _count.secondsToNext(); }
    bool hasUnlimitedEnergy() const { return _count.now().isUnlimited(); }
    bool hasMaximumEnergy() const { return _count.now().isFull(); }
    bool hasMaximumSlots() const { return _count.hasMaximumSlots(); }
    std::string timeLeftForUnlimitedEnergy() const { return LivesModel::getTimeLeft(_count.now().unlimitedSeconds); }

    void removeEnergy();
    /// Whoever gives up the attempt that is on loses energy by it.
    bool isAtStake() const { return _isAttemptPaid && !hasUnlimitedEnergy(); }
    void addEnergy();
    /// Up to all slots; the server hears of it.
    void refillEnergy();
    /// What the server gives by itself: energy, as far as there are slots, or seconds without end of it. These begin
    /// with a refill.
    void awardOfflineEnergy(int energy, int unlimitedSeconds = 0);

    /// Opens the panel from which a level of the event begins, or tells the player that he has no energy. Then the
    /// level waits for it.
    void openLevel(int levelNo);

private:
    EventSender& _dispatcher;
    int _eventId = 0;
    Value _lives; // the event's own list; none when it costs lives
    CurrentLives _count;
    bool _isAttemptPaid = false; // with energy

    void tick();
    void change(double energy, int unlimitedSeconds = 0);
    void store() const;
    void onHelper(const struct HelperEvent& event);
};
