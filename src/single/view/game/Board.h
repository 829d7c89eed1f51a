#pragma once

#include "systems/board/BoardUtils.h"
#include "view/game/elements/Tile.h"
#include "view/game/elements/TileLayer.h"

#include <vector>

/// The board of a level on the screen, for one attempt: its tiles, layer over layer, each layer a little farther up and
/// to the left.
class Board : public Container {
public:
    static constexpr double MAX_SCALE = 1.5;
    /// So many tiles set off together when all fly in or out.
    inline static Static<int> RESHUFFLE_TILES_PER_FRAME{4};

    /// Deals it for the task that `GameModel` has. In a level its tiles are hidden until the game starts and they fly
    /// in; a point of interest shows them at once.
    Board(const LevelVO& level, EventSender& bus);
    void dispose() override;

    /// What the rules see of it. A tile that moved there is shown in its new place by `resetTiles`.
    BoardUtils& boardUtils() { return _boardUtils; }
    /// The lowest layer first.
    const std::vector<Ref<Tile>>& allTiles() const { return _tiles; }

    Tile& addTile(const TilePlace& place);
    /// Takes tiles out of play, and frees those around them. They stay where they are seen, above all that is there,
    /// and are left to whoever lets them go. One that has left does nothing more.
    void destroyPair(const std::vector<Tile*>& tiles);
    /// Some that left the board are still seen.
    bool hasRemovedTiles() const;
    /// Shows every tile as it is now and in its place, so that each hides the edge of those to its left and above it.
    void resetTiles();
    /// All tiles fly in from around the screen, or out to there. Tells after how many seconds the last ones set off.
    double flyTiles(bool areLeaving = false);

    /// Shows which tiles are free, and hides the symbols under others if the configuration says so.
    void updateSelectableTiles() { updateSelectableTiles(_boardUtils.grid().getAllTilesByArray()); }
    void updateSelectableTiles(const TileGrid::Tiles& tiles);

    /// The bomb booster on a tile: it and all that match it become bombs. None when it can't be used there.
    std::vector<Tile*> doBombClick(Tile& tapped);

    /// Around all tiles, in the board's own space.
    Rect tilesArea() const;
    /// Makes the board as large as it can be there, and at most `MAX_SCALE`; in so many seconds.
    void fitInto(const Rect& space, double seconds = 0);

private:
    EventSender& _bus;
    BoardUtils _boardUtils;
    std::vector<Ref<Tile>> _tiles;
    std::vector<Weak<Tile>> _removedTiles;
    std::vector<Ref<TileLayer>> _layers;
    Ref<Container> _sky; // above the board, beside it: tiles that have left, and their stars
    Tween _zoom;

    TileLayer& layer(int number);
    bool isPoi() const { return _boardUtils.levelVO().mode == LevelVO::POI; }
    void onGameStarted();
    void startBoard();
    void tellReady();
    void clearTutorialMarks();
};
