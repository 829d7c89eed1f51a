#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "time/Timer.h"

#include <optional>

/// The player's lives. An attempt costs one, a victory gives it back, and time brings new ones until all slots are
/// full. For some time a player may have as many as he likes.
class LivesModel : public Owner, public Current<LivesModel> {
public:
    explicit LivesModel(EventSender& dispatcher) : _dispatcher(dispatcher) {}

    /// From the server or the device. None gives a new player's.
    void loadLives(const Value& record);

    /// Those that can be spent.
    int fullLives() const { return hasUnlimitedLives() ? 1 : static_cast<int>(_lives); }
    int lifeSlots() const { return _lifeSlots; }
    int timeToNextLife() const;
    bool hasUnlimitedLives() const { return _unlimitedSeconds > 0; }
    bool hasMaximumLives() const { return fullLives() >= _lifeSlots; }

    /// An attempt begins: `difficulty` is its stage.
    void removeLife(int levelNo, bool isEasyModeCandidate, int difficulty, int rigMode);
    void addLife();
    /// What the server gives by itself: lives, or seconds without end of them.
    void awardOfflineLives(int lives, int unlimitedSeconds = 0);
    /// All slots are full for the first game; the server knows.
    void refillStartLive();
    /// Up to all slots.
    void refillLives();

    /// Tells the player that there are none. The panel of the level opens once there is one.
    void chargeOpenLevel(int levelNo);
    void dischargeOpenLevel() { _chargedLevel = 0; }

private:
    EventSender& _dispatcher;
    double _lives = 0; // a part of one is on its way
    int _lifeSlots = 0;
    int _unlimitedSeconds = 0;
    int _chargedLevel = 0;            // waits for a life
    std::optional<int64_t> _lastTick; // none while nothing grows
    Timer _ticker;

    bool canGrow() const { return hasUnlimitedLives() || _lives < _lifeSlots; }
    void grow(double seconds);
    void startTicker();
    void tick();
    void change(int lives);
    void store() const;
    void openCharged();
};
