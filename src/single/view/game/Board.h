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

/// The board of one attempt or of one stage of a house. Each layer of tiles is drawn a little higher and further to the
/// left than the one below. Taps, hints, boosters and so on are handled by separate objects, which are deleted with the
/// board.
class Board : public Container {
public:
    static constexpr double MAX_SCALE = 1.5;
    /// The number of tiles that start to fly at the same time when the board is dealt or shuffled.
    inline static Static<int> RESHUFFLE_TILES_PER_FRAME{4};

    /// Deals the tiles for the current tasks of `GameModel`. In a normal level, they are hidden until the game starts
    /// and then fly in. In a house they are visible at once, and the game screen calls `startBoard`.
    Board(const LevelVO& level, EventSender& dispatcher, IGameScreen& screen);
    ~Board() override;
    void dispose() override;

    EventSender& dispatcher() const { return _dispatcher; }
    IGameScreen& screen() const { return _screen; }
    /// The board as the rules of the game store it, without pictures. After changing a tile's position there, call
    /// `resetTiles`.
    BoardUtils& boardUtils() const;
    BoardTaps& taps() const;
    BoardHints& hints() const;
    BoardTutorials& tutorials() const;
    HelpersSystem& helpers() const;
    TimeSystem& time() const;
    bool isPoi() const { return boardUtils().levelVO().mode == LevelVO::POI_LEVEL; }

    /// From now on the player can tap tiles.
    void startBoard();
    void onPauseGame();
    void onResumeGame();
    /// Called when all animations have ended. Returns true if the attempt ends or if no match is left. Otherwise it
    /// starts tutorials that are due.
    bool checkEndingAndReshuffle();
    std::string traceInfo() const;
    bool hasRemovedTiles() const;

    /// Sorted by layer, the lowest one first.
    const std::vector<Ref<Tile>>& allTiles() const { return _tiles; }
    /// The tile that the player most likely means with a touch at this position of the board; null for none.
    Tile* tileAt(Point place) const;
    /// Removes matched tiles from the game and starts their flight. Tiles that were removed before are ignored.
    void destroyPair(const std::vector<Tile*>& tiles);
    /// Removes all remaining tiles one after another, because the level's tasks are done.
    void destroyLeftoverTiles();
    /// Lets all tiles fly out and come back in each other's positions. With `mustBeDivided`, tiles that all lie in one
    /// pile are spread over several.
    void reshuffle(bool mustBeDivided, const std::function<void()>& callBack);
    /// Puts the last matched pair back on the board.
    void undo(const std::function<void()>& callBack);

    /// Updates the appearance, position and drawing order of all tiles.
    void resetTiles();
    /// Updates which tiles can be taken. If the configuration says so, symbols of covered tiles are hidden.
    void updateSelectableTiles() { updateSelectableTiles(boardUtils().grid().getAllTilesByArray()); }

    /// Highlights these tiles and no others.
    void showHint(const TileGrid::Tiles& tiles);
    void hideHint() { showHint({}); }
    /// The effect of the lamp booster: darkens all blocked tiles.
    void lamp(bool isOn);

    /// Turns the tapped tile and all tiles that match it into bombs. Returns these tiles; none if the bomb booster
    /// can't be used here.
    std::vector<Tile*> doBombClick(Tile& tapped);

    /// The position on the display stage at which the points for this tile appear.
    static Point scoreTextPosition(const Tile& tile);

    /// In the coordinates of the board.
    Rect tilesBounds() const;
    /// Moves and scales the board so that it fills `space`, up to `MAX_SCALE`.
    void fitInto(const Rect& space, double seconds = 0) { fitInto(tilesBounds(), space, seconds); }
    /// Moves and scales the board so that `area`, a part of it, fills `space`.
    void fitInto(const Rect& area, const Rect& space, double seconds);
    void stopZoom() { _zoomTween.stop(); }
    /// Tells the game screen that the tiles need a smaller or, after an undo, a larger area.
    void scaleGame(bool isUndo = false);

private:
    struct Systems;

    EventSender& _dispatcher;
    IGameScreen& _screen;
    std::vector<Ref<Tile>> _tiles;
    std::vector<Ref<TileLayer>> _layers;
    Tween _zoomTween;
    bool _isLampOn;
    int _shuffleCount = 0;
    std::unique_ptr<Systems> _systems; // null once the board is disposed

    TileLayer& layer(int number);
    Tile& addTile(const TilePlace& place);
    void updateSelectableTiles(const TileGrid::Tiles& tiles);
    double flyTiles(bool areLeaving);
    void dealAfterShuffle(bool mustBeDivided, const std::function<void()>& callBack);
    void finishUndo(const std::vector<Ref<Tile>>& back, const std::function<void()>& callBack);
    void addToRemovedTileCount(int tiles);
    void throwBomb(const Tile& from, Tile& tile);

    void sendBoardInited();
    void onGameStarted();
    void beginLevel();
    bool startLampIfUnlimited();
    void beginTutorialsWhenUnpaused();
    void beginTutorials();
    void onBoardStable();
    void clearTutorialMarks();
};
