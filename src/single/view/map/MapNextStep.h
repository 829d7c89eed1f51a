#pragma once

/// Decides what the map shows next to the player, depending only on what he has reached. Works without a `Map`.
struct MapNextStep {
    enum class Kind {
        NONE,
        CHECK_WORLD_END, // the world may be finished: see `MapFlow::checkMoveToNextMap`
        POINT_AT_LEVEL,  // `levelNo` is a level or house that the player should open: an arrow points at it
        FOCUS_LEVEL,     // the camera shows `levelNo`, without an arrow
        WAIT_FOR_GATE,   // nothing to play: the next gate has yet to open
    };
    Kind kind = Kind::NONE;
    int levelNo = 0;

    /// What comes after level or house `levelNo` was played (0 if none was), while world `mapNo` is shown.
    static MapNextStep findAfterLevel(int levelNo, int mapNo);

    /// The next level or house to play; 0 for none. The camera shows it, the arrow points at it, and the guide flies
    /// there.
    static int nextLevelNo();

    // ---- the level number of a house in this zone; 0 if the zone has no such house

    static int firstUnfinishedHouse(int zone);
    static int firstPlayableHouse(int zone);
};
