#pragma once

#include "app/Application.h"
#include "core/TestFolder.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "touch/Touches.h"
#include "utils/AlignUtil.h"

#include <gtest/gtest.h>

/// A stage of 400 × 300 with layers, pop-ups and a finger, on a held clock.
struct StageTest : testing::Test, Owner {
    TestFolder folder;
    Application application{{.title = "test",
                             .width = 400,
                             .height = 300,
                             .isHeld = true,
                             .packagedFolder = folder.path(),
                             .privateFolder = folder.path()}};
    Ref<Container> root = make<Container>();
    Renderer renderer{[this] { return root; }, {0, 0, 400, 300}};
    EventSender bus;
    AssetsManager assets;
    LayersManager layers{root};
    PopUpManager popUps{layers, bus};

    StageTest()
    {
        AssetsManager::BASE_PATH = "";
        AlignUtil::STAGE_WIDTH = 400;
        AlignUtil::STAGE_HEIGHT = 300;
        renderer.start();
        play(0.1);
    }
    ~StageTest() override { endOwnership(); }

    void play(double seconds) { application.play(seconds); }

    void press(Point place, int finger = 1) { tell(&Touches::begin, place, finger); }
    void move(Point place, int finger = 1) { tell(&Touches::move, place, finger); }
    void lift(Point place, int finger = 1) { tell(&Touches::end, place, finger); }
    void tap(Point place) { press(place), lift(place); }

private:
    void tell(void (Touches::*what)(int, Point), Point place, int finger)
    {
        (Touches::current().*what)(finger, place);
        play(0.017);
    }
};
