#pragma once

class Container;
class DisplayObject;

/// Coins and lives that the player has just claimed fly from where he saw them to their bars on the map, which count
/// them as they land.
struct ClaimFlight {
    /// Their pictures lie in `shown`. Answers with the seconds until all is there: at once where there are no such
    /// bars.
    static double begin(const Container& shown);
    /// Coins alone, out of whatever has brought them.
    static double coins(const DisplayObject& from);
    /// One life, while others may still be on their way.
    static void life(const DisplayObject& from);
};
