#pragma once

#include "display/Geometry.h"
#include "utils/Fields.h"

/// A gate on the map. `maxLevel` is the first level behind the gate.
struct LockVO {
    int lockNo = 0;
    int minLevel = 1;
    int maxLevel = 0;
    int keysNo = 0; // keys that this gate needs
    int keys = 0;   // keys that this gate and all earlier ones need together
    Point posOpened;
    Point posClosed;
    int map = 0;
    int order = 0; // number of the gate on its map, from 1
};

/// Where the treasure of a zone stands on the map.
struct ChestVO {
    int chestNo = 0; // number of the zone
    Point pos;
    int map = 0;
};

/// A decoration on the map. The one of zone 0 stands where future levels are announced.
struct DecorVO {
    int decorNo = 0;
    int zone = 0;
    Point pos;
    int map = 0;
};

/// Which of a level's items a victory gives: designed for the level's first victory, drawn at random for later ones.
struct PredefinedItemVO {
    int level = 0;
    int itemNo = 0;           // place in the level's list of items, from 1
    bool autoCollect = false; // the first victory gives the item without a chest to open
    int quantity = 0;
    Value data; // the whole row of the table

    static void fields(auto&& field)
    {
        field("level", &PredefinedItemVO::level);
        field("itemNo", &PredefinedItemVO::itemNo);
        field("autoCollect", &PredefinedItemVO::autoCollect);
        field("quantity", &PredefinedItemVO::quantity);
    }
};
