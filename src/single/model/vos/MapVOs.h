#pragma once

#include "display/Geometry.h"
#include "utils/Fields.h"

/// A gate of the map. It stands before the last level of its range.
struct LockVO {
    int lockNo = 0;
    int minLevel = 1;
    int maxLevel = 0;
    int keysNo = 0; // that this gate needs
    int keys = 0;   // that it and all before it need
    Point posOpened;
    Point posClosed; // also while it is the next to open
    int map = 0;
    int order = 0; // among the gates of its map
};

/// The treasure of a zone.
struct ChestVO {
    int chestNo = 0; // the zone
    Point pos;
    int map = 0;
};

/// Something that stands on the map. The one of zone 0 marks where more levels are promised.
struct DecorVO {
    int decorNo = 0;
    int zone = 0;
    Point pos;
    int map = 0;
};

/// What a level's chest gives on a set occasion.
struct PredefinedItemVO {
    int level = 0;
    int itemNo = 0;           // of the level's items, from 1
    bool autoCollect = false; // given at the first win, without a chest
    int quantity = 0;
    Value data; // all that the table says

    static void fields(auto&& field)
    {
        field("level", &PredefinedItemVO::level);
        field("itemNo", &PredefinedItemVO::itemNo);
        field("autoCollect", &PredefinedItemVO::autoCollect);
        field("quantity", &PredefinedItemVO::quantity);
    }
};
