#pragma once

#include "display/Container.h"
#include "view/game/elements/Tile.h"

#include <vector>

class Board;

/// How tiles go that have left the board: they fly to where they count, or off the screen. When the last one is gone,
/// the level is told that the board is at rest.
class TileFlights : public Owner {
public:
    using Tiles = std::vector<Ref<Tile>>;

    explicit TileFlights(Board& board) : _board(board) {}
    /// What is still in the air goes as well.
    ~TileFlights() override;

    /// Some are still seen.
    bool hasRemovedTiles() const;

    /// Lets them go, one tile or a pair from left to right.
    void fly(const Tiles& tiles);
    /// Brings tiles that are on the board again from the undo button to their places.
    void flyBack(const Tiles& tiles);
    /// The level's aim is reached: the last tiles rise from where they lie, one after another, and score.
    void clearLeftovers(Tiles tiles);

private:
    Board& _board;
    Ref<Container> _sky; // beside the board, above it
    std::vector<Weak<Tile>> _removedTiles;

    Container& sky();
    void flyNormalTiles(const Tiles& tiles);
    void flyGoldenTiles(const Tiles& tiles);
    void playGoldenAnimation(const Ref<Tile>& tile);
    void flash();
    void clearTile(const Ref<Tile>& tile);
    void onDestroy(const Tiles& tiles);
    void tileIsDestroyed();
};
