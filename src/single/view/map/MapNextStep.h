#pragma once

/// Decides what the map shows next to the player, depending only on what he has reached. Works without a `Map`.
struct MapNextStep {
    enum class Kind {
        NONE,
        GO_ON, // the world may be finished: see `MapFlow::checkMoveToNextMap`
        OFFER, // `levelNo` is a level or house that the player should open: an arrow points at it
        LOOK,  // the camera shows `levelNo`, without an arrow
        GATE,  // nothing to play: the next gate has yet to open
    };
    Kind kind = Kind::NONE;
    int levelNo = 0;

    /// What comes after level or house `levelNo` was played (0 if none was), while world `mapNo` is shown.
    static MapNextStep after(int levelNo, int mapNo);

    /// The next level or house to play; 0 for none. The camera shows it, the arrow points at it, and the guide flies
    /// there.
    static int wayOn();

    // ---- houses of a zone: 0 if there is none

    static int firstUnfinishedPoi(int zone);
    static int firstReadyPoi(int zone);
};
