#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "systems/attempt/HelperAvailability.h"
#include "tween/Tween.h"
#include "utils/Fields.h"
#include "view/game/elements/Tile.h"
#include "view/game/systems/MagnifyingGlass.h"

#include <string>

class Board;
struct HelperEvent;

/// The numbers behind the boosters.
struct HelpersTuning {
    double effectDelay = 0;                       // seconds from the player's tap to the effect
    int lampTime = 10;                            // seconds
    int glassSteps = 2, incidentalGlassSteps = 4; // matches that a magnifying glass shows
    bool undoShake = false;                       // a poor match makes the undo button beckon

    static void fields(auto&& field)
    {
        field("BOOSTER_EFFECT_DELAY", &HelpersTuning::effectDelay);
        field("HELPER_LAMP_TIME", &HelpersTuning::lampTime);
        field("HELPER_HINT_TILES_AMOUNT", &HelpersTuning::glassSteps);
        field("HELPER_INCIDENTAL_HINT_TILES_AMOUNT", &HelpersTuning::incidentalGlassSteps);
        field("UNDO_SHAKE", &HelpersTuning::undoShake);
    }
};

/// What boosters do on the board. The player has paid for them already when "activateHelper" comes; "helperUsed" tells
/// that one has done its work. In between no tile and no other booster is taken.
class HelpersSystem : public Owner, public Current<HelpersSystem> {
public:
    inline static Static<HelpersTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<HelpersTuning>(data); }

    explicit HelpersSystem(Board& board);

    /// The player is asked whether he wants a booster, or more time.
    static bool isOfferOpen();
    bool helperInProgress() const { return _isInProgress; }
    /// The player's next tap throws it. Whatever else happens before, it stays armed until then, or until no tile is
    /// left that could take it.
    bool isBombArmed() const;

    /// The player has thrown the bomb at a tile.
    void onActivateBomb(Tile& tile);
    Tile* currentTile() const { return _currentTile.get(); }
    /// A tile that is a booster was tapped.
    void runIncidentalHelper(const Tile& tile);
    /// A lamp that shone on the last stage shines on; so much of its time is over, in percent.
    void restoreLampHelpers(int progress);

    /// The lamp or the magnifying glass begins to show something, or stops.
    void tellUsing(const std::string& helper, bool isUsing);

    /// When nothing can be matched: a shuffle is given, or offered. False when the player can go on.
    bool checkReshuffle();

    std::string traceInfo() const;

    /// The clock ticks audibly.
    void playClockSound(int times);

private:
    struct Effect;

    Board& _board;
    HelperAvailability _availability;
    MagnifyingGlass _glass;
    bool _isInProgress = false;
    bool _mustBeDivided = false; // only one pile is left
    const char* _lastCheck = ""; // how the last board without a match was helped
    Weak<Tile> _currentTile;
    DelayedCall _lampEnd;

    void onActivateHelper(const HelperEvent& event);
    void onPauseGame() { _lampEnd.pause(); }
    void onResumeGame() { _lampEnd.resume(); }
    void beginEffect(const Effect& effect);
    void showTimeoutAlert();
    void finish(const std::string& helper);
    void tellUsed(const std::string& helper);
    void tellBegins(const std::string& helper) const;
    void refuse(const std::string& helper) const;
    void disarmBomb();
    void putBombAway();

    void shuffle();
    void extraTimeReshuffle();
    void reshuffle(const std::string& helper, bool mustBeDivided);
    void onShuffled(const std::string& helper);
    void clock();
    void extraTime();
    void magnifyingGlass();
    void lamp();
    void lightLamp(double seconds);
    void endLamp();
    void undo();
    void useBomb();

    bool isFreeLevel() const;
};
