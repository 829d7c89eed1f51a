#pragma once

#include "base/Owner.h"
#include "events/GameEvent.h"
#include "model/vos/MultiplierVO.h"
#include "tween/Tween.h"

#include <optional>

/// The unseen meter behind the score's multiplier: each match fills it a little, time empties it. The part in which it
/// stands gives the multiplier.
class MultiplierBar : public Owner {
public:
    explicit MultiplierBar(EventSender& bus) : _bus(bus) {}

    void setActive(bool isActive);

private:
    EventSender& _bus;
    std::optional<MultiplierVO> _part; // in which it stands
    double _value = 0;                 // seconds
    bool _isStopped = true;
    Tween _move;

    void onStartGame();
    void onMakePair();
    void onPauseGame() { _move.stop(); }
    void onResumeGame() { evaluate(); }
    void onEndGame();
    void checkEnding();

    void evaluate(double carry = 0);
    void enter(const MultiplierVO& part, double carry);
    void raise(double target);
    void drain();
};
