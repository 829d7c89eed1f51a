#pragma once

#include "GameSample.h"
#include "controller/StatsController.h"
#include "events/GameEvent.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "view/game/Board.h"
#include "view/game/elements/CometTail.h"
#include "view/game/elements/TileClips.h"

#include <memory>

/// A page that shows boards of the game's own levels, dealt as in play.
class LevelSample : public GameSample, public IGameScreen {
public:
    LevelSample();

protected:
    /// With a golden pair, or with gems or nothing of both when one or two of the level's chests are open. The same
    /// page deals the same each time.
    Ref<Board> deal(int levelNo, int openedChests = 0);
    /// A tile of its own, beside any board.
    static Ref<Tile> tile(const std::string& symbol, ITile::Task task = ITile::Task::NONE);

    Container& playground() override { return *this; }

    void showContent() final;
    virtual void showLevels() = 0;

    SoundsManager sounds;
    CometTail stars;

private:
    std::unique_ptr<TileClips> _clips;
    LevelsModel _levels;
    StorageManager _storage;
    UserModel _user{dispatcher};
    StatsController _reports{"samples"};
    GameModel _game{dispatcher};
};
