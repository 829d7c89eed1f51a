#pragma once

#include "TestFolder.h"
#include "app/Application.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "managers/ToolTipManager.h"
#include "time/Clock.h"
#include "time/Random.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "utils/AlignUtil.h"

#include <algorithm>
#include <gtest/gtest.h>

/// A run of a program with a stage of 400 × 300 units, layers, panels and tooltips. The clock only moves in `play`,
/// and random numbers are the same in each run. Two runs with the same folder are like two starts of the game on one
/// device.
struct StageRun : Owner {
    Application application;
    Ref<Container> root = make<Container>();
    Renderer renderer{[this] { return root; }, {0, 0, 400, 300}};
    EventSender dispatcher;
    AssetsManager assets;
    LayersManager layers{root};
    ToolTipManager toolTips{layers};
    PopUpManager popUps{layers, dispatcher};

    explicit StageRun(const TestFolder& folder)
        : application({.title = "test",
                       .width = 400,
                       .height = 300,
                       .isClockHeld = true,
                       .packagedFolder = folder.path(),
                       .writableFolder = folder.path()})
    {
        Random::current().seed(1);
        AssetsManager::BASE_PATH = "";
        AlignUtil::STAGE_WIDTH = 400;
        AlignUtil::STAGE_HEIGHT = 300;
        renderer.start();
        play(0.1);
    }
    ~StageRun() override { removeCallbacks(); }

    void play(double seconds) { application.play(seconds); }

    void press(Point place, int finger = 1) { sendTouch(&Touches::begin, place, finger); }
    void move(Point place, int finger = 1) { sendTouch(&Touches::move, place, finger); }
    void lift(Point place, int finger = 1) { sendTouch(&Touches::end, place, finger); }
    /// Waits until a press at this point counts (see `Button::isPressable`), then taps.
    void tap(Point place)
    {
        const DisplayObject* hit = root->hitTest(place);
        play(std::max(0.0, hit ? Button::earliestPressTime(*hit) - Clock::current().seconds() : 0));
        tapImmediately(place);
    }
    void tapImmediately(Point place) { press(place), lift(place); }

private:
    void sendTouch(void (Touches::*function)(int, Point, double), Point place, int finger)
    {
        (Touches::current().*function)(finger, place, Clock::current().seconds());
        play(0.017);
    }
};

struct StageTest : testing::Test, TestFolder, StageRun {
    StageTest() : StageRun(static_cast<TestFolder&>(*this)) {}
};
