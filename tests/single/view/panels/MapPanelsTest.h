#pragma once

#include "events/AppUIEvent.h"
#include "events/GameInit.h"
#include "events/MapEvent.h"
#include "single/GameTest.h"

/// Opens panels of the map and records the events that they send to the map and the screens.
struct MapPanelsTest : GameTest, Owner {
    std::vector<std::string> events;

    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanelAssets();
        EventSender& dispatcher = Context::dispatcher();
        dispatcher.addListener<ScreenEvent>(ScreenEvent::CHANGE_SCREEN, *this, [this](const ScreenEvent& event) {
            const auto init = event.initObj.as<GameInit>();
            events.push_back(event.screenName + " " + std::to_string(init.level) + " " + init.mode);
        });
        dispatcher.addListener<MapEvent::Level>(MapEvent::MAP_STABLE, *this,
                                                [this](const MapEvent::Level&) { events.push_back("map"); });
    }
    void TearDown() override { removeCallbacks(); }
};
