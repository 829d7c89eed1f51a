/*
 * Builds a board in play without starting a whole game, so that a benchmark can tap or draw it
 * directly. The members set up the models and managers in the order of their declaration. The
 * constructor then loads the graphics, lets the held clock run for a second, and only after that
 * creates the clips and the board. Each draw sends one frame event to the stage and paints it.
 */
#pragma once

#include "BigLevel.h"
#include "app/Application.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/StatsController.h"
#include "view/game/Board.h"
#include "view/game/elements/CometTail.h"
#include "view/game/elements/TileClips.h"

#include <array>
#include <optional>

/// A board of 152 tiles in play, on a phone in portrait orientation.
struct BoardScene : IGameScreen, Owner {
    static constexpr int WIDTH = 768, HEIGHT = 1366;

    Application application{{.isClockHeld = true, .packagedFolder = "build/content"}};
    Ref<Stage> stage = make<Stage>(WIDTH, HEIGHT);
    EventSender dispatcher;
    AssetsManager assets;
    LangManager texts;
    SoundsManager sounds;
    StorageManager storage;
    UserModel user{dispatcher};
    ItemsModel items{dispatcher};
    LevelsModel levels;
    StatsController statistics{"bench"};
    GameModel game{dispatcher};
    CometTail stars;
    std::optional<TileClips> clips;
    Painter painter;
    Ref<Board> board;

    BoardScene()
    {
        AssetsManager::BASE_PATH = "";
        const std::string folder = "/assets/graphics/mobile/";
        assets.loadAssets(*this, {folder + "game.png", folder + "game.xml", folder + "animations/GameBase.zip"});
        application.play(1);
        clips.emplace();
        user.loadUserData({});
        game.setGameStarted(true);
        game.playing = true;
        board = stage->addChild(make<Board>(bigLevel(), dispatcher, *this));
        for (const Ref<Tile>& tile : board->allTiles())
            tile->setVisible(true);
        board->fitInto({0, 0, WIDTH, HEIGHT});
        board->startBoard();
    }
    // Runs before the members are destroyed, so the callbacks are removed while the board and its
    // dispatcher still exist.
    ~BoardScene() override { removeCallbacks(); }
    Container& playground() override { return *stage; }

    void draw()
    {
        // The step is a fixed sixtieth of a second, however long a frame really takes.
        stage->send(FrameEvent::FRAME, {1 / 60.0});
        painter.drawFrame(std::array{Painter::Layer{*stage, {0, 0, WIDTH, HEIGHT}}}, WIDTH, HEIGHT);
    }
};
