#pragma once

#include "display/Geometry.h"
#include "model/vos/TaskVO.h"
#include "model/vos/TilePlace.h"

#include <map>
#include <string>
#include <vector>

/// Tiles that always have the same symbol. An empty symbol is chosen by the deal.
struct FixedTiles {
    std::vector<TilePlace> places;
    std::string symbol;
    bool isPair = false; // a group otherwise, of any size
};

/// How much of an item a point of interest needs.
struct RequiredItem {
    std::string name;
    int amount = 0;
};

/// A level as its designer made it, or one stage of a point of interest.
struct LevelVO {
    static constexpr const char *NORMAL = "normal", *POI = "poi";

    using Layer = std::vector<TilePlace>;
    using Symbols = std::vector<int>; // how many symbols lie on 2 tiles each, on 4, on 6 and so on

    int number = 0;
    std::string mode;
    int map = 0;
    int zone = 0;
    Point pos; // of its node on the map

    // The board.
    std::vector<Layer> layout; // the lowest first
    std::vector<std::string> excludedTiles;
    std::vector<FixedTiles> pairs;
    std::vector<std::vector<TilePlace>> way; // a way to win, step by step; empty when none is known
    Symbols goldDuplicate, suitsDuplicate, tilesDuplicate;
    Symbols easyGoldDuplicate, easySuitsDuplicate, easyTilesDuplicate;
    int incidentalHints = 0;
    int incidentalBombs = 0;

    // The aim.
    int score = 0;             // the one by which the stars are measured
    std::vector<double> stars; // percent of it for one, two and three stars; empty, or three
    std::map<std::string, TaskVO> tasks;
    std::vector<std::vector<Value>> items; // that its chests can give: name first
    std::string rigDifficulty = "RELIEF";
    bool rigEnabled = false;
    std::vector<int> attemptRange;

    // A point of interest.
    int order = 0; // its stage, from 1; 0 for other levels
    int level = 0; // its own number
    int maxLevel = 0;
    int time = 0; // seconds
    double timeMultiplier = 0;
    std::vector<RequiredItem> requiredItems;
    std::map<std::string, int> requiredItemsOffset; // what earlier ones of the zone need of the same items

    // The character and the prize on the map, seen from the node.
    int chrOffsetX = 0, chrOffsetY = 0;
    int chrDir = 1;
    int prOffsetX = 0, prOffsetY = 0;

    int totalTiles() const;
    /// Of those that its chests can give.
    std::vector<std::string> itemNames() const;
    /// So many of this item are for earlier points of interest.
    int itemOffset(const std::string& item) const;
};
