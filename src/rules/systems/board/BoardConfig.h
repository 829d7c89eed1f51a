#pragma once

#include <array>

/// The grid that tiles stand on, their size on the screen, and their symbols. Every tile covers two by two cells.
struct BoardConfig {
    static constexpr int BOARD_WIDTH = 12, BOARD_HEIGHT = 12; // in tiles
    static constexpr int COLUMNS = 2 * BOARD_WIDTH, ROWS = 2 * BOARD_HEIGHT;
    static constexpr int MAX_LAYERS = 15;

    // On the screen, in units of the stage. A tile's picture is larger than its place by its thick edge, which the next
    // tiles to the right and below cover.
    static constexpr double TILE_WIDTH = 78, TILE_HEIGHT = 96;
    static constexpr double TILE_OFFSET_X = 10, TILE_OFFSET_Y = 10; // the edge
    static constexpr double STEP_X = (TILE_WIDTH - TILE_OFFSET_X) / 2,
                            STEP_Y = (TILE_HEIGHT - TILE_OFFSET_Y) / 2; // a cell
    static constexpr double LAYER_SHIFT_X = -11, LAYER_SHIFT_Y = -10;   // from each layer to the one above it
    static constexpr const char* TILE_SET_NAME = "set1";

    /// Two characters, the first one is the group. Any two seasons match, and any two plants.
    static constexpr std::array TILE_SET_FULL{
        "01", "02", "03", "04", "05", "06", "07", "08", "09", // first suit
        "11", "12", "13", "14", "15", "16", "17", "18", "19", // second suit
        "21", "22", "23", "24", "25", "26", "27", "28", "29", // third suit
        "31", "32", "33",                                     //
        "41", "42", "43", "44",                               //
        "51", "52", "53", "54",                               // seasons
        "61", "62", "63", "64",                               // plants
    };
};
