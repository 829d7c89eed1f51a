#pragma once

#include <array>

/// The board's grid, the size of tiles on the screen, and all symbols. Every tile covers two by two cells.
struct BoardConfig {
    static constexpr int BOARD_WIDTH = 12, BOARD_HEIGHT = 12; // in tiles
    static constexpr int COLUMNS = 2 * BOARD_WIDTH, ROWS = 2 * BOARD_HEIGHT;
    static constexpr int MAX_LAYERS = 15;

    // Sizes in units of the display stage. A tile's picture has a thick edge to the right and below, which the
    // neighbouring tiles cover.
    static constexpr double TILE_WIDTH = 78, TILE_HEIGHT = 96;
    static constexpr double TILE_OFFSET_X = 10, TILE_OFFSET_Y = 10; // the width of the edge
    static constexpr double CELL_WIDTH = (TILE_WIDTH - TILE_OFFSET_X) / 2,
                            CELL_HEIGHT = (TILE_HEIGHT - TILE_OFFSET_Y) / 2;
    static constexpr double LAYER_SHIFT_X = -11, LAYER_SHIFT_Y = -10; // the offset of each layer from the one below
    static constexpr const char* TILE_SET_NAME = "set1";

    /// The first character of a symbol is its group. Any two seasons match, and so do any two plants; other symbols
    /// match only themselves.
    static constexpr std::array TILE_SET_FULL{
        "01", "02", "03", "04", "05", "06", "07", "08", "09", // first suit
        "11", "12", "13", "14", "15", "16", "17", "18", "19", // second suit
        "21", "22", "23", "24", "25", "26", "27", "28", "29", // third suit
        "31", "32", "33",                                     // dragons
        "41", "42", "43", "44",                               // winds
        "51", "52", "53", "54",                               // seasons
        "61", "62", "63", "64",                               // plants
    };
};
