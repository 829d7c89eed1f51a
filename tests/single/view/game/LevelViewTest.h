#pragma once

#include "core/StageTest.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/StatsController.h"
#include "view/game/elements/CometTail.h"

/// A display stage and the models of a running level, for tests of single views. There are no pictures, and clips end
/// in the next frame.
struct LevelViewTest : StageTest {
    LangManager texts;
    SoundsManager sounds;
    StorageManager storage;
    UserModel user{dispatcher};
    ItemsModel items{dispatcher};
    LevelsModel levels;
    StatsController reports{"test"};
    GameModel game{dispatcher};
    CometTail stars;

    LevelViewTest()
    {
        user.loadUserData({});
        game.setGameStarted(true);
        game.playing = true;
    }
};
