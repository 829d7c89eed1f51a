#pragma once

#include "PriceWitness.h"
#include "base/Owner.h"
#include "events/GameEvent.h"

#include <set>
#include <string_view>

struct HelperEvent;
struct ProductEvent;

/// Watches levels while somebody plays them, and notes what must never happen there: time runs although the board is
/// covered; an attempt ends twice, or for a reason that nobody can see; nothing on the screen leads on but the loss of
/// a life; coins go and nothing comes of it, or where no price was to be seen.
class LevelWitness : public Owner {
public:
    LevelWitness();
    ~LevelWitness() override { endOwnership(); }

    /// A finger in the middle of the screen reaches the board.
    static bool isBoardFree();

    /// So much time has passed since the last look; not more than a moment.
    void look(double seconds);
    /// Anew, after some were spent elsewhere.
    void countCoins();
    /// The first one; "" for none.
    const std::string& fault() const { return _fault; }

private:
    const PriceWitness _prices;
    std::string _fault;
    int _ends = 0;                    // of this attempt
    std::set<std::string_view> _seen; // alerts that were open just now
    double _covered = 0;              // seconds
    int _timeLeft = 0;                // when the board was covered
    double _stuck = 0;                // seconds
    int _coins = 0;
    int _priceOfLives = 0; // that were ordered last
    std::string _bought;   // the booster of which something has to come; "" for none
    double _owed = 0;      // seconds since then

    void note(const std::string& fault);
    void checkTime(double seconds);
    void checkWayOn(double seconds);
    void checkCoins(double seconds);
    void checkAlerts();

    void onStart();
    void onEnd(const GameEvent::End& event);
    void onBuyLives(const ProductEvent& event);
    void onActivateHelper(const HelperEvent& event);
    void onHelperUsed(const HelperEvent& event);
    bool isSeen(std::string_view alert) const { return _seen.contains(alert); }
    bool hasReason(const std::string& ending) const;
};
