#pragma once

class Container;
class DisplayObject;

/// Animates rewards that the player has just taken: coins and lives fly from their pictures to their bars on the map,
/// which count them when they land.
struct ClaimFlight {
    /// `shown` contains the pictures from which coins and lives start. Returns the duration in seconds; 0 if the map's
    /// bars are not visible, in which case the rewards are counted at once.
    static double animateCoinsAndLivesToBars(const Container& shown);
    static double flyCoins(const DisplayObject& from);
    /// Lets a single life fly, while others may still be flying.
    static void animateLifeToBar(const DisplayObject& from);
};
