#pragma once

#include "display/Container.h"
#include "view/game/elements/Tile.h"

#include <vector>

class Board;

/// Animates tiles that have been removed from the board: they fly to the task's counter or off the screen. When the
/// last one has gone, `GameModel` is told that the board has come to rest.
class TileFlights : public Owner {
public:
    using Tiles = std::vector<Ref<Tile>>;

    explicit TileFlights(Board& board) : _board(board) {}
    /// Also removes tiles that are still flying.
    ~TileFlights() override;

    /// Some removed tiles are still visible.
    bool hasRemovedTiles() const;

    /// Starts the flight of removed tiles. `tiles` contains one tile or a pair; the first tile of a pair is the left
    /// one.
    void fly(const Tiles& tiles);
    /// After an undo, lets tiles fly from the undo button to their positions on the board.
    void animateUndoneTiles(const Tiles& tiles);
    /// Removes the last tiles after a victory, one after another. Each brings points.
    void removeLeftoverTiles(Tiles tiles);

private:
    Board& _board;
    Ref<Container> _flightLayer;
    std::vector<Weak<Tile>> _removedTiles;

    Container& flightLayer();
    void flyNormalTiles(const Tiles& tiles);
    void flyGoldenTiles(const Tiles& tiles);
    void playGoldenAnimation(const Ref<Tile>& tile);
    void playFlashAnimation();
    void removeLeftoverTile(const Ref<Tile>& tile);
    void onDestroy(const Tiles& tiles);
    void tileIsDestroyed();
};
