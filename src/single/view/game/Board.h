#pragma once

#include "base/Static.h"
#include "systems/board/BoardUtils.h"
#include "view/game/IGameScreen.h"
#include "view/game/elements/Tile.h"
#include "view/game/elements/TileLayer.h"

#include <memory>
#include <vector>

class BoardHints;
class BoardTaps;
class BoardTutorials;
class HelpersSystem;
class TileFlights;
class TimeSystem;

/// The board of a level on the screen, for one attempt: its tiles, layer over layer, each layer a little farther up and
/// to the left. What goes on there is left to its parts; all of them end with the board.
class Board : public Container {
public:
    static constexpr double MAX_SCALE = 1.5;
    /// So many tiles set off together when all fly in or out.
    inline static Static<int> RESHUFFLE_TILES_PER_FRAME{4};

    /// Deals it for the task that `GameModel` has. In a level its tiles are hidden until the game starts and they fly
    /// in; a point of interest shows them at once, and begins when it is told to.
    Board(const LevelVO& level, EventSender& dispatcher, IGameScreen& screen);
    ~Board() override;
    void dispose() override;

    EventSender& dispatcher() const { return _dispatcher; }
    IGameScreen& screen() const { return _screen; }
    /// What the rules see of it. A tile that moved there is shown in its new place by `resetTiles`.
    BoardUtils& boardUtils() const;
    BoardTaps& taps() const;
    BoardHints& hints() const;
    BoardTutorials& tutorials() const;
    HelpersSystem& helpers() const;
    TimeSystem& time() const;
    bool isPoi() const { return boardUtils().levelVO().mode == LevelVO::POI; }

    // Its course.

    /// Taps count from now on.
    void startBoard();
    void onPauseGame();
    void onResumeGame();
    /// The board has come to rest: does the level end, is there nothing to match, is there something to learn? True
    /// when one of the first two holds.
    bool checkEndingAndReshuffle();
    std::string traceInfo() const;
    bool hasRemovedTiles() const;

    // Tiles.

    /// The lowest layer first.
    const std::vector<Ref<Tile>>& allTiles() const { return _tiles; }
    /// The one that a finger means at this place of the board, or none.
    Tile* tileAt(Point place) const;
    /// Takes tiles out of play, frees those around them and lets them fly. One that has left does nothing more.
    void destroyPair(const std::vector<Tile*>& tiles);
    /// The level's aim is reached, so the rest goes as well.
    void destroyLeftoverTiles();
    /// All tiles fly out, and come back on each other's places.
    void reshuffle(bool mustBeDivided, const std::function<void()>& callBack);
    /// The last pair that was matched flies back to where it lay.
    void undo(const std::function<void()>& callBack);

    /// Shows every tile as it is now and in its place, so that each hides the edge of those to its left and above it.
    void resetTiles();
    /// Shows which tiles are free, and hides the symbols under others if the configuration says so.
    void updateSelectableTiles() { updateSelectableTiles(boardUtils().grid().getAllTilesByArray()); }

    /// Lights up these tiles alone.
    void showHint(const TileGrid::Tiles& tiles);
    void hideHint() { showHint({}); }
    /// Darkens what can't be taken.
    void lamp(bool isOn);

    /// The bomb booster on a tile: it and all that match it become bombs. None when it can't be used there.
    std::vector<Tile*> doBombClick(Tile& tapped);

    /// Where its points appear on the stage.
    static Point scorePlace(const Tile& tile);

    // Room.

    /// Around all tiles, in the board's own space.
    Rect tilesArea() const;
    /// Makes the board as large as it can be there, and at most `MAX_SCALE`; in so many seconds.
    void fitInto(const Rect& space, double seconds = 0) { fitInto(tilesArea(), space, seconds); }
    /// The same for this part of it.
    void fitInto(const Rect& area, const Rect& space, double seconds);
    void stopZoom() { _zoom.stop(); }
    /// Tiles have left, so that the others may have more room; or some have come back.
    void scaleGame(bool isUndo = false);

private:
    struct Systems;

    EventSender& _dispatcher;
    IGameScreen& _screen;
    std::vector<Ref<Tile>> _tiles;
    std::vector<Ref<TileLayer>> _layers;
    Tween _zoom;
    bool _isLampOn;
    int _shuffles = 0;
    std::unique_ptr<Systems> _systems; // none once the board is disposed

    TileLayer& layer(int number);
    Tile& addTile(const TilePlace& place);
    void updateSelectableTiles(const TileGrid::Tiles& tiles);
    /// Tells after how many seconds the last ones set off.
    double flyTiles(bool areLeaving);
    void placeAnew(bool mustBeDivided, const std::function<void()>& callBack);
    void finishUndo(const std::vector<Ref<Tile>>& back, const std::function<void()>& callBack);
    void countRemoved(int tiles);
    void throwBomb(const Tile& from, Tile& tile);

    void tellInited();
    void onGameStarted();
    void beginLevel();
    bool announceLamp();
    void tellReady();
    void beginLessons();
    void onBoardStable();
    void clearTutorialMarks();
};
