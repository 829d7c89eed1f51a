#pragma once

#include "controller/StatsController.h"
#include "core/StageTest.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "view/game/elements/CometTail.h"

/// A stage on which a level is under way. It has no pictures, and its clips end with the next frame.
struct LevelStage : StageTest {
    LangManager texts;
    SoundsManager sounds;
    StorageManager storage;
    UserModel user{dispatcher};
    ItemsModel items{dispatcher};
    LevelsModel levels;
    StatsController reports{"test"};
    GameModel game{dispatcher};
    CometTail stars;

    LevelStage()
    {
        user.loadUserData({});
        game.setGameStarted(true);
        game.playing = true;
    }
};
