#pragma once

/// What the map offers after a level. It asks only what the player has reached, so it can be asked without a map.
struct MapNextStep {
    enum class Kind {
        NONE,
        GO_ON, // the world may be finished: see `MapGuide::checkMoveToNextMap`
        OFFER, // a level or a house to be played or filled
        LOOK,  // at a level, without an offer
        GATE,
    };
    Kind kind = Kind::NONE;
    int levelNo = 0;

    /// The level that was played, on the world that is shown.
    static MapNextStep after(int levelNo, int mapNo);

    /// Wherever he comes from: the level or house that is next; 0 when there is none. The camera looks at it, the
    /// arrow points at it, and the character flies there.
    static int wayOn();

    // Houses of a zone; 0 when there is none.

    static int firstUnfinishedPoi(int zone);
    static int firstReadyPoi(int zone);
};
