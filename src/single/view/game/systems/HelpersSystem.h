#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "model/attempt/HelperAvailability.h"
#include "tween/Tween.h"
#include "utils/Fields.h"
#include "view/game/elements/Tile.h"
#include "view/game/systems/MagnifyingGlass.h"

#include <string>

class Board;
struct HelperEvent;

/// Settings of boosters, read from the game data.
struct HelpersTuning {
    double effectDelay = 0;                                     // seconds between the tap on the button and the effect
    int lampSeconds = 10;                                       // seconds for which the lamp is lit
    int magnifyingGlassMatches = 2, incidentalGlassMatches = 4; // how many matches a magnifying glass shows
    bool flashesUndo = false; // the undo button flashes after a match that was not the best one

    static void fields(auto&& field)
    {
        field("BOOSTER_EFFECT_DELAY", &HelpersTuning::effectDelay);
        field("HELPER_LAMP_TIME", &HelpersTuning::lampSeconds);
        field("HELPER_HINT_TILES_AMOUNT", &HelpersTuning::magnifyingGlassMatches);
        field("HELPER_INCIDENTAL_HINT_TILES_AMOUNT", &HelpersTuning::incidentalGlassMatches);
        field("UNDO_SHAKE", &HelpersTuning::flashesUndo);
    }
};

/// Applies boosters to the board. When `ACTIVATE_HELPER` arrives, the player has already paid for the booster;
/// `HELPER_USED` tells that it has finished. Between these events, taps on tiles and other boosters are ignored.
class HelpersSystem : public Owner, public Current<HelpersSystem> {
public:
    inline static Static<HelpersTuning> TUNING;
    static void readTuning(const Value& data) { TUNING = fromValue<HelpersTuning>(data); }

    explicit HelpersSystem(Board& board);

    /// An alert is open that offers the player a booster or more time.
    static bool isBoosterOfferOpen();
    bool helperInProgress() const { return _isHelperInProgress; }
    /// The player has activated the bomb and has to tap the tile that it will remove. The bomb stays active until then,
    /// or until no tile is left on which it can be used.
    bool isBombArmed() const;

    /// The player has tapped a tile with the active bomb.
    void onActivateBomb(Tile& tile);
    Tile* currentTile() const { return _currentTile.get(); }
    /// Applies the booster that a tapped tile contains.
    void runIncidentalHelper(const Tile& tile);
    /// In a house, a lamp that was lit on the previous stage continues. `progress` is the elapsed part of its time in
    /// percent.
    void restoreLampHelpers(int progress);

    /// Reports that the lamp or the magnifying glass has started or stopped showing tiles.
    void setHelperInUse(const std::string& helper, bool isUsing);

    /// If no match is left, gives the player a shuffle or offers one. Returns false if there is a match.
    bool checkReshuffle();

    std::string traceInfo() const;

    void playClockSound(int times);

private:
    struct Effect;

    Board& _board;
    HelperAvailability _availability;
    MagnifyingGlass _magnifyingGlass;
    bool _isHelperInProgress = false;
    bool _mustDividePile = false;        // the last tiles lie in one pile, which a shuffle has to spread
    const char* _lastReshuffleHelp = ""; // how the player was last helped; for `traceInfo`
    Weak<Tile> _currentTile;
    DelayedCall _lampTimer;

    void onActivateHelper(const HelperEvent& event);
    void onPauseGame() { _lampTimer.pause(); }
    void onResumeGame() { _lampTimer.resume(); }
    void startEffectWhenUnpaused(const Effect& effect);
    void showTimeoutAlert();
    void finish(const std::string& helper);
    void sendHelperUsed(const std::string& helper);
    void sendHelperStarted(const std::string& helper) const;
    void sendHelperRefused(const std::string& helper) const;
    void disarmBomb();
    void returnUnusedBomb();

    void applyShuffle();
    void applyExtraTimeReshuffle();
    void reshuffle(const std::string& helper, bool mustBeDivided);
    void onShuffled(const std::string& helper);
    void applyClock();
    void applyExtraTime();
    void applyMagnifyingGlass();
    void applyLamp();
    void switchLampOn(double seconds);
    void switchLampOff();
    void applyUndo();
    void useBomb();

    bool areBoostersFree() const;
};
