#pragma once

#include "display/Geometry.h"
#include "model/vos/TaskVO.h"
#include "model/vos/TilePlace.h"

#include <map>
#include <string>
#include <vector>

/// Tiles that share a symbol in every deal. If the symbol is empty, each deal chooses one.
struct FixedTiles {
    std::vector<TilePlace> places;
    std::string symbol;
    bool isPair = false; // exactly two tiles; otherwise any number
};

/// An item that a house needs before it can be played.
struct RequiredItem {
    std::string name;
    int amount = 0;
};

/// A level as its designer made it, or one stage of a house.
struct LevelVO {
    static constexpr const char *NORMAL_LEVEL = "normal", *POI_LEVEL = "poi";

    using Layer = std::vector<TilePlace>;
    using Symbols = std::vector<int>; // entry i: how many symbols lie on 2 × (i + 1) tiles each

    static constexpr int MIN_POI_NO = 30000; // higher numbers belong to stages of houses, lower ones to levels
    int number = 0;
    std::string mode;
    int map = 0;
    int zone = 0;
    Point pos; // on the world's map

    // ---- the board
    std::vector<Layer> layout;              // the lowest layer first
    std::vector<std::string> excludedTiles; // symbols that are not used in this level
    std::vector<FixedTiles> pairs;
    std::vector<std::vector<TilePlace>> way; // the matches of a winning order; empty if none is known
    // The symbols of a deal depend on the level's task: to find the golden pair ("gold"), to collect gems ("suits") or
    // to clear the board ("tiles"). Players who have often lost the level get an easy deal.
    Symbols goldDuplicate, suitsDuplicate, tilesDuplicate;
    Symbols easyGoldDuplicate, easySuitsDuplicate, easyTilesDuplicate;
    int incidentalHints = 0; // magnifying glasses that lie on the board as tiles
    int incidentalBombs = 0; // bombs that lie on the board as tiles

    // ---- goals and rewards
    int score = 0;             // the score that counts as 100 percent in `stars`
    std::vector<double> stars; // percent of `score` for one, two and three stars; empty, or three numbers
    std::map<std::string, TaskVO> tasks;
    std::vector<std::vector<Value>> items; // items that the level's chests can give; the name comes first
    std::string rigDifficulty = "RELIEF";  // the level's row in the difficulty tables (`RigTables`)
    bool rigEnabled = false;               // whether `PredictionLevelSystem` may make a deal easier or harder
    /// How many tiles a harder deal leaves without a match: [min, max], or only the maximum.
    std::vector<int> attemptRange;

    // ---- houses
    int order = 0;             // the stage, from 1; 0 for other levels
    int level = 0;             // the number of the house, from 1
    int maxLevel = 0;          // the level after which players usually have the items for the house
    int time = 0;              // not used: `TimeLimits` calculates the time for a house
    double timeMultiplier = 0; // the time for the house, as a multiple of the player's average in earlier houses
    std::vector<RequiredItem> requiredItems;
    std::map<std::string, int> requiredItemsOffset; // how many of each item earlier houses of the zone need

    // ---- offsets on the map from the level's button to the guide ("chr") and the reward ("pr")
    int chrOffsetX = 0, chrOffsetY = 0;
    int chrDir = 1; // 1 if the guide looks to the right, -1 if to the left
    int prOffsetX = 0, prOffsetY = 0;

    int totalTiles() const;
    /// The names of the items that the level's chests can give.
    std::vector<std::string> itemNames() const;
    /// How many of this item earlier houses of the zone need.
    int itemOffset(const std::string& item) const;
};
