#pragma once

#include "events/AppUIEvent.h"
#include "events/GameInit.h"
#include "events/MapEvent.h"
#include "single/GameTest.h"

/// Panels that open on the map, and what the map and the screens hear of them.
struct MapPanelsTest : GameTest, Owner {
    std::vector<std::string> heard;

    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanels();
        EventSender& dispatcher = Context::dispatcher();
        dispatcher.addListener<ScreenEvent>(ScreenEvent::CHANGE_SCREEN, *this, [this](const ScreenEvent& event) {
            const auto init = event.initObj.as<GameInit>();
            heard.push_back(event.screenName + " " + std::to_string(init.level) + " " + init.mode);
        });
        dispatcher.addListener<MapEvent::Level>(MapEvent::MAP_STABLE, *this,
                                                [this](const MapEvent::Level&) { heard.push_back("map"); });
    }
    void TearDown() override { endOwnership(); }
};
