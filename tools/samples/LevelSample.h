#pragma once

#include "GameSample.h"
#include "events/GameEvent.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/StatsController.h"
#include "view/game/Board.h"
#include "view/game/elements/CometTail.h"
#include "view/game/elements/TileClips.h"

#include <memory>

/// Base of pages that show boards with the game's levels, dealt as in play.
class LevelSample : public GameSample, public IGameScreen {
public:
    LevelSample();

protected:
    /// Deals a level's board, always in the same way. The number of opened chests decides its task: a golden pair with
    /// 0, gems with 1, none with 2.
    Ref<Board> dealBoard(int levelNo, int openedChests = 0);
    /// Creates a single tile outside of any board.
    static Ref<Tile> tile(const std::string& symbol, ITile::Task task = ITile::Task::NONE);

    Container& playground() override { return *this; }

    void showContent() final;
    virtual void showLevels() = 0;

    SoundsManager sounds;
    CometTail starTrail;

private:
    std::unique_ptr<TileClips> _clips;
    LevelsModel _levels;
    StorageManager _storage;
    UserModel _user{dispatcher};
    StatsController _statistics{"samples"};
    GameModel _game{dispatcher};
};
