/*
 * Lays out one tile for each symbol of the full set in a grid, and below it a labelled tile "25"
 * for each state. The grid takes its places from a local counter, while the states share
 * `_states`, so the order of calls in showStates() decides where each one stands. put() and
 * state() hand back the placed tile, so that the caller can change it afterwards.
 */
#include "LevelSample.h"
#include "display/Quad.h"
#include "systems/board/BoardConfig.h"

#include <vector>

namespace {

/// Shows the symbols of all tiles, and the states of a tile.
struct Tiles : LevelSample {
    void showLevels() override
    {
        // Index 0 puts the background behind children that were added earlier.
        addChildAt(make<Quad>(WIDTH, HEIGHT, 0x4FC0C0), 0);
        int number = 0;
        for (const char* symbol : BoardConfig::TILE_SET_FULL) {
            // Fourteen tiles fill a row: number 15 lands in column 1 of row 1, at (79, 94).
            put(tile(symbol), {12.0 + number % 14 * 67, 10.0 + number / 14 * 84}, 0.82);
            ++number;
        }
        showStates();
    }

private:
    int _states = 0;

    Ref<Tile> put(const Ref<Tile>& tile, Point place, double scale)
    {
        addChild(tile)->setPosition(place);
        tile->setScale(scale);
        return tile;
    }
    Ref<Tile> state(const char* name, ITile::Task task = ITile::Task::NONE)
    {
        // Eight states fill a row: with `_states` at 9, x is 140 and y is 450.
        const double x = 24 + _states % 8 * 116, y = 290 + _states / 8 * 160;
        ++_states;
        label(name, x + 39, y + 104);
        return put(tile("25", task), {x, y}, 1);
    }
    static void makeHelper(const Ref<Tile>& tile, const char* kind)
    {
        tile->setHelper(kind);
        tile->updateDisplay();
    }
    void showStates()
    {
        state("free")->setSelectable(true);
        state("blocked")->setSelectable(false);
        const Ref<Tile> dark = state("under the lamp");
        dark->setSelectable(false);
        dark->lamp(true);
        state("selected")->select();
        state("hinted")->hint();
        state("better match")->playBestMatch();
        state("gem", ITile::Task::GEM);
        state("hinted gem", ITile::Task::GEM)->hint();
        state("golden", ITile::Task::GOLD);
        state("hinted gold", ITile::Task::GOLD)->hint();
        state("time")->convertToTimeTile();
        makeHelper(state("bomb"), ITile::INCIDENTAL_BOMB);
        makeHelper(state("bomb on a gem", ITile::Task::GEM), ITile::INCIDENTAL_BOMB);
        makeHelper(state("glass"), ITile::INCIDENTAL_HINT);
        state("tutorial")->showRedHint();
        state("covered")->showTutorialDisabler();
    }
};

const Sample::Page page("tiles", "Tiles: faces and states", make<Tiles>);

} // namespace
